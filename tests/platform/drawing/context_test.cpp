#include "platform/drawing/context.h"

#include <numeric>

namespace
{
// A bitmap of different pixels, their top bytes 0 as opaque paint has them.
struct Canvas {
    NativeBitmap bitmap{40, 30};
    Graphics context{bitmap};

    Canvas()
    {
        uint32_t* pixels = bitmap.Row(0);
        for (uint32_t i = 0; i < 40 * 30; ++i)
            pixels[i] = i * 7919 & 0xFFFFFF;
    }

    std::vector<uint32_t> Copy() const { return {bitmap.Row(0), bitmap.Row(0) + 40 * 30}; }
};
} // namespace

TEST(DeviceContext, InvertingTwiceLeavesNothingBehind)
{
    Canvas canvas;
    const std::vector<uint32_t> before = canvas.Copy();
    NativeRegion hole({10, 10, 20, 20});
    NativeRegion clip({0, 0, 35, 30});
    clip.Subtract(hole);
    canvas.context.Clip(clip);

    std::vector<uint32_t> mask(16 * 16);
    std::iota(mask.begin(), mask.end(), 0xFF00u);
    const BITMAPINFO info{16, -16, 32};
    for (const int size : {16, 23}) {
        StretchDIBits(&canvas.context, -3, 5, size, size, mask.data(), &info, SRCINVERT);
        EXPECT_NE(canvas.Copy(), before);
        StretchDIBits(&canvas.context, -3, 5, size, size, mask.data(), &info, SRCINVERT);
        EXPECT_EQ(canvas.Copy(), before);
    }
}

TEST(DeviceContext, CopiesABandOfRowsInsideItsClip)
{
    Canvas canvas;
    const std::vector<uint32_t> before = canvas.Copy();
    canvas.context.Clip(RECT{5, 0, 8, 30});
    const std::vector<uint32_t> rows = {1, 2, 3, 4, 5, 6, 7, 8};
    const BITMAPINFO info{4, -2, 32};
    EXPECT_EQ(SetDIBitsToDevice(&canvas.context, 4, 28, 4, 2, rows.data(), &info), 2);
    EXPECT_EQ(canvas.bitmap.Row(28)[4], before[28 * 40 + 4]);
    EXPECT_EQ(canvas.bitmap.Row(28)[5], 2u);
    EXPECT_EQ(canvas.bitmap.Row(29)[7], 8u);
    const RECT changed = canvas.context.TakeChanged();
    EXPECT_EQ(changed.left, 5);
    EXPECT_EQ(changed.bottom, 30);
}

TEST(DeviceContext, HandsOutBitmapsBottomUpWithPaddedRows)
{
    NativeBitmap bitmap(3, 2);
    bitmap.Row(0)[0] = 0xFF112233;
    bitmap.Row(1)[2] = 0xFF445566;
    std::vector<uint8_t> bytes(24, 0xEE);
    BITMAPINFO info{0, 0, 24};
    EXPECT_EQ(GetDIBits(nullptr, &bitmap, bytes.data(), &info), 2);
    EXPECT_EQ(std::vector<uint8_t>(bytes.begin(), bytes.begin() + 12),
              (std::vector<uint8_t>{0, 0, 0, 0, 0, 0, 0x66, 0x55, 0x44, 0, 0, 0}));
    EXPECT_EQ(bytes[12], 0x33);
    EXPECT_EQ(bytes[14], 0x11);
}

TEST(DeviceContext, DrawsTextAsWideAsMeasured)
{
    for (const wchar_t* text : {L"Wheel", L"illicit", L"Größe 100 %", L"AVAVAV"}) {
        NativeBitmap bitmap(300, 40);
        Graphics context(bitmap);
        const SIZE size = context.MeasureString(text);
        context.DrawString(text, 10, 25, 0xFF000000);
        const RECT drawn = context.TakeChanged();
        EXPECT_GE(drawn.left, 10 - 2) << text;
        EXPECT_LE(drawn.right, 10 + size.cx + 2) << text;
        EXPECT_GE(drawn.right, 10 + size.cx - 3) << text;
    }
}

TEST(DeviceContext, ShortensTextThatDoesNotFit)
{
    NativeBitmap bitmap(200, 20);
    Graphics context(bitmap);
    RECT place{0, 0, 60, 20};
    DrawTextW(&context, L"A text that is much too long", &place, DT_SINGLELINE | DT_VCENTER | DT_END_ELLIPSIS);
    EXPECT_LE(context.TakeChanged().right, 61);
}

TEST(DeviceContext, KeepsAPicturesEdgesWhenItIsScaled)
{
    NativeBitmap red(4, 4), bitmap(12, 12);
    Graphics(red).Clear(0xFFFF0000);
    Graphics context(bitmap);
    context.DrawBitmap(red, {0, 0, 12, 12}, {0, 0, 4, 4});
    EXPECT_EQ(bitmap.Row(0)[0], 0xFFFF0000);
    EXPECT_EQ(bitmap.Row(11)[11], 0xFFFF0000);
}

TEST(DeviceContext, RestoresTheClipThatWasSaved)
{
    NativeBitmap bitmap(10, 10);
    Graphics context(bitmap);
    context.Save();
    context.Clip(RECT{0, 0, 2, 2});
    context.Restore();
    context.FillRect({0, 0, 10, 10}, 0xFF0000FF);
    context.Clear(0xFF00FF00);
    EXPECT_EQ(bitmap.Row(9)[9], 0xFF00FF00);
}
