// What the messaging system does by itself, or when the painter asks for updates.

#include "ostro/bridge/messaging_system.h"
#include "ostro/ui/message_dialogs.h"
#include "ostro/util/utilities.h"
#include "platform/settings/settings_lock.h"
#include "platform/toolbox/text.h"
#include "platform/windows/dialogs.h"
#include "platform/windows/window.h"

#include <algorithm>
#include <cstdlib>

namespace
{

enum Text : uint32_t { kNoServer = 89, kNoAnswer = 90 };
enum JobState : uint32_t { kNew = 0, kInstalled = 3 };
constexpr int kJobsRunning = 37, kLaunched = 6;

int number_of(const std::string& text)
{
    constexpr long most = 100'000;
    return int(std::clamp(std::strtol(text.c_str(), nullptr, 10), -most, most));
}

} // namespace

bool CMessagingSystem::IsAsking() const
{
    return m_data.IsRetrieving() || MVXHESK::CMsgUtil::IsExchangeRunning();
}

// The answer to one question that the painter asked; nothing when he did not wait for it, which ends the question.
std::optional<ExchangeResult> CMessagingSystem::AskServer(HWND parent)
{
    const auto wait = [&] { return CCheckForUpdatesDlg(*this, parent).DoModal() != CHeskHTMLDialog::kCancelled; };
    if (IsAsking() && !wait())
        return {};
    ExchangeResult answer;
    m_data.OnRetrieved([&answer](const ExchangeResult& result) { answer = result; });
    const bool waited = !m_data.StartRetrieval(true, !GetOptIn().messages) || wait();
    m_data.OnRetrieved({});
    if (waited)
        return answer;
    m_data.StopRetrieval();
    return {};
}

bool CMessagingSystem::CheckForUpdates()
{
    if (!m_core)
        return false;
    const WHeskWaitCursor wait;
    const HWND parent = GetActiveWindow();
    const std::optional<ExchangeResult> answer = AskServer(parent);
    if (!answer)
        return false;
    if (!answer->outcome) {
        const WHeskMFCUI& service = *m_core->GetUIService();
        MessageBoxW(parent, service.GetText(answer->online ? kNoAnswer : kNoServer),
                    m_core->GetTokenValue(L"ProductTitle").value_or(L""), MB_OK | MB_ICONWARNING);
        return false;
    }
    m_data.SelectNewSet();
    m_data.LoadMessageStore();
    if (m_data.CountMessages("Update", false) == 0) {
        CNoUpdatesDlg(*this, parent).DoModal();
        return false;
    }
    m_archive_type = "Update";
    if (m_callback)
        m_callback->ShowArchive();
    return true;
}

std::wstring CMessagingSystem::GetJobParamsPath(const std::wstring& job) const
{
    const std::wstring folder = m_core->GetTokenReplacer().ReplaceTokens(L"Mivex/Downloads/<License>_<SourceID>");
    return path_below(path_below(GetCommonAppDataFolder(), folder), job + L"/dim_params.xml");
}

int CMessagingSystem::LaunchDownloadManager(const std::wstring& job, int trigger)
{
    const std::wstring path = GetJobParamsPath(job);
    if (!FileExists(path))
        return -1;
    const int started = StartDownloadManager(m_core->GetApplicationFolder(),
                                             {L"-file=" + path, L"-launch=" + std::to_wstring(trigger)}, false);
    return started == 1 ? kJobsRunning : kLaunched;
}

int CMessagingSystem::LaunchDownloadManagers(const std::vector<std::wstring>& jobs, int trigger)
{
    int result = 0;
    for (const std::wstring& job : jobs)
        if (LaunchDownloadManager(job, trigger) == kJobsRunning)
            result = kJobsRunning;
    return result;
}

std::vector<std::wstring> CMessagingSystem::ListJobsWithTrigger(const std::vector<std::wstring>& jobs,
                                                                int trigger) const
{
    std::vector<std::wstring> named;
    for (const std::wstring& name : jobs) {
        DimJob job;
        job.SetCurrentTrigger(DimTrigger(trigger));
        if (const std::wstring path = GetJobParamsPath(name); FileExists(path) && job.Load(path) && job.ShouldInstall())
            named.push_back(name);
    }
    return named;
}

int CMessagingSystem::LaunchPendingJobs(int trigger)
{
    if (!m_core)
        return -1;
    const std::wstring key = m_core->GetProductKey() + L"\\DIM\\PendingJobs";
    const auto pending = SettingsKey::Open(HKEY_CURRENT_USER, key);
    std::vector<std::wstring> started, updates, orphans;
    for (const std::wstring& job : pending ? pending->SubkeyNames() : std::vector<std::wstring>()) {
        const uint32_t state = ReadDword(HKEY_CURRENT_USER, key + L"\\" + job, L"state").value_or(kInstalled);
        const pugi::xml_node message = FindMessage(wide_to_utf8(job));
        CDimJobInfo info;
        info.SetJobId(job);
        info.SetBaseKey(m_core->GetProductKey());
        if (state >= kInstalled)
            continue;
        if (!message)
            orphans.push_back(job);
        else if (state != kNew)
            started.push_back(job);
        else if (trigger == 0 && GetMessageType(message) == "Update" && !info.IsCanceled())
            updates.push_back(job);
    }
    int result = LaunchStartedJobs(started, trigger);
    for (const auto& jobs : {updates, orphans})
        result = std::max(result == kJobsRunning ? kJobsRunning : 0, LaunchDownloadManagers(jobs, trigger));
    return result;
}

// Several at once are for the painter to choose from.
int CMessagingSystem::LaunchStartedJobs(const std::vector<std::wstring>& jobs, int trigger)
{
    if (jobs.size() == 1)
        return LaunchDownloadManager(jobs[0], trigger);
    if (jobs.empty() || !m_callback)
        return LaunchDownloadManagers(jobs, trigger);
    const std::vector<std::wstring> named = ListJobsWithTrigger(jobs, trigger);
    if (named.size() < 2)
        return LaunchDownloadManagers(named, trigger);
    m_archive_ids.clear();
    for (const std::wstring& job : named)
        m_archive_ids += (m_archive_ids.empty() ? "" : ",") + wide_to_utf8(job);
    m_callback->ShowArchive();
    return 0;
}

bool CMessagingSystem::IsAutoUpdateEnabled() const
{
    const std::string value = GetPolicyValue("auto_update").value_or("");
    return !same_word(value, "opt-out") && !same_word(value, "disable");
}

// Every few days, or every few starts.
bool CMessagingSystem::IsPushDue(pugi::xml_node message) const
{
    const std::string id = GetMessageId(message);
    const bool in_days = same_word(GetAttributeText(message, "pushdisplayscheduletype"), "days");
    const auto interval = uint16_t(number_of(GetAttributeText(message, "pushdisplayscheduleinterval")));
    const std::array<uint8_t, 12> phase{
        1, 0, uint8_t(in_days), 0, uint8_t(interval), uint8_t(interval >> 8), 0xff, 0xff, 0xff, 0xff, 0, 0};
    WHeskScheduleDataIter schedule;
    schedule.Load(make_data_block(phase), m_core->GetProductKey() + L"\\msg\\" + utf8_to_wide(id),
                  PackFourCharCodes("msg", "msg", "msg"));
    return schedule.IsDue(1, WHeskScheduleDataIter::Moment::start);
}

int CMessagingSystem::ShowPushMessages(int trigger, PushParts parts)
{
    if (!m_core)
        return -1;
    const bool silent = m_core->IsLaunchSuppressedA(trigger) || m_core->IsLaunchSuppressedB(trigger) ||
                        (trigger == 0 && m_core->GetModeFlags() & 1);
    if (silent)
        return 0;
    if (parts != PushParts::bubble)
        ShowPopupMessage(trigger);
    if (parts != PushParts::popup && trigger != 1)
        ShowBubbleMessage();
    return 0;
}

// Whatever is still in the store: who agreed to updates alone hears of nothing else. A download manager, where there is
// one, installs updates without a word.
CMessagingSystem::PushedTypes CMessagingSystem::MayPush() const
{
    const bool news = GetPolicyValue("communication_option") != "opt-out";
    const bool come_alone = IsAutoUpdateEnabled() && FileExists(JoinText(m_core->GetApplicationFolder(), L"DIM.exe"));
    return {.news = news, .updates = (news || GetOptIn().updates) && !come_alone};
}

pugi::xml_node CMessagingSystem::FindPushMessage(const MVXHESK::MessageList& messages, const char* trigger) const
{
    const SettingsLock settings_are_read_once;
    const PushedTypes wanted = MayPush();
    for (const pugi::xml_node message : messages)
        if ((GetMessageType(message) == "Update" ? wanted.updates : wanted.news) &&
            (!trigger || same_word(GetAttributeText(message, "pushpopupdisplaytrigger"), trigger)) &&
            IsPushDue(message))
            return message;
    return {};
}

bool CMessagingSystem::IsTakenByProgram(const PushMessage& message)
{
    const wchar_t* const kind = message.kind == MVXHESK::PushKind::popup ? L"OPM-P" : L"OPM-B";
    if (!m_callback)
        return false;
    m_core->WriteLog(std::wstring(L"before ") + kind + L" callback");
    const bool taken = m_callback->OnPushMessage(message);
    m_core->WriteLog(std::wstring(L"after ") + kind + L" callback");
    return taken;
}

void CMessagingSystem::ShowPopupMessage(int trigger)
{
    const MVXHESK::MessageList messages =
        m_data.Store().GetPushMessages(MVXHESK::PushKind::popup, true, m_core->GetProductKey());
    const pugi::xml_node found = FindPushMessage(messages, trigger == 0 ? "launch" : trigger == 1 ? "exit" : "never");
    if (!found)
        return;
    const auto side = [&](const char* name) {
        return number_of(MVXHESK::CMsgXMLHandler::GetContentAttribute(found, "detail", name).value_or(""));
    };
    const PushMessage message{GetMessageId(found),
                              MVXHESK::PushKind::popup,
                              {side("width"), side("height")},
                              !same_word(GetAttributeText(found, "pushdonotshowmeoption"), "Absent"),
                              utf8_to_wide(GetAttributeText(found, "title"))};
    m_popup_shown = true;
    if (!IsTakenByProgram(message))
        CPushMsgDlg(*this, GetActiveWindow(), message).DoModal();
}

void CMessagingSystem::ShowBubbleMessage()
{
    const MVXHESK::MessageList messages =
        m_data.Store().GetPushMessages(MVXHESK::PushKind::bubble, true, m_core->GetProductKey());
    const pugi::xml_node found = FindPushMessage(messages, nullptr);
    if (!found)
        return;
    constexpr int second = 1000;
    const auto side = [&](const char* name) {
        return number_of(MVXHESK::CMsgXMLHandler::GetMainContentAttribute(found, name).value_or(""));
    };
    const PushMessage message{GetMessageId(found),
                              MVXHESK::PushKind::bubble,
                              {side("width"), side("height")},
                              !same_word(GetAttributeText(found, "pushdonotshowmeoption"), "Absent"),
                              utf8_to_wide(GetAttributeText(found, "title")),
                              second * std::max(0, number_of(GetAttributeText(found, "duration")))};
    if (IsTakenByProgram(message))
        return;
    const int delay = second * std::max(0, number_of(GetAttributeText(found, "pushbubbledelay")));
    const bool is_update = GetMessageType(found) == "Update";
    m_bubble_timer.Start(uint32_t(std::max(1, delay)), [this, message, is_update] {
        m_bubble_timer.Stop();
        if (const PushedTypes still = MayPush(); !(is_update ? still.updates : still.news))
            return;
        m_bubble = std::make_unique<CPushMsgDlg>(*this, nullptr, message);
        m_bubble->Create();
    });
}
