#include "platform/windows/webview.h"

#include "platform/drawing/bitmap.h"
#include "platform/drawing/bitmap_size.h"
#include "platform/drawing/context.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/text.h"
#include "platform/windows/controls.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/services.h"
#include "platform/windows/webview/page_files.h"
#include "platform/windows/webview/page_layout.h"
#include "platform/windows/window.h"

#include <algorithm>
#include <fstream>
#include <iterator>

namespace
{
constexpr const wchar_t* view_class = L"PageView";
constexpr size_t most_fields = 500;             // each is a window
constexpr int64_t room_for_pictures = 64 << 20; // pixels of one page

} // namespace

class WebView::Viewer
{
public:
    Viewer(WebView& view, HWND parent, const RECT& place, bool scroll_bars) : view(view), scroll_bars(scroll_bars)
    {
        WindowClass description;
        description.name = view_class;
        description.procedure = Procedure;
        RegisterClass(description); // false from the second time on
        window = CreateWindowExW(WS_EX_CONTROLPARENT, view_class, L"",
                                 WS_CHILD | WS_VISIBLE | WS_TABSTOP | WS_CLIPCHILDREN, place.left, place.top,
                                 place.right - place.left, place.bottom - place.top, parent, 0, nullptr, nullptr);
        SetWindowLong(window, GWL_USERDATA, intptr_t(this));
    }

    ~Viewer()
    {
        SetWindowLong(window, GWL_USERDATA, 0);
        DestroyWindow(window);
    }

    void Show(const std::wstring& html, const std::wstring& base)
    {
        DropFields(*root);
        pictures.clear();
        picture_room = room_for_pictures;
        folder = base;
        root = parse_page(html);
        std::vector<LoadedFrame> frames;
        load_frames(*root, folder, frames);
        scroll = 0;
        ForgetLinks();
        LayOut();
        if (const PageNode* title = find_tag(*root, L"title"); title && view.title_changed)
            view.title_changed(title->InnerText());
        TellFrames(frames);
        if (view.document_complete)
            view.document_complete(address);
    }

    void TellFrames(const std::vector<LoadedFrame>& frames) const
    {
        for (const LoadedFrame& frame : frames)
            if (view.frame_complete)
                view.frame_complete(frame.name, frame.address);
    }

    // The page's elements have changed.
    void LayOut()
    {
        RECT client{};
        GetClientRect(window, &client);
        const auto find_picture = [this](const std::wstring& source) { return Picture(source); };
        layout = lay_out_page(*root, client.right, find_picture, text_scale);
        ScrollInfo info;
        info.max = std::max(0, layout.height - 1);
        info.page = uint32_t(std::max(0, int(client.bottom)));
        info.position = scroll;
        if (scroll_bars) {
            scroll = SetScrollInfo(window, SB_VERT, &info, true);
            RECT now{};
            GetClientRect(window, &now);
            if (now.right != client.right) // the bar takes or gives room
                layout = lay_out_page(*root, now.right, find_picture, text_scale);
        }
        PlaceFields();
        InvalidateRect(window, nullptr, true);
    }

    HWND Field(const std::wstring& name)
    {
        const PageNode* node = find_element(*root, name);
        const auto found = fields.find(node);
        return node && found != fields.end() ? found->second : nullptr;
    }

    void ForgetLinks() { focused_link = pressed_link = nullptr; }

    void DropFields(const PageNode& inside)
    {
        std::erase_if(fields, [&inside](const auto& entry) {
            const PageNode* node = entry.first;
            while (node && node != &inside)
                node = node->parent;
            if (node)
                DestroyWindow(entry.second);
            return node != nullptr;
        });
    }

    bool HasFocusedElement() const { return FocusedNode() != nullptr; }

    bool FocusNext(bool backwards)
    {
        std::vector<const PageItem*> stops; // a link has one for each of its words
        for (const PageItem& item : layout.items) {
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
            focused_link = nullptr;
            InvalidateRect(window, nullptr, true);
            return false;
        }
        const PageItem& item = **next;
        focused_link = item.link;
        ScrollIntoView(item.place);
        SetFocus(item.link ? window : fields[item.node]);
        InvalidateRect(window, nullptr, true);
        return true;
    }

    WebView& view;
    const bool scroll_bars;
    HWND window = nullptr;
    std::wstring address, folder;
    float text_scale = 1;
    bool shows_pictures = true;
    std::unique_ptr<PageNode> root = std::make_unique<PageNode>();
    std::map<std::wstring, std::function<void(const std::wstring&)>> functions;

private:
    const PageNode* NodeOfStop(const PageItem& item) const
    {
        if (item.link)
            return item.link;
        const auto field = fields.find(item.node);
        return field != fields.end() && IsWindowEnabled(field->second) ? item.node : nullptr;
    }

    const PageNode* FocusedNode() const
    {
        const HWND focus = GetFocus();
        if (focus == window)
            return focused_link;
        const auto found =
            std::find_if(fields.begin(), fields.end(), [focus](const auto& entry) { return entry.second == focus; });
        return found == fields.end() ? nullptr : found->first;
    }

    void ScrollIntoView(const RECT& place)
    {
        RECT client{};
        GetClientRect(window, &client);
        if (place.top < scroll)
            ScrollTo(place.top);
        else if (place.bottom > scroll + client.bottom)
            ScrollTo(place.bottom - client.bottom);
    }

    std::unique_ptr<NativeBitmap> Load(const std::wstring& path)
    {
        std::ifstream file(wide_to_utf8(path), std::ios::binary);
        const std::vector<char> read{std::istreambuf_iterator<char>(file), {}};
        const std::span bytes(reinterpret_cast<const uint8_t*>(read.data()), read.size());
        const int64_t pixels = encoded_pixel_count(bytes);
        if (pixels > picture_room)
            return nullptr;
        picture_room -= pixels;
        return decode_bitmap(bytes);
    }

    const NativeBitmap* Picture(const std::wstring& source)
    {
        if (!shows_pictures || source.empty() || (PathIsURL(source) && !source.starts_with(L"file:")))
            return nullptr;
        const auto [entry, is_new] = pictures.try_emplace(source);
        if (is_new) {
            const std::wstring path = path_of_page(source);
            entry->second = Load(path.starts_with(L'/') ? path : folder + path);
        }
        return entry->second.get();
    }

    HWND MakeField(const PageItem& item)
    {
        const PageNode& node = *item.node;
        const std::wstring type = node.Attribute(L"type");
        const bool ticks = type == L"checkbox" || type == L"radio";
        const bool presses = node.Is(L"button") || type == L"button" || type == L"submit";
        const wchar_t* name = node.Is(L"select") ? L"ComboBox" : ticks || presses ? L"Button" : L"Edit";
        uint32_t style = WS_CHILD | WS_VISIBLE | WS_TABSTOP;
        if (node.Is(L"select"))
            style |= CBS_DROPDOWNLIST | CBS_HASSTRINGS;
        else if (ticks)
            style |= type == L"radio" ? BS_AUTORADIOBUTTON : BS_AUTOCHECKBOX;
        const std::wstring text = ticks                ? std::wstring()
                                  : node.Is(L"button") ? node.InnerText()
                                                       : node.Attribute(L"value");
        const HWND field =
            CreateWindowExW(node.Is(L"input") && !ticks && !presses ? WS_EX_CLIENTEDGE : 0, name, text.c_str(), style,
                            0, 0, 10, 10, window, intptr_t(next_id++), nullptr, nullptr);
        if (name == std::wstring_view(L"Edit")) {
            const intptr_t before = SetWindowLong(field, GWL_WNDPROC, intptr_t(TextFieldProcedure));
            text_field_procedure = WNDPROC(before); // the same for all
        }
        if (node.attributes.contains(L"checked"))
            SendMessage(field, BM_SETCHECK, BST_CHECKED, 0);
        int index = 0;
        for (const auto& option : node.children)
            if (option->Is(L"option")) {
                SendMessage(field, CB_ADDSTRING, 0, LPARAM(option->InnerText().c_str()));
                if (index == 0 || option->attributes.contains(L"selected"))
                    SendMessage(field, CB_SETCURSEL, WPARAM(index), 0);
                ++index;
            }
        return field;
    }

    void PlaceFields()
    {
        for (const PageItem& item : layout.items) {
            if (item.kind != PageItem::Kind::Field || (fields.size() >= most_fields && !fields.contains(item.node)))
                continue;
            HWND& field = fields[item.node];
            if (!field)
                field = MakeField(item);
            const RECT& place = item.place;
            MoveWindow(field, place.left, place.top - scroll, place.right - place.left, place.bottom - place.top, true);
        }
    }

    void ScrollTo(int position)
    {
        ScrollInfo info;
        info.mask = SIF_POS;
        info.position = position;
        const int now = SetScrollInfo(window, SB_VERT, &info, true);
        if (now == scroll)
            return;
        scroll = now;
        PlaceFields();
        InvalidateRect(window, nullptr, true);
    }

    void Scroll(int code, int position)
    {
        RECT client{};
        GetClientRect(window, &client);
        const int line = theme::scaled(20), page = std::max(line, int(client.bottom) - line);
        const std::pair<int, int> ways[] = {{SB_LINEUP, -line},  {SB_LINEDOWN, line}, {SB_PAGEUP, -page},
                                            {SB_PAGEDOWN, page}, {SB_TOP, -scroll},   {SB_BOTTOM, layout.height}};
        if (code == SB_THUMBTRACK)
            ScrollTo(position);
        for (const auto& [known, way] : ways)
            if (known == code)
                ScrollTo(scroll + way);
    }

    void Paint()
    {
        PAINTSTRUCT paint;
        const HDC context = BeginPaint(window, &paint);
        context->FillRect(paint.rcPaint, 0xFFFFFFFF);
        for (const PageItem& item : layout.items) {
            const RECT place = moved(item.place, 0, -scroll);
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
                PaintText(*context, item, place);
        }
        if (focused_link && GetFocus() == window)
            FrameFocusedLink(*context);
        EndPaint(window, &paint);
    }

    // One frame for each of its lines.
    void FrameFocusedLink(Graphics& graphics) const
    {
        RECT line{};
        const auto frame = [&] {
            if (!is_empty(line))
                graphics.FrameRect({line.left - 1, line.top, line.right + 1, line.bottom}, theme::accent);
        };
        for (const PageItem& item : layout.items) {
            if (item.link != focused_link)
                continue;
            const RECT place = moved(item.place, 0, -scroll);
            if (place.top >= line.bottom) {
                frame();
                line = place;
            }
            line = bounding_box(line, place);
        }
        frame();
    }

    static void PaintText(Graphics& graphics, const PageItem& item, const RECT& place)
    {
        graphics.SetFont(item.font);
        graphics.DrawString(item.text, float(place.left), float(place.top) + graphics.Metrics().ascent,
                            item.link ? theme::accent : theme::text);
    }

    // An element may call a function as soon as the button goes down on it: to be dragged, for example.
    void Press(POINT point)
    {
        for (const PageItem& item : layout.items) {
            if (!contains(moved(item.place, 0, -scroll), point))
                continue;
            for (const PageNode* node = item.node; node; node = node->parent)
                if (const std::wstring call = node->Attribute(L"onmousedown"); !call.empty()) {
                    view.CallScriptFunction(call.substr(0, call.find(L'(')), node->Attribute(L"id"));
                    return;
                }
        }
    }

    // The blanks between its words belong to a link, too.
    const PageNode* LinkAt(POINT point) const
    {
        const PageItem* before = nullptr;
        for (const PageItem& item : layout.items) {
            const bool goes_on = before && before->link == item.link && before->place.bottom > item.place.top;
            const RECT place = goes_on ? bounding_box(before->place, item.place) : item.place;
            if (item.link && contains(moved(place, 0, -scroll), point))
                return item.link;
            before = &item;
        }
        return nullptr;
    }

    // Where a link opens its page: in the frame that it names, else in its own. Null: in place of the whole page.
    PageNode* FrameFor(const PageNode& link)
    {
        const std::wstring name = link.Attribute(L"target");
        PageNode* const frame = name.empty() || name == L"_self" ? const_cast<PageNode*>(link.Around(L"iframe"))
                                                                 : find_element(*root, name);
        return frame && frame->Is(L"iframe") ? frame : nullptr;
    }

    void FollowInFrame(PageNode& frame, const std::wstring& page)
    {
        if (view.before_navigate && view.before_navigate(page)) // may destroy the viewer
            return;
        std::vector<LoadedFrame> frames;
        DropFields(frame);
        const bool shown = load_frame(frame, page, folder, frames);
        ForgetLinks();
        LayOut();
        if (shown)
            TellFrames(frames);
    }

    void Follow(const PageNode& link)
    {
        const std::wstring target = link.Attribute(L"href");
        if (target.starts_with(L"#")) {
            const PageNode* const frame = link.Around(L"iframe");
            const std::wstring inside = frame ? name_of_frame(*frame) + L"/" : L"";
            const PageNode* node = find_element(*root, inside + target.substr(1));
            for (const PageItem& item : layout.items)
                if (node && (item.node == node || item.node->parent == node)) {
                    ScrollTo(item.place.top);
                    break;
                }
        } else if (!target.empty()) {
            const std::wstring page = PathIsURL(target) || target.starts_with(L'/') ? target : folder + target;
            if (PageNode* const frame = FrameFor(link); frame && !PathIsURL(target))
                FollowInFrame(*frame, page);
            else
                view.Navigate(page);
        }
    }

    bool PressKey(int key)
    {
        constexpr std::pair<int, int> codes[] = {
            {VK_UP, SB_LINEUP},      {VK_DOWN, SB_LINEDOWN}, {VK_PAGEUP, SB_PAGEUP}, {VK_PAGEDOWN, SB_PAGEDOWN},
            {VK_SPACE, SB_PAGEDOWN}, {VK_HOME, SB_TOP},      {VK_END, SB_BOTTOM}};
        if (key == VK_RETURN && focused_link) {
            Follow(*focused_link);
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

    // "onclick" and "onchange" name a function, with or without brackets.
    void FieldChanged(HWND field, int event)
    {
        const auto found =
            std::find_if(fields.begin(), fields.end(), [field](const auto& entry) { return entry.second == field; });
        const bool button = GetClassName(field) == L"Button";
        if (found == fields.end() || (event != BN_CLICKED && button) ||
            (!button && event != CBN_SELCHANGE && event != EN_CHANGE))
            return;
        std::wstring call = found->first->Attribute(L"onclick");
        if (call.empty())
            call = found->first->Attribute(L"onchange");
        view.CallScriptFunction(call.substr(0, call.find(L'(')), found->first->Attribute(L"id"));
    }

    // Of the page, or of a text field on it, whose menu is another one.
    bool OpenMenu(HWND field, POINT point)
    {
        if (!view.context_menu)
            return false;
        const PageNode* const link = field ? nullptr : LinkAt(point);
        const std::wstring target = link ? link->Attribute(L"href") : std::wstring();
        ClientToScreen(field ? field : window, &point);
        view.context_menu(field, target, point); // may destroy the viewer
        return true;
    }

    static LRESULT TextFieldProcedure(HWND field, UINT message, WPARAM w, LPARAM l)
    {
        auto* const viewer = reinterpret_cast<Viewer*>(GetWindowLong(GetParent(field), GWL_USERDATA));
        const bool by_key = message == WM_KEYDOWN && w == VK_APPS;
        if (viewer && (message == WM_RBUTTONUP || by_key)) {
            SetFocus(field);
            if (viewer->OpenMenu(field, by_key ? POINT{} : message_point(l)))
                return 0;
        }
        return CallWindowProc(text_field_procedure, field, message, w, l);
    }

    static LRESULT Procedure(HWND window, UINT message, WPARAM w, LPARAM l)
    {
        auto* viewer = reinterpret_cast<Viewer*>(GetWindowLong(window, GWL_USERDATA));
        return viewer ? viewer->Handle(message, w, l) : DefWindowProc(window, message, w, l);
    }

    LRESULT Handle(UINT message, WPARAM w, LPARAM l)
    {
        switch (message) {
        case WM_PAINT:
            Paint();
            return 0;
        case WM_ERASEBKGND:
            return 1;
        case WM_SIZE:
            if (!sizing) { // the scroll bar changes the size again
                sizing = true;
                LayOut();
                sizing = false;
            }
            return 0;
        case WM_VSCROLL:
            Scroll(low_word(w), high_word(w));
            return 0;
        case WM_MOUSEWHEEL:
            ScrollTo(scroll - int16_t(high_word(w)) * theme::scaled(60) / WHEEL_DELTA);
            return 0;
        case WM_SETCURSOR: {
            POINT point = message_point(LPARAM(GetMessagePos()));
            ScreenToClient(window, &point);
            if (HWND(w) != window || low_word(uintptr_t(l)) != HTCLIENT)
                break;
            SetCursor(LoadCursor(nullptr, LinkAt(point) ? IDC_HAND : IDC_ARROW));
            return 1;
        }
        case WM_LBUTTONDOWN:
            SetFocus(window);
            pressed_link = LinkAt(message_point(l));
            Press(message_point(l));
            return 0;
        case WM_LBUTTONUP:
            if (const PageNode* link = LinkAt(message_point(l)); link && link == pressed_link)
                Follow(*link); // may destroy the viewer
            return 0;
        case WM_RBUTTONUP:
            if (OpenMenu(nullptr, message_point(l)))
                return 0;
            break;
        case WM_KEYDOWN:
            if (w == VK_APPS ? OpenMenu(nullptr, {}) : PressKey(int(w)))
                return 0;
            break;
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

    static inline WNDPROC text_field_procedure = nullptr;

    PageLayout layout;
    std::map<std::wstring, std::unique_ptr<NativeBitmap>> pictures;
    int64_t picture_room = room_for_pictures;
    std::map<const PageNode*, HWND> fields;
    int scroll = 0, next_id = 1;
    bool sizing = false;
    const PageNode* focused_link = nullptr;
    const PageNode* pressed_link = nullptr;
};

WebView::WebView(HWND parent, const RECT& place, bool scroll_bars)
    : viewer(std::make_unique<Viewer>(*this, parent, place, scroll_bars))
{
}

WebView::~WebView() = default;

HWND WebView::Window() const
{
    return viewer->window;
}

const std::wstring& WebView::Address() const
{
    return viewer->address;
}

bool WebView::Navigate(const std::wstring& address)
{
    if (before_navigate && before_navigate(address))
        return true;
    if (PathIsURL(address) && !address.starts_with(L"file:")) {
        const bool web =
            address.starts_with(L"http://") || address.starts_with(L"https://") || address.starts_with(L"mailto:");
        return web && ShellExecuteW(viewer->window, L"open", address, nullptr, nullptr, SW_SHOWNORMAL) > 32;
    }
    const std::wstring path = path_of_page(address);
    std::wstring html;
    if (!read_page_file(path, &html))
        return false;
    viewer->address = address;
    viewer->Show(html, path.substr(0, path.rfind(L'/') + 1));
    return true;
}

void WebView::ShowHtml(const std::wstring& html, const std::wstring& folder)
{
    viewer->address = L"about:blank";
    viewer->Show(html, folder);
}

void WebView::SetLook(int text_percent, bool shows_pictures)
{
    constexpr int smallest = 50, largest = 300;
    viewer->text_scale = float(std::clamp(text_percent, smallest, largest)) / 100;
    viewer->shows_pictures = shows_pictures;
    viewer->LayOut();
}

void WebView::Refresh()
{
    std::wstring html;
    const std::wstring path = path_of_page(viewer->address);
    if (read_page_file(path, &html))
        viewer->Show(html, viewer->folder);
}

bool WebView::HasElement(const std::wstring& name) const
{
    return find_element(*viewer->root, name);
}

bool WebView::IsFrame(const std::wstring& name) const
{
    const PageNode* const node = find_element(*viewer->root, name);
    return node && node->Is(L"iframe");
}

std::wstring WebView::InnerText(const std::wstring& name) const
{
    const PageNode* node = find_element(*viewer->root, name);
    return node ? node->InnerText() : std::wstring();
}

bool WebView::SetInnerHTML(const std::wstring& name, const std::wstring& html)
{
    PageNode* node = find_element(*viewer->root, name);
    if (!node)
        return false;
    viewer->DropFields(*node);
    node->children = std::move(parse_page(html)->children);
    for (const auto& child : node->children)
        child->parent = node;
    viewer->ForgetLinks();
    viewer->LayOut();
    return true;
}

bool WebView::SetValue(const std::wstring& name, const std::wstring& text)
{
    return SetWindowTextW(viewer->Field(name), text);
}

std::wstring WebView::Value(const std::wstring& name) const
{
    const PageNode* node = find_element(*viewer->root, name);
    if (!node || !node->Is(L"select"))
        return GetWindowText(viewer->Field(name));
    int index = SelectedIndex(name);
    for (const auto& option : node->children)
        if (option->Is(L"option") && index-- == 0)
            return option->InnerText();
    return {};
}

bool WebView::SetCheckBox(const std::wstring& name, bool ticked)
{
    const HWND field = viewer->Field(name);
    if (field)
        SendMessage(field, BM_SETCHECK, ticked ? BST_CHECKED : BST_UNCHECKED, 0);
    return field;
}

bool WebView::IsChecked(const std::wstring& name) const
{
    return SendMessage(viewer->Field(name), BM_GETCHECK, 0, 0) == BST_CHECKED;
}

bool WebView::AddSelectOption(const std::wstring& name, const std::wstring& text)
{
    PageNode* node = find_element(*viewer->root, name);
    const HWND field = viewer->Field(name);
    if (!field || !node->Is(L"select"))
        return false;
    auto option = std::make_unique<PageNode>();
    option->tag = L"option";
    option->text = text;
    option->parent = node;
    node->children.insert(node->children.begin(), std::move(option));
    while (SendMessage(field, CB_GETCOUNT, 0, 0) > 0)
        SendMessage(field, CB_DELETESTRING, 0, 0);
    for (const auto& child : node->children)
        if (child->Is(L"option"))
            SendMessage(field, CB_ADDSTRING, 0, LPARAM(child->InnerText().c_str()));
    return SetSelectedIndex(name, 0);
}

bool WebView::SetSelectedIndex(const std::wstring& name, int index)
{
    const PageNode* node = find_element(*viewer->root, name);
    const HWND field = viewer->Field(name);
    if (!field || !node->Is(L"select"))
        return false;
    SendMessage(field, CB_SETCURSEL, WPARAM(index), 0);
    return true;
}

int WebView::SelectedIndex(const std::wstring& name) const
{
    const HWND field = viewer->Field(name);
    return field ? int(SendMessage(field, CB_GETCURSEL, 0, 0)) : -1;
}

bool WebView::FocusNext(bool backwards)
{
    return viewer->FocusNext(backwards);
}

bool WebView::HasFocusedElement() const
{
    return viewer->HasFocusedElement();
}

void WebView::DefineFunction(const std::wstring& name, std::function<void(const std::wstring&)> function)
{
    viewer->functions[name] = std::move(function);
}

bool WebView::CallScriptFunction(const std::wstring& name, const std::wstring& argument)
{
    const auto found = viewer->functions.find(name);
    if (found == viewer->functions.end())
        return false;
    const auto function = found->second; // the page, and this entry, may change meanwhile
    function(argument);
    return true;
}
