#include "ostro/store/message_store.h"

#include "ostro/store/xml_files.h"
#include "ostro/tracking/message_tracker.h"
#include "ostro/util/utilities.h"
#include "platform/settings/settings_lock.h"
#include "platform/toolbox/text.h"

#include <algorithm>

namespace MVXHESK
{

namespace
{

constexpr uint64_t kStepsForAll = 1'000'000; // of all messages in one look: a second at worst

std::vector<pugi::xml_node> all_messages(const pugi::xml_document& document)
{
    const pugi::xml_object_range messages = document.child("messages").children("message");
    return {messages.begin(), messages.end()};
}

template <class Wanted>
MessageList copy_where(const std::vector<pugi::xml_node>& messages, Wanted&& wanted)
{
    MessageList list;
    for (const pugi::xml_node message : messages)
        if (wanted(message))
            list.Add(message);
    return list;
}

} // namespace

std::wstring CMsgXMLHandler::GetStorePath() const
{
    return path_below(m_folder, L"Messages.xml");
}

bool CMsgXMLHandler::StoreExists() const
{
    return FileExists(GetStorePath());
}

std::wstring CMsgXMLHandler::MakeContentPath(const std::string& relative) const
{
    return path_below(m_folder, utf8_to_wide(relative));
}

const pugi::xml_document* CMsgXMLHandler::LoadStore()
{
    if (!StoreExists())
        return m_document.get();
    if (!m_document)
        m_document = std::make_unique<pugi::xml_document>();
    LoadXmlFile(*m_document, GetStorePath());
    return m_document.get();
}

MessageList CMsgXMLHandler::GetMessages(const std::string& type, bool apply_filter, const std::string& context,
                                        const pugi::xml_document* document)
{
    if (!document)
        document = LoadedStore();
    if (!document)
        return {};
    const SettingsLock settings_are_read_once;
    ConditionSteps steps(kStepsForAll);
    return copy_where(all_messages(*document), [&](pugi::xml_node message) {
        if (!type.empty() && GetMessageType(message) != type)
            return false;
        if (!apply_filter)
            return context.empty() || MessageMatchesContext(message, context);
        return m_filter.IsForNow(message, steps) && MessageMatchesContext(message, context);
    });
}

MessageList CMsgXMLHandler::GetPushMessages(PushKind kind, bool apply_filter, const std::wstring& tracking_key)
{
    static constexpr const char* names[] = {"None", "Bubble", "Popup", "Custom"};
    const pugi::xml_document* document = LoadedStore();
    if (!document || size_t(kind) >= std::size(names))
        return {};
    std::vector<pugi::xml_node> messages = all_messages(*document);
    std::erase_if(messages, [&](pugi::xml_node message) {
        return GetAttributeText(message, "pushdisplaytype") != names[size_t(kind)];
    });
    if (!apply_filter)
        return copy_where(messages, [](pugi::xml_node) { return true; });

    const SettingsLock settings_are_read_once;
    ConditionSteps steps(kStepsForAll);
    WMsgTracker tracker;
    tracker.SetBaseKey(tracking_key);
    std::ranges::stable_sort(messages, {}, GetPriority);
    return copy_where(messages, [&](pugi::xml_node message) {
        const std::wstring id = utf8_to_wide(GetMessageId(message));
        return m_filter.IsForNow(message, steps) && !tracker.HasActivity(id, L"", L"Click") &&
               !tracker.IsDoNotDisplay(id);
    });
}

MessageList CMsgXMLHandler::SelectByAttribute(const MessageList& list, const char* name, const std::string& value)
{
    return copy_where({list.begin(), list.end()}, [&](pugi::xml_node message) {
        return message.attribute(name) && GetAttributeText(message, name) == value;
    });
}

MessageList CMsgXMLHandler::SelectByContext(const MessageList& list, const std::string& context)
{
    return copy_where({list.begin(), list.end()},
                      [&](pugi::xml_node message) { return MessageMatchesContext(message, context); });
}

std::optional<std::string> CMsgXMLHandler::GetContentAttribute(pugi::xml_node message, const std::string& type,
                                                               const char* name)
{
    for (const pugi::xml_node contents : message.children("contents"))
        for (const pugi::xml_node content : contents.children("content"))
            if (content.attribute(name) && GetAttributeText(content, "type") == type)
                return GetAttributeText(content, name);
    return {};
}

std::optional<std::string> CMsgXMLHandler::GetMainContentAttribute(pugi::xml_node message, const char* name)
{
    for (const char* type : {"body", "detail"})
        if (GetContentAttribute(message, type, "localpath"))
            return GetContentAttribute(message, type, name);
    return {};
}

} // namespace MVXHESK
