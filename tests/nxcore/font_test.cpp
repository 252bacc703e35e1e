#include "nxcore/fonts/font_list.h"

namespace
{

struct Path {
    std::string steps;
    TOutlinePoint highest;

    static Path& of(void* user) { return *static_cast<Path*>(user); }
    int32_t Step(char kind, const TOutlinePoint& end)
    {
        steps += kind;
        if (end.y > highest.y)
            highest = end;
        return 0;
    }
};

constexpr TNxOutlineCallbacks kTrace = {
    [](const TOutlinePoint& point, bool, void* user) { return Path::of(user).Step('M', point); },
    [](const TOutlinePoint& point, void* user) { return Path::of(user).Step('L', point); },
    [](const TOutlinePoint&, const TOutlinePoint& end, void* user) { return Path::of(user).Step('Q', end); },
    [](const TOutlinePoint&, const TOutlinePoint&, const TOutlinePoint& end, void* user) {
        return Path::of(user).Step('C', end);
    },
    [](void* user) { return Path::of(user).Step('Z', {}); },
};

NxRef<TNxFont> find(const wchar_t* name)
{
    NxRef<TNxFont> font;
    TFontList::GetFontList()->FindFontByName(name, font.Slot());
    return font;
}

TEST(Font, TracesCharactersAtItsSize)
{
    const NxRef<TNxFont> font = find(L"DejaVu Sans");
    ASSERT_TRUE(font);
    font->SetSize(100);
    Path path;
    TNxCharacterMetrics metrics;
    EXPECT_EQ(font->BuildOutlineWith(kTrace, L'L', metrics, &path), kNxGood);
    EXPECT_THAT(path.steps, testing::MatchesRegex("ML+Z"));
    EXPECT_NEAR(path.highest.y, 73, 2) << "the height of capitals";
    EXPECT_NEAR(metrics.horizontalAdvance, 56, 2);
    font->SetSize(72);
}

TEST(Font, CondensedFacesKeepTheirShape)
{
    Path path;
    TNxCharacterMetrics wide;
    TNxCharacterMetrics narrow;
    find(L"DejaVu Sans")->BuildOutlineWith(kTrace, L'L', wide, &path);
    find(L"DejaVu Sans Condensed")->BuildOutlineWith(kTrace, L'L', narrow, &path);
    EXPECT_NEAR(narrow.horizontalAdvance, wide.horizontalAdvance * 0.9, 0.5);
}

TEST(Font, OnlyInstalledFontsHaveOutlines)
{
    const NxRef<TNxFont> font(new TNxFont);
    TNxCharacterMetrics metrics;
    EXPECT_EQ(font->BuildOutlineWith(kTrace, L'L', metrics, nullptr), kNxNoOutlineFont);
}

TEST(Font, KernsPairsInProportionToItsSize)
{
    const NxRef<TNxFont> font = find(L"DejaVu Sans");
    const float kerning = font->FindKerning(L'A', L'V');
    EXPECT_LT(kerning, 0);
    NxRef<TNxFont> larger;
    font->Clone(larger.Slot());
    larger->SetSize(font->GetSize() * 2);
    EXPECT_NEAR(larger->FindKerning(L'A', L'V'), kerning * 2, 1e-3);
    EXPECT_EQ(font->FindKerning(0, 0), 0);
}

TEST(Font, WeightsAreStyleBits)
{
    for (int32_t weight = 100; weight <= 900; weight += 50)
        EXPECT_EQ(nx_font_weight_from_style(nx_font_style_from_weight(weight), weight), weight);
    EXPECT_EQ(nx_font_style_from_weight(700), uint32_t(kNxFontBold));
}

TEST(FontList, FindsFontsByNameAndStyle)
{
    const TFontList& list = *TFontList::GetFontList();
    TNxFont* plain = nullptr;
    TNxFont* other = nullptr;
    const int32_t position = list.FindFont(L"_dejavu sans", kNxFontTypeNone, 0, 0, plain);
    EXPECT_GT(position, 0);
    EXPECT_EQ(plain->fullName, L"DejaVu Sans");
    EXPECT_EQ(list.FindFont(L"DejaVu Sans", kNxFontTypeNone, kNxFontBold, 0, other), -1);
    EXPECT_NE(other, nullptr) << "the default font";
    EXPECT_GT(list.FindFont(L"DejaVu Sans Bold", kNxFontTypeNone, kNxFontBold, 0, other), 0);
    EXPECT_EQ(other->style, uint32_t(kNxFontBold));

    NxRef<TNxFont> font;
    list.GetFont(uint32_t(position) - 1, font.Slot());
    EXPECT_EQ(font.get(), plain);
    list.GetFont(list.GetCount(), font.Slot());
    EXPECT_FALSE(font);
}

} // namespace
