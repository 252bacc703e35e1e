// What the mouse and the keys do on a page, and where its links lead.

#include "platform/windows/controls.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/services.h"
#include "platform/windows/webview/viewer.h"
#include "platform/windows/window.h"

#include <algorithm>

// False: nobody cares.
bool WebView::Viewer::TakeInput(UINT message, WPARAM w, LPARAM l)
{
    const POINT point = message_point(l);
    switch (message) {
    case WM_LBUTTONDOWN:
        SetFocus(window);
        m_pressed_link = LinkAt(point);
        Press(point);
        return true;
    case WM_LBUTTONUP:
        if (const PageNode* const link = LinkAt(point); link && link == m_pressed_link)
            Follow(*link);
        return true;
    case WM_RBUTTONUP: {
        POINT screen = point;
        ClientToScreen(window, &screen);
        return OpenMenu(nullptr, LinkAt(point), screen);
    }
    default:
        return w == VK_APPS ? OpenMenuByKey() : PressKey(int(w));
    }
}

const PageNode* WebView::Viewer::NodeOfStop(const PageItem& item) const
{
    if (item.link)
        return item.link;
    return m_fields.IsEnabled(item.node) ? item.node : nullptr;
}

const PageNode* WebView::Viewer::FocusedNode() const
{
    const HWND focus = GetFocus();
    return focus == window ? m_focused_link : m_fields.ElementOf(focus);
}

bool WebView::Viewer::FocusNext(bool backwards)
{
    std::vector<const PageItem*> stops; // a link has one for each of its words
    for (const PageItem& item : m_layout.items) {
        const PageNode* const node = NodeOfStop(item);
        if (node && (stops.empty() || NodeOfStop(*stops.back()) != node))
            stops.push_back(&item);
    }
    if (backwards)
        std::reverse(stops.begin(), stops.end());
    const auto here = std::find_if(stops.begin(), stops.end(),
                                   [&](const PageItem* item) { return NodeOfStop(*item) == FocusedNode(); });
    const auto next = here == stops.end() ? stops.begin() : here + 1;
    if (next == stops.end()) {
        m_focused_link = nullptr;
        InvalidateRect(window, nullptr, true);
        return false;
    }
    const PageItem& item = **next;
    m_focused_link = item.link;
    ScrollIntoView(item.place);
    SetFocus(item.link ? window : m_fields.Find(item.node));
    InvalidateRect(window, nullptr, true);
    return true;
}

// The blanks between its words belong to a link, too.
const PageNode* WebView::Viewer::LinkAt(POINT point) const
{
    const PageItem* before = nullptr;
    for (const PageItem& item : m_layout.items) {
        const bool goes_on = before && before->link == item.link && before->place.bottom > item.place.top;
        const RECT place = goes_on ? bounding_box(before->place, item.place) : item.place;
        if (item.link && contains(moved(place, 0, -m_scroll), point))
            return item.link;
        before = &item;
    }
    return nullptr;
}

// An element may call a function as soon as the button goes down on it: to be dragged, for example.
void WebView::Viewer::Press(POINT point)
{
    for (const PageItem& item : m_layout.items) {
        if (!contains(moved(item.place, 0, -m_scroll), point))
            continue;
        for (const PageNode* node = item.node; node; node = node->parent)
            if (const std::wstring function = function_of(*node, L"onmousedown"); !function.empty()) {
                view.CallScriptFunction(function, node->Attribute(L"id"));
                return;
            }
    }
}

bool WebView::Viewer::PressKey(int key)
{
    constexpr std::pair<int, int> codes[] = {
        {VK_UP, SB_LINEUP},      {VK_DOWN, SB_LINEDOWN}, {VK_PAGEUP, SB_PAGEUP}, {VK_PAGEDOWN, SB_PAGEDOWN},
        {VK_SPACE, SB_PAGEDOWN}, {VK_HOME, SB_TOP},      {VK_END, SB_BOTTOM}};
    if (key == VK_RETURN && m_focused_link) {
        Follow(*m_focused_link);
        return true;
    }
    if (key == VK_TAB)
        return FocusNext(GetKeyState(VK_SHIFT) & 0x8000);
    for (const auto& [known, code] : codes)
        if (known == key) {
            Scroll(code, 0);
            return true;
        }
    return false;
}

void WebView::Viewer::FieldChanged(HWND field, int event)
{
    const PageNode* const element = m_fields.ElementOf(field);
    const bool button = GetClassName(field) == L"Button";
    if (!element || (event != BN_CLICKED && button) || (!button && event != CBN_SELCHANGE && event != EN_CHANGE))
        return;
    const std::wstring clicked = function_of(*element, L"onclick");
    view.CallScriptFunction(clicked.empty() ? function_of(*element, L"onchange") : clicked, element->Attribute(L"id"));
}

bool WebView::Viewer::OpenMenu(HWND field, const PageNode* link, POINT screen)
{
    if (!view.context_menu)
        return false;
    view.context_menu(field, link ? link->Attribute(L"href") : std::wstring(), screen); // may destroy the viewer
    return true;
}

// At the link that the keys have reached, else in the page's corner.
bool WebView::Viewer::OpenMenuByKey()
{
    POINT place{};
    const auto item = std::ranges::find_if(
        m_layout.items, [this](const PageItem& one) { return m_focused_link && one.link == m_focused_link; });
    if (item != m_layout.items.end())
        place = {item->place.left, item->place.bottom - m_scroll};
    ClientToScreen(window, &place);
    return OpenMenu(nullptr, m_focused_link, place);
}

// Where a link opens its page: in the frame that it names, else in its own. Null: in place of the whole page.
PageNode* WebView::Viewer::FrameFor(const PageNode& link)
{
    const std::wstring name = link.Attribute(L"target");
    PageNode* const frame =
        name.empty() || name == L"_self" ? const_cast<PageNode*>(link.Around(L"iframe")) : find_element(*root, name);
    return frame && frame->Is(L"iframe") ? frame : nullptr;
}

void WebView::Viewer::FollowInFrame(PageNode& frame, const std::wstring& page)
{
    if (view.before_navigate && view.before_navigate(page)) // may destroy the viewer
        return;
    std::vector<LoadedFrame> frames;
    m_fields.Drop(frame);
    const bool shown = load_frame(frame, page, folder, frames);
    ForgetLinks();
    LayOut();
    if (shown)
        TellFrames(frames);
}

void WebView::Viewer::FollowInPage(const PageNode& link, const std::wstring& target)
{
    const PageNode* const frame = link.Around(L"iframe");
    const PageNode* const node = find_element(*root, (frame ? name_of_frame(*frame) + L"/" : L"") + target);
    for (const PageItem& item : m_layout.items)
        if (node && (item.node == node || item.node->parent == node)) {
            ScrollTo(item.place.top);
            break;
        }
}

void WebView::Viewer::Follow(const PageNode& link)
{
    const std::wstring target = link.Attribute(L"href");
    if (target.starts_with(L'#')) {
        FollowInPage(link, target.substr(1));
    } else if (!target.empty()) {
        const std::wstring page = PathIsURL(target) || target.starts_with(L'/') ? target : folder + target;
        if (PageNode* const frame = FrameFor(link); frame && !PathIsURL(target))
            FollowInFrame(*frame, page);
        else
            view.Navigate(page);
    }
}
