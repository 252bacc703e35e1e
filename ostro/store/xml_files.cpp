#include "ostro/store/xml_files.h"

#include "platform/toolbox/paths.h"
#include "platform/toolbox/replace_file.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <sstream>

namespace
{

// A file may come from a server that wants to hold the program up. So it has a size in every direction, far beyond
// what messages need.
constexpr uintmax_t kLargestFile = 16 << 20; // bytes; in memory they take up to twenty times as much
constexpr int kDeepest = 50;                // elements within each other
constexpr int kMostElements = 20'000;
constexpr int kMostAttributes = 100; // of one element
constexpr size_t kLongestId = 259;   // characters; the painter's settings keep it

class SizeCheck : public pugi::xml_tree_walker
{
public:
    bool for_each(pugi::xml_node& node) override
    {
        const auto attributes = node.attributes();
        m_elements += node.type() == pugi::node_element;
        return depth() < kDeepest && m_elements <= kMostElements &&
               std::distance(attributes.begin(), attributes.end()) <= kMostAttributes &&
               utf8_to_wide(node.attribute("id").value()).size() <= kLongestId;
    }

private:
    int m_elements = 0;
};

// The namespace that a prefix stands for at `node`; an empty prefix is the default.
std::string find_namespace(pugi::xml_node node, const std::string& prefix)
{
    const std::string name = prefix.empty() ? "xmlns" : "xmlns:" + prefix;
    for (; node; node = node.parent())
        if (const pugi::xml_attribute declaration = node.attribute(name.c_str()))
            return declaration.value();
    return {};
}

class NameCollector : public pugi::xml_tree_walker
{
public:
    bool for_each(pugi::xml_node& node) override
    {
        const std::string name = node.name();
        const size_t colon = name.find(':');
        const std::string space = find_namespace(node, colon == std::string::npos ? "" : name.substr(0, colon));
        const std::string local = name.substr(colon + 1); // the whole name when there is no colon
        if (space == kMessagesNamespace)
            names.emplace_back(node, local);
        else if (space == kWorkflowNamespace)
            names.emplace_back(node, "wm:" + local);
        return true;
    }

    std::vector<std::pair<pugi::xml_node, std::string>> names;
};

void remove_declarations(pugi::xml_node node)
{
    for (pugi::xml_attribute attribute = node.first_attribute(); attribute;) {
        const pugi::xml_attribute next = attribute.next_attribute();
        const bool ours =
            !std::strcmp(attribute.value(), kMessagesNamespace) || !std::strcmp(attribute.value(), kWorkflowNamespace);
        if (ours && std::strncmp(attribute.name(), "xmlns", 5) == 0)
            node.remove_attribute(attribute);
        attribute = next;
    }
}

void use_own_prefixes(pugi::xml_document& document)
{
    NameCollector collector;
    document.traverse(collector);
    if (collector.names.empty())
        return;
    for (auto& [node, name] : collector.names) {
        node.set_name(name.c_str());
        remove_declarations(node);
    }
    pugi::xml_node root = document.document_element();
    remove_declarations(root);
    root.prepend_attribute("xmlns:wm") = kWorkflowNamespace;
    if (!root.attribute("xmlns"))
        root.prepend_attribute("xmlns") = kMessagesNamespace;
}

MsgResult accept(pugi::xml_document& document, pugi::xml_document& loaded, const pugi::xml_parse_result& parsed)
{
    SizeCheck size;
    if (!parsed || !loaded.document_element() || !loaded.traverse(size))
        return {MsgResult::invalid_xml, {}};
    use_own_prefixes(loaded);
    document = std::move(loaded);
    return {};
}

} // namespace

std::wstring MsgResult::GetErrorText() const
{
    static constexpr std::pair<int, const wchar_t*> texts[] = {
        {success, L""},
        {no_response, L"No response from server"},
        {no_xml_service, L"Error using MSXML2"},
        {invalid_xml, L"Response is invalid XML"},
        {not_extracted, L"Error extracting messages"},
    };
    if (code == success)
        return {};
    const auto found = std::ranges::find(texts, code, [](const auto& text) { return text.first; });
    const std::wstring text = found == std::end(texts) ? L"Uknown error occured" : found->second;
    return detail.empty() ? text : text + L" - " + detail;
}

MsgResult OpenXmlFile(std::unique_ptr<pugi::xml_document>& document, const std::wstring& path)
{
    document = std::make_unique<pugi::xml_document>();
    return LoadXmlFile(*document, path);
}

MsgResult LoadXmlFile(pugi::xml_document& document, const std::wstring& path)
{
    std::error_code error;
    const uintmax_t size = std::filesystem::file_size(to_path(path), error);
    if (error || size > kLargestFile)
        return {MsgResult::invalid_xml, {}};
    pugi::xml_document loaded;
    return accept(document, loaded,
                  loaded.load_file(to_path(path).c_str(), pugi::parse_default | pugi::parse_comments));
}

MsgResult LoadXmlText(pugi::xml_document& document, const std::string& text)
{
    pugi::xml_document loaded;
    return accept(document, loaded, loaded.load_buffer(text.data(), text.size()));
}

MsgResult SaveXmlFile(const pugi::xml_document& document, const std::wstring& path)
{
    std::ostringstream text;
    document.save(text, "  ", pugi::format_default, pugi::encoding_utf8);
    const std::string bytes = text.str();
    std::error_code error;
    std::filesystem::permissions(to_path(path), std::filesystem::perms::owner_write, std::filesystem::perm_options::add,
                                 error);
    FileReplacement file(to_path(path));
    file.Write({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
    return {file.Finish() ? MsgResult::success : MsgResult::invalid_xml, {}};
}

MsgResult CreateXmlFile(pugi::xml_node root, const std::wstring& path, std::unique_ptr<pugi::xml_document>& document)
{
    document = std::make_unique<pugi::xml_document>();
    if (!root)
        return {};
    pugi::xml_node declaration = document->append_child(pugi::node_declaration);
    declaration.append_attribute("version") = "1.0";
    declaration.append_attribute("encoding") = "utf-8";
    document->append_copy(root);
    return SaveXmlFile(*document, path);
}

pugi::xpath_node select_first(pugi::xml_node node, const std::string& path)
{
    try {
        return node.select_node(path.c_str());
    } catch (const pugi::xpath_exception&) {
        return {};
    }
}

std::string GetNodeText(pugi::xml_node node, const std::string& path)
{
    const pugi::xpath_node found = select_first(node, path);
    static const pugi::xpath_query whole_text("string(.)");
    return found ? whole_text.evaluate_string(found) : std::string();
}

void SetNodeText(pugi::xml_node node, const std::string& path, const char* text)
{
    pugi::xpath_node found = select_first(node, path);
    if (!found || !text)
        return;
    if (pugi::xml_attribute attribute = found.attribute()) {
        attribute.set_value(text);
        return;
    }
    found.node().remove_children();
    found.node().text().set(text);
}

int SplitList(const std::string& text, const std::string& delimiters, std::vector<std::string>& list)
{
    static constexpr const char* blanks = " \t\r\n\f\v";
    int count = 0;
    for (size_t start = 0; (start = text.find_first_not_of(delimiters, start)) != std::string::npos; ++count) {
        const size_t end = std::min(text.find_first_of(delimiters, start), text.size());
        std::string piece = text.substr(start, end - start);
        piece.erase(0, std::min(piece.find_first_not_of(blanks), piece.size()));
        piece.resize(piece.find_last_not_of(blanks) + 1);
        list.push_back(piece);
        start = end;
    }
    return count;
}

std::string AppendQueryParameter(const std::string& address, const std::string& name, const std::string& value)
{
    return address + (address.find('?') == std::string::npos ? "?" : "&") + name + "=" + value;
}
