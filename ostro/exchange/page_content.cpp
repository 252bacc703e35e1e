#include "ostro/exchange/page_content.h"

#include <algorithm>
#include <array>
#include <libxml/HTMLparser.h>
#include <libxml/HTMLtree.h>
#include <libxml/uri.h>
#include <memory>
#include <string_view>
#include <strings.h>
#include <vector>

namespace
{

constexpr int kMostPictures = 50;
constexpr size_t kLongestPage = 2 << 20; // bytes; the viewer lays out all of it at once

std::string take_text(xmlChar* text)
{
    const std::string copy = text ? reinterpret_cast<const char*>(text) : "";
    xmlFree(text);
    return copy;
}

const xmlChar* as_xml(const char* text)
{
    return reinterpret_cast<const xmlChar*>(text);
}

std::string attribute(xmlNode* node, const char* name)
{
    return take_text(xmlGetProp(node, as_xml(name)));
}

void set_or_remove(xmlNode* node, const char* name, const std::string& value)
{
    if (value.empty())
        xmlUnsetProp(node, as_xml(name));
    else
        xmlSetProp(node, as_xml(name), as_xml(value.c_str()));
}

bool is_one_of(const xmlNode* node, std::initializer_list<const char*> names)
{
    const char* own = reinterpret_cast<const char*>(node->name);
    return std::ranges::any_of(names, [&](const char* name) { return strcasecmp(own, name) == 0; });
}

std::string known_link(const std::string& address)
{
    static constexpr std::array known{"http://", "https://", "mailto:", "heskcmd://"};
    const bool good = std::ranges::any_of(
        known, [&](std::string_view start) { return strncasecmp(address.c_str(), start.data(), start.size()) == 0; });
    return good ? address : std::string();
}

// Handlers of events, whatever they are called.
void remove_handlers(xmlNode* node)
{
    for (xmlAttr* own = node->properties; own;) {
        xmlAttr* next = own->next;
        if (strncasecmp(reinterpret_cast<const char*>(own->name), "on", 2) == 0)
            xmlRemoveProp(own);
        own = next;
    }
}

std::vector<xmlNode*> all_elements(xmlNode* root)
{
    std::vector<xmlNode*> found;
    for (xmlNode* node = root; node;) {
        if (node->type == XML_ELEMENT_NODE)
            found.push_back(node);
        if (node->type == XML_ELEMENT_NODE && node->children) {
            node = node->children;
            continue;
        }
        while (node && node != root && !node->next)
            node = node->parent;
        node = node && node != root ? node->next : nullptr;
    }
    return found;
}

} // namespace

std::string make_page_stand_alone(const std::string& html, const std::string& address,
                                  const std::function<std::string(const std::string& picture)>& fetch,
                                  const char* encoding)
{
    if (html.size() > kLongestPage)
        return {};
    const int options = HTML_PARSE_NONET | HTML_PARSE_NOERROR | HTML_PARSE_NOWARNING | HTML_PARSE_RECOVER;
    const std::unique_ptr<xmlDoc, decltype(&xmlFreeDoc)> page(
        htmlReadMemory(html.data(), int(html.size()), address.c_str(), encoding, options), xmlFreeDoc);
    xmlNode* root = page ? xmlDocGetRootElement(page.get()) : nullptr;
    if (!root)
        return {};

    const auto whole = [&](const std::string& link) {
        return take_text(xmlBuildURI(as_xml(link.c_str()), as_xml(address.c_str())));
    };
    int pictures = 0;
    std::vector<xmlNode*> unwanted;
    for (xmlNode* node : all_elements(root)) {
        remove_handlers(node);
        if (is_one_of(node, {"script", "iframe", "frame", "object", "embed", "applet", "link", "base", "meta"}))
            unwanted.push_back(node);
        else if (is_one_of(node, {"img"}))
            set_or_remove(node, "src", ++pictures <= kMostPictures ? fetch(whole(attribute(node, "src"))) : "");
        if (const std::string link = attribute(node, "href"); !link.empty() && !link.starts_with('#'))
            set_or_remove(node, "href", known_link(whole(link)));
        if (const std::string target = attribute(node, "action"); !target.empty())
            set_or_remove(node, "action", known_link(whole(target)));
        set_or_remove(node, "background", "");
    }
    // One may stand within another: the inner ones go first.
    for (auto node = unwanted.rbegin(); node != unwanted.rend(); ++node) {
        xmlUnlinkNode(*node);
        xmlFreeNode(*node);
    }

    htmlSetMetaEncoding(page.get(), as_xml("UTF-8"));
    xmlOutputBuffer* output = xmlAllocOutputBuffer(nullptr); // without an encoder the text stays UTF-8
    if (!output)
        return {};
    htmlDocContentDumpFormatOutput(output, page.get(), "UTF-8", 0);
    const std::string text(reinterpret_cast<const char*>(xmlOutputBufferGetContent(output)),
                           xmlOutputBufferGetSize(output));
    xmlOutputBufferClose(output);
    return text;
}
