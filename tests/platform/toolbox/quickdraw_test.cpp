#include "tests/platform/toolbox/offscreen_port.h"

#include <functional>

namespace
{
const Rect box = {3, 4, 20, 31};
const Pattern dots = {{0x80, 0, 0, 0, 0x08, 0, 0, 0}};

struct Drawing {
    const char* name;
    std::function<void()> draw;
};

const Drawing drawings[] = {
    {"thick rectangle", [] { MacFrameRect(&box); }},
    {"oval", [] { FrameOval(&box); }},
    {"round rectangle", [] { FrameRoundRect(&box, 9, 7); }},
    {"closed polyline",
     [] {
         MoveTo(2, 2);
         MacLineTo(30, 9);
         MacLineTo(12, 25);
         MacLineTo(2, 2);
     }},
    {"painted oval", [] { PaintOval(&box); }},
};
} // namespace

TEST(InvertingPen, RestoresEveryPixelUnderAnyClip)
{
    for (const int16_t depth : {32, 8, 1})
        for (const Drawing& drawing : drawings)
            for (const int16_t mode : {patXor, notPatXor}) {
                OffscreenPort port(40, 30, depth);
                for (size_t i = 0; i < port.Copy().size(); ++i)
                    port.Map().baseAddr[i] = uint8_t(i * 37);
                const RgnHandle clip = NewRgn(), hole = NewRgn();
                SetRectRgn(clip, 0, 0, 33, 22);
                SetRectRgn(hole, 10, 5, 14, 12);
                DiffRgn(clip, hole, clip);
                SetClip(clip);
                PenMode(mode);
                PenSize(3, 2);
                PenPat(&dots);

                const auto before = port.Copy();
                drawing.draw();
                EXPECT_NE(port.Copy(), before) << drawing.name << depth;
                drawing.draw();
                EXPECT_EQ(port.Copy(), before) << drawing.name << depth;
                DisposeRgn(clip);
                DisposeRgn(hole);
            }
}

TEST(Pen, HangsRightAndBelowOfItsPlaceAndKeepsTheTopByte)
{
    OffscreenPort port;
    port.Pixel(5, 5) = 0x7F123456;
    PenSize(2, 2);
    MoveTo(5, 5);
    MacLineTo(5, 5);
    EXPECT_EQ(port.Pixel(5, 5), 0x7F000000u);
    EXPECT_EQ(port.Pixel(6, 6), 0u);
    EXPECT_EQ(port.Pixel(4, 5), 0xFFFFFFu);
    EXPECT_EQ(port.Pixel(7, 6), 0xFFFFFFu);
}

TEST(Pen, DrawsTheSamePixelsInBothDirections)
{
    OffscreenPort port;
    PenMode(patXor);
    MoveTo(3, 4);
    MacLineTo(30, 17);
    MacLineTo(3, 4);
    for (int v = 0; v < 30; ++v)
        for (int h = 0; h < 40; ++h)
            ASSERT_EQ(port.Pixel(h, v), 0xFFFFFFu) << h << ' ' << v;
}

TEST(Ovals, AreSymmetricalAndTouchTheirRectangle)
{
    for (const int16_t size : {1, 2, 7, 24}) {
        OffscreenPort port;
        const Rect rect = {2, 3, int16_t(2 + size), int16_t(3 + size + 4)};
        PaintOval(&rect);
        bool touches_left = false;
        for (int v = rect.top; v < rect.bottom; ++v) {
            touches_left = touches_left || port.Pixel(rect.left, v) == 0;
            for (int h = rect.left; h < rect.right; ++h) {
                EXPECT_EQ(port.Pixel(h, v), port.Pixel(rect.left + rect.right - 1 - h, v));
                EXPECT_EQ(port.Pixel(h, v), port.Pixel(h, rect.top + rect.bottom - 1 - v));
            }
        }
        EXPECT_TRUE(touches_left) << size;
    }
}

TEST(CopyingBits, ScalesByTheNearestPixelAndKeepsTheTopByte)
{
    OffscreenPort from(2, 1), to(40, 30);
    from.Pixel(0, 0) = 0x80112233;
    from.Pixel(1, 0) = 0x00445566;
    const Rect source = {0, 0, 1, 2}, target = {10, 10, 12, 16};
    CopyBits(&from.Map(), &to.Map(), &source, &target, srcCopy, nullptr);
    EXPECT_EQ(to.Pixel(12, 11), 0x80112233u);
    EXPECT_EQ(to.Pixel(13, 10), 0x00445566u);
    EXPECT_EQ(to.Pixel(16, 10), 0x00FFFFFFu);
}

TEST(CopyingBits, LeavesOutWhatLiesOutsideEitherMap)
{
    OffscreenPort from(4, 4), to(8, 8);
    const Rect source = {-2, -2, 6, 6}, target = {4, 4, 12, 12};
    from.Pixel(0, 0) = 1;
    CopyBits(&from.Map(), &to.Map(), &source, &target, srcCopy, nullptr);
    EXPECT_EQ(to.Pixel(6, 6), 1u);
    EXPECT_EQ(to.Pixel(5, 5), 0xFFFFFFu);
}

TEST(CopyingBits, MovesPixelsWithinOneMap)
{
    OffscreenPort port(10, 10);
    for (int v = 0; v < 10; ++v)
        port.Pixel(0, v) = uint32_t(v);
    const Rect source = {0, 0, 8, 1}, target = {2, 0, 10, 1};
    CopyBits(&port.Map(), &port.Map(), &source, &target, srcCopy, nullptr);
    for (int v = 2; v < 10; ++v)
        EXPECT_EQ(port.Pixel(0, v), uint32_t(v - 2));
}

TEST(CopyingBits, InvertsOrPaintsBackgroundUnderSetBits)
{
    OffscreenPort bits(8, 1, 1), port(8, 1);
    bits.Map().baseAddr[0] = 0xA0;
    const Rect row = {0, 0, 1, 8};
    MacSetPort(&port.Port());
    port.Pixel(0, 0) = port.Pixel(1, 0) = 0x123456;
    CopyBits(&bits.Map(), &port.Map(), &row, &row, srcXor, nullptr);
    EXPECT_EQ(port.Pixel(0, 0), 0x123456u ^ 0xFFFFFF);
    EXPECT_EQ(port.Pixel(1, 0), 0x123456u);
    CopyBits(&bits.Map(), &port.Map(), &row, &row, srcBic, nullptr);
    EXPECT_EQ(port.Pixel(0, 0), 0xFFFFFFu);
    EXPECT_EQ(port.Pixel(1, 0), 0x123456u);
}

TEST(CopyingThroughAMask, TakesAsMuchAsTheMaskIsDark)
{
    OffscreenPort from(3, 1), mask(3, 1, 8), to(3, 1);
    const Rect row = {0, 0, 1, 3};
    for (int h = 0; h < 3; ++h)
        from.Pixel(h, 0) = 0x000000;
    const uint8_t greys[] = {0, 255, 128};
    std::copy_n(greys, 3, mask.Map().baseAddr);
    MacSetPort(&to.Port());
    CopyMask(&from.Map(), &mask.Map(), &to.Map(), &row, &row, &row);
    EXPECT_EQ(to.Pixel(0, 0), 0x000000u);
    EXPECT_EQ(to.Pixel(1, 0), 0xFFFFFFu);
    EXPECT_EQ(to.Pixel(2, 0), 0x808080u);
}

TEST(PortText, IsAsWideAsItsLetters)
{
    OffscreenPort port(200, 30);
    const uint8_t text[] = {5, 'W', 'a', 0xC3, 0xA4, 'e'}; // a two-byte character
    TextSize(12);
    const int16_t width = StringWidth(text);
    EXPECT_EQ(width, CharWidth('W') + CharWidth('a') + CharWidth(0x8A) + CharWidth('e')); // the same in Mac Roman
    MoveTo(10, 20);
    DrawString(text);
    EXPECT_EQ(port.Port().penPlace.h, 10 + width);
}

TEST(PortText, LeavesTheTopByteAlone)
{
    OffscreenPort port(60, 30);
    for (int h = 0; h < 60; ++h)
        port.Pixel(h, 14) = 0x55FFFFFF;
    const uint8_t text[] = {3, 'H', 'H', 'H'};
    MoveTo(4, 20);
    DrawString(text);
    bool dark = false;
    for (int h = 0; h < 60; ++h) {
        EXPECT_EQ(port.Pixel(h, 14) >> 24, 0x55u);
        dark = dark || (port.Pixel(h, 14) & 0xFF) < 0x40;
    }
    EXPECT_TRUE(dark);
}

TEST(Ports, FollowTheirOrigin)
{
    OffscreenPort port;
    SetOrigin(100, 50);
    const Rect rect = {50, 100, 51, 101};
    PaintRect(&rect);
    EXPECT_EQ(*reinterpret_cast<uint32_t*>(port.Map().baseAddr), 0u);
    SetOrigin(0, 0);
}

TEST(Ports, WorkInZeroedMemoryWithoutPixels)
{
    GrafPort port{};
    MacSetPort(&port);
    const Rect rect = {0, 0, 5, 5};
    ClipRect(&rect);
    PaintRect(&rect);
    MacLineTo(3, 3);
    CloseCPort(&port);
    EXPECT_EQ(port.clipRgn, nullptr);
    MacSetPort(nullptr);
}
