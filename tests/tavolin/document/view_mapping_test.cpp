#include "tavolin/document/view_mapping.h"

#include "tavolin/document/compositing/view_scan.h"

namespace
{

constexpr Fixed one = 0x10000;

TNxPoint mapped(const FixedAffineMap& map, TNxPoint point)
{
    map.MapPoint(point);
    return point;
}

TEST(FixedAffineMap, MovesExactlyWithoutScaleOrTurn)
{
    FixedAffineMap map;
    map.Set(one, 0, 0, one, 10, 20, 3, 4);
    EXPECT_EQ(mapped(map, {0, 0}), (TNxPoint{7, 16}));
}

TEST(FixedAffineMap, RoundsHalvesToEven)
{
    FixedAffineMap map;
    map.Set(one / 2, 0, 0, one / 2, 0, 0, 0, 0);
    EXPECT_EQ(mapped(map, {3, 5}), (TNxPoint{2, 2}));
}

TEST(FixedAffineMap, EnclosesATurnedRectangle)
{
    FixedAffineMap map;
    map.Set(0, one, -one, 0, 0, 0, 0, 0);
    TNxRect rect(0, 0, 10, 20);
    map.MapRect(rect);
    EXPECT_EQ(rect, TNxRect(-20, 0, 0, 10));
}

TEST(ViewMapping, LeadsBackToWhereItStarted)
{
    ViewMapping mapping;
    const ViewMatrix quarter_turn = {0, -one, one, 0};
    set_view_mapping(mapping, {400 * one, 300 * one}, {200 * one, 200 * one}, 2 * one, quarter_turn);
    for (const TNxPoint start : {TNxPoint{0, 0}, TNxPoint{123 * one + 77, 45 * one}, TNxPoint{800 * one, 600 * one}}) {
        const TNxPoint shown = view_picture_fixed_to_window_fixed(mapping, start);
        EXPECT_EQ(view_window_fixed_to_picture_fixed(mapping, shown), start);
    }
}

TEST(ViewMapping, APictureRectangleShowsOnePixelLargerWhenTurned)
{
    ViewMapping mapping;
    set_view_mapping(mapping, {0, 0}, {0, 0}, one, {0, -one, one, 0});
    EXPECT_EQ(view_picture_rect_to_window_rect(mapping, {0, 0, 10, 30}), (Rect{0, -10, 31, 1}));
}

TEST(ViewMapping, WindowPointsJustBelowAPixelCountAsThatPixel)
{
    ViewMapping mapping;
    set_view_mapping(mapping, {0, 0}, {0, 0}, one, {});
    EXPECT_EQ(view_picture_fixed_to_window_point(mapping, {0x2FFFF, 0x2FFF0}), (Point{2, 3}));
}

} // namespace

// Beside borders between two of the picture's pixels, which may fall on a middle.
TEST(ViewScan, PixelsShowWhatLiesUnderTheirMiddles)
{
    for (const double zoom : {0.75, 1.5, 3.0, 8.0, 10.0, 16.0}) {
        const Fixed step = Fixed(std::lround(65536 / zoom));
        FixedAffineMap to_picture;
        to_picture.Set(step, 0, 0, step, 0, 0, 0, 0);
        const ViewScan scan(to_picture, Fixed(zoom * 65536));
        for (int h = 0; h < 2000; ++h) {
            const double middle = (h + 0.5) / zoom, from_border = middle - std::round(middle);
            if (std::abs(from_border) > 0.02) {
                ASSERT_EQ(scan.X(h, 0) >> 16, int64_t(std::floor(middle))) << zoom << ' ' << h;
            }
        }
    }
}
