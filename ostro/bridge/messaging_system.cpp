#include "ostro/bridge/messaging_system.h"

#include "ostro/exchange/pages.h"
#include "ostro/ui/message_dialogs.h"
#include "ostro/util/utilities.h"
#include "platform/toolbox/paths.h"

#include <fstream>

namespace
{

const std::string kBody = "body";

// Answers for the core, but keeps to itself which computer and which customer this is.
class NamelessTokens : public WTokenValueProvider
{
public:
    explicit NamelessTokens(WHeskCoreBase* core) { SetNext(core); }
    std::optional<std::wstring> GetTokenValue(const std::wstring& name) override
    {
        for (const wchar_t* own : {L"HWID", L"VARNCUSTID", L"VARNSERVICETAG"})
            if (NameIs(name, own))
                return std::wstring();
        return AskNext(name);
    }
};

std::string opt_word(bool yes)
{
    return yes ? "opt-in" : "opt-out";
}

} // namespace

CMessagingSystem::CMessagingSystem(std::string authority, HttpClient::Limits limits)
    : m_authority(authority), m_limits(limits), m_data(std::move(authority), limits)
{
    m_tokens.SetProvider(this);
}

CMessagingSystem::~CMessagingSystem()
{
    forget_pages();
}

WHeskCoreBase& CMessagingSystem::CreateCore(const CoreTexts& texts)
{
    const double start = WHeskMFCUI::Now();
    m_core = &m_data.CreateCore(texts);
    set_page_source({texts.product_key, m_authority});
    m_core->GetUIService()->LogElapsed(start, "MS::CP elapsed time: %.3f seconds");
    return *m_core;
}

bool CMessagingSystem::LoadMessages()
{
    if (!m_core)
        return false;
    const double start = WHeskMFCUI::Now();
    m_data.Util().RefreshProductManifest();
    m_data.LoadMessageStore();
    m_data.StartRetrieval(false, false);
    m_core->GetUIService()->LogElapsed(start, "MD elapsed time: %.3f seconds");
    return true;
}

void CMessagingSystem::RecordLaunch(int point)
{
    if (m_core)
        m_core->RecordLaunch(point);
}

MVXHESK::MessageList CMessagingSystem::GetMessages(const std::string& type, bool apply_filter,
                                                   const std::string& context)
{
    return m_data.Store().GetMessages(type, apply_filter, context);
}

MVXHESK::MessageList CMessagingSystem::SelectMessages(const std::string& context)
{
    return MVXHESK::CMsgXMLHandler::SelectByContext(GetMessages("", true), context);
}

pugi::xml_node CMessagingSystem::FindMessage(const std::string& id)
{
    const pugi::xml_document* store = m_data.Store().GetStore();
    return store ? FindMessageById(*store, id) : pugi::xml_node();
}

std::optional<std::string> CMessagingSystem::GetContentAttributeById(const std::string& id, const std::string& type,
                                                                     const char* name)
{
    return MVXHESK::CMsgXMLHandler::GetContentAttribute(FindMessage(id), type, name);
}

std::optional<std::string> CMessagingSystem::GetMainContentAttributeById(const std::string& id, const char* name)
{
    return MVXHESK::CMsgXMLHandler::GetMainContentAttribute(FindMessage(id), name);
}

std::wstring CMessagingSystem::ResolveContentPath(const std::string& relative)
{
    return m_data.Store().MakeContentPath(relative);
}

std::wstring CMessagingSystem::GetMessageFolder(const std::string& id)
{
    const std::wstring path = ResolveContentPath(GetContentAttributeById(id, kBody, "localpath").value_or(""));
    return path.substr(0, path.rfind(L'/') + 1);
}

std::optional<std::string> CMessagingSystem::GetMessageBody(const std::string& type, size_t index)
{
    const MVXHESK::MessageList messages = GetMessages(type, false);
    if (index >= messages.size())
        return {};
    const pugi::xml_node body = messages[index].child("contents").find_child_by_attribute("content", "type", "body");
    std::string text = body.text().get();
    if (const std::wstring path = ResolveContentPath(GetAttributeText(body, "localpath"));
        text.empty() && !path.empty())
        std::getline(std::ifstream(to_path(path)) >> std::ws, text);
    return text.empty() ? std::nullopt : std::optional(text);
}

void CMessagingSystem::TrackEvent(const std::string& id, const std::wstring& source, const std::wstring& event)
{
    m_data.Tracker().TrackEvent(utf8_to_wide(id), source, event);
}

bool CMessagingSystem::HasTrackedActivity(const std::string& id, const std::wstring& source,
                                          const std::wstring& event) const
{
    return m_data.Tracker().HasActivity(utf8_to_wide(id), source, event);
}

void CMessagingSystem::SetDoNotDisplay(const std::string& id)
{
    m_data.Tracker().SetDoNotDisplay(utf8_to_wide(id));
}

void CMessagingSystem::OnMessageViewed(pugi::xml_node message)
{
    if (m_callback)
        m_callback->OnMessageViewed(message);
    if (const std::string id = GetMessageId(message); !id.empty())
        TrackEvent(id, L"Center", L"View");
}

int CMessagingSystem::GetJobState(const std::wstring& job) const
{
    CDimJobInfo info;
    info.SetJobId(job);
    info.SetBaseKey(m_core ? m_core->GetProductKey() : std::wstring());
    return info.LoadState();
}

std::wstring CMessagingSystem::GetHighPriorityIcon() const
{
    if (!m_core)
        return {};
    return ReadString(HKEY_LOCAL_MACHINE, m_core->GetProductKey() + L"\\ZRB\\Pages", L"HighPriorityIcon");
}

std::optional<std::string> CMessagingSystem::GetPolicyValue(const std::string& name) const
{
    return m_core ? m_core->GetSetting(name) : std::nullopt;
}

bool CMessagingSystem::SetPolicyValue(const std::string& name, const std::string& value)
{
    return m_core && m_core->SetSetting(name, value, false);
}

bool CMessagingSystem::SetOptIn(const Choices& choices)
{
    if (!m_core)
        return false;
    if (choices.messages && !GetOptIn().messages)
        ForgetCounts();
    // Each is written whatever became of the others: a no has to count.
    const bool messages = SetPolicyValue("communication_option", opt_word(choices.messages));
    const bool updates = SetPolicyValue("auto_update", opt_word(choices.updates));
    const bool kept = write_choices(m_core->GetProductKey(), choices);
    m_data.OnChoicesChanged();
    stop_unwanted_pages();
    return kept && messages && updates;
}

// What happened before the painter agreed counts as reported.
void CMessagingSystem::ForgetCounts()
{
    MVXHESK::WMsgTracker messages = m_data.Tracker();
    WFeatureTracker features;
    features.SetBaseKey(m_core->GetProductKey());
    for (WTracker* const tracker : {static_cast<WTracker*>(&messages), static_cast<WTracker*>(&features)}) {
        tracker->BuildRequest();
        tracker->Commit();
    }
}

Choices CMessagingSystem::GetOptIn() const
{
    if (!m_core)
        return {};
    const Choices own = read_choices(m_core->GetProductKey());
    return {own.messages && GetPolicyValue("communication_option") == opt_word(true),
            own.updates && GetPolicyValue("auto_update") == opt_word(true)};
}

std::optional<std::wstring> CMessagingSystem::GetTokenValue(const std::wstring& name)
{
    return NameIs(name, L"AppContext") ? std::optional(m_data.Util().GetAppContext()) : std::nullopt;
}

std::wstring CMessagingSystem::ExpandTokens(const std::wstring& address)
{
    if (!m_core)
        return address;
    const std::wstring text = m_tokens.ReplaceTokens(address);
    NamelessTokens nameless(m_core);
    WTokenReplacer replacer;
    replacer.SetProvider(&nameless);
    const std::wstring without_names = replacer.ReplaceTokens(text);
    if (GetOptIn().messages && is_same_server(wide_to_utf8(without_names), m_data.Util().ServerAddress()))
        return m_core->GetTokenReplacer().ReplaceTokens(text);
    return without_names;
}
