#include "ostro/ui/browser.h"

#include "ostro/bridge/messaging_system.h"
#include "ostro/exchange/pages.h"
#include "ostro/ui/page_commands.h"
#include "platform/drawing/context.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/text.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialogs.h"
#include "platform/windows/window.h"

#include <algorithm>

namespace
{

enum Control : int { kBack = 1073, kForward = 1074 };
enum Text : uint32_t { kNotReached = 12, kBackText = 86, kForwardText = 87, kComing = 91 };
constexpr size_t kNewPlace = size_t(-1); // behind the one that shows
enum State : int { kForwardState = 1, kBackState = 2, kEncrypted = 3 };

bool is_of_the_web(const std::wstring& address)
{
    return address.starts_with(L"https://") || address.starts_with(L"http://");
}

SIZE size_or_usual(SIZE page)
{
    return {page.cx > 0 ? page.cx : 600, page.cy > 0 ? page.cy : 400};
}

} // namespace

CHeskHTMLBrowser::CHeskHTMLBrowser(CMessagingSystem& system, HWND owner, const std::wstring& address, SIZE page)
    : CHeskHTMLDialog(system, owner, size_or_usual(page)), m_first(address)
{
    SetPage(std::make_unique<CHeskPage>(system, *this));
    AddControl(L"Button", WS_TABSTOP, kBack, Service().GetText(kBackText));
    AddControl(L"Button", WS_TABSTOP, kForward, Service().GetText(kForwardText));
    OnCommandStateChange(kBackState, false);
    OnCommandStateChange(kForwardState, false);
    const SIZE usual = size_or_usual(page);
    ResizeAndCenter({usual.cx + 18, usual.cy + 28}, true);
}

CHeskHTMLBrowser::~CHeskHTMLBrowser() = default;

bool CHeskHTMLBrowser::OnInitDialog()
{
    View().ShowHtml(L"<p>" + Service().GetText(kComing) + L"</p>");
    Open(m_first, kNewPlace);
    return is_of_the_web(m_first) || m_has_shown;
}

// Pages of the web are fetched before they are shown; a message's own ones lie below its folder.
void CHeskHTMLBrowser::Open(const std::wstring& address, size_t place)
{
    const int question = ++m_question;
    if (!is_of_the_web(address)) {
        Arrived(address, place, IsOwnFile(address) ? address : std::wstring());
        return;
    }
    OnProgressChange(1, 2);
    View().SetWaiting(true);
    fetch_page(wide_to_utf8(address), Purpose::clicked_page,
               [this, address, place, question, alive = std::weak_ptr(m_alive)](const std::wstring& file) {
                   if (!alive.expired() && question == m_question)
                       Arrived(address, place, file);
               });
}

void CHeskHTMLBrowser::Arrived(const std::wstring& address, size_t place, const std::wstring& file)
{
    OnProgressChange(0, 0);
    View().SetWaiting(false);
    const std::wstring before = std::exchange(m_address, address);
    if (file.empty() || !NavigateTo(file)) {
        m_address = before;
        if (!m_has_shown) // whoever opened the window tells it
            CloseWindow(kCancelled);
        else
            MessageBoxW(GetHwnd(), Service().GetText(kNotReached), ProductName(), MB_OK | MB_ICONWARNING);
        return;
    }
    m_has_shown = true;
    OnSetSecureLockIcon(address.starts_with(L"https://") ? kEncrypted : 0);
    if (place < m_visited.size()) {
        m_place = place;
    } else if (before != address) {
        m_visited.resize(std::min(m_place + 1, m_visited.size()));
        m_visited.push_back(address);
        m_place = m_visited.size() - 1;
    }
    OnCommandStateChange(kBackState, m_place > 0);
    OnCommandStateChange(kForwardState, m_place + 1 < m_visited.size());
}

void CHeskHTMLBrowser::GoTo(size_t place)
{
    if (place < m_visited.size())
        Open(m_visited[place], place);
}

bool CHeskHTMLBrowser::OnBeforeNavigate2(const std::wstring& address)
{
    if (!is_of_the_web(address))
        return CHeskHTMLDialog::OnBeforeNavigate2(address);
    Open(address, kNewPlace);
    return true;
}

void CHeskHTMLBrowser::OnCommand(int control)
{
    if (control == kBack || control == kForward)
        GoTo(control == kBack ? m_place - 1 : m_place + 1);
}

void CHeskHTMLBrowser::OnProgressChange(int progress, int maximum)
{
    m_progress = progress;
    m_maximum = maximum;
    InvalidateRect(GetHwnd(), nullptr, true);
}

void CHeskHTMLBrowser::OnCommandStateChange(int command, bool enabled)
{
    if (command == kForwardState || command == kBackState)
        EnableWindow(GetDlgItem(GetHwnd(), command == kBackState ? kBack : kForward), enabled);
}

void CHeskHTMLBrowser::OnSetSecureLockIcon(int state)
{
    m_secure = state >= kEncrypted;
    InvalidateRect(GetHwnd(), nullptr, true);
}

namespace
{

constexpr int kBarHeight = 32, kButtonWidth = 76, kMargin = 4;

} // namespace

void CHeskHTMLBrowser::LayoutControl(SIZE client)
{
    const int top = client.cy - theme::scaled(kBarHeight), margin = theme::scaled(kMargin);
    const int width = theme::scaled(kButtonWidth), height = theme::scaled(kBarHeight) - 2 * margin;
    CHeskHTMLDialog::LayoutControl({client.cx, top - 1});
    MoveWindow(GetDlgItem(GetHwnd(), kBack), margin, top + margin, width, height, true);
    MoveWindow(GetDlgItem(GetHwnd(), kForward), 2 * margin + width, top + margin, width, height, true);
    InvalidateRect(GetHwnd(), nullptr, true);
}

// A line above the bar, how far the page has come, and a lock for one that came by an encrypted way.
void CHeskHTMLBrowser::Paint(HDC context, const RECT& client)
{
    const int top = client.bottom - theme::scaled(kBarHeight), middle = top + theme::scaled(kBarHeight) / 2;
    context->FillRect({client.left, top - 1, client.right, top}, theme::border);
    if (m_maximum > 0) {
        const int left = theme::scaled(2 * kButtonWidth + 3 * kMargin + 10), width = theme::scaled(100);
        const RECT bar = {left, middle - theme::scaled(3), left + width, middle + theme::scaled(3)};
        context->FillRect(bar, theme::soft_border);
        context->FillRect(
            {bar.left, bar.top, bar.left + width * std::min(m_progress, m_maximum) / m_maximum, bar.bottom},
            theme::accent);
    }
    if (!m_secure)
        return;
    const auto unit = float(theme::scaled(2)), x = float(client.right) - 14 * unit, y = float(middle);
    Path shackle;
    shackle.Ellipse({x + unit, y - 4 * unit, 4 * unit, 6 * unit});
    context->StrokePath(shackle, {theme::text, unit * 0.8f, false, {}});
    context->FillRect({int(x), int(y - unit), int(x + 6 * unit), int(y + 4 * unit)}, theme::text);
}
