#pragma once

#include <memory>
#include <pugixml.hpp>
#include <string>
#include <vector>

// How an exchange or the handling of a file ended.
struct MsgResult {
    enum Code { success = 0, no_response = 2, no_xml_service = 3, invalid_xml = 4, not_extracted = 5 };

    int code = success;
    std::wstring detail;

    explicit operator bool() const { return code == success; }
    std::wstring GetErrorText() const;
};

// XML files of the service. Whatever prefixes a file uses for the service's two namespaces, in memory the elements of
// messages have none and those of workflows have "wm", so that plain paths select them.
inline constexpr const char* kMessagesNamespace = "urn:ostro:dynamic-messages";
inline constexpr const char* kWorkflowNamespace = "urn:ostro:workflow-messages";

MsgResult OpenXmlFile(std::unique_ptr<pugi::xml_document>& document, const std::wstring& path);
MsgResult LoadXmlFile(pugi::xml_document& document, const std::wstring& path); // a bad file leaves what was loaded
MsgResult LoadXmlText(pugi::xml_document& document, const std::string& text);  // the same for a text
MsgResult SaveXmlFile(const pugi::xml_document& document, const std::wstring& path); // over a read-only file, too
// Takes a copy of the root; without one there is a document and no file.
MsgResult CreateXmlFile(pugi::xml_node root, const std::wstring& path, std::unique_ptr<pugi::xml_document>& document);

// Paths of this program's own; those of a server are conditions. What cannot be read selects nothing.
pugi::xpath_node select_first(pugi::xml_node node, const std::string& path);
std::string GetNodeText(pugi::xml_node node, const std::string& path);
void SetNodeText(pugi::xml_node node, const std::string& path, const char* text);

int SplitList(const std::string& text, const std::string& delimiters, std::vector<std::string>& list); // how many came
std::string AppendQueryParameter(const std::string& address, const std::string& name, const std::string& value);
