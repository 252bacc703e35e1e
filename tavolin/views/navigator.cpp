#include "tavolin/views/navigator.h"

#include "platform/drawing/context.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/row_compositing.h"
#include "tavolin/views/document_window.h"

#include <algorithm>
#include <memory>
#include <vector>

namespace
{

constexpr wchar_t window_class[] = L"DauberyNavigator";
constexpr int longest_side = 260;

class Navigator
{
public:
    Navigator(DbryEditArea& area, std::unique_ptr<NativeBitmap> picture) : m_area(area), m_picture(std::move(picture))
    {
        const RECT window = PlaceOnScreen();
        m_window = CreateWindowExW(WS_EX_TOOLWINDOW | WS_EX_TOPMOST, window_class, L"", WS_POPUP, window.left,
                                   window.top, window.right - window.left, window.bottom - window.top,
                                   GetAncestorFrame(area.GetWindow()->native), 0, nullptr, nullptr);
        SetWindowLong(m_window, 0, intptr_t(this));
        ShowWindow(m_window, SW_SHOWNOACTIVATE);
        SetCapture(m_window); // a press anywhere comes here
    }

    ~Navigator() { DestroyWindow(m_window); }

    LRESULT Answer(HWND window, UINT message, WPARAM wparam, LPARAM lparam);
    static std::unique_ptr<Navigator>& Open();

private:
    // Above the corner of the document's window.
    RECT PlaceOnScreen() const
    {
        RECT document;
        GetWindowRect(m_area.GetWindow()->native, &document);
        const int bottom = document.bottom - scroll_bar_width - 1;
        return {document.left + 4, bottom - m_picture->Height() - 2, document.left + 6 + m_picture->Width(), bottom};
    }

    double Scale() const { return double(m_picture->Width()) / m_area.GetPicture()->width; }

    void Draw(Graphics& graphics) const
    {
        const document_view_state& view = m_area.GetPicture()->view_state;
        const double shown = Scale() * 65536 / view.zoom;
        const float width = float(rect_width(view.content_rect) * shown);
        const float height = float(rect_height(view.content_rect) * shown);
        const float x = float(view.view_centre.x / 65536.0 * Scale()) + 1 - width / 2;
        const float y = float(view.view_centre.y / 65536.0 * Scale()) + 1 - height / 2;
        graphics.FillRect({0, 0, m_picture->Width() + 2, m_picture->Height() + 2}, 0xFF606060);
        graphics.DrawBitmap(*m_picture, 1, 1);
        graphics.StrokePath(Path().Rectangle({x, y, width, height}), {0xFFE02020, 2, false, {}});
    }

    void ShowThere(POINT point)
    {
        canvas& document = *m_area.GetPicture();
        const auto on_picture = [&](int at, int side) {
            return int32_t(std::clamp((at - 1) / Scale(), 0.0, double(side)) * 65536);
        };
        document.view_state.view_centre = {on_picture(point.x, document.width), on_picture(point.y, document.height)};
        redraw_edit_area(m_area);
        m_area.GetDocWindow()->UpdateScrollBars();
        InvalidateRect(m_window, nullptr, false);
    }

    DbryEditArea& m_area;
    const std::unique_ptr<NativeBitmap> m_picture;
    HWND m_window = nullptr;
    bool m_dragging = false;
};

std::unique_ptr<NativeBitmap> picture_thumbnail(canvas& document)
{
    const double scale = double(longest_side) / std::max(document.width, document.height);
    const int width = std::max(int(document.width * scale), 1), height = std::max(int(document.height * scale), 1);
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
    const bool inside =
        point.x >= 0 && point.y >= 0 && point.x < m_picture->Width() + 2 && point.y < m_picture->Height() + 2;
    switch (message) {
    case WM_PAINT: {
        PAINTSTRUCT paint;
        if (const HDC context = BeginPaint(window, &paint))
            Draw(*context);
        EndPaint(window, &paint);
        return 0;
    }
    case WM_LBUTTONDOWN:
        m_dragging = inside;
        if (inside)
            ShowThere(point);
        else
            Open().reset();
        return 0;
    case WM_MOUSEMOVE:
        if (m_dragging)
            ShowThere(point);
        return 0;
    case WM_LBUTTONUP:
        m_dragging = false;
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
    Navigator::Open() = std::make_unique<Navigator>(*area, picture_thumbnail(*area->GetPicture()));
}
