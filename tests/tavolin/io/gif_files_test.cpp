#include "tavolin/base/files/gif_options.h"
#include "tavolin/colour/colour_histogram.h"
#include "tavolin/colour/colour_set.h"
#include "tavolin/document/selection.h"
#include "tavolin/io/formats/gif_codec.h"
#include "tavolin/io/formats/indexed_document.h"
#include "tavolin/selection/selection_shapes.h"
#include "tests/tavolin/io/picture_files.h"

#include <random>

namespace
{

using Indices = std::vector<uint8_t>;

std::string gif_of(const GifForm& form, const Indices& indices)
{
    std::ostringstream stream;
    GifWriter writer(stream, form);
    writer.Begin({});
    writer.WritePicture(indices);
    writer.Finish();
    return stream.str();
}

struct GifFiles : PictureFiles {
    ~GifFiles() override { gif_options() = {}; }
};

} // namespace

TEST(GifCodec, StartsWithACodeToClear)
{
    const std::string file = gif_of({.width = 1, .height = 1, .bits = 1}, {1});
    EXPECT_EQ(file.substr(0, 13), "GIF87a" + from_bytes({1, 0, 1, 0, 0xF8, 0, 0x31}));
    // codes of 3 bits: 4 (clear), 1, 5 (end), five times 0
    EXPECT_EQ(file.substr(19), from_bytes({0x2C, 0, 0, 0, 0, 1, 0, 1, 0, 0, 2, 3, 0x4C, 0x01, 0, 0, 0x3B}));
}

TEST(GifCodec, ReadsWhatItWrote)
{
    std::mt19937 random(3);
    const struct {
        int width, height, bits;
        bool interlaced;
        int change; // one of so many pixels has another colour
    } cases[] = {
        {1, 1, 8, false, 1},        {300, 200, 8, false, 1},
        {301, 203, 8, true, 3},     {1500, 1500, 2, false, 1 << 30},
        {4000, 900, 2, true, 9999}, {700, 500, 1, false, 50},
        {900, 1800, 4, false, 700}, {16000, 70, 8, false, 1 << 30},
    };
    for (const auto& test : cases) {
        Indices indices(size_t(test.width) * size_t(test.height));
        for (uint8_t& index : indices)
            if (random() % unsigned(test.change) == 0)
                index = uint8_t(random() & ((1u << test.bits) - 1));
        const GifForm form = {
            .width = test.width, .height = test.height, .bits = test.bits, .interlaced = test.interlaced};
        std::istringstream stream(gif_of(form, indices));
        GifReader reader(stream);
        ASSERT_EQ(reader.Open(), GifReader::State::sound);
        ASSERT_EQ(reader.interlaced(), test.interlaced);
        Indices row(size_t(reader.width()));
        for (const int v : gif_row_order(test.height, test.interlaced)) {
            ASSERT_EQ(reader.ReadRow(row), GifReader::Row::read) << test.width << ": " << v;
            ASSERT_TRUE(std::ranges::equal(row, std::span(indices).subspan(size_t(v) * row.size(), row.size())))
                << test.width << ": " << v;
        }
    }
}

TEST(GifCodec, ShowsInterlacedRowsInFourPasses)
{
    EXPECT_EQ(gif_row_order(10, true), (std::vector<int>{0, 8, 4, 2, 6, 1, 3, 5, 7, 9}));
}

TEST_F(GifFiles, KeepColoursThatFitThePalette)
{
    fill(*document, {0, 0, 400, 600}, 0x00FC0404);
    fill(*document, {10, 10, 50, 50}, 0x00FFFFFF);
    fill(*document, {100, 10, 150, 50}, 0x00000000);
    for (const bool dither : {false, true})
        for (const bool interlaced : {false, true}) {
            gif_options().dither = dither;
            gif_options().interlaced = interlaced;
            const Owned<canvas> read = Open(read_gif_document, Save(write_gif_document));
            ASSERT_TRUE(read);
            ExpectSameColours(*read);
            EXPECT_FALSE(picture_has_selection(read.get()));
        }
}

TEST_F(GifFiles, AreTransparentOutsideTheSelection)
{
    fill(*document, {0, 0, 400, 600}, 0x00C0C0C0); // looks like the transparent color
    gif_options().transparent = true;
    const Owned<canvas> without = Open(read_gif_document, Save(write_gif_document));
    EXPECT_FALSE(picture_has_selection(without.get()));

    make_rectangle_selection(document.get(), {20, 30, 60, 90}, SelectionMode::Replace);
    const Owned<canvas> read = Open(read_gif_document, Save(write_gif_document));
    ASSERT_TRUE(read);
    EXPECT_TRUE(picture_has_selection(read.get()));
    EXPECT_TRUE(point_in_selection(read.get(), {.v = 20, .h = 30}));
    EXPECT_TRUE(point_in_selection(read.get(), {.v = 59, .h = 89}));
    EXPECT_FALSE(point_in_selection(read.get(), {.v = 60, .h = 89}));

    document->flags |= cruiser_flag::hidden;
    add_layer({0, 0, 400, 600});
    EXPECT_TRUE(point_in_selection(Open(read_gif_document, Save(write_gif_document)).get(), {.v = 20, .h = 30}));
}

TEST_F(GifFiles, StayTransparentWhenTheyAreSavedAgain)
{
    make_rectangle_selection(document.get(), {10, 20, 100, 200}, SelectionMode::Replace);
    for (const bool transparent : {true, false}) {
        gif_options().transparent = transparent;
        const Owned<canvas> opened = Open(read_gif_document, Save(write_gif_document));
        gif_options().transparent = false;
        std::stringstream stream;
        ASSERT_EQ(write_gif_document(stream, *opened, {}), SaveResult::Saved);
        GifReader reader(stream);
        ASSERT_EQ(reader.Open(), GifReader::State::sound);
        EXPECT_EQ(reader.transparent_index().has_value(), transparent);
    }
}

TEST_F(GifFiles, TakeTheirPaletteFromTheColourSet)
{
    const ColorSet kept = color_set();
    ColorSet three;
    for (const uint32_t rgb : {0xFF0000u, 0x00FF00u, 0x0000FFu})
        three.squares.emplace_back().rgb = rgb;
    use_color_set(three);
    GifExportOptions options;
    options.use_colour_set = true;
    const auto unasked = [](ColourHistogram&) { FAIL(); };
    EXPECT_EQ(choose_indexed_palette(options, unasked).colours,
              (std::vector<uint32_t>{0xFF0000, 0x00FF00, 0x0000FF, 0}));
    options.transparent = true;
    const IndexedPalette palette = choose_indexed_palette(options, unasked);
    EXPECT_EQ(palette.bits, 2);
    EXPECT_EQ(palette.transparent_index, 3);
    EXPECT_EQ(palette.colours[3], 0xC0C0C0u);
    use_color_set(kept);
}
