#pragma once

#include "ostro/store/message_filter.h"

#include <memory>
#include <optional>
#include <pugixml.hpp>
#include <string>
#include <vector>

namespace MVXHESK
{

// Messages that a query found: copies in a document of their own, which outlive the store's next load.
class MessageList
{
public:
    MessageList() : m_document(std::make_shared<pugi::xml_document>()) { m_document->append_child("messages"); }

    void Add(pugi::xml_node message) { m_messages.push_back(m_document->first_child().append_copy(message)); }

    size_t size() const { return m_messages.size(); }
    bool empty() const { return m_messages.empty(); }
    pugi::xml_node operator[](size_t index) const { return m_messages[index]; }
    auto begin() const { return m_messages.begin(); }
    auto end() const { return m_messages.end(); }

private:
    std::shared_ptr<pugi::xml_document> m_document;
    std::vector<pugi::xml_node> m_messages;
};

enum class PushKind { none = 0, bubble = 1, popup = 2, custom = 3 };

// The messages that the server delivered: "Messages.xml" in a folder, beside the pages and pictures that it names.
// Whoever reads sees the file as it was at the last load. For the UI thread.
class CMsgXMLHandler
{
public:
    void SetFolder(const std::wstring& folder) { m_folder = folder; }
    const std::wstring& GetFolder() const { return m_folder; }
    std::wstring GetStorePath() const;
    bool StoreExists() const;
    std::wstring MakeContentPath(const std::string& relative) const; // empty for what lies outside the folder

    // Null while there never was a file. A damaged file leaves what was loaded before.
    const pugi::xml_document* LoadStore();
    const pugi::xml_document* GetStore() const { return m_document.get(); }

    // An empty type means all. The filter leaves out what isn't meant for this computer, is over, or has no id.
    MessageList GetMessages(const std::string& type, bool apply_filter, const std::string& context = {},
                            const pugi::xml_document* document = nullptr);
    // By priority, the lowest number first. The filter also leaves out what was clicked or is not to be shown again.
    MessageList GetPushMessages(PushKind kind, bool apply_filter, const std::wstring& tracking_key);

    static MessageList SelectByAttribute(const MessageList& list, const char* name, const std::string& value);
    static MessageList SelectByContext(const MessageList& list, const std::string& context);

    // Of a message's files; the main one is its "body", or else its "detail".
    static std::optional<std::string> GetContentAttribute(pugi::xml_node message, const std::string& type,
                                                          const char* name);
    static std::optional<std::string> GetMainContentAttribute(pugi::xml_node message, const char* name);

    CMsgFilter& GetFilter() { return m_filter; }

private:
    const pugi::xml_document* LoadedStore() { return m_document ? m_document.get() : LoadStore(); }

    std::unique_ptr<pugi::xml_document> m_document;
    std::wstring m_folder;
    CMsgFilter m_filter;
};

} // namespace MVXHESK
