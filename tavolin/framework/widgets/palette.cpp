#include "tavolin/framework/widgets/palette.h"

#include "platform/drawing/context.h"
#include "platform/drawing/theme.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/framework/core/attribute_numbers.h"
#include "tavolin/framework/core/item_factory.h"
#include "tavolin/framework/core/window_areas.h"
#include "tavolin/framework/drawing/captions.h"
#include "tavolin/framework/drawing/shapes.h"
#include "tavolin/framework/widgets/palette_place.h"
#include "tavolin/upcalls/palettes.h"

#include <algorithm>
#include <cmath>

namespace Framework
{

namespace
{

constexpr const wchar_t* window_class = L"Daubery_PaletteWindow";
constexpr uintptr_t auto_hide_timer = 12161;
constexpr UINT auto_hide_period = 100; // milliseconds
constexpr UINT delete_message = WM_USER + 600;

constexpr std::pair<const char*, uint32_t> border_words[] = {
    {"top", Palette::TopLine},     {"left", Palette::LeftLine},   {"bottom", Palette::BottomLine},
    {"right", Palette::RightLine}, {"tactiva", Palette::Tactiva},
};
constexpr std::pair<const char*, uint32_t> switch_words[] = {
    {"caption:", Palette::Caption},    {"force-child:", Palette::ForceChild},
    {"close:", Palette::Close},        {"resize:", Palette::Resize},
    {"tool:", Palette::Tool},          {"inertia:", Palette::Inertia},
    {"auto-hide:", Palette::AutoHide}, {"moveable:", Palette::Moveable},
};

void register_window_class()
{
    static const bool registered = RegisterClass({.name = window_class, .procedure = DefWindowProcW});
    (void)registered;
}

int32_t none_if_unset(int32_t length)
{
    return length == Utility::kUnset ? 0 : length;
}

} // namespace

uint32_t Palette::StyleFromText(const std::string& text)
{
    uint32_t style = 0;
    if (const std::string border = Utility::field_text(text, std::string("border:")); !border.empty()) {
        style = border.find("thin") != border.npos    ? uint32_t(ThinBorder)
                : border.find("thick") != border.npos ? uint32_t(ThickBorder)
                                                      : 0;
        for (const auto& [word, bit] : border_words)
            if (border.find(word) != border.npos)
                style |= bit;
    }
    for (const auto& [key, bit] : switch_words)
        if (Utility::field_text(text, std::string(key)) == "true")
            style |= bit;
    return style;
}

Palette::Palette(Object* parent) : WindowElement(parent), m_traits(parent)
{
    if (!parent)
        ItemFactory::Instance().RegisterPalette(this);
}

Palette::~Palette()
{
    if (m_arranged)
        leave_palettes(*this);
    m_inertia.reset();
    DestroyOwnWindow();
    m_closed.Fire(this);
}

void Palette::LoadAttributes(AttributeMap& attributes)
{
    WindowElement::LoadAttributes(attributes);
    read_number(attributes["command-id"], m_command_id);
    m_window_style = StyleFromText(attributes["style"]);
    m_traits.SetFromText(mb_to_w(attributes["color"]));
    m_screen_bound = attributes["screenbound"] == "true";
    if (const std::string& responder = attributes["onClose"]; !responder.empty())
        DataBinding::bind_event_to_responder(responder, m_closed);
}

// One that hides by itself, or has its edge of the main window, stays outside.
bool Palette::TakesPlaceAmongPalettes() const
{
    return !GetParent() && !IsChildWindow() && !HasStyle(AutoHide) && !GetId().empty() && !GetCaption().empty();
}

void Palette::BindDataSource()
{
    register_window_class();
    m_arranged = TakesPlaceAmongPalettes();
    Object::UpdateLayout();
    uint32_t style = WS_CLIPSIBLINGS | WS_CLIPCHILDREN | (IsChildWindow() ? WS_CHILD : WS_POPUP);
    if (!m_arranged) {
        if (HasStyle(Caption))
            style |= WS_CAPTION | (HasStyle(Close) ? WS_SYSMENU : 0);
        if (HasStyle(ThinBorder) && !DrawsBorders())
            style |= WS_BORDER;
        if ((HasStyle(ThickBorder) && !DrawsBorders()) || HasStyle(Resize))
            style |= WS_THICKFRAME;
    }
    // The keys stay with the document, unless the palette goes when it loses them.
    const uint32_t extended = (HasStyle(Tool) ? WS_EX_TOOLWINDOW : 0) | (HasStyle(AutoHide) ? 0 : WS_EX_NOACTIVATE);
    const Utility::Bounds place = PlaceOnScreen();
    TakeWindow(CreateWindowExW(extended, window_class, GetCaption().c_str(), style, place.x, place.y, place.width,
                               place.height, program_windows().main, 0, nullptr, nullptr));
    StartInertia();
    Object::BindDataSource();
}

void Palette::FinishLoading()
{
    if (m_arranged) {
        ArrangeChildren();
        if (!std::exchange(m_joined, true)) // layouts inside finish it again
            join_palettes(*this);
        SetVisibleByDefault(false); // the painter's choice is kept
    }
    WindowElement::FinishLoading();
}

void Palette::OnDataChanged(DataBinding::IDataSource* source)
{
    const auto* const chosen = dynamic_cast<DataBinding::TypedDataSource<int16_t>*>(source);
    if (!chosen)
        return;
    if (chosen->GetValue() == m_command_id)
        Show();
    else
        Hide();
}

void Palette::HandleNotification(const std::string& name, NotificationMap& arguments)
{
    if (name == "application-refresh")
        Invalidate();
    WindowElement::HandleNotification(name, arguments);
    if (GetDock() && !GetParent() && (name == "application-loaded" || name.starts_with("main-frame-resize")))
        arguments["docked-area-changed"] = "true";
}

// --- Shown

void Palette::Show()
{
    if (m_arranged)
        return show_among_palettes(*this, true);
    ShowNativeWindow(true);
}

void Palette::Hide()
{
    if (m_arranged)
        return show_among_palettes(*this, false);
    ShowNativeWindow(false);
}

void Palette::ShowNativeWindow(bool show)
{
    if (show)
        Object::Show();
    else
        Object::Hide();
    Notify("palette-visibility-change");
    if (GetDock() && !GetParent())
        arrange_palette_windows();
    HWND window = GetWindow();
    if (!window)
        return;
    ShowWindow(window, !show ? SW_HIDE : HasStyle(AutoHide) ? SW_SHOWNORMAL : SW_SHOWNOACTIVATE);
    if (!HasStyle(AutoHide))
        return;
    if (show) {
        SetFocus(window);
        SetTimer(window, auto_hide_timer, auto_hide_period, nullptr);
    } else {
        KillTimer(window, auto_hide_timer);
    }
}

void Palette::DismissAutoHide()
{
    if (!HasStyle(AutoHide) || !IsShown())
        return;
    if (IsVisibilityBound())
        HideThroughBinding();
    else
        Hide();
}

bool Palette::HasPaintingFocusCountChanged()
{
    const auto* const count = DataBinding::find_source<int32_t>("painting-focus-count");
    return count && std::exchange(m_focus_count, count->GetValue()) != count->GetValue();
}

// --- Its place

// Without a parent it counts from the corner of the main window's area.
Utility::Bounds Palette::PlaceOnScreen()
{
    const Utility::Bounds place = GetBounds();
    POINT corner = {none_if_unset(place.x), none_if_unset(place.y)};
    if (!IsChildWindow())
        ClientToScreen(program_windows().main, &corner);
    return {corner.x, corner.y, std::max(place.width, 0), std::max(place.height, 0)};
}

void Palette::SetBounds(int32_t x, int32_t y, int32_t width, int32_t height)
{
    const Utility::Bounds before = GetBounds();
    Object::SetBounds(x, y, width, height);
    HWND window = GetWindow();
    if (!window || m_arranged)
        return;
    const Utility::Bounds after = GetBounds();
    const Utility::Bounds place = PlaceOnScreen();
    SetWindowPos(window, nullptr, place.x, place.y, place.width, place.height, SWP_NOZORDER | SWP_NOACTIVATE);
    if (before.width != after.width || before.height != after.height)
        Invalidate();
}

void Palette::PlaceNativeWindow(const RECT& on_screen)
{
    HWND window = GetWindow();
    if (!window)
        return;
    const int width = on_screen.right - on_screen.left, height = on_screen.bottom - on_screen.top;
    MoveWindow(window, on_screen.left, on_screen.top, width, height, true);
    POINT corner = {on_screen.left, on_screen.top};
    ScreenToClient(program_windows().main, &corner);
    Object::SetBounds(corner.x, corner.y, width, height);
    ArrangeChildren();
    Invalidate();
}

void Palette::UpdateLayout()
{
    if (m_arranged)
        return ArrangeChildren();
    if (!GetDock() && (HasStyle(ForceChild) || FollowsMainWindow())) {
        ReapplyBounds();
        Invalidate();
    }
    Object::UpdateLayout();
    if (HasStyle(Moveable) && !IsChildWindow())
        BringIntoView();
}

// Whole, into the room that flicks have: what lies outside cannot be dragged back.
void Palette::BringIntoView()
{
    RECT place = {}, room = {};
    if (!GetWindowRect(GetWindow(), &place) || !GetWindowRect(program_windows().client, &room))
        return;
    const auto inside = [](int32_t start, int32_t end, int32_t low, int32_t high) {
        return std::max(std::min(start, high - (end - start)), low);
    };
    const int32_t x = inside(place.left, place.right, room.left, room.right);
    const int32_t y = inside(place.top, place.bottom, room.top, room.bottom);
    if (x == place.left && y == place.top)
        return;
    if (m_inertia)
        m_inertia->EndGlide();
    MoveTo(float(x), float(y));
}

// From the screen's corner; its own place counts from that of the main window's area.
void Palette::MoveTo(float x, float y)
{
    POINT corner = {int32_t(x), int32_t(y)};
    ScreenToClient(program_windows().main, &corner);
    SetPosition(corner.x, corner.y);
}

void Palette::StartInertia()
{
    static uintptr_t timers = 0;
    if (!HasStyle(Inertia) || m_arranged || !GetWindow())
        return;
    m_inertia = std::make_unique<TouchInertiaHandler>(GetWindow(), timers++, this);
    if (!m_inertia->Start())
        m_inertia.reset();
}

Utility::Bounds Palette::GetClientRect()
{
    RECT area = {};
    if (!GetWindow() || !::GetClientRect(GetWindow(), &area))
        return Object::GetClientRect();
    return {0, 0, area.right, area.bottom};
}

// At least half of it stays on the monitor.
bool Palette::KeepOnScreen()
{
    RECT place = {};
    GetWindowRect(GetWindow(), &place);
    const Utility::Bounds monitor = get_main_screen_rect();
    const auto kept = [](int32_t start, int32_t length, int32_t from, int32_t room) {
        const auto half = int32_t(std::lround(length / 2.0));
        return std::clamp(start, from - half, std::max(from + room + half - length, from - half));
    };
    const int32_t x = kept(place.left, place.right - place.left, monitor.x, monitor.width);
    const int32_t y = kept(place.top, place.bottom - place.top, monitor.y, monitor.height);
    if (x == place.left && y == place.top)
        return false;
    SetWindowPos(GetWindow(), nullptr, x, y, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    return true;
}

// --- Messages

namespace
{

bool has_keys(HWND window)
{
    HWND focus = GetFocus();
    return focus && (focus == window || IsChild(window, focus));
}

} // namespace

LRESULT Palette::HitTest(WPARAM w, LPARAM l)
{
    if (HasStyle(Moveable) && !m_arranged)
        return HTCAPTION;
    const LRESULT hit = DefWindowProcW(GetWindow(), WM_NCHITTEST, w, l);
    return HasStyle(Resize) || hit == HTCLIENT ? hit : HTNOWHERE;
}

void Palette::TakeUserSize()
{
    const RECT place = [this] {
        RECT rect = {};
        GetWindowRect(GetWindow(), &rect);
        return rect;
    }();
    POINT corner = {place.left, place.top};
    ScreenToClient(program_windows().main, &corner);
    Object::SetBounds(corner.x, corner.y, place.right - place.left, place.bottom - place.top);
    ArrangeChildren();
}

bool Palette::HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result)
{
    result = 0;
    if (m_inertia && m_inertia->HandleMessage(message, w, l))
        return true;
    switch (message) {
    case WM_MOVE:
        result = 0;
        return m_screen_bound && !m_arranged && KeepOnScreen();
    case WM_SIZE:
        if (HasStyle(Resize) && !m_arranged)
            TakeUserSize();
        return false;
    case WM_PAINT:
    case WM_ERASEBKGND:
        return PaintOnDemand(window, message, result);
    case WM_CLOSE:
        result = 0;
        return !HasStyle(Close);
    case WM_NCHITTEST:
        result = HitTest(w, l);
        return true;
    case WM_MOUSEACTIVATE: // of every press, also on an element
        if (!m_arranged && !GetDock() && !IsChildWindow())
            SetWindowPos(window, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
        result = MA_NOACTIVATE;
        return !HasStyle(AutoHide);
    case WM_KEYDOWN:
        if (w == VK_ESCAPE)
            DismissAutoHide();
        return false;
    case WM_TIMER:
        if (HasStyle(AutoHide) && !has_keys(window))
            DismissAutoHide();
        return false;
    case delete_message:
        delete_element_later(this);
        result = 0;
        return true;
    default:
        return false;
    }
}

// --- Its look

void Palette::Paint(Graphics& graphics)
{
    if (HasStyle(Tactiva))
        return DrawTouchFrame(graphics);
    using Utility::ColorKey;
    const Utility::Bounds area = GetClientRect();
    const RECT all = {0, 0, area.width, area.height};
    const Utility::Color ground = m_traits.GetColor(ColorKey::Background, Utility::system_color(COLOR_BTNFACE));
    graphics.FillRect(all, Fill(ground.ToOpaque()));
    if (m_traits.HasColor(ColorKey::GradientOne))
        fill_gradient(graphics, m_traits.GetColor(ColorKey::GradientOne, {}).ToArgb(),
                      m_traits.GetColor(ColorKey::GradientTwo, Utility::Color::FromArgb(0x00FFFFFF)).ToArgb(), all,
                      all);
    if (DrawsBorders())
        DrawBorderLines(graphics, area);
}

void Palette::DrawBorderLines(Graphics& graphics, const Utility::Bounds& area)
{
    const uint32_t colour =
        m_traits.GetColor(Utility::ColorKey::Disabled, Utility::Color::FromArgb(0xFF000000)).ToArgb();
    const int line = theme::scaled(HasStyle(ThickBorder) ? 3 : 1);
    const std::pair<uint32_t, RECT> lines[] = {
        {BottomLine, {0, area.height - line, area.width, area.height}},
        {TopLine, {0, 0, area.width, line}},
        {LeftLine, {0, 0, line, area.height}},
        {RightLine, {area.width - line, 0, area.width, area.height}},
    };
    for (const auto& [side, rect] : lines)
        if (HasStyle(side))
            graphics.FillRect(rect, Fill(colour));
}

void Palette::DrawTouchFrame(Graphics& graphics)
{
    using Utility::Color;
    using Utility::ColorKey;
    const Utility::Bounds area = GetClientRect();
    const auto width = float(area.width), height = float(area.height);
    const auto indentX = float(GetIndentX()), indentY = float(GetIndentY());
    const float title = HasCaption() ? indentY * 2 : indentY;
    const auto edge = float(theme::scaled(2));
    const Stroke pen{.colour = m_traits.GetColor(ColorKey::ThickBorder, Color::FromArgb(0xFF3B3B3B)).ToArgb(),
                     .width = float(theme::scaled(3)),
                     .dashes = {}};
    graphics.FillRect({0, 0, area.width, area.height},
                      Fill(m_traits.GetColor(ColorKey::Frame, Color::FromArgb(0xFF333333)).ToOpaque()));
    graphics.StrokePath(Path().Rectangle({edge, edge, width - 2 * edge, height - 2 * edge}), pen);
    const Path inside = rounded_rect_path(edge + indentX, edge + title + indentY, width - 2 * (edge + indentX),
                                          height - 2 * (edge + title), indentX, indentY);
    graphics.FillPath(inside, Fill(m_traits.GetColor(ColorKey::Background, Color::FromArgb(0xFF000000)).ToArgb()));
    graphics.StrokePath(inside, pen);
    if (!HasCaption())
        return;
    using Utility::TextAlignment;
    const float room = width - 2 * indentX, size = 1.5f * indentY;
    const auto needed = float(measure_text(GetCaption(), font_for_window(GetWindow(), size)).cx);
    const CaptionLook look{.style = {TextAlignment::Left | TextAlignment::Fit | TextAlignment::VerticalCentre},
                           .traits = &m_traits,
                           .em_size = needed > room ? size * room / needed : size};
    draw_caption(graphics, GetWindow(), GetCaption(), {indentX, 0, room, 3 * indentY}, look);
}

} // namespace Framework
