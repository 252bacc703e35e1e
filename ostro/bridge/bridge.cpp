#include "ostro/bridge/bridge.h"

#include "ostro/bridge/archive_dialogs.h"
#include "ostro/bridge/messaging_system.h"
#include "ostro/util/utilities.h"
#include "platform/toolbox/text.h"

#include <new>

namespace Mivex::Ostro
{

namespace
{

enum LaunchPoint { kStart = 0, kExit = 1, kOther = 2 };

// The archive is the program's to show.
class CMessageCallback : public IMessageCallback
{
public:
    explicit CMessageCallback(CMessagingSystem& system) : m_system(system) {}

    void ShowArchive() override
    {
        if (m_archive) // a page in it asked for updates, and there are some
            return m_system.RefreshArchive();
        CMessageArchiveDialog archive(m_system);
        m_archive = &archive;
        archive.DoModal();
        m_archive = nullptr;
    }
    void CloseArchive() override
    {
        constexpr int closed_by_page = 8;
        if (m_archive)
            m_archive->EndDialog(closed_by_page);
    }

private:
    CMessagingSystem& m_system;
    CMessageArchiveDialog* m_archive = nullptr; // while it is open
};

class CBridge : public IBridge
{
public:
    int32_t Init(const BridgeInitInfo& info) override;
    bool Shutdown() override;
    bool CheckForUpdates() override;
    bool SetCommunicationOptIn(bool opt_in) override;
    bool IsCommunicationOptedIn() override;
    void ShowMessageWindow(const std::wstring& type) override;
    bool ExpandTokens(wchar_t* buffer, int32_t& size) override;

private:
    std::unique_ptr<CMessageCallback> m_callback;
    std::unique_ptr<CMessagingSystem> m_system; // ends before it
};

int32_t CBridge::Init(const BridgeInitInfo& info)
{
    m_system = std::make_unique<CMessagingSystem>();
    m_system->Init(L" ");
    WHeskCoreBase& core =
        m_system->CreateCore({info.application_folder, info.resource_library_name, info.data_library_folder,
                              info.data_library_name, info.registry_key, info.second_product_id, info.product_id});
    m_system->GetMessageData().Cores().SetLanguage(info.language_code);
    core.SetProductTitle(info.product_name);
    m_system->LoadMessages();
    core.SetLaunchMode(info.default_mode ? 0 : 3);
    m_callback = std::make_unique<CMessageCallback>(*m_system);
    m_system->SetCallback(m_callback.get());
    m_system->RecordLaunch(kStart);
    core.RunLaunchTasks(kOther);
    m_system->LaunchPendingJobs(kStart);
    m_system->ShowPushMessages(kStart, CMessagingSystem::PushParts::popup);
    return 0;
}

bool CBridge::Shutdown()
{
    if (m_system) {
        m_system->RecordLaunch(kExit);
        m_system->ShowPushMessages(kExit, CMessagingSystem::PushParts::popup);
        m_system->LaunchPendingJobs(kExit);
    }
    return true;
}

bool CBridge::CheckForUpdates()
{
    return m_system && m_system->CheckForUpdates();
}

bool CBridge::SetCommunicationOptIn(bool opt_in)
{
    return m_system && m_system->SetOptIn({opt_in, opt_in});
}

bool CBridge::IsCommunicationOptedIn()
{
    const Choices choices = m_system ? m_system->GetOptIn() : Choices();
    return choices.messages && choices.updates;
}

void CBridge::ShowMessageWindow(const std::wstring& type)
{
    if (!m_system || m_system->GetMessages(wide_to_utf8(type), true).empty())
        return;
    const std::string id = GetMessageId(m_system->GetMessages(wide_to_utf8(type), false)[0]);
    if (!id.empty())
        CMessageWindowDialog(*m_system, id).DoModal();
}

bool CBridge::ExpandTokens(wchar_t* buffer, int32_t& size)
{
    if (!m_system || !buffer)
        return false;
    const std::wstring text = m_system->ExpandTokens(buffer);
    const bool fits = int32_t(text.size()) < size;
    if (fits)
        buffer[text.copy(buffer, text.size())] = 0;
    else
        size = int32_t(text.size());
    return fits;
}

} // namespace

} // namespace Mivex::Ostro

std::unique_ptr<Mivex::Ostro::IBridge> OstroCreateBridge()
{
    return std::unique_ptr<Mivex::Ostro::IBridge>(new (std::nothrow) Mivex::Ostro::CBridge);
}
