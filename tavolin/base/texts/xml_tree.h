#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

class TNxStringUTF8;

// One element of a small XML file. All text is UTF-8.
class XmlElement
{
public:
    using Children = std::vector<std::unique_ptr<XmlElement>>;

    explicit XmlElement(std::string elementName) : name(std::move(elementName)) {}

    const std::string& Attribute(const std::string& attribute) const; // empty when it is missing
    const XmlElement* FirstChildNamed(const std::string& child) const;
    std::vector<const XmlElement*> ChildrenNamed(const std::string& child) const;
    XmlElement& AddChild(std::unique_ptr<XmlElement> child);

    std::string name;
    std::string text; // without line feeds and tabs
    std::map<std::string, std::string> attributes;
    Children children; // in the order of the document
};

using XmlAttributes = std::map<std::string, std::string>;

// What happens while a file is read; each may be missing.
struct XmlHandlers {
    std::function<void(const std::string& name, const XmlAttributes& attributes)> elementStart;
    std::function<void(const std::string& name)> elementEnd;
    std::function<void(const std::string& text)> characters;
    std::function<bool()> finished; // true: nothing more is wanted
    uint64_t* line = nullptr;       // takes the line of each element that starts
};

// The files' own declarations do not count.
enum class XmlEncoding { Latin1, Utf8 };

class XmlTreeReader
{
public:
    // False when the file cannot be read or is damaged; what stands before the damage has been handled.
    static bool ParseFile(const TNxStringUTF8& path, XmlEncoding encoding, const XmlHandlers& handlers);

    bool Load(const TNxStringUTF8& path);

    // Null before the first file. After a damaged file, what could be read.
    const XmlElement* Root() const { return m_root.get(); }

private:
    std::unique_ptr<XmlElement> m_root;
};

// "&amp;", "&lt;", "&gt;", "&apos;" and "&quot;", each replaced everywhere in this order.
void xml_replace_entities(std::string& text, bool encode);
