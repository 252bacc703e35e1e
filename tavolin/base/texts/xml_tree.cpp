#include "tavolin/base/texts/xml_tree.h"

#include "nxcore/files/file.h"
#include "tavolin/base/texts/xml_place.h"

#include <algorithm>
#include <cinttypes>
#include <cstdio>
#include <memory>

namespace
{

struct Parse {
    const XmlHandlers& handlers;
    XML_Parser parser;
    bool stopped = false;

    void StopWhenFinished()
    {
        if (!stopped && handlers.finished && handlers.finished()) {
            stopped = true;
            XML_StopParser(parser, XML_FALSE);
        }
    }
};

// Names that come twice keep their first value.
XmlAttributes xml_attributes_to_map(const XML_Char** pairs)
{
    XmlAttributes attributes;
    for (; *pairs; pairs += 2)
        attributes.emplace(pairs[0], pairs[1]);
    return attributes;
}

void element_start(void* data, const XML_Char* name, const XML_Char** attributes)
{
    Parse& parse = *static_cast<Parse*>(data);
    if (parse.handlers.line)
        *parse.handlers.line = xml_place(parse.parser).line;
    if (parse.handlers.elementStart)
        parse.handlers.elementStart(name, xml_attributes_to_map(attributes));
    parse.StopWhenFinished();
}

void element_end(void* data, const XML_Char* name)
{
    Parse& parse = *static_cast<Parse*>(data);
    if (parse.handlers.elementEnd)
        parse.handlers.elementEnd(name);
    parse.StopWhenFinished();
}

void characters(void* data, const XML_Char* text, int length)
{
    Parse& parse = *static_cast<Parse*>(data);
    if (parse.handlers.characters)
        parse.handlers.characters(std::string(text, size_t(length)));
}

void replace_all(std::string& text, std::string_view what, std::string_view with)
{
    for (size_t at = 0; (at = text.find(what, at)) != text.npos; at += with.size())
        text.replace(at, what.size(), with);
}

} // namespace

const std::string& XmlElement::Attribute(const std::string& attribute) const
{
    static const std::string none;
    const auto found = attributes.find(attribute);
    return found == attributes.end() ? none : found->second;
}

const XmlElement* XmlElement::FirstChildNamed(const std::string& child) const
{
    const auto found = std::ranges::find(children, child, [](const auto& each) { return each->name; });
    return found == children.end() ? nullptr : found->get();
}

std::vector<const XmlElement*> XmlElement::ChildrenNamed(const std::string& child) const
{
    std::vector<const XmlElement*> found;
    for (const auto& each : children)
        if (each->name == child)
            found.push_back(each.get());
    return found;
}

XmlElement& XmlElement::AddChild(std::unique_ptr<XmlElement> child)
{
    return *children.emplace_back(std::move(child));
}

bool XmlTreeReader::ParseFile(const TNxStringUTF8& path, XmlEncoding encoding, const XmlHandlers& handlers)
{
    const std::unique_ptr<XML_ParserStruct, void (*)(XML_Parser)> parser(
        XML_ParserCreate(encoding == XmlEncoding::Utf8 ? "UTF-8" : "ISO-8859-1"), XML_ParserFree);
    const NxRef<INxFile> file = nx_file(path);
    if (!parser || file->SetPermission(kNxPermRead) != kNxGood || file->Open() != kNxGood)
        return false;
    Parse parse{handlers, parser.get()};
    XML_SetUserData(parser.get(), &parse);
    XML_SetElementHandler(parser.get(), element_start, element_end);
    XML_SetCharacterDataHandler(parser.get(), characters);

    constexpr uint32_t kBlock = 1 << 14;
    for (int32_t result = kNxGood; result == kNxGood;) {
        void* buffer = XML_GetBuffer(parser.get(), kBlock);
        uint32_t count = 0;
        result = buffer ? file->Read(buffer, kBlock, &count) : int32_t(kNxNoMemory);
        if (result != kNxGood && result != kNxEnd)
            return false;
        if (XML_ParseBuffer(parser.get(), int(count), result == kNxEnd) != XML_STATUS_OK) {
            if (!parse.stopped)
                std::fprintf(stderr, "%s:%" PRIu64 ": this file is damaged: %s\n", w_to_utf8(path).c_str(),
                             xml_place(parser.get()).line, XML_ErrorString(XML_GetErrorCode(parser.get())));
            return parse.stopped;
        }
    }
    return true;
}

bool XmlTreeReader::Load(const TNxStringUTF8& path)
{
    m_root.reset();
    std::vector<XmlElement*> open;
    XmlHandlers handlers;
    handlers.elementStart = [&](const std::string& name, const XmlAttributes& attributes) {
        auto element = std::make_unique<XmlElement>(name);
        element->attributes = attributes;
        XmlElement* added = element.get();
        if (open.empty())
            m_root = std::move(element);
        else
            open.back()->AddChild(std::move(element));
        open.push_back(added);
    };
    handlers.characters = [&](const std::string& text) { open.back()->text += text; };
    handlers.elementEnd = [&](const std::string&) {
        std::erase_if(open.back()->text, [](char character) { return character == '\n' || character == '\t'; });
        open.pop_back();
    };
    return ParseFile(path, XmlEncoding::Latin1, handlers);
}

void xml_replace_entities(std::string& text, bool encode)
{
    constexpr std::pair<std::string_view, std::string_view> kEntities[] = {
        {"&amp;", "&"}, {"&lt;", "<"}, {"&gt;", ">"}, {"&apos;", "'"}, {"&quot;", "\""}};
    for (const auto& [entity, character] : kEntities)
        replace_all(text, encode ? character : entity, encode ? entity : character);
}
