#include "tests/tavolin/document/document_fixture.h"

#include "riplib/picture_database.h"
#include "tavolin/document/pixels/falloff_kernel.h"
#include "tavolin/document/pixels/seed_fill.h"
#include "tavolin/document/pixels/video_legal.h"

#include <map>
#include <set>

namespace
{

using Field = std::vector<std::string>;

// Fills the region of '.' around a point and writes how often each pixel was reported.
Field filled(Field field, int x, int y)
{
    const auto at = [&](int h, int v) -> char* {
        return v >= 0 && v < int(field.size()) && h >= 0 && h < int(field[v].size()) ? &field[v][h] : nullptr;
    };
    EXPECT_TRUE(seed_fill(
        x, y, [&](int h, int v) { return at(h, v) && *at(h, v) == '.'; },
        [&](int left, int right, int v) {
            for (int h = left; h <= right; ++h)
                *at(h, v) = *at(h, v) == '.' ? '1' : '!';
        }));
    return field;
}

TEST(SeedFill, FindsEveryConnectedPixelOnce)
{
    EXPECT_EQ(filled({".#.#...", ".#.#.#.", ".#...#.", ".#####.", "......."}, 0, 0),
              (Field{"1#1#111", "1#1#1#1", "1#111#1", "1#####1", "1111111"}));
    EXPECT_EQ(filled({"..#..", "..#..", "..#.."}, 4, 1), (Field{"..#11", "..#11", "..#11"}));
    EXPECT_EQ(filled({"#.."}, 0, 0), (Field{"#.."}));
}

TEST(SeedFill, StopsFromInside)
{
    int runs = 0;
    std::set<int> rows;
    EXPECT_FALSE(seed_fill(
        0, 0, [&](int x, int y) { return x == 0 && !rows.contains(y); },
        [&](int, int, int y) {
            rows.insert(y);
            if (++runs == 5)
                seed_fill_stop();
        }));
    EXPECT_EQ(runs, 5);
}

struct FalloffKernels : DocumentTest {
};

TEST_F(FalloffKernels, WeightsSumToOne)
{
    for (const double radius : {0.3, 1.0, 3.0, 25.5}) {
        FalloffKernel kernel(Fixed(radius * 65536));
        ASSERT_TRUE(kernel.BuildWeights());
        int64_t sum = 0;
        for (const int32_t weight : kernel.weights)
            sum += weight;
        EXPECT_NEAR(double(sum), 65536, double(kernel.weights.size()));
    }
    EXPECT_EQ(FalloffKernel(3 << 16).top, -3);
}

TEST_F(FalloffKernels, ClearNeighboursDoNotDarkenAColour)
{
    FalloffKernel kernel(3 << 16);
    ASSERT_TRUE(kernel.BuildWeights());
    std::vector<uint32_t> block(kernel.weights.size(), 0xFF000000);
    EXPECT_EQ(kernel.Average(block.data(), FalloffKernel::Mode::Colour), 0xFF000000u);
    block[block.size() / 2] = 0x00C8C8C8;
    EXPECT_EQ(kernel.Average(block.data(), FalloffKernel::Mode::Colour) & 0xFFFFFF, 0xC8C8C8u);
}

TEST_F(FalloffKernels, RowsOutsideAPictureRepeatItsEdgeOrThePattern)
{
    layer* picture = add_layer({0, 0, 1, 1});
    fill(*document, {0, 0, 1, 1}, 0x00000001);
    fill(*document, {0, 599, 1, 600}, 0x00000002);
    uint32_t row[4];
    read_picture_row_wrapped(*document, nullptr, -5, -2, 4, row);
    EXPECT_THAT(row, testing::ElementsAre(0xFF000001, 0xFF000001, 0x00000001, white));
    document->wrap_on = true;
    read_picture_row_wrapped(*document, nullptr, 4000, -1201, 4, row);
    EXPECT_THAT(row, testing::ElementsAre(0x00000002, 0x00000001, white, white));
    (void)picture;
}

TEST(VideoLegalColours, ScaleOnlyWhatATelevisionCannotShow)
{
    ASSERT_TRUE(video_legal_alloc_tables());
    EXPECT_EQ(video_legal_build_tables(VideoSystem::Pal), 9830);
    EXPECT_EQ(video_legal_build_tables(VideoSystem(3)), 9963);
    uint32_t pixels[] = {0x00FFFFFF, 0x7FFF0000, 0x00000000};
    video_legal_limit_row(pixels, pixels, 3);
    EXPECT_EQ(pixels[0], 0x00FFFFFFu);
    EXPECT_EQ(pixels[1] >> 24, 0x7Fu);
    EXPECT_NEAR(int(pixels[1] >> 16 & 0xFF), 255 * std::pow(4428.0 / 5178, 2.2), 1);
    video_legal_free_tables();
}

TEST(VideoLegalColours, TakeWholeRoots)
{
    for (const auto& [square, root] : std::map<int, int>{{-4, 0}, {0, 0}, {65536, 256}, {4428 * 4428, 4428}, {1, 1}})
        EXPECT_EQ(integer_sqrt(square), root);
}

} // namespace
