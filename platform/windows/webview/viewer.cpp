#include "platform/windows/webview/viewer.h"

#include "platform/drawing/context.h"
#include "platform/drawing/theme.h"
#include "platform/windows/controls.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/services.h"
#include "platform/windows/window.h"

#include <algorithm>

namespace
{

constexpr const wchar_t* view_class = L"PageView";

void paint_text(Graphics& graphics, const PageItem& item, const RECT& place)
{
    graphics.SetFont(item.font);
    graphics.DrawString(item.text, float(place.left), float(place.top) + graphics.Metrics().ascent,
                        item.link ? theme::accent : theme::text);
}

} // namespace

WebView::Viewer::Viewer(WebView& view, HWND parent, const RECT& place, bool scroll_bars)
    : view(view), scroll_bars(scroll_bars), window(Create(parent, place)), m_fields(window)
{
    SetWindowLong(window, GWL_USERDATA, intptr_t(this));
}

WebView::Viewer::~Viewer()
{
    SetWindowLong(window, GWL_USERDATA, 0);
    DestroyWindow(window);
}

HWND WebView::Viewer::Create(HWND parent, const RECT& place)
{
    WindowClass description;
    description.name = view_class;
    description.procedure = Procedure;
    RegisterClass(description); // false from the second time on
    return CreateWindowExW(WS_EX_CONTROLPARENT, view_class, L"", WS_CHILD | WS_VISIBLE | WS_TABSTOP | WS_CLIPCHILDREN,
                           place.left, place.top, place.right - place.left, place.bottom - place.top, parent, 0,
                           nullptr, nullptr);
}

void WebView::Viewer::Show(const std::wstring& html, const std::wstring& base)
{
    m_fields.Drop(*root);
    folder = base;
    pictures.StartPage(folder);
    root = parse_page(html);
    const PageNode* const title = find_tag(*root, L"title"); // its own: those of frames come later
    std::vector<LoadedFrame> frames;
    load_frames(*root, folder, frames);
    m_scroll = 0;
    ForgetLinks();
    LayOut();
    if (title && view.title_changed)
        view.title_changed(title->InnerText());
    TellFrames(frames);
    if (view.document_complete)
        view.document_complete(address);
}

void WebView::Viewer::TellFrames(const std::vector<LoadedFrame>& frames) const
{
    for (const LoadedFrame& frame : frames)
        if (view.frame_complete)
            view.frame_complete(frame.name, frame.address);
}

void WebView::Viewer::Replace(PageNode& element, const std::wstring& html)
{
    m_fields.Drop(element);
    element.children = std::move(parse_page(html)->children);
    for (const auto& child : element.children)
        child->parent = &element;
    ForgetLinks();
    LayOut();
}

void WebView::Viewer::LayOut()
{
    RECT client{};
    GetClientRect(window, &client);
    const auto find_picture = [this](const std::wstring& source) { return pictures.Find(source); };
    m_layout = lay_out_page(*root, client.right, find_picture, text_scale);
    ScrollInfo info;
    info.max = std::max(0, m_layout.height - 1);
    info.page = uint32_t(std::max(0, int(client.bottom)));
    info.position = m_scroll;
    if (scroll_bars) {
        m_scroll = SetScrollInfo(window, SB_VERT, &info, true);
        RECT now{};
        GetClientRect(window, &now);
        if (now.right != client.right) // the bar takes or gives room
            m_layout = lay_out_page(*root, now.right, find_picture, text_scale);
    }
    m_fields.Place(m_layout, m_scroll);
    InvalidateRect(window, nullptr, true);
}

void WebView::Viewer::Paint()
{
    PAINTSTRUCT paint;
    const HDC context = BeginPaint(window, &paint);
    context->FillRect(paint.rcPaint, 0xFFFFFFFF);
    for (const PageItem& item : m_layout.items) {
        const RECT place = moved(item.place, 0, -m_scroll);
        if (is_empty(intersection(place, paint.rcPaint)))
            continue;
        if (item.kind == PageItem::Kind::Rule)
            context->FillRect(place, theme::soft_border);
        else if (item.kind == PageItem::Kind::Picture)
            context->DrawBitmap(*item.picture,
                                FRect{float(place.left), float(place.top), float(place.right - place.left),
                                      float(place.bottom - place.top)},
                                FRect{0, 0, float(item.picture->Width()), float(item.picture->Height())});
        else if (item.kind == PageItem::Kind::Text)
            paint_text(*context, item, place);
    }
    if (m_focused_link && GetFocus() == window)
        FrameFocusedLink(*context);
    EndPaint(window, &paint);
}

// One frame for each of its lines.
void WebView::Viewer::FrameFocusedLink(Graphics& graphics) const
{
    RECT line{};
    const auto frame = [&] {
        if (!is_empty(line))
            graphics.FrameRect({line.left - 1, line.top, line.right + 1, line.bottom}, theme::accent);
    };
    for (const PageItem& item : m_layout.items) {
        if (item.link != m_focused_link)
            continue;
        const RECT place = moved(item.place, 0, -m_scroll);
        if (place.top >= line.bottom) {
            frame();
            line = place;
        }
        line = bounding_box(line, place);
    }
    frame();
}

void WebView::Viewer::ScrollIntoView(const RECT& place)
{
    RECT client{};
    GetClientRect(window, &client);
    if (place.top < m_scroll)
        ScrollTo(place.top);
    else if (place.bottom > m_scroll + client.bottom)
        ScrollTo(place.bottom - client.bottom);
}

void WebView::Viewer::ScrollTo(int position)
{
    ScrollInfo info;
    info.mask = SIF_POS;
    info.position = position;
    const int now = SetScrollInfo(window, SB_VERT, &info, true);
    if (now == m_scroll)
        return;
    m_scroll = now;
    m_fields.Place(m_layout, m_scroll);
    InvalidateRect(window, nullptr, true);
}

void WebView::Viewer::Scroll(int code, int position)
{
    RECT client{};
    GetClientRect(window, &client);
    const int line = theme::scaled(20), page = std::max(line, int(client.bottom) - line);
    const std::pair<int, int> ways[] = {{SB_LINEUP, -line},  {SB_LINEDOWN, line}, {SB_PAGEUP, -page},
                                        {SB_PAGEDOWN, page}, {SB_TOP, -m_scroll}, {SB_BOTTOM, m_layout.height}};
    if (code == SB_THUMBTRACK)
        ScrollTo(position);
    for (const auto& [known, way] : ways)
        if (known == code)
            ScrollTo(m_scroll + way);
}

LRESULT WebView::Viewer::Procedure(HWND window, UINT message, WPARAM w, LPARAM l)
{
    auto* viewer = reinterpret_cast<Viewer*>(GetWindowLong(window, GWL_USERDATA));
    return viewer ? viewer->Handle(message, w, l) : DefWindowProc(window, message, w, l);
}

LRESULT WebView::Viewer::Handle(UINT message, WPARAM w, LPARAM l)
{
    switch (message) {
    case WM_PAINT:
        Paint();
        return 0;
    case WM_ERASEBKGND:
        return 1;
    case WM_SIZE:
        if (!m_sizing) { // the scroll bar changes the size again
            m_sizing = true;
            LayOut();
            m_sizing = false;
        }
        return 0;
    case WM_VSCROLL:
        Scroll(low_word(w), high_word(w));
        return 0;
    case WM_MOUSEWHEEL:
        ScrollTo(m_scroll - int16_t(high_word(w)) * theme::scaled(60) / WHEEL_DELTA);
        return 0;
    case WM_SETCURSOR: {
        POINT point = message_point(LPARAM(GetMessagePos()));
        ScreenToClient(window, &point);
        if (HWND(w) != window || low_word(uintptr_t(l)) != HTCLIENT)
            break;
        SetCursor(LoadCursor(nullptr, waiting ? IDC_WAIT : LinkAt(point) ? IDC_HAND : IDC_ARROW));
        return 1;
    }
    case WM_LBUTTONDOWN:
    case WM_LBUTTONUP:
    case WM_RBUTTONUP:
    case WM_KEYDOWN:
        if (waiting || TakeInput(message, w, l)) // may destroy the viewer
            return 0;
        break;
    case page_field_menu:
        return OpenMenu(HWND(w), nullptr, message_point(l));
    case WM_COMMAND:
        FieldChanged(HWND(l), high_word(w));
        return 0;
    case WM_CTLCOLORBTN: // fields stand on the page's white
    case WM_CTLCOLORSTATIC: {
        static const HBRUSH white = CreateSolidBrush(0xFFFFFF);
        return LRESULT(white);
    }
    case WM_GETDLGCODE:
        return DLGC_WANTARROWS;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
        InvalidateRect(window, nullptr, true);
        return 0;
    default:
        break;
    }
    return DefWindowProc(window, message, w, l);
}
