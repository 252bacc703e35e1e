#include "ostro/ui/message_dialogs.h"

#include "ostro/bridge/messaging_system.h"
#include "ostro/store/xml_files.h"
#include "ostro/ui/page_commands.h"
#include "platform/screen/back_end.h"
#include "platform/toolbox/text.h"
#include "platform/windows/window.h"

namespace
{

// Fields of the page, and the settings that they stand for.
constexpr const wchar_t* kMessagesBox = L"allmsgschbx";
constexpr const wchar_t* kUpdatesBox = L"autoupdateschbx";

} // namespace

COptInOutDlg::COptInOutDlg(CMessagingSystem& system, HWND owner) : WDIMsgUXDlg(system, owner, SIZE{650, 136})
{
    SetPage(std::make_unique<CHeskOptInOutPage>(system, *this));
    DefineFunction(L"proceed", [this](const std::wstring&) {
        TakeAnswers();
        return std::wstring();
    });
}

bool COptInOutDlg::OnInitDialog()
{
    return NavigateTo(m_system.OwnPage(L"OptInOut.htm"));
}

// What was answered before, else what the settings say.
void COptInOutDlg::OnDocumentComplete(const std::wstring& address)
{
    CHeskHTMLDialog::OnDocumentComplete(address);
    const std::optional<Choices> answered = previous_choices(m_system.Core()->GetProductKey());
    const auto allowed = [this](const char* setting) { return m_system.GetPolicyValue(setting) != "opt-out"; };
    View().SetCheckBox(kMessagesBox, answered ? answered->messages : allowed("communication_option"));
    View().SetCheckBox(kUpdatesBox, answered ? answered->updates : allowed("auto_update"));
}

void COptInOutDlg::TakeAnswers()
{
    const auto answer = [this](const wchar_t* box) {
        return std::wstring(box) + (View().IsChecked(box) ? L"=true" : L"=false");
    };
    Page().Run(L"heskcmd://StoreParam?" + answer(kMessagesBox) + L"&" + answer(kUpdatesBox));
    Page().Run(L"heskcmd://Continue");
}

void show_opt_in_dialog(CMessagingSystem& system, HWND owner)
{
    if (!system.Core() || (system.Callback() && system.Callback()->IsOptInHandled()))
        return;
    COptInOutDlg(system, owner ? owner : GetActiveWindow()).DoModal();
}

CPushMsgDlg::CPushMsgDlg(CMessagingSystem& system, HWND owner, PushMessage message)
    : WDIMsgUXDlg(system, owner, SIZE{message.size.cx, message.size.cy + 70}),
      m_message(std::move(message)),
      m_script(system, *this)
{
    SetPage(std::make_unique<CHeskMessagePage>(system, *this, L"Push"));
    OnTitleChange({});
    DefineFunction(L"hideForGood", [this](const std::wstring&) {
        m_system.SetDoNotDisplay(m_message.id);
        CloseWindow(kProceeded);
        return std::wstring();
    });
}

void CPushMsgDlg::OnTitleChange(const std::wstring&)
{
    SetTitle(m_message.title.empty() ? ProductName() : m_message.title);
}

bool CPushMsgDlg::OnInitDialog()
{
    constexpr UINT tick = 500;
    const wchar_t* const kinds[] = {L"custom", L"bubble", L"popup", L"custom"};
    const std::wstring page = m_system.FindPage("pushmsg", L"PushMsg.htm");
    if (!NavigateTo(page + L"?msgid=" + utf8_to_wide(m_message.id) + L"&width=" + std::to_wstring(m_message.size.cx) +
                    L"&height=" + std::to_wstring(m_message.size.cy) + L"&dnd=" +
                    (m_message.may_be_hidden ? L"1" : L"0") + L"&dsptype=" + kinds[int(m_message.kind)]))
        return false;
    if (m_message.duration >= 0) {
        MoveToCorner();
        m_timer.Start(tick, [this] { OnCloseTimer(); });
    }
    return true;
}

void CPushMsgDlg::MoveToCorner()
{
    constexpr double inset = 0.05;
    const SIZE screen = screen_size();
    RECT place{};
    GetWindowRect(GetHwnd(), &place);
    SetWindowPos(GetHwnd(), HWND_TOPMOST, screen.cx - (place.right - place.left) - int(screen.cx * inset),
                 screen.cy - (place.bottom - place.top) - int(screen.cy * inset), 0, 0, SWP_NOSIZE | SWP_NOACTIVATE);
}

void CPushMsgDlg::OnCloseTimer()
{
    constexpr int tick = 500;
    m_elapsed += tick;
    if (m_elapsed <= m_message.duration)
        return;
    m_timer.Stop();
    CloseWindow(kProceeded);
}

void CPushMsgDlg::OnDocumentComplete(const std::wstring& address)
{
    CHeskHTMLDialog::OnDocumentComplete(address);
    m_script.Fill();
    if (!m_message.may_be_hidden)
        View().SetInnerHTML(L"msg_hide", {});
}

bool CPushMsgDlg::OnBeforeNavigate2(const std::wstring& address)
{
    return m_script.TakeAddress(address) || CHeskHTMLDialog::OnBeforeNavigate2(address);
}

CCheckForUpdatesDlg::CCheckForUpdatesDlg(CMessagingSystem& system, HWND owner)
    : WDIMsgUXDlg(system, owner, SIZE{400, 165})
{
    SetPage(std::make_unique<CHeskPage>(system, *this));
}

bool CCheckForUpdatesDlg::OnInitDialog()
{
    constexpr UINT look_every = 1000;
    m_timer.Start(look_every, [this] {
        if (m_system.IsAsking())
            return;
        m_timer.Stop();
        CloseWindow(kProceeded);
    });
    return NavigateTo(m_system.FindPage("checkforupdates", L"CheckForUpdates.htm"));
}

CNoUpdatesDlg::CNoUpdatesDlg(CMessagingSystem& system, HWND owner) : WDIMsgUXDlg(system, owner, SIZE{485, 165})
{
    SetPage(std::make_unique<CHeskPage>(system, *this));
}

bool CNoUpdatesDlg::OnInitDialog()
{
    return NavigateTo(m_system.FindPage("noupdates", L"NoUpdates.htm"));
}

CMsgCtrWnd::CMsgCtrWnd(CMessagingSystem& system, HWND parent, const RECT& place, const std::wstring& kind)
    : CHeskHTMLDialog(system, parent, place), m_script(system, *this)
{
    SetPage(std::make_unique<CHeskMessagePage>(system, *this, kind));
}

void CMsgCtrWnd::SetPageURL(const std::wstring& address)
{
    std::string whole = wide_to_utf8(address);
    if (!m_ids.empty())
        whole = AppendQueryParameter(whole, "MsgIDList", m_ids);
    else if (!m_category.empty())
        whole = AppendQueryParameter(whole, "Category", m_category);
    m_address = utf8_to_wide(whole);
}

void CMsgCtrWnd::CloseWindow(int)
{
    if (m_close)
        m_close();
}

void CMsgCtrWnd::OnDocumentComplete(const std::wstring& address)
{
    CHeskHTMLDialog::OnDocumentComplete(address);
    m_script.Fill();
}

bool CMsgCtrWnd::OnBeforeNavigate2(const std::wstring& address)
{
    return m_script.TakeAddress(address) || CHeskHTMLDialog::OnBeforeNavigate2(address);
}
