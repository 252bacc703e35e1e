#include "tavolin/base/binding/xml_file.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/base/binding/xml_document.h"

#include <algorithm>
#include <map>

namespace DataBinding
{
namespace
{

// Pieces between separators; separators between quotes belong to a piece, and empty pieces do not count.
std::vector<std::string> split_quoted(std::string_view text, std::string_view separators)
{
    std::vector<std::string> pieces(1);
    char quote = 0;
    for (const char character : text) {
        if (character == '\'' || character == '"')
            quote = quote == character ? 0 : quote ? quote : character;
        if (!quote && separators.find(character) != separators.npos)
            pieces.emplace_back();
        else
            pieces.back() += character;
    }
    std::erase(pieces, "");
    return pieces;
}

// A step such as "name[@a='x'][@b]": the element's name and what its attributes must be. An attribute without a value
// may have any.
struct Step {
    explicit Step(const std::string& text)
    {
        const size_t tests = std::min(text.find('['), text.size());
        name = text.substr(0, tests);
        for (const std::string& test : split_quoted(std::string_view(text).substr(tests), "[]")) {
            const size_t equals = test.find('=');
            const std::string attribute =
                test.substr(1, equals == test.npos ? test.npos : std::max<size_t>(equals, 1) - 1);
            const bool quoted = equals != test.npos && test.size() >= equals + 3;
            attributes[attribute] =
                quoted ? std::optional(test.substr(equals + 2, test.size() - equals - 3)) : std::nullopt;
        }
    }

    bool Matches(const pugi::xml_node& element) const
    {
        return std::ranges::all_of(attributes, [&](const auto& test) {
            const pugi::xml_attribute attribute = element.attribute(test.first.c_str());
            return attribute && (!test.second || *test.second == attribute.value());
        });
    }

    std::string name;
    std::map<std::string, std::optional<std::string>> attributes;
};

pugi::xml_node find_or_create_child(pugi::xml_node parent, const Step& step)
{
    for (pugi::xml_node child : parent.children(step.name.c_str()))
        if (step.Matches(child))
            return child;
    pugi::xml_node added = parent.append_child(step.name.c_str());
    for (const auto& [attribute, value] : step.attributes)
        added.append_attribute(attribute.c_str()).set_value(value.value_or("").c_str());
    return added;
}

pugi::xml_node find_or_create_element(pugi::xml_document& document, const std::string& path)
{
    if (path.size() < 2 || !path.starts_with('/') || path.ends_with('/'))
        return {};
    pugi::xml_node element = document;
    for (const std::string& step : split_quoted(path, "/"))
        element = find_or_create_child(element, Step(step));
    return element;
}

std::wstring text_of(const pugi::xpath_node& node)
{
    return utf8_to_w(node.attribute() ? node.attribute().value() : node.node().child_value());
}

// A path that is no path selects nothing.
pugi::xpath_node_set select(const pugi::xml_document& document, const std::wstring& path)
{
    try {
        return document.select_nodes(w_to_utf8(path).c_str());
    } catch (const pugi::xpath_exception&) {
        return {};
    }
}

} // namespace

struct XmlFile::Document {
    pugi::xml_document xml;
};

XmlFile::XmlFile(const std::wstring& path) : m_document(std::make_unique<Document>())
{
    read_xml_document(w_to_utf8(path), m_document->xml);
}

XmlFile::~XmlFile() = default;

bool XmlFile::Save(const std::wstring& path) const
{
    return write_xml_document(w_to_utf8(path), m_document->xml);
}

bool XmlFile::NodeExists(const std::wstring& path) const
{
    return !select(m_document->xml, path).empty();
}

std::optional<std::wstring> XmlFile::GetText(const std::wstring& relativePath) const
{
    const pugi::xpath_node_set nodes = select(m_document->xml, join_xml_path(m_base_path, relativePath));
    return nodes.empty() ? std::nullopt : std::optional(text_of(nodes.first()));
}

std::optional<std::vector<std::wstring>> XmlFile::GetList(const std::wstring& relativePath) const
{
    std::vector<std::wstring> texts;
    for (const pugi::xpath_node& node : select(m_document->xml, join_xml_path(m_base_path, relativePath)))
        texts.push_back(text_of(node));
    return texts;
}

bool XmlFile::SetText(const std::wstring& path, const std::wstring& text)
{
    std::string elementPath = w_to_utf8(path);
    std::string attribute;
    if (xpath_selects_attribute(path)) {
        const size_t step = elementPath.rfind('/');
        attribute = elementPath.substr(step + 2);
        elementPath.resize(step);
    }
    pugi::xml_node element = find_or_create_element(m_document->xml, elementPath);
    if (!element)
        return false;
    const std::string value = w_to_utf8(text);
    if (attribute.empty())
        return element.text().set(value.c_str());
    if (!element.attribute(attribute.c_str()))
        element.append_attribute(attribute.c_str());
    return element.attribute(attribute.c_str()).set_value(value.c_str());
}

bool XmlFile::SetList(const std::wstring& path, const std::wstring& itemName, const std::vector<std::wstring>& items)
{
    pugi::xml_node element = find_or_create_element(m_document->xml, w_to_utf8(path));
    if (!element)
        return false;
    element.remove_children();
    for (const std::wstring& item : items)
        element.append_child(w_to_utf8(itemName).c_str()).text().set(w_to_utf8(item).c_str());
    return true;
}

std::wstring join_xml_path(const std::wstring& base, const std::wstring& relative)
{
    const size_t baseEnd = base.find_last_not_of(L'/');
    const size_t relativeStart = relative.find_first_not_of(L'/');
    if (baseEnd == base.npos)
        return relative;
    if (relativeStart == relative.npos)
        return base;
    return base.substr(0, baseEnd + 1) + L'/' + relative.substr(relativeStart);
}

bool xpath_selects_attribute(const std::wstring& path)
{
    const size_t step = path.rfind(L'/');
    return step != path.npos && step + 1 < path.size() && path[step + 1] == L'@' && !path.ends_with(L']');
}

} // namespace DataBinding
