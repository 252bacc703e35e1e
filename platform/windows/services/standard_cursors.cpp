#include "platform/windows/services/standard_cursors.h"
#include "platform/drawing/graphics.h"
#include "platform/drawing/theme.h"
#include "platform/screen/cursor.h"
#include "platform/windows/services.h"

#include <functional>
#include <map>

// The cursors that every window can show, drawn at the interface's scale: black with a white rim.

namespace
{
using Shape = void (*)(Path&);

struct StandardCursor {
    const wchar_t* name;
    float hot_x, hot_y; // in a field of 24 by 24
    Shape shape;
    float turn; // degrees, about the hot spot
};

void arrow(Path& path)
{
    path.MoveTo(4, 2).LineTo(4, 18).LineTo(7.8f, 14.4f).LineTo(10.2f, 20).LineTo(12.8f, 18.9f).LineTo(10.4f, 13.4f);
    path.LineTo(15.6f, 13.4f).Close();
}

void text_beam(Path& path)
{
    path.Rectangle({11.25f, 4, 1.5f, 16}).Rectangle({9, 3.25f, 6, 1.5f}).Rectangle({9, 19.25f, 6, 1.5f});
}

void cross(Path& path)
{
    path.Rectangle({11.25f, 3, 1.5f, 18}).Rectangle({3, 11.25f, 18, 1.5f});
}

void double_arrow(Path& path) // from left to right
{
    path.MoveTo(2, 12).LineTo(7, 7.5f).LineTo(7, 11).LineTo(17, 11).LineTo(17, 7.5f).LineTo(22, 12);
    path.LineTo(17, 16.5f).LineTo(17, 13).LineTo(7, 13).LineTo(7, 16.5f).Close();
}

void four_arrows(Path& path)
{
    path.MoveTo(2, 12).LineTo(5.5f, 8.5f).LineTo(5.5f, 11).LineTo(11, 11).LineTo(11, 5.5f).LineTo(8.5f, 5.5f);
    path.LineTo(12, 2).LineTo(15.5f, 5.5f).LineTo(13, 5.5f).LineTo(13, 11).LineTo(18.5f, 11).LineTo(18.5f, 8.5f);
    path.LineTo(22, 12).LineTo(18.5f, 15.5f).LineTo(18.5f, 13).LineTo(13, 13).LineTo(13, 18.5f).LineTo(15.5f, 18.5f);
    path.LineTo(12, 22).LineTo(8.5f, 18.5f).LineTo(11, 18.5f).LineTo(11, 13).LineTo(5.5f, 13).LineTo(5.5f, 15.5f);
    path.Close();
}

void hand(Path& path)
{
    path.MoveTo(9, 3).LineTo(11, 3).LineTo(11, 10).LineTo(17.5f, 11).LineTo(18.5f, 12.5f).LineTo(17, 18).LineTo(16, 21);
    path.LineTo(9.5f, 21).LineTo(5, 14.5f).LineTo(6.5f, 13).LineTo(9, 15).Close();
}

void hourglass(Path& path)
{
    path.MoveTo(6, 3).LineTo(18, 3).LineTo(18, 5).LineTo(13, 12).LineTo(18, 19).LineTo(18, 21).LineTo(6, 21);
    path.LineTo(6, 19).LineTo(11, 12).LineTo(6, 5).Close();
}

void barred_circle(Path& path)
{
    path.Arc({4, 4, 16, 16}, 0, 359.9f).Close();
    path.MoveTo(7.2f, 8.8f).LineTo(8.8f, 7.2f).LineTo(16.8f, 15.2f).LineTo(15.2f, 16.8f).Close();
}

constexpr StandardCursor standard_cursors[] = {
    {IDC_ARROW, 4, 2, arrow, 0},
    {IDC_IBEAM, 12, 12, text_beam, 0},
    {IDC_WAIT, 12, 12, hourglass, 0},
    {IDC_CROSS, 12, 12, cross, 0},
    {IDC_HAND, 10, 3, hand, 0},
    {IDC_NO, 12, 12, barred_circle, 0},
    {IDC_SIZEALL, 12, 12, four_arrows, 0},
    {IDC_SIZEWE, 12, 12, double_arrow, 0},
    {IDC_SIZENS, 12, 12, double_arrow, 90},
    {IDC_SIZENWSE, 12, 12, double_arrow, 45},
    {IDC_SIZENESW, 12, 12, double_arrow, -45},
};

std::unique_ptr<NativeCursor> draw_cursor(const StandardCursor& description)
{
    const int side = theme::scaled(24);
    auto cursor = std::make_unique<NativeCursor>();
    cursor->width = cursor->height = side;
    cursor->pixels.resize(size_t(side) * side);
    cursor->hot_spot = {theme::scaled(int(description.hot_x)), theme::scaled(int(description.hot_y))};

    Graphics graphics(Surface{side, side, side, cursor->pixels.data()});
    const float scale = float(side) / 24;
    graphics.Scale(scale, scale);
    graphics.Translate(description.hot_x, description.hot_y);
    graphics.Rotate(description.turn);
    graphics.Translate(-description.hot_x, -description.hot_y);
    Path path;
    description.shape(path);
    graphics.StrokePath(path, {0xFFFFFFFF, 2.5f, true, {}});
    graphics.FillPath(path, 0xFF1A1A1A);
    return cursor;
}
} // namespace

HCURSOR standard_cursor(const std::wstring& name)
{
    static std::map<std::wstring, std::unique_ptr<NativeCursor>> drawn;
    for (const StandardCursor& description : standard_cursors) {
        if (name != description.name)
            continue;
        auto& cursor = drawn[name];
        if (!cursor)
            cursor = draw_cursor(description);
        return cursor.get();
    }
    return nullptr;
}
