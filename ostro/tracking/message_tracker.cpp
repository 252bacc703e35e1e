#include "ostro/tracking/message_tracker.h"

#include "ostro/util/utilities.h"
#include "platform/settings/settings_lock.h"

#include <algorithm>
#include <ctime>

namespace MVXHESK
{

namespace
{

constexpr uint32_t kLayoutVersion = 2;
constexpr size_t kLongestText = 259;
constexpr const wchar_t* kCustomData = L"CustomData";

std::vector<std::wstring> subkeys(const std::wstring& path)
{
    const std::optional<SettingsKey> key = SettingsKey::Open(HKEY_CURRENT_USER, path);
    return key ? key->SubkeyNames() : std::vector<std::wstring>();
}

std::wstring read_text(const std::wstring& path, const std::wstring& name)
{
    const std::wstring text = ReadString(HKEY_CURRENT_USER, path, name);
    return text.size() <= kLongestText ? text : std::wstring();
}

std::map<std::wstring, std::wstring> read_custom_data(const std::wstring& path)
{
    std::map<std::wstring, std::wstring> data;
    if (const std::optional<SettingsKey> key = SettingsKey::Open(HKEY_CURRENT_USER, path))
        for (const std::wstring& name : key->ValueNames())
            data[name] = read_text(path, name);
    return data;
}

CMsgTrackingSource read_source(const std::wstring& path, const std::wstring& name)
{
    CMsgTrackingSource source{name, {}};
    for (const std::wstring& type : subkeys(path + L"\\" + name))
        if (const auto count = ReadDword(HKEY_CURRENT_USER, path + L"\\" + name + L"\\" + type, L"Count"))
            source.counts[type] = int32_t(*count);
    return source;
}

CMsgTrackingInfo read_message(const std::wstring& path)
{
    CMsgTrackingInfo info{read_text(path, L"firsttimestamp"), read_custom_data(path + L"\\" + kCustomData), {}};
    for (const std::wstring& source : subkeys(path))
        if (source != kCustomData)
            info.sources.push_back(read_source(path, source));
    return info;
}

std::wstring wrapped(const std::wstring& element, const std::wstring& content)
{
    return content.empty() ? L"" : L"<" + element + L">" + content + L"</" + element + L">";
}

std::wstring data_element(const std::wstring& message, const CMsgTrackingInfo& info)
{
    std::wstring items;
    for (const auto& [name, value] : info.custom_data)
        items += L"<item name=\"" + name + L"\" value=\"" + value + L"\" />";
    if (items.empty() && info.first_timestamp.empty())
        return {};
    return L"<trackingdata id=\"" + message + L"\" timestamp=\"" + info.first_timestamp + L"\" >" + items +
           L"</trackingdata>";
}

// How often each message had one kind of event from one source.
struct TrackingActivity {
    std::wstring source, type;
    std::map<std::wstring, int32_t> counts;

    std::wstring Element() const
    {
        std::wstring list;
        for (const auto& [message, count] : counts)
            if (count > 0)
                list += message + L"-" + std::to_wstring(count) + L";";
        if (list.empty())
            return {};
        return L"<trackingactivity source=\"" + source + L"\" type=\"" + type + L"\" ><![CDATA[ " + list +
               L" ]]></trackingactivity>";
    }
};

std::vector<TrackingActivity> activities(const std::map<std::wstring, CMsgTrackingInfo>& messages)
{
    std::vector<TrackingActivity> list;
    for (const auto& [message, info] : messages)
        for (const CMsgTrackingSource& source : info.sources)
            for (const auto& [type, count] : source.counts) {
                const std::pair event(source.name, type);
                auto place = std::ranges::find(list, event, [](const TrackingActivity& activity) {
                    return std::pair(activity.source, activity.type);
                });
                if (place == list.end())
                    place = list.insert(place, {source.name, type, {}});
                place->counts[message] += count;
            }
    return list;
}

} // namespace

void WMsgTracker::SetBaseKey(const std::wstring& path)
{
    WTracker::SetBaseKey(path);
    const SettingsLock lock;
    if (ReadDword(HKEY_CURRENT_USER, Key(), L"Version").value_or(1) >= kLayoutVersion)
        return;
    if (Load())
        Commit();
    WriteDword(HKEY_CURRENT_USER, Key(), L"Version", kLayoutVersion);
}

bool WMsgTracker::Load()
{
    m_pending.clear();
    if (!SettingsKey::Open(HKEY_CURRENT_USER, Key()))
        return false;
    for (const std::wstring& message : subkeys(Key()))
        m_pending[message] = read_message(Key(message));
    return true;
}

std::wstring WMsgTracker::BuildRequest()
{
    const SettingsLock lock;
    Load();
    std::wstring data, activity;
    for (const auto& [message, info] : m_pending)
        data += data_element(message, info);
    for (const TrackingActivity& one : activities(m_pending))
        activity += one.Element();
    return L"<request version=\"2\" type=\"message_tracking\">\n<messagetracking>" +
           wrapped(L"trackingdatalist", data) + wrapped(L"trackingactivitylist", activity) +
           L"</messagetracking>\n</request>\n";
}

void WMsgTracker::Commit()
{
    const SettingsLock lock;
    for (const auto& [message, info] : m_pending) {
        DeleteValueIfKeyExists(HKEY_CURRENT_USER, Key(message), L"firsttimestamp");
        if (std::optional<SettingsKey> key = SettingsKey::Open(HKEY_CURRENT_USER, Key(message)))
            key->RemoveTree(kCustomData);
        for (const CMsgTrackingSource& source : info.sources)
            for (const auto& [type, reported] : source.counts) {
                // What happened since the report stays counted.
                const std::wstring key = Key(message) + L"\\" + source.name + L"\\" + type;
                const uint32_t count = ReadDword(HKEY_CURRENT_USER, key, L"Count").value_or(0);
                if (reported != 0)
                    WriteDword(HKEY_CURRENT_USER, key, L"Count", count - uint32_t(reported));
            }
    }
    m_pending.clear();
}

void WMsgTracker::TrackEvent(const std::wstring& message, const std::wstring& source, const std::wstring& type)
{
    const SettingsLock lock;
    const std::wstring key = Key(message);
    if (read_text(key, L"firsttimestamp").empty())
        WriteString(HKEY_CURRENT_USER, key, L"firsttimestamp", std::to_wstring(std::time(nullptr)));
    std::wstring event = key;
    for (const std::wstring* part : {&source, &type}) {
        if (part->empty())
            break;
        event += L"\\" + *part;
    }
    raise_count(event, L"Count");
    raise_count(event, L"Totals");
    raise_count(key, L"Totals");
}

bool WMsgTracker::HasActivity(const std::wstring& message, const std::wstring& source, const std::wstring& type) const
{
    const std::vector<std::wstring> sources =
        source.empty() ? subkeys(Key(message)) : std::vector<std::wstring>{source};
    return std::ranges::any_of(sources, [&](const std::wstring& one) {
        return ReadDword(HKEY_CURRENT_USER, Key(message) + L"\\" + one + L"\\" + type, L"Totals").value_or(0) != 0;
    });
}

void WMsgTracker::SetCustomData(const std::wstring& message, const std::wstring& name, const std::wstring& value)
{
    WriteString(HKEY_CURRENT_USER, Key(message) + L"\\" + kCustomData, name, value);
}

void WMsgTracker::SetDoNotDisplay(const std::wstring& message)
{
    WriteString(HKEY_CURRENT_USER, m_base_key + L"\\msg\\" + message, L"DNDFlag", L"1");
}

bool WMsgTracker::IsDoNotDisplay(const std::wstring& message) const
{
    const std::optional<SettingsKey> key = SettingsKey::Open(HKEY_CURRENT_USER, m_base_key + L"\\msg\\" + message);
    return key && key->ReadText(L"DNDFlag") == L"1";
}

} // namespace MVXHESK
