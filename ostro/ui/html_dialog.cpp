#include "ostro/ui/html_dialog.h"

#include "ostro/bridge/messaging_system.h"
#include "ostro/ui/page_commands.h"
#include "ostro/ui/page_menu.h"
#include "ostro/util/service_log.h"
#include "ostro/util/utilities.h"
#include "platform/drawing/theme.h"
#include "platform/screen/back_end.h"
#include "platform/toolbox/paths.h"
#include "platform/windows/dialogs/dialog_window.h"
#include "platform/windows/input.h"
#include "platform/windows/services.h"

#include <algorithm>
#include <cwchar>
#include <filesystem>

namespace
{

std::wstring trimmed(const std::wstring& text)
{
    constexpr const wchar_t* blanks = L" \t\r\n";
    const size_t start = text.find_first_not_of(blanks);
    return start == text.npos ? std::wstring() : text.substr(start, text.find_last_not_of(blanks) - start + 1);
}

} // namespace

std::map<std::wstring, std::wstring> parse_page_data(const std::wstring& text)
{
    std::map<std::wstring, std::wstring> data;
    for (size_t at = 0, colon; (colon = text.find(L':', at)) != text.npos;) {
        const size_t start = std::min(text.find_first_not_of(L' ', colon + 1), text.size());
        const size_t end = std::min(text.find(L' ', start), text.size());
        const std::wstring value = trimmed(text.substr(start, end - start));
        if (value.empty())
            break;
        data[trimmed(text.substr(at, colon - at))] = value;
        at = std::min(end + 1, text.size());
    }
    return data;
}

WHeskWaitCursor::WHeskWaitCursor() : m_before(GetCursor())
{
    SetCursor(LoadCursor(nullptr, IDC_WAIT));
}

WHeskWaitCursor::~WHeskWaitCursor()
{
    SetCursor(m_before);
}

class CHeskHTMLDialog::Frame : public DialogWindow
{
public:
    Frame(CHeskHTMLDialog& dialog, HWND owner) : DialogWindow(owner, {}), m_dialog(dialog) {}

    using DialogWindow::Add;
    using DialogWindow::End;
    using DialogWindow::FocusFirst;
    using DialogWindow::m_window;
    using DialogWindow::SetSize;

private:
    void Command(int id, int, HWND) override
    {
        if (id == IDOK)
            m_dialog.OnOK();
        else if (id == IDCANCEL)
            m_dialog.OnCancel();
        else
            m_dialog.OnCommand(id);
    }
    void Resized(SIZE client) override
    {
        if (m_dialog.m_view)
            m_dialog.LayoutControl(client);
    }
    void Paint(HDC context, const RECT& client) override { m_dialog.Paint(context, client); }
    bool PressKey(int key) override { return m_dialog.PressKey(key); }

    CHeskHTMLDialog& m_dialog;
};

CHeskHTMLDialog::CHeskHTMLDialog(CMessagingSystem& system, HWND owner, SIZE page)
    : m_system(system), m_owner(owner), m_frame(std::make_unique<Frame>(*this, owner))
{
    MakeView(m_frame->m_window, {});
    m_frame->FocusFirst(m_view->Window());
    SetTitle(ProductName());
    ResizeAndCenter(page);
}

CHeskHTMLDialog::CHeskHTMLDialog(CMessagingSystem& system, HWND owner, const RECT& place)
    : m_system(system), m_owner(owner)
{
    MakeView(owner, place);
}

CHeskHTMLDialog::~CHeskHTMLDialog()
{
    m_view.reset(); // before its window
}

void CHeskHTMLDialog::MakeView(HWND parent, const RECT& place)
{
    m_view = std::make_unique<WebView>(parent, place);
    m_view->before_navigate = [this](const std::wstring& address) { return OnBeforeNavigate2(address); };
    m_view->document_complete = [this](const std::wstring& address) { OnDocumentComplete(address); };
    m_view->frame_complete = [this](const std::wstring& frame, const std::wstring& address) {
        OnFrameComplete(frame, address);
    };
    m_view->title_changed = [this](const std::wstring& title) { OnTitleChange(title); };
    m_view->context_menu = [this](HWND field, const std::wstring& link, POINT where) {
        OnShowContextMenu(field, link, where);
    };
    TakeOptions();
    DefineCommand(L"proceed", L"heskcmd://Continue");
    DefineCommand(L"cancel", L"heskcmd://Cancel?confirm=no&addtrack=no");
}

// A button does what a link would.
void CHeskHTMLDialog::DefineCommand(const std::wstring& function, const std::wstring& address)
{
    DefineFunction(function, [this, address](const std::wstring&) {
        m_page->Run(address);
        return std::wstring();
    });
}

int CHeskHTMLDialog::DoModal()
{
    return m_frame && OnInitDialog() ? m_frame->Run() : int(kCancelled);
}

bool CHeskHTMLDialog::Create()
{
    m_modeless = OnInitDialog();
    if (!m_modeless)
        return false;
    ShowWindow(GetHwnd(), SW_SHOWNOACTIVATE);
    return true;
}

HWND CHeskHTMLDialog::GetHwnd() const
{
    return m_frame ? m_frame->m_window : m_view->Window();
}

void CHeskHTMLDialog::CloseWindow(int result)
{
    Service().Log(L"CloseWindow is called with return value:" + std::to_wstring(result));
    if (!m_frame)
        return;
    m_frame->End(result);
    if (m_modeless)
        ShowWindow(m_frame->m_window, SW_HIDE); // no loop of its own does it
}

std::optional<std::wstring> CHeskHTMLDialog::CallScriptFunction(const std::wstring& name, const std::wstring& argument)
{
    const auto found = m_functions.find(name);
    if (found == m_functions.end())
        return {};
    const auto function = found->second; // the page may change meanwhile
    return function(argument);
}

void CHeskHTMLDialog::DefineFunction(const std::wstring& name,
                                     std::function<std::wstring(const std::wstring& argument)> function)
{
    m_view->DefineFunction(name, [this, name](const std::wstring& element) { CallScriptFunction(name, element); });
    m_functions[name] = std::move(function);
}

bool CHeskHTMLDialog::NavigateTo(const std::wstring& address)
{
    const size_t query = std::min(address.find(L'?'), address.size());
    m_query = address.substr(query);
    m_wanted = address.substr(0, query);
    return query > 0 && m_view->Navigate(m_wanted);
}

void CHeskHTMLDialog::SetPage(std::unique_ptr<CHeskPage> page)
{
    m_page = std::move(page);
}

void CHeskHTMLDialog::SetTitle(std::wstring title)
{
    std::erase_if(title, [](wchar_t c) { return c == L'\n' || c == L'\r'; });
    if (m_frame)
        SetWindowTextW(m_frame->m_window, title);
}

HWND CHeskHTMLDialog::AddControl(const wchar_t* class_name, uint32_t style, int id, const std::wstring& text)
{
    return m_frame->Add(class_name, text, style, {}, id);
}

WHeskMFCUI& CHeskHTMLDialog::Service() const
{
    return *m_system.Core()->GetUIService();
}

std::wstring CHeskHTMLDialog::ProductName() const
{
    return m_system.Core()->GetTokenValue(L"ProductTitle").value_or(std::wstring());
}

// A page comes from a server: it may open pages of the web, but no other files of this computer.
bool CHeskHTMLDialog::OnBeforeNavigate2(const std::wstring& address)
{
    Service().Log(L"In OnBeforeNavigate2 - URL:" + address);
    if (m_page && m_page->OnBeforeNavigate2(address, Location()))
        return true;
    const bool is_file = !PathIsURL(address) || address.starts_with(L"file:");
    return is_file && address != m_wanted && !IsOwnFile(address);
}

bool CHeskHTMLDialog::IsOwnFile(const std::wstring& address) const
{
    const std::filesystem::path file = to_path(address.substr(0, address.find_first_of(L"?#"))).lexically_normal();
    WHeskCoreBase& core = *m_system.Core();
    const std::wstring folders[] = {core.GetDataFolder() + L"HeskUI", m_system.GetMessageData().Store().GetFolder(),
                                    core.GetWorkflow().GetFolder(), GetPrivateFolder() + L"/Pages"};
    return std::ranges::any_of(folders, [&](const std::wstring& folder) {
        const std::string below = to_path(folder).lexically_normal().native() + '/';
        return !folder.empty() && file.native().starts_with(below);
    });
}

void CHeskHTMLDialog::OnNavigateComplete2(const std::wstring& address)
{
    Service().Log(L"In OnNavigateComplete2 - URL:" + address);
}

void CHeskHTMLDialog::OnTitleChange(const std::wstring& title)
{
    if (!title.empty())
        SetTitle(title);
}

void WDIMsgUXDlg::OnTitleChange(const std::wstring&)
{
    SetTitle(ProductName());
}

void CHeskHTMLDialog::ReadPageData(const std::wstring& element)
{
    if (m_view->HasElement(element))
        m_page_data = parse_page_data(m_view->InnerText(element));
    else
        Service().Log(L"GetElementById (2) - Failed to get the element: hesk_data");
}

std::wstring CHeskHTMLDialog::GetOptionKeyPath() const
{
    return m_system.Core()->GetProductKey() + L"\\WBCSettings";
}

// How pages look, as the user's settings have it.
void CHeskHTMLDialog::TakeOptions()
{
    constexpr uint32_t usual_percent = 100, most = 1000;
    const auto option = [this](const wchar_t* name) { return ReadDword(HKEY_CURRENT_USER, GetOptionKeyPath(), name); };
    m_view->SetLook(int(std::min(option(L"TextSize").value_or(usual_percent), most)), option(L"ShowPictures") != 0u);
}

bool CHeskHTMLDialog::IsContextMenuEnabled() const
{
    return ReadString(HKEY_LOCAL_MACHINE, m_system.Core()->GetProductKey() + L"\\ZRB", L"ContextMenu")
        .starts_with(L"Enabled");
}

// Texts can always be copied and pasted; the page has a menu where a distributor wants one.
void CHeskHTMLDialog::OnShowContextMenu(HWND field, const std::wstring& link, POINT where)
{
    if (field)
        open_text_menu(Service(), field, where);
    else if (IsContextMenuEnabled())
        open_page_menu(Service(), link, where, [this] { Refresh(); });
}

bool CHeskHTMLDialog::GetIFrameElement() const
{
    constexpr const wchar_t* name = L"Content";
    const bool found = m_view->IsFrame(name);
    if (!found)
        Service().Log(m_view->HasElement(name) ? L"GetIFrameElement - 2" : L"GetIFrameElement - 1");
    return found;
}

std::wstring CHeskHTMLDialog::PageDatum(const std::wstring& name) const
{
    const auto found = m_page_data.find(name);
    return found == m_page_data.end() ? std::wstring() : found->second;
}

void CHeskHTMLDialog::OnDocumentComplete(const std::wstring& address)
{
    OnNavigateComplete2(address);
    ReadPageData(L"hesk_data");
    Service().Log(L"OnDocumentComplete is called for URL:" + address);
    if (address != L"about:blank")
        AdjustWizardSize();
}

void CHeskHTMLDialog::OnFrameComplete(const std::wstring& frame, const std::wstring& address)
{
    OnNavigateComplete2(address);
    ReadPageData(frame + L"/hesk_data");
    Service().Log(L"OnDocumentComplete is called for URL:" + address);
    AdjustWizardSize();
}

bool CHeskHTMLDialog::AdjustWizardSize()
{
    enum Stage { kNotNamed, kNoNumbers, kResized };
    const std::wstring wanted = PageDatum(L"PageDimension");
    SIZE size{};
    const bool has_size = std::swscanf(wanted.c_str(), L"%d,%d", &size.cx, &size.cy) == 2;
    if (has_size)
        ResizeAndCenter(size);
    const Stage stage = has_size ? kResized : wanted.empty() ? kNotNamed : kNoNumbers;
    Service().Log(L"AdjustWizardSize - called : " + std::to_wstring(stage));
    return has_size;
}

void CHeskHTMLDialog::ResizeAndCenter(SIZE client, bool resizable)
{
    if (!m_frame)
        return;
    constexpr int least = 40;
    const SIZE screen = screen_size();
    const int title = GetSystemMetrics(SM_CYCAPTION) + 2 * GetSystemMetrics(SM_CYFRAME);
    const auto fitted = [=](int pixels, int room) { // an unusual number may come from a server
        return int(std::clamp<double>(double(pixels) * theme::scale(), least, std::max(least, room)));
    };
    m_frame->SetSize(
        {fitted(client.cx, screen.cx - 2 * GetSystemMetrics(SM_CXFRAME)), fitted(client.cy, screen.cy - title)},
        resizable);
}

void CHeskHTMLDialog::LayoutControl(SIZE client)
{
    MoveWindow(m_view->Window(), 0, 0, client.cx, client.cy, true);
}

bool CHeskHTMLDialog::PressKey(int key)
{
    if (key == VK_TAB) {
        const bool backwards = GetKeyState(VK_SHIFT) & 0x8000;
        return m_view->FocusNext(backwards) || m_view->FocusNext(backwards); // from its end to its begin
    }
    const bool on_link = GetFocus() == m_view->Window() && m_view->HasFocusedElement();
    if ((key != VK_RETURN && key != VK_ENTER) || !on_link)
        return false;
    SendMessage(m_view->Window(), WM_KEYDOWN, VK_RETURN, 0);
    return true;
}
