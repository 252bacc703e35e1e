#include "tavolin/framework/palettes/custom_window.h"

#include "nxcore/geometry/rect.h"
#include "platform/drawing/bitmap.h"
#include "platform/drawing/context.h"
#include "platform/drawing/theme.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/services.h"
#include "tavolin/base/binding/preference_values.h"
#include "tavolin/base/content/app_services.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/framework/core/layout_loader.h"
#include "tavolin/framework/core/window_areas.h"
#include "tavolin/upcalls/palettes.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace Framework
{

using Utility::Bounds;
using Utility::kUnset;

namespace
{

constexpr const wchar_t* window_class = L"Daubery_CustomWindow";

void register_window_class()
{
    static const bool registered = RegisterClass({.name = window_class, .procedure = DefWindowProcW});
    (void)registered;
}

HWND make_window(HWND owner, uint32_t style)
{
    return CreateWindowExW(WS_EX_LAYERED | WS_EX_NOACTIVATE, window_class, L"", WS_POPUP | style, 0, 0, 1, 1, owner, 0,
                           nullptr, nullptr);
}

bool is_edge(HitArea area)
{
    return area >= HitArea::Left && area <= HitArea::BottomRight;
}

const wchar_t* cursor_of(HitArea area)
{
    switch (area) {
    case HitArea::Left:
    case HitArea::Right:
        return IDC_SIZEWE;
    case HitArea::Top:
    case HitArea::Bottom:
        return IDC_SIZENS;
    case HitArea::TopLeft:
    case HitArea::BottomRight:
        return IDC_SIZENWSE;
    case HitArea::BottomLeft:
    case HitArea::TopRight:
        return IDC_SIZENESW;
    default:
        return IDC_ARROW;
    }
}

uint8_t opacity_of(float alpha)
{
    return uint8_t(std::clamp(alpha, 0.0f, 1.0f) * 255);
}

} // namespace

bool is_custom_window(HWND window)
{
    return GetClassName(window) == window_class;
}

class CustomWindow::Frame : public Win::SubclassHelper
{
public:
    explicit Frame(CustomWindow& owner) : m_owner(owner), m_window(make_window(program_windows().main, 0))
    {
        Attach(m_window);
    }
    ~Frame() override
    {
        Detach(m_window);
        DestroyWindow(m_window);
    }
    HWND GetWindow() override { return m_window; }
    bool HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result) override
    {
        return m_owner.HandleMessage(window, message, w, l, result);
    }

private:
    CustomWindow& m_owner;
    const HWND m_window;
};

CustomWindow::CustomWindow(Object* parent) : WindowElement(parent) {}

CustomWindow::~CustomWindow()
{
    get_mouse_over_tracker().Unregister(this);
    if (m_type)
        SaveMetrics();
    m_type.reset(); // ends its fade
    DestroyOwnWindow();
}

// --- Its layout

void CustomWindow::LoadAttributes(AttributeMap& attributes)
{
    WindowElement::LoadAttributes(attributes);
    read_number(attributes["alpha"], m_alpha);
    const std::string& aspect = attributes["aspect"];
    m_aspect = aspect == "square"       ? Aspect::Square
               : aspect == "fixed"      ? Aspect::Fixed
               : aspect == "fixed-auto" ? Aspect::FixedAuto
                                        : Aspect::Free;
    read_number(attributes["default-aspect-ratio"], m_aspect_ratio);
    if (m_aspect_ratio <= 0)
        m_aspect_ratio = 1;
    m_guid = attributes["guid"];
    m_type = create_custom_type(attributes["type"], *this);
    if (!m_type)
        return report_layout_problem("there is no type of window \"" + attributes["type"] + "\"");
    m_type->LoadAttributes(attributes);
    m_type->RecomputeSizes();
    const Utility::Size size = m_type->GetDefaultSize();
    m_width.Set(size.x);
    m_height.Set(size.y);
    const std::wstring centre = mb_to_w(attributes["center"]);
    for (const auto& [key, place, length] : {std::tuple(L"x=", &m_x, size.x), std::tuple(L"y=", &m_y, size.y)})
        if (const size_t found = centre.find(key); found != centre.npos)
            place->Set(Utility::evaluate_unit_text(centre.substr(found + 2)) - length / 2);
}

void CustomWindow::ApplyDefaults()
{
    WindowElement::ApplyDefaults();
    if (!m_guid.empty())
        LoadMetrics();
}

void CustomWindow::BindDataSource()
{
    if (!m_type)
        return;
    register_window_class();
    m_frame = std::make_unique<Frame>(*this);
    TakeWindow(make_window(m_frame->GetWindow(), WS_CLIPCHILDREN));
    SetSize(m_width.Get(), m_height.Get());
    WindowElement::BindDataSource();
}

void CustomWindow::FinishLoading()
{
    if (!m_type)
        return;
    if (m_aspect == Aspect::FixedAuto)
        FindAspectRatio();
    get_mouse_over_tracker().Register(this);
    PlaceWindows();
    UpdateLayout();
    WindowElement::FinishLoading();
}

// That of its children side by side.
void CustomWindow::FindAspectRatio()
{
    constexpr float usual_across = 10, usual_down = 0.1f;
    const bool across = IsDockedTopOrBottom();
    float together = 0, most = 0;
    for (const Object* child : GetChildren()) {
        const Bounds place = child->GetBounds();
        together += float(std::max(across ? place.width : place.height, 0));
        most = std::max(most, float(across ? place.height : place.width));
    }
    if (together <= 0 || most <= 0)
        m_aspect_ratio = across ? usual_across : usual_down;
    else
        m_aspect_ratio = across ? together / most * 0.8f : most / together;
    m_type->RecomputeSizes();
}

Bounds CustomWindow::GetClientRect()
{
    return m_type ? m_type->GetContentRect() : Bounds{};
}

int32_t CustomWindow::GetSpacingX() const
{
    return int32_t(m_width.GetOr(0) * 0.018);
}

Utility::IDrawingTraits* CustomWindow::GetDrawingTraits()
{
    return m_type ? m_type->GetTraits() : WindowElement::GetDrawingTraits();
}

void CustomWindow::ArrangeChildren()
{
    PrepareCircularFlow();
    const std::vector<Object*> children = GetChildren();
    for (Object* child : children)
        child->UpdateLayout();
    WindowElement::ArrangeChildren();
}

void CustomWindow::UpdateLayout()
{
    if (!m_type)
        return;
    m_type->RecomputeSizes();
    if (GetDock())
        DockToEdge();
    else if (IsShown())
        KeepWithin(get_main_window_rect());
    ArrangeChildren();
}

// --- Its place

Utility::Size CustomWindow::LimitedSize(double width, double height) const
{
    const Utility::Size least = m_type->GetMinimumSize(), most = m_type->GetMaximumSize();
    return {std::clamp(int32_t(width), least.x, std::max(least.x, most.x)),
            std::clamp(int32_t(height), least.y, std::max(least.y, most.y))};
}

void CustomWindow::SetSize(int32_t width, int32_t height)
{
    m_width.Set(std::max(width, 1));
    m_height.Set(std::max(height, 1));
    m_type->SizeChanged();
    const Bounds client = get_main_client_rect();
    const int32_t edge = IsDockedTopOrBottom() ? client.width : client.height;
    if (edge > 0)
        m_dock_ratio = double(IsDockedTopOrBottom() ? width : height) / edge;
    PlaceWindows();
    SetWindowRgn(GetWindow(), new NativeRegion(m_type->GetContentRegion()), true);
    Redraw();
}

void CustomWindow::SetBounds(int32_t x, int32_t y, int32_t width, int32_t height)
{
    m_x.Set(x);
    m_y.Set(y);
    if (!m_frame)
        return;
    const Bounds place = GetBounds();
    if ((width != kUnset && width != place.width) || (height != kUnset && height != place.height))
        SetSize(width == kUnset ? place.width : width, height == kUnset ? place.height : height);
    PlaceWindows();
}

void CustomWindow::PlaceWindows()
{
    const Bounds place = GetBounds();
    for (HWND window : {m_frame->GetWindow(), GetWindow()})
        SetWindowPos(window, nullptr, place.x, place.y, place.width, place.height, SWP_NOZORDER | SWP_NOACTIVATE);
    get_mouse_over_tracker().SetRect(this, place);
}

void CustomWindow::CentreOn(POINT point)
{
    const Bounds place = GetBounds();
    m_kept.reset();
    m_x.Set(point.x - place.width / 2);
    m_y.Set(point.y - place.height / 2);
    KeepWithin(get_main_screen_rect());
}

Bounds CustomWindow::WantedPlace() const
{
    const Bounds place = GetBounds();
    return m_kept && m_kept->place == place ? m_kept->wanted : place;
}

// Smaller where there is no room for all of it. It goes back when there is, unless the painter has moved it since.
void CustomWindow::KeepWithin(const Bounds& room)
{
    if (room.width < 1 || room.height < 1)
        return;
    const Bounds before = GetBounds();
    const Bounds wanted = WantedPlace();
    const double share = std::min({1.0, double(room.width) / wanted.width, double(room.height) / wanted.height});
    Bounds place = {0, 0, int32_t(wanted.width * share), int32_t(wanted.height * share)};
    place.x = std::clamp(wanted.x, room.x, room.x + room.width - place.width);
    place.y = std::clamp(wanted.y, room.y, room.y + room.height - place.height);
    m_kept = {wanted, place};
    SetRect(place);
    if (place.width != before.width)
        ArrangeChildren();
}

// In its middle, with the same share of it as before. The documents' scroll bars stay free.
void CustomWindow::DockToEdge()
{
    TNxRect area = {0, 0, get_main_client_rect().width, get_main_client_rect().height};
    AppServices::Instance().AdjustViewRect(area);
    const Bounds client = {0, 0, area.right, area.bottom};
    if (!m_frame || client.width < 1 || client.height < 1)
        return;
    const Utility::Size usual = m_type->GetDefaultSize();
    const double ratio = usual.y > 0 ? double(usual.x) / usual.y : 1;
    const Utility::Size limited = LimitedSize(client.width * m_dock_ratio, client.height * m_dock_ratio);
    const Utility::Size size = IsDockedTopOrBottom() ? Utility::Size{limited.x, int32_t(limited.x / ratio)}
                                                     : Utility::Size{int32_t(limited.y * ratio), limited.y};
    POINT corner = {(client.width - size.x) / 2, (client.height - size.y) / 2};
    if (GetDock() == kDockTop)
        corner.y = 0;
    else if (GetDock() == kDockBottom)
        corner.y = client.height - size.y;
    else if (GetDock() == kDockLeft)
        corner.x = 0;
    else if (GetDock() == kDockRight)
        corner.x = client.width - size.x;
    ClientToScreen(program_windows().main, &corner);
    const double share = m_dock_ratio;
    SetBounds(corner.x, corner.y, size.x, size.y);
    m_dock_ratio = share; // also after limits held it
}

// --- Kept from one start to the next, as shares of the monitor

namespace
{

struct Metric {
    const char* name;
    bool of_width;
};
constexpr Metric metrics[] = {{"CoordX", true}, {"CoordY", false}, {"Width", false}, {"Height", false}};

std::string metric_name(const std::string& guid, const Metric& metric)
{
    return guid + "/Custom Window Metrics/" + metric.name;
}

} // namespace

void CustomWindow::LoadMetrics()
{
    Utility::UnitValue<int32_t>* const lengths[] = {&m_x, &m_y, &m_width, &m_height};
    for (size_t i = 0; i < std::size(metrics); ++i) {
        std::wstring text;
        if (!DataBinding::read_preference(metric_name(m_guid, metrics[i]), text))
            continue;
        if (const int32_t length = Utility::evaluate_unit_text(text); length != kUnset)
            lengths[i]->Set(length);
    }
    const Utility::Size size = LimitedSize(m_width.Get(), m_height.Get());
    m_width.Set(size.x);
    m_height.Set(size.y);
}

void CustomWindow::SaveMetrics() const
{
    const Bounds place = WantedPlace(), screen = get_main_screen_rect();
    if (m_guid.empty() || screen.width < 1 || screen.height < 1)
        return;
    const int32_t lengths[] = {place.x, place.y, place.width, place.height};
    for (size_t i = 0; i < std::size(metrics); ++i) {
        const int32_t whole = metrics[i].of_width ? screen.width : screen.height;
        const double percent = (lengths[i] + 0.5) * 100 / whole; // reading cuts fractions off
        DataBinding::write_preference(metric_name(m_guid, metrics[i]),
                                      DataBinding::ConversionPolicy<double>::ToText(percent) +
                                          (metrics[i].of_width ? L"%w" : L"%h"));
    }
}

// --- Its look

void CustomWindow::Redraw()
{
    if (!m_frame)
        return;
    const Bounds place = GetBounds();
    NativeBitmap picture(place.width, place.height);
    {
        Graphics graphics(picture);
        m_type->Draw(graphics);
    }
    const POINT corner = {place.x, place.y};
    const Surface pixels = picture.Pixels();
    UpdateLayeredWindow(m_frame->GetWindow(), &corner, &pixels, opacity_of(m_alpha));
}

void CustomWindow::SetAlpha(float alpha, bool apply)
{
    m_alpha = alpha;
    if (!apply || !m_frame)
        return;
    for (HWND window : {m_frame->GetWindow(), GetWindow()})
        SetLayeredWindowAttributes(window, 0, opacity_of(alpha), LWA_ALPHA);
}

void CustomWindow::SetOpacity(float opacity)
{
    if (m_type)
        m_type->SetMinimumAlpha(opacity);
}

// --- Shown

void CustomWindow::Show()
{
    if (!m_loaded || !m_frame)
        return;
    Object::Show();
    if (!GetDock())
        KeepWithin(get_main_window_rect());
    SetAlpha(0, true);
    bring_forward_among_palettes(m_frame->GetWindow());
    ShowWindow(m_frame->GetWindow(), SW_SHOWNOACTIVATE);
    ShowWindow(GetWindow(), SW_SHOWNOACTIVATE);
    m_type->ShowAnimated();
    m_type->SetBrushMode(false);
    if (!m_type->IsPinned())
        OnPointerEnter();
}

void CustomWindow::Hide()
{
    Object::Hide();
    if (m_frame && IsWindowVisible(GetWindow()))
        m_type->HideAnimated();
}

void CustomWindow::HideWindows()
{
    if (!m_frame)
        return;
    ShowWindow(GetWindow(), SW_HIDE);
    ShowWindow(m_frame->GetWindow(), SW_HIDE);
}

void CustomWindow::ShowEnabled(bool enabled)
{
    if (!m_frame)
        return;
    EnableWindow(m_frame->GetWindow(), enabled);
    EnableWindow(GetWindow(), enabled);
}

void CustomWindow::HandleNotification(const std::string& name, NotificationMap& arguments)
{
    if (name == "show-modal" && m_type)
        OnPointerLeave();
    if (name == "application-loaded" && !std::exchange(m_loaded, true) && m_frame && !m_guid.empty()) {
        LoadMetrics(); // again: the main window has its size now
        SetSize(m_width.Get(), m_height.Get());
    }
    if (GetDock() && (name == "show-hide-scrollbars" || name == "main-frame-move"))
        DockToEdge();
    WindowElement::HandleNotification(name, arguments);
}

// --- The tracker

bool CustomWindow::IsMouseOver()
{
    return m_type->IsActive();
}

void CustomWindow::OnPressedOver()
{
    m_type->SetBrushMode(true);
    if (IsVisibilityBound())
        HideThroughBinding();
    else if (IsShown())
        Hide();
}

void CustomWindow::OnPressReleased()
{
    if (!m_type->IsPinned())
        return;
    if (IsVisibilityBound())
        ShowThroughBinding(true);
    else
        Show();
}

void CustomWindow::OnPointerEnter()
{
    if (!IsEnabled())
        return;
    for (Object* child : GetChildren())
        child->OnMouseEnter();
    m_type->Activate();
}

void CustomWindow::OnPointerLeave()
{
    for (Object* child : GetChildren())
        child->OnMouseLeave();
    m_type->Deactivate();
}

// --- The pointer on the frame, and between the elements

bool CustomWindow::HandleMessage(HWND window, UINT message, WPARAM, LPARAM l, LRESULT& result)
{
    POINT point = message_point(l), on_screen = point;
    result = 0;
    switch (message) {
    case WM_MOUSEACTIVATE: // of every press, also on an element
        bring_forward_among_palettes(m_frame->GetWindow());
        result = MA_NOACTIVATE;
        return true;
    case WM_SETCURSOR:
        GetCursorPos(&point);
        ScreenToClient(window, &point);
        SetCursor(LoadCursor(nullptr, cursor_of(m_drag ? m_drag->area : m_type->HitTest(point))));
        return true;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
        SetCapture(window);
        ClientToScreen(window, &on_screen);
        PressAt(point, on_screen);
        return true;
    case WM_MOUSEMOVE:
        ClientToScreen(window, &on_screen);
        if (m_drag)
            DragTo(point, on_screen);
        else
            m_type->OnPointerMove(m_type->HitTest(point));
        return true;
    case WM_LBUTTONUP:
        if (GetCapture() == window)
            ReleaseCapture();
        ReleaseAt(point);
        return true;
    case WM_CAPTURECHANGED:
        m_drag.reset();
        return false;
    case WM_ERASEBKGND:
        result = 1;
        return true;
    case WM_PAINT: {
        PAINTSTRUCT paint;
        Graphics& graphics = *BeginPaint(window, &paint);
        const Bounds area = GetBounds();
        const Utility::Color ground =
            Utility::color_of(GetDrawingTraits(), Utility::ColorKey::Background, Utility::Color::FromArgb(theme::face));
        if (window == GetWindow())
            graphics.FillRect({0, 0, area.width, area.height}, ground.ToOpaque());
        EndPaint(window, &paint);
        return true;
    }
    default:
        return false;
    }
}

void CustomWindow::PressAt(POINT point, POINT on_screen)
{
    const HitArea area = m_type->HitTest(point);
    if (area == HitArea::Outside || area == HitArea::Close)
        return;
    if (area == HitArea::Caption || is_edge(area))
        m_drag = Drag{area, on_screen};
    m_type->Activate();
}

void CustomWindow::DragTo(POINT point, POINT on_screen)
{
    if (is_edge(m_drag->area))
        return ResizeTo(point);
    const POINT last = std::exchange(m_drag->last, on_screen);
    const Bounds place = GetBounds();
    SetPosition(place.x + on_screen.x - last.x, place.y + on_screen.y - last.y);
}

// About its middle, unless it is docked.
void CustomWindow::ResizeTo(POINT point)
{
    const Bounds place = GetBounds(), frame = m_type->GetFrameRect();
    const double middle_x = frame.x + frame.width / 2.0, middle_y = frame.y + frame.height / 2.0;
    double width = place.width, height = place.height;
    if (m_aspect == Aspect::Square) {
        const double grown = 2 * std::hypot(point.x - middle_x, point.y - middle_y) - frame.height;
        width += grown;
        height += grown;
    } else if (m_aspect != Aspect::Free && GetDock()) {
        const Utility::Size usual = m_type->GetDefaultSize();
        const double ratio = usual.y > 0 ? double(usual.x) / usual.y : 1;
        if (IsDockedTopOrBottom()) {
            width += 2 * std::abs(point.x - middle_x) - frame.width;
            height = width / ratio;
        } else {
            height += 2 * std::abs(point.y - middle_y) - frame.height;
            width = height * ratio;
        }
    } else {
        return;
    }
    const Utility::Size size = LimitedSize(width, height);
    if (size.x == place.width && size.y == place.height)
        return;
    SetBounds(place.x + (place.width - size.x) / 2, place.y + (place.height - size.y) / 2, size.x, size.y);
    if (GetDock())
        DockToEdge();
    ArrangeChildren();
}

void CustomWindow::ReleaseAt(POINT point)
{
    const HitArea area = m_type->HitTest(point);
    if (area == HitArea::Close) {
        if (IsVisibilityBound())
            HideThroughBinding();
        else
            Hide();
    }
    m_type->OnPointerUp(area);
}

} // namespace Framework
