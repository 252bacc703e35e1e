#include "tavolin/document/pixels/box_blur.h"

#include "tavolin/document/rects.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace
{

ByteArea copy_of(ByteArea& from)
{
    ByteArea copy(from.bounds);
    std::ranges::copy(from.All(), copy.values.get());
    return copy;
}

// One pass as it is defined: a mean for each pixel, of what was there before.
ByteArea softened(ByteArea from, const Rect& area, int half, bool down)
{
    ByteArea made = copy_of(from);
    for (int v = area.top; v < area.bottom; ++v)
        for (int h = area.left; h < area.right; ++h) {
            int sum = 0;
            for (int i = -half; i <= half; ++i) {
                const int row = std::clamp(v + (down ? i : 0), int(from.bounds.top), from.bounds.bottom - 1);
                const int column = std::clamp(h + (down ? 0 : i), int(from.bounds.left), from.bounds.right - 1);
                sum += from.Row(row)[column - from.bounds.left];
            }
            made.Row(v)[h - made.bounds.left] = uint8_t(sum / (2 * half + 1));
        }
    return made;
}

} // namespace

TEST(BoxBlur, GivesTheMeanOfTheBoxAroundEachPixel)
{
    const Rect bounds = {-5, 10, 55, 90}, area = {8, 30, 40, 70};
    ByteArea pixels(bounds, 255);
    std::mt19937 random(3);
    for (int v = 0; v < 20; ++v) // and plain rows below
        std::generate_n(pixels.Row(v), rect_width(bounds), [&] { return uint8_t(random() % 3 * 127); });
    for (const int radius : {1, 2}) { // as large as one box
        ByteArea blurred = copy_of(pixels);
        box_blur(blurred, area, radius * 65536);
        const Rect changed = {int16_t(area.top - radius), int16_t(area.left - radius), int16_t(area.bottom + radius),
                              int16_t(area.right + radius)};
        const Rect wider = {changed.top, int16_t(changed.left - radius), changed.bottom,
                            int16_t(changed.right + radius)};
        ByteArea expected = softened(softened(copy_of(pixels), changed, radius, false), wider, radius, true);
        EXPECT_TRUE(std::ranges::equal(blurred.All(), expected.All()));
    }
}
