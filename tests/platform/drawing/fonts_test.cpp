#include "platform/drawing/fonts.h"
#include "tests/platform/temporary_folder.h"

#include <algorithm>
#include <fstream>
#include <iterator>

TEST(Fonts, AreListedByNameOnceEach)
{
    const std::vector<FontFace> fonts = enumerate_fonts();
    ASSERT_FALSE(fonts.empty());
    EXPECT_TRUE(std::any_of(fonts.begin(), fonts.end(), [](const FontFace& face) {
        return face.full_name == L"DejaVu Sans Bold" && face.weight == 700 && !face.italic;
    }));
}

TEST(Fonts, StylesOfVariableFontsHaveNamesOfTheirOwn)
{
    const auto face = [](const wchar_t* name, const wchar_t* style, int weight, bool italic = false) {
        FontFace made;
        made.full_name = made.family_name = name;
        made.style_name = style;
        made.weight = weight;
        made.italic = italic;
        return made;
    };
    std::vector<FontFace> faces = {
        face(L"Thin", L"Light", 300),    face(L"Inter", L"Bold Italic", 700, true), face(L"Inter", L"Condensed", 400),
        face(L"Inter", L"Regular", 400), face(L"Inter", L"Regular", 400),           face(L"Inter", L"Bold", 700),
    };
    name_styles_apart(faces);
    std::vector<std::wstring> names;
    for (const FontFace& face : faces)
        names.push_back(face.full_name);
    EXPECT_EQ(names, (std::vector<std::wstring>{L"Thin", L"Inter Bold Italic", L"Inter Condensed", L"Inter", L"Inter",
                                                L"Inter Bold"}));
}

TEST(Fonts, AreFoundByFullNameOrByFamilyAndStyle)
{
    EXPECT_EQ(find_font(L"dejavu sans bold").weight, 700);
    EXPECT_EQ(find_font(L"DejaVu Sans", 700).full_name, L"DejaVu Sans Bold");
    EXPECT_FALSE(find_font(L"No Such Font").file.empty());
}

TEST(Fonts, GiveClosedOutlinesInTheWantedSize)
{
    const FontFace face = find_font(L"DejaVu Sans");
    GlyphOutline letter;
    ASSERT_TRUE(glyph_outline(face, U'O', 100, &letter));
    ASSERT_EQ(letter.contours.size(), 2u);
    float top = 0;
    for (const OutlineContour& contour : letter.contours) {
        const OutlineSegment& last = contour.segments.back();
        const OutlinePoint end = last.points[int(last.kind)];
        EXPECT_EQ(end.x, contour.start.x);
        EXPECT_EQ(end.y, contour.start.y);
        for (const OutlineSegment& segment : contour.segments)
            top = std::max(top, segment.points[int(segment.kind)].y);
    }
    EXPECT_GT(top, 70); // y grows upwards
    EXPECT_LT(top, font_metrics(face, 100).ascent);

    GlyphOutline blank;
    EXPECT_TRUE(glyph_outline(face, U' ', 100, &blank));
    EXPECT_TRUE(blank.contours.empty());
    EXPECT_GT(blank.advance, 0);
}

TEST(Fonts, DrawPairsCloserThatTheirShapesAllow)
{
    const std::vector<KernPair> pairs = kerning_pairs(find_font(L"DejaVu Sans"), 100);
    const auto pair = std::find_if(pairs.begin(), pairs.end(),
                                   [](const KernPair& kern) { return kern.first == 'A' && kern.second == 'V'; });
    ASSERT_NE(pair, pairs.end());
    EXPECT_LT(pair->amount, 0);
}

static std::vector<uint32_t> letters_of_glyphs(const std::vector<LaidGlyph>& line)
{
    std::vector<uint32_t> letters;
    for (const LaidGlyph& glyph : line)
        letters.push_back(glyph.letter);
    return letters;
}

TEST(LinesOfText, RunTheWayOfTheirWriting)
{
    const FontFace face = find_font(L"DejaVu Sans");
    const std::vector<LaidGlyph> mixed = lay_line(face, U"ab \u05D0\u05D1 12", 100);
    EXPECT_EQ(letters_of_glyphs(mixed), (std::vector<uint32_t>{0, 1, 2, 6, 7, 5, 4, 3}));
    EXPECT_TRUE(mixed[6].leftwards);
    EXPECT_FALSE(mixed[0].leftwards);

    const std::vector<LaidGlyph> joined = lay_line(face, U"\u0628\u0628", 100); // the same letter twice
    ASSERT_EQ(joined.size(), 2u);
    EXPECT_NE(joined[0].number, joined[1].number);
}

TEST(LinesOfText, DrawPairsCloserInEachWriting)
{
    const FontFace face = find_font(L"DejaVu Sans");
    const auto width = [&](std::u32string_view text) {
        float sum = 0;
        for (const LaidGlyph& glyph : lay_line(face, text, 100))
            sum += glyph.advance;
        return sum;
    };
    EXPECT_LT(width(U"AV"), width(U"A") + width(U"V"));
    EXPECT_LT(width(U"\u201CA"), width(U"\u201C") + width(U"A")) << "beside quotation marks";
    EXPECT_LT(width(U"\u0430 AV"), width(U"\u0430 A") + width(U"V")) << "behind Cyrillic letters";
}

TEST(LinesOfText, PutMarksOnTheirLetters)
{
    const FontFace face = find_font(L"DejaVu Sans");
    const std::vector<LaidGlyph> line = lay_line(face, U"xq\u0301", 100); // has no glyph of its own
    ASSERT_EQ(line.size(), 3u);
    EXPECT_EQ(line[2].carrier, 1u);
    EXPECT_EQ(line[2].advance, 0);
    EXPECT_LT(line[2].offset.x, 0);
    EXPECT_EQ(lay_line(face, U"\uE123", 100).at(0).number, 0u);
}

// The font, but all that it says of places is: so much room between the first of these glyphs and the others.
static FontFace with_room_between(const FontFace& font, const std::string& path, std::array<uint16_t, 3> glyphs,
                                  uint16_t room)
{
    constexpr uint16_t all = 0xFFFF, pair_rules = 2, advances = 4;
    const uint16_t table[] = {1,
                              0,
                              10,
                              30,
                              44, // where scripts, features and rules begin
                              1,
                              'D' << 8 | 'F',
                              'L' << 8 | 'T',
                              8,
                              4,
                              0, // any script ...
                              0,
                              all,
                              1,
                              0, // has the first feature
                              1,
                              'k' << 8 | 'e',
                              'r' << 8 | 'n',
                              8,
                              0,
                              1,
                              0, // with the first rule
                              1,
                              4,
                              pair_rules,
                              0,
                              1,
                              8,
                              1,
                              12,
                              advances,
                              0,
                              1,
                              18,
                              1,
                              1,
                              glyphs[0],
                              2,
                              glyphs[1],
                              room,
                              glyphs[2],
                              room};
    std::ifstream original(font.file, std::ios::binary);
    std::string bytes(std::istreambuf_iterator<char>(original), {});
    const size_t entry = bytes.find("GPOS");
    size_t place = 0;
    for (size_t i = 8; i < 12; ++i)
        place = place << 8 | uint8_t(bytes[entry + i]);
    for (const uint16_t value : table) {
        bytes[place++] = char(value >> 8);
        bytes[place++] = char(value);
    }
    std::ofstream(path, std::ios::binary) << bytes;
    FontFace made = font;
    made.file = path;
    return made;
}

TEST(LinesOfText, HaveNoGapsWhereTheFontWouldJoinLetters)
{
    const TemporaryFolder folder;
    const FontFace plain = find_font(L"DejaVu Sans");
    std::array<uint16_t, 3> glyphs = {};
    std::ranges::transform(lay_line(plain, U"fix", 2048), glyphs.begin(),
                           [](const LaidGlyph& glyph) { return uint16_t(glyph.number); });
    const FontFace face = with_room_between(plain, folder / "font.ttf", glyphs, 200);
    const float own = lay_line(face, U"f", 2048)[0].advance;
    EXPECT_EQ(lay_line(face, U"fx", 2048)[0].advance, own + 200);
    EXPECT_EQ(lay_line(face, U"fish", 2048)[0].advance, own);
}
