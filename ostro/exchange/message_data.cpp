#include "ostro/exchange/message_data.h"

#include "ostro/exchange/auto_update.h"
#include "ostro/util/utilities.h"
#include "platform/settings/settings_lock.h"
#include "platform/toolbox/text.h"
#include "platform/windows/dialogs.h"
#include "platform/windows/messages.h"

namespace MVXHESK
{

namespace
{

constexpr UINT kLookEvery = 100; // milliseconds, while a worker runs

constexpr size_t kMostJobs = 20; // from one answer; each is written to disk while the painter waits

std::vector<CMsgExtractor::Update> wanted_updates(const CMsgAutoUpdate& update,
                                                  const std::vector<CMsgExtractor::Update>& named)
{
    const SettingsLock settings_are_read_once;
    std::vector<CMsgExtractor::Update> wanted;
    for (const CMsgExtractor::Update& message : named)
        if (wanted.size() < kMostJobs && update.ShouldInstall(message.id))
            wanted.push_back(message);
    return wanted;
}

CMessageData* running = nullptr; // a timer's procedure gets nothing else

} // namespace

CMessageData::CMessageData(std::string authority, HttpClient::Limits limits)
    : m_authority(std::move(authority)), m_limits(limits), m_util(std::make_unique<CMsgUtil>(ProductServices{}))
{
}

CMessageData::~CMessageData()
{
    if (running == this) {
        KillTimer(nullptr, m_timer);
        running = nullptr;
    }
}

WHeskCoreBase& CMessageData::CreateCore(const CoreTexts& texts)
{
    m_has_messages = m_cores.Init(texts);
    WHeskCoreBase& core = *m_cores.Current();
    ProductServices product{core.GetProductKey(), &core.GetTokenReplacer(), &core.GetPolicies(), {}};
    for (WHeskCoreBase* any : m_cores.Cores())
        product.storages.push_back(&any->GetStorageInfo());
    m_util = std::make_unique<CMsgUtil>(product);
    m_util->RefreshProductManifest();
    m_util->RefreshSystemInfo();
    m_cores.OnLanguageChanged([this] { m_util->RefreshProductManifest(); });
    return core;
}

const pugi::xml_document* CMessageData::LoadMessageStore()
{
    WHeskCoreBase* core = GetCurrentCore();
    if (!core || core->GetProductKey().empty())
        return nullptr;
    Store().SetFolder(core->GetStorageInfo().MessagesPath(true));
    if (!Store().StoreExists())
        Store().SetFolder(core->GetStorageInfo().PreloadMessagesPath());
    const pugi::xml_document* store = Store().LoadStore();
    if (store)
        m_util->SetTimestampFromStore(*store);
    return store;
}

WMsgTracker CMessageData::Tracker() const
{
    WMsgTracker tracker;
    if (const WHeskCoreBase* core = GetCurrentCore())
        tracker.SetBaseKey(core->GetProductKey());
    return tracker;
}

int CMessageData::CountMessages(const std::string& type, bool all)
{
    return int(Store().GetMessages(type, !all).size());
}

std::optional<Permit> CMessageData::AskForPermit(bool asked, bool& update_only)
{
    const std::string address = m_util->ServerAddress();
    if (asked)
        return may_contact(Purpose::clicked_update, {}, address);
    const Choices choices = read_choices(GetCurrentCore()->GetProductKey());
    if (!update_only && choices.messages && Policy().IsOptedIn())
        return may_contact(Purpose::messages, choices, address);
    update_only = true;
    return Policy().AllowsAutoUpdate() ? may_contact(Purpose::updates, choices, address) : std::nullopt;
}

bool CMessageData::IsDue()
{
    const WHeskCoreBase& core = *GetCurrentCore();
    std::wstring name = core.GetResourceText(L"MsgRetievalOverride");
    if (name.empty())
        name = L"msg";
    const std::string code = wide_to_utf8(name);
    // Once a day, without end.
    static constexpr std::array<uint8_t, 12> daily{1, 0, 1, 0, 1, 0, 0xff, 0xff, 0xff, 0xff, 0, 0};
    m_schedule.Load(make_data_block(daily), core.GetProductKey(), PackFourCharCodes(code, code, code));
    return m_schedule.Decide(1, WHeskScheduleDataIter::Moment::start);
}

bool CMessageData::StartRetrieval(bool asked, bool update_only)
{
    if (!m_has_messages || IsRetrieving())
        return false;
    const std::wstring& key = GetCurrentCore()->GetProductKey();
    const std::optional<uint32_t> own = ReadDword(HKEY_CURRENT_USER, key, L"Retrieve");
    const uint32_t retrieve = own ? *own : ReadDword(HKEY_LOCAL_MACHINE, key, L"Retrieve").value_or(1);
    if (!asked && (retrieve != 1 || !m_enabled))
        return false;
    const std::optional<Permit> permit = AskForPermit(asked, update_only);
    if (!permit || (!asked && !IsDue()))
        return false;
    m_util->SetUpdateOnly(update_only);
    m_util->SetAutoUpdate(!asked && Policy().AllowsAutoUpdate());
    return StartWorker(*permit);
}

void CMessageData::SetRetrievalEnabled(bool enabled)
{
    if (enabled == std::exchange(m_enabled, enabled) || !enabled || !m_has_messages || IsRetrieving())
        return;
    bool update_only = false;
    const std::optional<Permit> permit = AskForPermit(false, update_only);
    m_util->SetUpdateOnly(update_only);
    if (permit)
        StartWorker(*permit);
}

void CMessageData::StopRetrieval()
{
    m_worker.request_stop();
}

void CMessageData::OnChoicesChanged()
{
    const Choices choices = read_choices(GetCurrentCore()->GetProductKey());
    if (m_permit && !may_contact(m_permit->Why(), choices, m_permit->Address()))
        StopRetrieval();
}

void CMessageData::SelectNewSet()
{
    if (std::exchange(m_has_new_set, false))
        m_util->SetCacheNumber(false);
}

bool CMessageData::StartWorker(const Permit& permit)
{
    if (running || CMsgUtil::IsExchangeRunning())
        return false;
    if (m_has_new_set) { // the next start counts on it, so it may not be written over
        SelectNewSet();
        LoadMessageStore();
    }
    running = this;
    m_permit = permit;
    m_done = false;
    m_timer = SetTimer(nullptr, 0, kLookEvery, [](HWND, UINT, uintptr_t, uint32_t) {
        if (running && running->m_done)
            running->TakeResult();
    });
    m_worker = std::jthread([this, order = m_util->PrepareExchange(permit, false, false)](std::stop_token stop) {
        m_result = ExchangeWithServer(order, HttpClient(m_authority, m_limits, stop));
        m_done = true;
    });
    return true;
}

void CMessageData::TakeResult()
{
    KillTimer(nullptr, m_timer);
    running = nullptr;
    m_permit.reset();
    const bool stopped = m_worker.get_stop_token().stop_requested();
    m_worker.join();
    m_worker = {};
    ExchangeResult result = std::exchange(m_result, {});
    if (stopped)
        result = {};
    WHeskCoreBase& core = *GetCurrentCore();
    CMsgAutoUpdate update;
    update.SetCore(&core);
    update.SetBaseKey(core.GetProductKey());
    update.SetFolder(core.GetStorageInfo().MessagesPath(false));
    for (const CMsgExtractor::Update& message : wanted_updates(update, result.updates))
        update.RunUpdate(message.path, true);
    m_has_new_set = m_util->FinishExchange(result);
    if (result.outcome)
        m_schedule.Book(); // a day without a network doesn't count
    if (m_tell)
        m_tell(result);
    for (const std::wstring& complaint : result.complaints)
        MessageBoxW(nullptr, complaint.c_str(), L"", MB_OK);
}

void CMessageData::RunUpdate(pugi::xml_node message, bool silent, bool current)
{
    WHeskCoreBase* core = GetCurrentCore();
    const std::optional<std::string> path = CMsgXMLHandler::GetContentAttribute(message, "detail", "localpath");
    if (!core || !path)
        return;
    CMsgAutoUpdate update;
    update.SetCore(core);
    update.SetBaseKey(core->GetProductKey());
    update.SetFolder(core->GetStorageInfo().MessagesPath(current));
    update.RunUpdate(*path, silent);
}

} // namespace MVXHESK
