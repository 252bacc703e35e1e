#include "mvxtheme/theme.h"

#include "platform/drawing/context.h"
#include "platform/screen/memory_screen.h"
#include "platform/settings/registry.h"
#include "platform/windows/window.h"

#include <algorithm>
#include <set>
#include <vector>

namespace
{

struct PartStates {
    uint32_t index;
    int part, states;
};
constexpr PartStates all_parts[] = {{0, 1, 5}, {0, 2, 8}, {0, 3, 12}, {1, 1, 6}, {2, 10, 2}, {3, 1, 4},
                                    {3, 2, 4}, {4, 1, 4}, {5, 1, 4},  {6, 2, 2}, {7, 1, 1},  {7, 4, 5}};

struct Theme : testing::Test {
    MemoryScreen screen{400, 300};
    NativeBitmap sheet{400, 300};
    Graphics graphics{sheet};

    static void Use(bool themes)
    {
        SettingsKey::Create(HKEY_CURRENT_USER, L"Software\\Mivex\\Theme")->WriteNumber(L"ThemeActive", themes);
        MvxTheme_ClearThemeCache();
    }
    ~Theme() override
    {
        SettingsKey::Open(HKEY_CURRENT_USER, L"Software\\Mivex\\Theme")->RemoveValue(L"ThemeActive");
        ReleaseWindowsThemes();
    }

    std::vector<uint32_t> Drawn(const RECT& rect) const
    {
        std::vector<uint32_t> pixels;
        for (int y = rect.top; y < rect.bottom; ++y)
            pixels.insert(pixels.end(), sheet.Row(y) + rect.left, sheet.Row(y) + rect.right);
        return pixels;
    }
};

TEST_F(Theme, DrawsEveryStateOfEveryPartWithThemesAndWithout)
{
    for (const bool themes : {true, false}) {
        Use(themes);
        EXPECT_EQ(MvxTheme_IsWinThemeAvailable(), themes);
        graphics.Clear(0xFF00FF00);
        int row = 0;
        for (const auto& [index, part, states] : all_parts) {
            std::set<std::vector<uint32_t>> looks;
            for (int state = 1; state <= states; ++state) {
                const RECT place = {state * 30 - 25, row * 24 + 4, state * 30 - 5, row * 24 + 22};
                EXPECT_EQ(MvxTheme_DrawControlPart(&graphics, nullptr, &place, part, state, nullptr, index), 1)
                    << index << " " << part << " " << state;
                const std::vector<uint32_t> pixels = Drawn(place);
                EXPECT_EQ(std::ranges::count(pixels, 0xFF00FF00), 0) << index << " " << part << " " << state;
                looks.insert(pixels);
            }
            EXPECT_GE(looks.size() * 2, size_t(index == 2 ? 0 : index == 5 ? 1 : states)) << index << " " << part;
            ++row;
        }
    }
}

TEST_F(Theme, DrawsOnlyWhatIsClipped)
{
    for (const bool themes : {true, false}) {
        Use(themes);
        graphics.Clear(0xFF00FF00);
        const RECT place = {10, 10, 50, 40}, clip = {0, 0, 30, 20};
        EXPECT_TRUE(MvxTheme_DrawControlPart(&graphics, nullptr, &place, 1, 1, &clip, 0));
        EXPECT_NE(sheet.Row(15)[20], 0xFF00FF00);
        EXPECT_EQ(sheet.Row(15)[40], 0xFF00FF00);
        EXPECT_EQ(sheet.Row(30)[20], 0xFF00FF00);
    }
}

TEST_F(Theme, RefusesWhatItDoesNotKnow)
{
    const RECT place = {0, 0, 20, 20};
    for (const bool themes : {true, false}) {
        Use(themes);
        EXPECT_EQ(MvxTheme_DrawControlPart(&graphics, nullptr, &place, 1, 1, nullptr, 8), 0);
        EXPECT_EQ(MvxTheme_DrawControlPart(&graphics, nullptr, &place, 99, 1, nullptr, 0), 0);
        EXPECT_EQ(MvxTheme_DrawControlPart(&graphics, nullptr, nullptr, 1, 1, nullptr, 0), 0);
    }
    EXPECT_EQ(MvxOpenThemeData(nullptr, L"Window"), nullptr);
    EXPECT_NE(MvxOpenThemeData(nullptr, L"Window;Button"), nullptr);
    EXPECT_EQ(MvxDrawThemeEdge(nullptr, &graphics, 1, 1, &place, 0, 0, nullptr), 1); // no such function
}

TEST_F(Theme, TellsSizesAndColoursOfParts)
{
    const HTHEME button = MvxOpenThemeData(nullptr, L"BUTTON");
    SIZE size = {};
    EXPECT_EQ(MvxGetThemePartSize(button, &graphics, 1, 1, nullptr, TS_TRUE, &size), 0);
    EXPECT_GT(size.cy, 10);
    EXPECT_TRUE(MvxIsThemePartDefined(button, 3, 12));
    EXPECT_FALSE(MvxIsThemePartDefined(button, 9, 1));
    COLORREF usual = 0, disabled = 0;
    Use(true);
    EXPECT_EQ(MvxTheme_GetThemeColor(nullptr, 1, 1, TMT_TEXTCOLOR, 0, &usual), 1);
    EXPECT_EQ(MvxTheme_GetThemeColor(nullptr, 1, 4, TMT_TEXTCOLOR, 0, &disabled), 1);
    EXPECT_NE(usual, disabled);
    Use(false);
    EXPECT_EQ(MvxTheme_GetThemeColor(nullptr, 1, 1, TMT_TEXTCOLOR, 0, &usual), 0);
}

TEST_F(Theme, IsBoundAgainAfterItsRelease)
{
    Use(true);
    const RECT place = {0, 0, 20, 20};
    EXPECT_TRUE(MvxTheme_DrawControlPart(&graphics, nullptr, &place, 1, 1, nullptr, 0));
    ReleaseWindowsThemes();
    EXPECT_TRUE(MvxTheme_DrawControlPart(&graphics, nullptr, &place, 1, 1, nullptr, 0));
}

} // namespace
