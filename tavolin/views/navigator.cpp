#include "tavolin/views/navigator.h"

#include "platform/drawing/context.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/opening_click.h"
#include "platform/windows/window.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/rects.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/views/document_window.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

namespace
{

constexpr wchar_t window_class[] = L"DauberyNavigator";
constexpr double thumbnail_pixels = 75'000; // at scale 1
constexpr int edge = 1;                     // around the picture

class Navigator
{
public:
    Navigator(DbryEditArea& area, std::unique_ptr<NativeBitmap> picture) : m_area(area), m_picture(std::move(picture))
    {
        const RECT place = PlaceOnScreen();
        m_window = CreateWindowExW(WS_EX_TOOLWINDOW | WS_EX_TOPMOST, window_class, L"", WS_POPUP, place.left, place.top,
                                   Width(), Height(), GetAncestorFrame(area.GetWindow()->native), 0, nullptr, nullptr);
        SetWindowLong(m_window, 0, intptr_t(this));
        ShowWindow(m_window, SW_SHOWNOACTIVATE);
        SetCapture(m_window); // a press anywhere comes here
    }

    ~Navigator()
    {
        SetWindowLong(m_window, 0, 0); // nothing that its end brings closes it once more
        DestroyWindow(m_window);
    }

    LRESULT Answer(HWND window, UINT message, WPARAM wparam, LPARAM lparam);
    static std::unique_ptr<Navigator>& Open();

private:
    int Width() const { return m_picture->Width() + 2 * edge; }
    int Height() const { return m_picture->Height() + 2 * edge; }
    double Scale() const { return double(m_picture->Width()) / m_area.GetPicture()->width; }

    // In the corner of the document's window, and always whole.
    RECT PlaceOnScreen() const
    {
        RECT document, desktop;
        GetWindowRect(m_area.GetWindow()->native, &document);
        GetClientRect(nullptr, &desktop);
        const int left = std::clamp(int(document.left), 0, std::max(0, int(desktop.right) - Width()));
        const int top = std::clamp(int(document.bottom) - scroll_bar_width() - Height(), 0,
                                   std::max(0, int(desktop.bottom) - Height()));
        return {left, top, left + Width(), top + Height()};
    }

    // What the document's window shows.
    FRect Indicator() const
    {
        const DocumentViewState& view = m_area.GetPicture()->view_state;
        const double shown = Scale() * 65536 / view.zoom;
        const float width = float(rect_width(view.content_rect) * shown);
        const float height = float(rect_height(view.content_rect) * shown);
        return {float(view.view_centre.x / 65536.0 * Scale()) + edge - width / 2,
                float(view.view_centre.y / 65536.0 * Scale()) + edge - height / 2, width, height};
    }

    void Draw(Graphics& graphics) const
    {
        const FRect shown = Indicator();
        graphics.FillRect({0, 0, Width(), Height()}, 0xFF606060);
        graphics.DrawBitmap(*m_picture, edge, edge);
        graphics.StrokePath(Path().Rectangle({shown.x - 1, shown.y - 1, shown.width + 2, shown.height + 2}),
                            {0xFFFF0000, 2, false, {}});
    }

    void Press(POINT point)
    {
        const FRect shown = Indicator();
        const bool held = point.x >= shown.x && point.x < shown.x + shown.width && point.y >= shown.y &&
                          point.y < shown.y + shown.height;
        m_grip =
            held ? POINT{int32_t(shown.x + shown.width / 2) - point.x, int32_t(shown.y + shown.height / 2) - point.y}
                 : POINT{};
        m_dragging = true;
        if (!held)
            ShowThere(point);
    }

    // The point of the thumbnail comes to the middle of the view.
    void ShowThere(POINT point)
    {
        canvas& document = *m_area.GetPicture();
        const auto on_picture = [&](int at, int side) {
            return int32_t(std::clamp((at - edge) / Scale(), 0.0, double(side)) * 65536);
        };
        document.view_state.view_centre = {on_picture(point.x + m_grip.x, document.width),
                                           on_picture(point.y + m_grip.y, document.height)};
        redraw_edit_area(m_area);
        m_area.GetDocWindow()->UpdateScrollBars();
        InvalidateRect(m_window, nullptr, false);
    }

    DbryEditArea& m_area;
    const std::unique_ptr<NativeBitmap> m_picture;
    const ModalMenuBar m_menus_rest;
    HWND m_window = nullptr;
    POINT m_grip = {}; // from the pointer to the middle of the indicator
    bool m_dragging = false;
};

std::unique_ptr<NativeBitmap> make_picture_thumbnail(canvas& document)
{
    const double scale = theme::scale() * std::sqrt(thumbnail_pixels / (double(document.width) * document.height));
    const int width = std::max(int(std::lround(document.width * scale)), 1);
    const int height = std::max(int(std::lround(document.height * scale)), 1);
    auto thumbnail = std::make_unique<NativeBitmap>(width, height);
    std::vector<uint32_t> row(size_t(document.width));
    for (int v = 0; v < height; ++v) {
        composite_row(&document, v * document.height / height, 0, document.width, row.data());
        for (int h = 0; h < width; ++h)
            thumbnail->Row(v)[h] = 0xFF000000 | row[size_t(h * document.width / width)];
    }
    return thumbnail;
}

std::unique_ptr<Navigator>& Navigator::Open()
{
    static std::unique_ptr<Navigator> navigator;
    return navigator;
}

LRESULT Navigator::Answer(HWND window, UINT message, WPARAM wparam, LPARAM lparam)
{
    const POINT point = message_point(lparam);
    const bool inside = point.x >= 0 && point.y >= 0 && point.x < Width() && point.y < Height();
    switch (message) {
    case WM_PAINT: {
        PAINTSTRUCT paint;
        if (const HDC context = BeginPaint(window, &paint))
            Draw(*context);
        EndPaint(window, &paint);
        return 0;
    }
    case WM_LBUTTONDOWN:
        if (inside) {
            Press(point);
            return 0;
        }
        press_only_closes();
        Open().reset();
        return 0;
    case WM_MOUSEMOVE:
        if (m_dragging)
            ShowThere(point);
        return 0;
    case WM_LBUTTONUP:
        m_dragging = false;
        return 0;
    case WM_CAPTURECHANGED: // no press outside would come here any more
        Open().reset();
        return 0;
    default:
        return DefWindowProcW(window, message, wparam, lparam);
    }
}

LRESULT navigator_procedure(HWND window, UINT message, WPARAM wparam, LPARAM lparam)
{
    auto* const navigator = reinterpret_cast<Navigator*>(GetWindowLong(window, 0));
    return navigator ? navigator->Answer(window, message, wparam, lparam)
                     : DefWindowProcW(window, message, wparam, lparam);
}

void register_navigator_class()
{
    static const bool registered = [] {
        WindowClass description;
        description.name = window_class;
        description.procedure = navigator_procedure;
        return RegisterClass(description);
    }();
    (void)registered;
}

} // namespace

void show_navigator()
{
    DbryEditArea* const area = get_current_edit_area();
    if (!area)
        return;
    register_navigator_class();
    Navigator::Open() = std::make_unique<Navigator>(*area, make_picture_thumbnail(*area->GetPicture()));
}

bool close_navigator()
{
    const bool was_open = Navigator::Open() != nullptr;
    Navigator::Open().reset();
    return was_open;
}
