// The messaging system's windows.

#include "ostro/bridge/messaging_system.h"
#include "ostro/ui/message_dialogs.h"
#include "ostro/ui/resource_center.h"
#include "ostro/util/utilities.h"
#include "platform/toolbox/text.h"

#include <cstdlib>

std::wstring CMessagingSystem::OwnPage(const std::wstring& file) const
{
    return m_core ? path_below(m_core->GetDataFolder(), L"HeskUI/" + file) : std::wstring();
}

std::wstring CMessagingSystem::FindPage(const std::string& name, const std::wstring& file)
{
    const std::wstring page = m_core ? m_core->GetWorkflow().ResolveAsset(name) : std::wstring();
    return FileExists(page) ? page : OwnPage(file);
}

HWND CMessagingSystem::CreateMessageWindow(std::unique_ptr<CMsgCtrWnd>& slot, const Place& place,
                                           const std::wstring& kind, const std::wstring& address)
{
    slot.reset(); // there is one of a kind
    if (!m_core)
        return nullptr;
    auto window = std::make_unique<CMsgCtrWnd>(*this, place.parent, place.rect, kind);
    if (kind == L"Archive")
        ChooseForArchive(*window);
    window->SetPageURL(address);
    window->OnClose([this] {
        if (m_callback)
            m_callback->CloseArchive();
    });
    if (!window->Create())
        return nullptr;
    slot = std::move(window);
    return slot->GetHwnd();
}

void CMessagingSystem::ChooseForArchive(CMsgCtrWnd& archive)
{
    archive.SetCategory(std::exchange(m_archive_type, {}));
    archive.SetMessageIDList(std::exchange(m_archive_ids, {}));
}

void CMessagingSystem::RefreshArchive()
{
    if (!m_archive)
        return;
    ChooseForArchive(*m_archive);
    m_archive->SetPageURL(FindPage("msgarchive", L"MsgArchive.htm"));
    m_archive->ShowPage();
}

HWND CMessagingSystem::OpenMessageCenter(const RECT& rect, HWND parent)
{
    const double start = WHeskMFCUI::Now();
    const HWND window =
        CreateMessageWindow(m_center, {rect, parent}, L"Center", FindPage("msgcenter", L"MsgCenter.htm"));
    if (window)
        m_core->GetUIService()->LogElapsed(start, "MS::CMCW elapsed time: %.3f seconds");
    return window;
}

HWND CMessagingSystem::OpenMessageArchive(const RECT& rect, HWND parent, const std::string& id)
{
    std::wstring page = FindPage("msgarchive", L"MsgArchive.htm");
    if (!id.empty())
        page += L"?msgid=" + utf8_to_wide(id);
    return CreateMessageWindow(m_archive, {rect, parent}, L"Archive", page);
}

HWND CMessagingSystem::OpenMessageWindow(const RECT& rect, HWND parent, const std::string& id, const std::wstring& page)
{
    if (m_message)
        return m_message->GetHwnd();
    const size_t end = std::min(page.find(L'?'), page.size());
    const std::wstring name = page.substr(0, end), query = page.substr(end);
    const std::wstring file =
        FindPage(name.empty() ? "msgcenter" : wide_to_utf8(name), name.empty() ? L"MsgCenter.htm" : name);
    return CreateMessageWindow(m_message, {rect, parent}, L"MsgWnd",
                               file + (query.empty() ? L"?msgid=" : query + L"&msgid=") + utf8_to_wide(id));
}

HWND CMessagingSystem::OpenHtmlWindow(const RECT& rect, HWND parent, const std::wstring& address)
{
    return m_html ? m_html->GetHwnd() : CreateMessageWindow(m_html, {rect, parent}, L"HTMLWnd", address);
}

void CMessagingSystem::DestroyMessageCenter()
{
    m_center.reset();
}

void CMessagingSystem::DestroyArchiveWindow()
{
    m_archive.reset();
}

void CMessagingSystem::DestroyMessageWindow()
{
    m_message.reset();
}

void CMessagingSystem::DestroyHtmlWindow()
{
    m_html.reset();
}

void CMessagingSystem::SetMessageRotation(bool rotates)
{
    if (m_center)
        m_center->CallScriptFunction(L"setMsgRotation", rotates ? L"true" : L"false");
}

int CMessagingSystem::OpenResourceCenter(const std::string& parameters, bool force, HWND parent)
{
    if (!m_core)
        return -1;
    if (!force && (m_popup_shown || !m_core->IsResourceCenterDue(0)))
        return 0;
    CResourceCenterData data;
    data.LoadConfiguration(m_core->GetWorkflow().ResolveAsset("rc_configure"));
    data.ParseProperties(parameters);
    const std::wstring page = m_core->GetWorkflow().ResolveAsset("rc_container");
    if (page.empty()) {
        m_core->WriteLog(L"Resource Center Container file cannot be find.");
        return -1;
    }
    m_core->WriteLog(L"InvokeResourceCenter with parameter: " + utf8_to_wide(parameters));
    const auto side = [&](const char* name) { return std::atoi(data.GetProperty(name).c_str()); };
    CResourceCenterWnd window(*this, parent, {side("width"), side("height")}, data);
    window.Open(page);
    m_core->WriteLog(L"Resource Center Dialog Return " + std::to_wstring(window.DoModal()));
    m_core->WriteLog(L"Resource Center Return " + std::to_wstring(window.GetResult()));
    return window.GetResult();
}
