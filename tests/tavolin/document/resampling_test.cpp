#include "tavolin/document/pixels/resampling.h"

#include "tests/tavolin/document/document_fixture.h"

#include "tavolin/document/pixels/mip.h"
#include "tavolin/document/pixels/picture_sampling.h"
#include "tavolin/document/pixels/pixel_handle.h"

#include "platform/toolbox/memory.h"
#include "riplib/picture_database.h"

#include <bit>

namespace
{

using Rows = std::vector<std::vector<uint32_t>>;

Rows resampled(const Rows& source, int height, int width, ResampleJob job = {})
{
    job.source_height = int(source.size());
    job.source_width = int(source[0].size());
    job.height = height;
    job.width = width;
    Rows result;
    size_t next = 0;
    const ResampleResult end = resample_rows(
        job, [&](uint32_t* row) { std::ranges::copy(source.at(next++), row); },
        [&](const uint32_t* row) {
            result.emplace_back(row, row + width);
            return true;
        });
    EXPECT_EQ(end, ResampleResult::Done);
    return result;
}

constexpr uint32_t grey(uint32_t level)
{
    return level * 0x01010101;
}

TEST(Resampling, HalvingGivesTheMeanOfFourPixels)
{
    const Rows source = {{grey(0), grey(100), 0xFF000000, 0xFF000000}, {grey(200), grey(100), 0xFF000000, 0x00FFFFFF}};
    EXPECT_EQ(resampled(source, 1, 2), (Rows{{grey(100), 0xC0404040}}));
}

TEST(Resampling, AConstantPictureStaysConstant)
{
    for (const uint32_t level : {0u, 1u, 127u, 254u, 255u})
        for (const bool cubic : {false, true})
            for (const Point size : {Point{7, 9}, Point{20, 31}, Point{13, 40}, Point{1, 1}}) {
                const Rows source(13, std::vector<uint32_t>(17, grey(level)));
                ResampleJob job;
                job.cubic = cubic;
                const bool shrinks = size.v < 13 && size.h <= 17;
                for (const auto& row : resampled(source, size.v, size.h, job))
                    for (const uint32_t pixel : row)
                        EXPECT_NEAR(int(pixel & 0xFF), int(level), shrinks ? 1 : 0) << size.v << " " << size.h;
            }
}

TEST(Resampling, OpaquePaintStaysOpaqueHoweverFarItIsReduced)
{
    constexpr uint32_t paint = 0x00C08040;
    ResampleJob job;
    job.format = RowFormat::Paint;
    for (const int side : {2, 17, 50, 163, 400})
        EXPECT_EQ(resampled(Rows(size_t(side), std::vector<uint32_t>(size_t(side), paint)), 1, 1, job), (Rows{{paint}}))
            << side;
}

TEST(Resampling, EveryFormatInterpolatesHalfway)
{
    struct Case {
        RowFormat format;
        uint32_t first, last, middle;
    };
    for (const Case& c : {Case{RowFormat::Colour, 0x00000000, 0x10FF8040, 0x087F4020},
                          Case{RowFormat::Mask, 0x00000000, 0xFF000000, 0x7F000000},
                          Case{RowFormat::PackedColour, 0, 1023u << 20 | 512 << 10 | 2, 511u << 20 | 256 << 10 | 1},
                          Case{RowFormat::Integers, uint32_t(-1000), 3001, 1000},
                          Case{RowFormat::Floats, std::bit_cast<uint32_t>(1.f), std::bit_cast<uint32_t>(2.f),
                               std::bit_cast<uint32_t>(1.5f)}}) {
        ResampleJob job;
        job.format = c.format;
        const Rows result = resampled({{c.first}, {c.last}}, 3, 1, job);
        EXPECT_EQ(result[0][0], c.first);
        EXPECT_EQ(result[1][0], c.middle) << int(c.format);
        EXPECT_EQ(result[2][0], c.last);
    }
}

TEST(Resampling, CubicEdgesOvershootWithinTheChannel)
{
    ResampleJob job;
    job.cubic = true;
    const Rows edge = {{grey(0), grey(0), grey(255), grey(255)}};
    const Rows enlarged = resampled(edge, 1, 16, job);
    for (const uint32_t pixel : enlarged[0])
        EXPECT_TRUE((pixel & 0xFF) == pixel >> 24);
}

TEST(Resampling, ReductionsOfAnyStrengthKeepTheMean)
{
    const Rows source(2000, std::vector<uint32_t>(700, grey(255)));
    EXPECT_GE(resampled(source, 2, 2)[1][1] & 0xFF, 253u);
}

TEST(Resampling, EndsWhenTheWriterHasEnough)
{
    ResampleJob job;
    job.source_height = job.source_width = job.width = 4;
    job.height = 8;
    int written = 0;
    EXPECT_EQ(resample_rows(
                  job, [](uint32_t* row) { std::fill_n(row, 4, 0); }, [&](const uint32_t*) { return ++written < 3; }),
              ResampleResult::Stopped);
    EXPECT_EQ(written, 3);
}

struct PixelHandles : DocumentTest {
};

TEST_F(PixelHandles, ResizeAndComposite)
{
    const Handle small = new_pixel_handle(3, 5), large = new_pixel_handle(6, 10);
    EXPECT_EQ(GetHandleSize(small), 68);
    EXPECT_EQ(resize_pixel_handle(small, 3, 5), small);
    const Rect all = {0, 0, 3, 5}, shifted = {3, 5, 6, 10}, wrong = {0, 0, 3, 4};
    pixel_handle_fill_rect(small, &all, 0x80FFFFFF);
    pixel_handle_fill_rect(large, &shifted, 0);
    pixel_handle_composite_rect(small, &all, large, &wrong);
    pixel_handle_composite_rect(small, &all, large, &shifted);
    const auto* pixels = reinterpret_cast<const uint32_t*>(*large + sizeof(Rect));
    EXPECT_EQ(pixels[59], 0x007F7F7Fu);
    DisposeHandle(small);
    DisposeHandle(large);
}

TEST_F(PixelHandles, TheScratchImageIsLentToOne)
{
    EXPECT_NE(get_scratch_pixel_handle(100, 100), nullptr);
    EXPECT_EQ(get_scratch_pixel_handle(10, 10), nullptr);
    release_scratch_pixel_handle();
    EXPECT_EQ(get_scratch_pixel_handle(1000, 1000), nullptr);
}

struct MipPyramid : DocumentTest {
};

TEST_F(MipPyramid, HalvesAPatternDownToOnePixel)
{
    const Owned<layer> pattern(new_layer(60, 100, 0x00FF0000));
    Mip mip;
    ASSERT_TRUE(mip.Init(pattern.get(), false, 1, 1));
    EXPECT_EQ(mip.level_count(), 8);
    EXPECT_EQ(mip.levels()->width, 51);
    EXPECT_EQ(mip.levels()->height, 68);
    mip.BuildCell(nullptr, 0);
    for (const Fixed level : {0, 0x17D70, 0x18000, 99 << 16})
        EXPECT_EQ(mip.Sample(10 << 16, 20 << 16, level, 7), 0x00FF0000u);
}

TEST_F(MipPyramid, ClearNozzlePixelsGiveNoColour)
{
    const Owned<layer> nozzle(new_layer(4, 8, 0xFF00FF00));
    fill(*nozzle, {0, 0, 1, 1}, 0x000000FF);
    Mip mip;
    ASSERT_TRUE(mip.Init(nozzle.get(), true, 2, 1));
    mip.BuildAllCells(nullptr);
    EXPECT_EQ(mip.Sample(0, 0, 1 << 16, 0), 0xC00000FFu);
    EXPECT_EQ(mip.Sample(0, 0, 1 << 16, 1), 0xFF000000u);
    for (const Fixed level : {0, 1 << 16})
        EXPECT_EQ(mip.Sample(0x6000, 0x3000, level, 0) & 0xFFFFFF, 0x0000FFu) << "between pixels, too";
    EXPECT_EQ(sample_picture_bicubic_clear(nozzle.get(), 0xD000, 0x9000) & 0xFFFFFF, 0x0000FFu);
    EXPECT_FALSE(mip.Init(nozzle.get(), true, 9, 1));
    EXPECT_FALSE(mip.Init(nozzle.get(), true, 0, 1));
}

} // namespace
