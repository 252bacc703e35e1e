#include <gtest/gtest.h>

#include "platform/screen/memory_screen.h"
#include "riplib/picture_database.h"
#include "tavolin/base/content/damaged_contents.h"
#include "tavolin/base/files/dialog_locations.h"
#include "tavolin/colour/colour_set_commands.h"
#include "tavolin/colour/colour_set_file.h"
#include "tavolin/colour/colour_set_palette.h"
#include "tavolin/document/current_layer.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/materials/contents.h"
#include "tests/tavolin/scripts/script_texts.h"

#include <algorithm>
#include <numeric>

namespace
{

ColorSet set_of(std::initializer_list<uint32_t> colours)
{
    ColorSet set;
    for (const uint32_t rgb : colours) {
        ColourSquare square;
        square.rgb = rgb;
        square.order = int(set.squares.size());
        set.squares.push_back(square);
    }
    return set;
}

std::vector<uint32_t> colours_of(const ColorSet& set)
{
    std::vector<uint32_t> colours;
    std::ranges::transform(set.squares, std::back_inserter(colours), &ColourSquare::rgb);
    return colours;
}

} // namespace

TEST(ColourSetText, ReadsWhatItWrote)
{
    ColorSet set = set_of({0x010203, 0xFFFEFD});
    set.rows = 3;
    set.spacing = 1;
    set.modified = true;
    set.squares[0].name = "Bleu cl\xC3\xA9ment";
    set.squares[1].hue = 0x8000;
    const ColourSetText read = parse_color_set(format_color_set(set));
    EXPECT_EQ(read.wrong_line, 0);
    EXPECT_EQ(colours_of(read.set), colours_of(set));
    EXPECT_EQ(read.set.squares[0].name, set.squares[0].name);
    EXPECT_EQ(read.set.squares[1].hue, 0x8000);
    EXPECT_EQ(read.set.rows, 3);
    EXPECT_TRUE(read.set.GridShown());
    EXPECT_TRUE(read.set.modified);
}

TEST(ColourSetText, KeepsNamesOfEveryLanguage)
{
    ColorSet set = set_of({0x010203, 0xFFFEFD});
    set.squares[0].name = "Bleu clément";
    set.squares[1].name = "Небо";
    const ColourSetText read = parse_color_set(format_color_set(set));
    EXPECT_EQ(read.set.squares[0].name, set.squares[0].name);
    EXPECT_EQ(read.set.squares[1].name, set.squares[1].name);
}

TEST(ColourSetText, TakesWhatPeopleWrite)
{
    const ColourSetText read = parse_color_set("cols 5\r\nr:1,g:2,b:3\r\n"
                                               "  R : 300 , G: -4, B: 5 AR: 1, AG: 2, AB: 3 HV: 0.5, SV: 0, VV: 1 Arc\n"
                                               "R: 7, G: 7, B: 7 Arctic");
    EXPECT_EQ(read.wrong_line, 0);
    EXPECT_EQ(read.set.cols, 5);
    EXPECT_EQ(colours_of(read.set), (std::vector<uint32_t>{0x010203, 0xFF0005, 0x070707}));
    EXPECT_EQ(read.set.squares[0].second_rgb, 0x010203u);
    EXPECT_EQ(read.set.squares[1].second_rgb, 0x010203u);
    EXPECT_EQ(read.set.squares[1].value, 0x10000);
    EXPECT_EQ(read.set.squares[1].name, "Arc");
    EXPECT_EQ(read.set.squares[2].name, "Arctic");
}

TEST(ColourSetText, TellsTheWrongLineAndMendsSizes)
{
    EXPECT_EQ(parse_color_set("ROWS 1\nR: 1, G: 2, B: 3\nnonsense\n").wrong_line, 3);
    EXPECT_EQ(parse_color_set("ROWS many\n").wrong_line, 1);
    const ColorSet set = parse_color_set("ROWS 0\nCOLS -3\nWIDTH -9\nHEIGHT 0\n").set;
    EXPECT_EQ(set.rows, 1);
    EXPECT_EQ(set.cols, 1);
    EXPECT_EQ(set.square_width, 0);
    EXPECT_EQ(set.square_height, 8);
}

TEST(ColourSet, FindsAndSortsColours)
{
    ColorSet set = set_of({0x808080, 0x0000FF, 0x101010, 0x909090});
    EXPECT_EQ(set.Nearest(0x888888), 0); // the first of equals
    EXPECT_EQ(set.IndexOf(0xFF0000FF), 1);
    EXPECT_EQ(set.IndexOf(0x0000FE), -1);
    set.Sort(ColourOrder::LightFirst);
    EXPECT_EQ(colours_of(set), (std::vector<uint32_t>{0x101010, 0x0000FF, 0x808080, 0x909090}));
    set.Sort(ColourOrder::Saved);
    EXPECT_EQ(colours_of(set).front(), 0x808080u);
    ColorSet pale_and_deep = set_of({0x400000, 0xD0C0C0});
    pale_and_deep.Sort(ColourOrder::SaturationFirst);
    EXPECT_EQ(colours_of(pale_and_deep).front(), 0xD0C0C0u);
    EXPECT_EQ(ColorSet().Nearest(0), -1);
}

using ColourSetOfPicture = DocumentTest;

TEST_F(ColourSetOfPicture, HasItsColoursWhereTheyAreFew)
{
    const std::vector<uint32_t> flat = {0x112233, 0x5A3C8C, 0x5C3E8E, 0xC83C28, 0xFAFAFA, white};
    for (size_t i = 0; i + 1 < flat.size(); ++i)
        fill(*document, {10, int16_t(50 * i), 60, int16_t(50 * i + 50)}, flat[i]);
    use_color_set({}); // there is nothing to save
    new_color_set_from_image(*document);
    EXPECT_EQ(colours_of(color_set()), flat);
    use_color_set({});
    set_current_layer(document.get(), add_layer({0, 0, 20, 20}, 0xC83C28));
    new_color_set_from_layer(*document);
    EXPECT_EQ(colours_of(color_set()), std::vector<uint32_t>{0xC83C28});
    std::vector<uint32_t> many(300);
    std::iota(many.begin(), many.end(), 0x304050);
    document->pixels->pb_put(100, 0, 300, many.data());
    use_color_set({});
    new_color_set_from_image(*document);
    EXPECT_LE(color_set().squares.size(), 256u);
    for (const uint32_t colour : {0x112233, 0xC83C28})
        EXPECT_GE(color_set().IndexOf(colour), 0) << "beside edges of many colours: " << colour;
    use_color_set({});
}

// Scripts come from anywhere: a name reaches no other folder.
TEST(ColourSetScripts, OpenSetsByTheirNames)
{
    session_init();
    const std::wstring folder = dialog_location("SupportFolder").GetPath();
    ASSERT_TRUE(write_color_set_file(set_of({0x010203, 0x040506}), folder + L"Небо.pcs"));
    play_text("open_color_set \"Небо.pcs\"");
    EXPECT_EQ(colours_of(color_set()), (std::vector<uint32_t>{0x010203, 0x040506}));
    use_color_set({});
    play_text("open_color_set \"../Support/Небо.pcs\"");
    EXPECT_TRUE(color_set().squares.empty());
}

using ColourSetFile = Contents;

TEST_F(ColourSetFile, StaysAsAnotherProgramChangedIt)
{
    Write(Shipped("Colors.colors"), format_color_set(set_of({0x010203})));
    open_current_color_set();
    color_set_changed();
    ASSERT_TRUE(save_current_color_set());
    const std::wstring path = GetContentsManager().Record(ContentName::ColourSet).GetPath();
    ASSERT_TRUE(write_color_set_file(set_of({0x0A0B0C}), path));
    EXPECT_TRUE(save_current_color_set());
    EXPECT_EQ(colours_of(read_color_set_file(path)->set), std::vector<uint32_t>{0x0A0B0C});
    use_color_set({});
}

TEST_F(ColourSetFile, GivesWayToTheShippedOneWhenItIsEmpty)
{
    Write(Shipped("Colors.colors"), format_color_set(set_of({0x010203})));
    DauberyContents& file = GetContentsManager().Record(ContentName::ColourSet);
    ASSERT_EQ(file.Open(), 0);
    fs::resize_file(file.GetPath(), 0);
    open_current_color_set();
    EXPECT_EQ(colours_of(color_set()), std::vector<uint32_t>{0x010203});
    EXPECT_EQ(damaged_contents().size(), 1u) << "the painter is told";
    use_color_set({});
}

TEST(ColourSet, ShowsHowABrushVariesItsColours)
{
    uint32_t seed = 1;
    const ColourSquare plain = set_of({0x4080C0}).squares.front();
    const uint32_t same = varied_entry_color(plain, seed);
    ColourSquare lighter_or_darker = plain;
    lighter_or_darker.value = 0x4000;
    int darker = 0, lighter = 0;
    for (int i = 0; i < 100; ++i) {
        const int blue = int(varied_entry_color(lighter_or_darker, seed) & 0xFF);
        darker += blue < int(same & 0xFF);
        lighter += blue > int(same & 0xFF);
    }
    for (int shift = 0; shift < 24; shift += 8)
        EXPECT_NEAR(int(same >> shift & 0xFF), int(plain.rgb >> shift & 0xFF), 3);
    EXPECT_GT(darker, 30);
    EXPECT_GT(lighter, 30);
}

TEST(ColourSetList, ScrollsToWhatIsRevealed)
{
    MemoryScreen screen;
    constexpr uint32_t last = 0x123456;
    ColorSet set;
    set.squares.resize(500);
    set.squares.back().rgb = last;
    use_color_set(set);
    ColourSetPalette palette;
    palette.SetBounds({0, 0, 200, 200});
    palette.Show(true);
    const auto shows_last = [&] {
        screen.RunUntilIdle();
        int pixels = 0;
        for (int y = 0; y < 200; ++y)
            for (int x = 0; x < 200; ++x)
                pixels += screen.Pixel(x, y) == last;
        return pixels > 0;
    };
    EXPECT_FALSE(shows_last());
    reveal_square(499);
    EXPECT_TRUE(shows_last());
    show_squares_from_the_top();
    EXPECT_FALSE(shows_last());
    use_color_set({});
}
