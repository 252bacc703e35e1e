#include "platform/drawing/bitmap.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/pictures.h"
#include "tests/platform/toolbox/offscreen_port.h"

#include <cstring>

namespace
{
void draw_something()
{
    const Rect oval = {2, 2, 14, 20}, box = {5, 12, 25, 38}, round = {15, 3, 28, 15};
    const RGBColor blue = {0, 0x2020, 0xFFFF};
    PaintOval(&oval);
    RGBForeColor(&blue);
    PenSize(2, 1);
    MacFrameRect(&box);
    FillRect(&round, &qd.gray);
    FrameRoundRect(&round, 6, 6);
    MoveTo(1, 1);
    MacLineTo(37, 28);
    PenNormal();
    PenMode(patXor);
    PaintRect(&box);
    const uint8_t text[] = {2, 'A', 'b'};
    MoveTo(16, 20);
    DrawString(text);
}
} // namespace

TEST(Pictures, PlayBackWhatWasRecordedAndDrawNothingMeanwhile)
{
    OffscreenPort direct, played;
    const Rect frame = {0, 0, 30, 40};
    MacSetPort(&direct.Port());
    draw_something();

    MacSetPort(&played.Port());
    const auto blank = played.Copy();
    const PicHandle picture = OpenPicture(&frame);
    draw_something();
    ClosePicture();
    EXPECT_EQ(played.Copy(), blank);
    DrawPicture(picture, &frame);
    EXPECT_EQ(played.Copy(), direct.Copy());
    KillPicture(picture);
}

TEST(Pictures, KeepPixelsWithTheirTopByteAndAnyClip)
{
    OffscreenPort source(9, 5), target(20, 20);
    for (int v = 0; v < 5; ++v)
        for (int h = 0; h < 9; ++h)
            source.Pixel(h, v) = uint32_t(h) << 28 | uint32_t(v * 50) << 8 | uint32_t(h);
    MacSetPort(&target.Port());
    const Rect frame = {0, 0, 20, 20}, from = {0, 0, 5, 9}, to = {3, 4, 8, 13};
    const RgnHandle ring = NewRgn(), hole = NewRgn();
    SetRectRgn(ring, 0, 0, 20, 20);
    SetRectRgn(hole, 6, 5, 9, 7);
    DiffRgn(ring, hole, ring);
    const PicHandle picture = OpenPicture(&frame);
    CopyBits(&source.Map(), &target.Map(), &from, &to, srcCopy, ring);
    ClosePicture();
    DrawPicture(picture, &frame);
    EXPECT_EQ(target.Pixel(4 + 8, 3 + 4), source.Pixel(8, 4));
    EXPECT_EQ(target.Pixel(6, 5), 0xFFFFFFu);
    EXPECT_EQ(target.Pixel(9, 5), source.Pixel(5, 2));
    KillPicture(picture);
    DisposeRgn(ring);
    DisposeRgn(hole);
}

namespace
{
std::vector<uint8_t> stream;
size_t stream_place;

void read_stream(void* to, int16_t count)
{
    if (stream_place + size_t(count) > stream.size()) {
        const uint8_t end[] = {0, 0xFF};
        std::memcpy(to, end, std::min<size_t>(2, size_t(count)));
        return;
    }
    std::memcpy(to, stream.data() + stream_place, size_t(count));
    stream_place += size_t(count);
}
} // namespace

TEST(Pictures, ComeThroughThePortsOwnProcedureUntilTheStreamBreaks)
{
    OffscreenPort source(20, 10), target(20, 10);
    const Rect frame = {0, 0, 10, 20};
    for (int v = 0; v < 10; ++v)
        for (int h = 0; h < 20; ++h)
            source.Pixel(h, v) = uint32_t(h * 7 + v * 1000);
    MacSetPort(&target.Port());
    const PicHandle picture = OpenPicture(&frame);
    CopyBits(&source.Map(), &target.Map(), &frame, &frame, ditherCopy, nullptr);
    ClosePicture();
    const Handle handle = plain_handle(picture);
    stream.assign(*handle + 10, *handle + GetHandleSize(handle));
    SetHandleSize(handle, 10);

    StdProcs procedures;
    SetStdCProcs(&procedures);
    procedures.getPic = read_stream;
    target.Port().grafProcs = &procedures;
    for (const size_t length : {stream.size(), stream.size() - 200}) {
        stream.resize(length);
        stream_place = 0;
        EraseRect(&frame);
        DrawPicture(picture, &frame);
        EXPECT_EQ(target.Pixel(19, 0), source.Pixel(19, 0));
    }
    EXPECT_EQ(target.Pixel(0, 9), 0xFFFFFFu);
    target.Port().grafProcs = nullptr;
    KillPicture(picture);
}

namespace
{
// Draws commands whose frame is 10 by 10 pixels.
void draw_data(std::span<const uint8_t> data)
{
    const auto picture = reinterpret_cast<PicHandle>(NewHandle(0));
    const Picture header = {0, {0, 0, 10, 10}};
    PtrAndHand(&header, plain_handle(picture), sizeof header);
    PtrAndHand(data.data(), plain_handle(picture), int64_t(data.size()));
    DrawPicture(picture, &header.picFrame);
    KillPicture(picture);
}
} // namespace

TEST(Pictures, ReadTheOldestVersionWithBytesForCommands)
{
    const uint8_t data[] = {0x11, 1,                               // version 1
                            0x01, 0, 10, 0, 0, 0, 0, 0, 10, 0, 10, // clip
                            0x0A, 1, 2,  3, 4, 5, 6, 7, 8,         // a pattern that nobody uses
                            0x31, 0, 2,  0, 2, 0, 5, 0, 5,         // paint a rectangle
                            0x90, 0, 2,  0, 0, 0, 6, 0, 2,  0, 8,  // one bit a pixel, 2 rows
                            0,    0, 0,  6, 0, 2, 0, 8, 0,  0, 0,  6, 0, 2, 0, 8, 0, 0, 0x80, 0, 0x40, 0, 0xFF};
    OffscreenPort port(10, 10);
    draw_data(data);
    EXPECT_EQ(port.Pixel(2, 2), 0u);
    EXPECT_EQ(port.Pixel(5, 5), 0xFFFFFFu);
    EXPECT_EQ(port.Pixel(6, 0), 0u);
    EXPECT_EQ(port.Pixel(7, 1), 0u);
    EXPECT_EQ(port.Pixel(7, 0), 0xFFFFFFu);
}

TEST(Pictures, GoOnBehindPatternsInColourAndDrawArcs)
{
    const uint8_t data[] = {
        0, 0x11, 2, 0xFF,                                                                 // version 2
        0, 0x13, 0, 2,    255, 255, 255, 255, 255, 255, 255, 255, 0,    0,  0, 0,   0, 0, // one colour
        0, 0x12, 0, 1,    0,   0,   0,   0,   0,   0,   0,   0,   0x80, 4,  0, 0,   0, 0, 0, 2, 0, 4, 0, 0, // 2 x 4
                                                                                                            // pixels
        0, 0,    0, 0,    0,   0,   0,   72,  0,   0,   0,   72,  0,    0,  0, 0,   0, 8, 0, 1, 0, 8, 0, 0, 0, 0, //
        0, 0,    0, 0,    0,   0,   0,   0,   0,   0,   0,   0,   0,    0,  0, 0,   0, 0, 0, 0, 0, 0, 0, 0, // a table
        1, 2,    3, 4,    5,   6,   7,   8, // the pixels
        0, 0x61, 0, 0,    0,   0,   0,   10,  0,   10,  0,   0,   0,    90, 0, 0xFF};
    OffscreenPort port(10, 10);
    draw_data(data);
    EXPECT_EQ(port.Pixel(7, 2), 0u); // the quarter right of the top
    EXPECT_EQ(port.Pixel(2, 2), 0xFFFFFFu);
    EXPECT_EQ(port.Pixel(7, 7), 0xFFFFFFu);
    EXPECT_EQ(port.Pixel(9, 0), 0xFFFFFFu);
}

TEST(Pictures, GoToOtherProgramsAsOneBitmap)
{
    OffscreenPort port;
    const Rect frame = {0, 0, 30, 40};
    const auto before = port.Copy();
    const PicHandle picture = Qmw_OpenScrapPict(&frame);
    draw_something();
    ClosePicture();
    EXPECT_EQ(port.Copy(), before);
    const Handle handle = plain_handle(picture);
    const auto bitmap = decode_dib({*handle + 10, size_t(GetHandleSize(handle) - 10)});
    ASSERT_TRUE(bitmap);
    DrawPicture(picture, &frame);
    for (int h = 0; h < 40; ++h)
        EXPECT_EQ(port.Pixel(h, 10), bitmap->Row(10)[h] & 0xFFFFFF);
    EXPECT_NE(port.Copy(), before);
    KillPicture(picture);
}

TEST(Pictures, SurviveAnyDamage)
{
    OffscreenPort port;
    const Rect frame = {0, 0, 30, 40};
    const PicHandle picture = OpenPicture(&frame);
    draw_something();
    CopyBits(&port.Map(), &port.Map(), &frame, &frame, srcCopy, nullptr);
    ClosePicture();
    const Handle handle = plain_handle(picture);
    const std::vector<uint8_t> sound(*handle, *handle + GetHandleSize(handle));
    uint32_t random = 1;
    for (int round = 0; round < 500; ++round) {
        std::memcpy(*handle, sound.data(), sound.size());
        for (int i = 0; i < 4; ++i) {
            random = random * 1664525 + 1013904223;
            (*handle)[10 + (random >> 8) % (sound.size() - 10)] = uint8_t(random >> 3);
        }
        DrawPicture(picture, &frame);
    }
    KillPicture(picture);
}
