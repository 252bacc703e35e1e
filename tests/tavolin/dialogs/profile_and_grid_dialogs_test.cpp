#include "dialog_fixture.h"

#include "tavolin/colour/profile_dialogs.h"
#include "tavolin/document/canvas_grid.h"
#include "tavolin/document/ruler_guides.h"
#include "tavolin/upcalls/grid_dialog.h"
#include "tavolin/views/guides.h"
#include "tavolin/views/ruler_scale.h"
#include "tests/tavolin/document/document_fixture.h"

namespace
{

struct ProfileDialogs : DialogsOnScreen {
    std::wstring selected = L"of before";
};

TEST_F(ProfileDialogs, ProposeTheUsualProfileAndMayBeCancelled)
{
    screen.TypeKey(VK_RETURN);
    EXPECT_EQ(missing_profile_dialog(L"Picture.png", selected), ProfileChoice::Default);
    screen.TypeKey(VK_RETURN);
    EXPECT_EQ(profile_mismatch_dialog(L"Picture.png", L"Wide", L"sRGB", selected), ProfileChoice::Default);
    screen.TypeKey(VK_RETURN);
    EXPECT_EQ(place_profile_mismatch_dialog(L"Wide", L"sRGB"), ProfileChoice::Target);
    screen.TypeKey(VK_ESCAPE);
    EXPECT_EQ(place_profile_mismatch_dialog(L"Wide", L"sRGB"), ProfileChoice::Cancel);
}

struct GridDialogs : DialogsOnScreen {
    GridSpec grid;
};

TEST_F(GridDialogs, TakeWhatIsTyped)
{
    grid.transparent = true;
    screen.TypeText(L"25.5");
    screen.TypeKey(VK_TAB);
    screen.TypeKey(VK_UP);
    screen.TypeKey(VK_RETURN);
    EXPECT_TRUE(grid_dialog(grid));
    EXPECT_EQ(grid.spacing_x, 25.5f);
    EXPECT_EQ(grid.spacing_y, 13);
    EXPECT_FALSE(grid.transparent);
}

// Millimetres, for example: the fields show whole pixels.
TEST_F(GridDialogs, KeepWhatNobodyTypedOver)
{
    grid.spacing_x = grid.spacing_y = 11.81f;
    grid.thickness = 1.5f;
    screen.TypeText(L"25.5");
    screen.TypeKey(VK_RETURN);
    EXPECT_TRUE(grid_dialog(grid));
    EXPECT_EQ(grid.spacing_x, 25.5f);
    EXPECT_EQ(grid.spacing_y, 11.81f);
    EXPECT_EQ(grid.thickness, 1.5f);
}

TEST_F(GridDialogs, RefuseLinesWithoutSpaceBetweenThem)
{
    screen.TypeText(L"0");
    screen.TypeKey(VK_RETURN);
    screen.TypeKey(VK_RETURN); // answers the message
    screen.TypeKey(VK_ESCAPE);
    EXPECT_FALSE(grid_dialog(grid));
    EXPECT_EQ(grid.spacing_x, 12);
}

struct GuideDialogs : DocumentTest, ShippedDialogs {
};

TEST_F(GuideDialogs, KnowTheUnitOfEachRowOfTheRulersMenu)
{
    const MenuHandle menu = MacGetMenu(180);
    EXPECT_EQ(size_t(CountMenuItems(menu)), std::size(ruler_units));
    DisposeMenu(menu);
}

TEST_F(GuideDialogs, DeleteTheGuidesOfTheirDocumentWhicheverIsInFront)
{
    constexpr int16_t delete_all = 9;
    const Owned<canvas> other(new_document(100, 100, "", white, false));
    for (canvas* const each : {document.get(), other.get()})
        add_guide(each, 50 * 65536, true);
    Answer({delete_all}, VK_RETURN);
    guide_dialog(*other, 0, true);
    EXPECT_TRUE(other->guides.IsEmpty());
    EXPECT_FALSE(document->guides.IsEmpty());
}

TEST_F(GuideDialogs, LeaveGuidesBetweenPixelsWhereTheyAre)
{
    constexpr Fixed between = 50 * 65536 + 0x5000;
    document->ruler.unit = 1; // pixels
    add_guide(document.get(), between, true);
    Answer({}, VK_RETURN);
    guide_dialog(*document, 0, true);
    EXPECT_EQ(document->guides.vertical.front().position, between);
}

} // namespace
