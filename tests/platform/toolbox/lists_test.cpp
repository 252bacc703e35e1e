#include "toolbox_session.h"

#include "platform/toolbox/browser.h"
#include "platform/toolbox/lists.h"

class Lists : public testing::Test, protected ToolboxSession
{
protected:
    Lists()
    {
        window = Open({100, 100, 300, 400}, kPaletteWindow);
        const Rect view = {10, 10, 90, 200}, cells = {0, 0, 20, 1}; // four rows on view
        list = LNew(window, &view, &cells, {20, 190}, 0, true);
        for (int16_t row = 0; row < 20; ++row) {
            const std::string text = "Row " + std::to_string(row);
            LSetCell(text.data(), int16_t(text.size()), {row, 0}, list);
        }
        Settle();
        MacSetPort(window);
    }
    ~Lists() override
    {
        LDispose(list);
        DisposeWindow(window);
    }

    std::vector<int> Selected()
    {
        std::vector<int> rows;
        for (Point cell = {0, 0}; LGetSelect(true, &cell, list); ++cell.v)
            rows.push_back(cell.v);
        return rows;
    }

    // A press at a place in the window, as the program's loop would hand it on.
    bool Press(Point place, int16_t modifiers = 0)
    {
        screen.MoveMouse(100 + place.h, 100 + place.v);
        screen.PressButton(VK_LBUTTON);
        screen.ReleaseButton(VK_LBUTTON);
        EventRecord event;
        while (GetNextEvent(mDownMask, &event) && event.what != mouseDown) {
        }
        return LClick(place, modifiers, list);
    }

    WindowPtr window;
    ListHandle list;
};

TEST_F(Lists, SelectTheCellThatIsClicked)
{
    EXPECT_FALSE(Press({35, 50}));
    EXPECT_THAT(Selected(), testing::ElementsAre(1));
    EXPECT_TRUE(Press({35, 50})); // the second click of two
    EXPECT_FALSE(Press({15, 50}));
    EXPECT_THAT(Selected(), testing::ElementsAre(0));
}

TEST_F(Lists, ExtendWithShiftUnlessOnlyOneMayBeSelected)
{
    Press({15, 50});
    Press({75, 50}, shiftKey);
    EXPECT_THAT(Selected(), testing::ElementsAre(0, 1, 2, 3));
    Press({35, 50}, cmdKey);
    EXPECT_THAT(Selected(), testing::ElementsAre(0, 2, 3));
    Qmw_LSetSelFlags(list, lOnlyOne + lNoNilHilite);
    Press({35, 50}, cmdKey);
    EXPECT_THAT(Selected(), testing::ElementsAre(1));
}

TEST_F(Lists, ScrollToWhatTheKeyboardSelects)
{
    Qmw_LSetSelFlags(list, lOnlyOne);
    LKey(kEndCharacter, list);
    LKey(kEndCharacter, list);
    EXPECT_THAT(Selected(), testing::ElementsAre(19));
    EXPECT_EQ((*list)->visible.top, 16);
    EXPECT_EQ(GetControlValue((*list)->vScroll), 16);
    LDelRow(10, 10, list);
    EXPECT_EQ((*list)->visible.top, 6);
    EXPECT_TRUE(Selected().empty());
}

TEST_F(Lists, ScrollByTheirBar)
{
    Press({85, 205}); // the arrow below
    EXPECT_EQ((*list)->visible.top, 1);
    Press({65, 205}); // below the thumb: a page
    EXPECT_EQ((*list)->visible.top, 4);
}

TEST_F(Lists, LetACellBeDraggedOut)
{
    const uint32_t before = screen.Pixel(100 + 250, 100 + 150);
    for (const bool out : {true, false}) {
        screen.MoveMouse(100 + 50, 100 + 35);
        screen.PressButton(VK_LBUTTON);
        screen.MoveMouse(100 + 80, 100 + 60);
        if (out)
            screen.MoveMouse(100 + 260, 100 + 160);
        screen.ReleaseButton(VK_LBUTTON);
        EventRecord event;
        while (GetNextEvent(mDownMask, &event) && event.what != mouseDown) {
        }
        Point end;
        EXPECT_EQ(Qmw_LTearOff(list, {35, 50}, &end), out);
        EXPECT_EQ(end, out ? (Point{160, 260}) : (Point{60, 80}));
        Settle();
    }
    EXPECT_EQ(screen.Pixel(100 + 250, 100 + 150), before);
}

TEST_F(Lists, GiveBackWhatTheirCellsHold)
{
    char text[4] = {};
    int16_t size = sizeof text;
    LGetCell(text, &size, {12, 0}, list);
    EXPECT_EQ(std::string(text, size_t(size)), "Row ");
    LGetCell(text, &size, {99, 0}, list);
    EXPECT_EQ(size, 0);
}

TEST(Browsers, FillAContainerWhenItOpens)
{
    const Rect place = {0, 0, 100, 200};
    WindowRecord window{};
    Browser::Callbacks callbacks;
    callbacks.text = [](uint32_t, int) { return std::wstring(); };
    callbacks.is_container = [](uint32_t entry) { return entry < 10; };
    int openings = 0;
    Browser* browser = nullptr;
    callbacks.opened = [&](uint32_t entry) {
        ++openings;
        browser->Add(entry, {entry * 10, entry * 10 + 1});
    };
    Browser tree(&window, place, {{L"Name", 150}}, callbacks);
    browser = &tree;
    tree.Add(0, {1, 2});
    tree.Open(1, true);
    tree.Open(1, false);
    tree.Open(1, true);
    EXPECT_EQ(openings, 1);
    EXPECT_TRUE(tree.Has(11));
    tree.Select(1);
    tree.Key(kDownArrowCharacter);
    EXPECT_EQ(tree.Selected(), 10u);
    tree.Open(1, false);
    tree.Select(1);
    tree.Key(kDownArrowCharacter);
    EXPECT_EQ(tree.Selected(), 2u);
}

TEST_F(Lists, ScrollBelowTheWheel)
{
    const Rect view = (*list)->rView;
    const Point inside = {int16_t(view.top + 5), int16_t(view.left + 5)};
    EXPECT_TRUE(wheel_list_below(window, inside, -1));
    EXPECT_GT((*list)->visible.top, 0);
    EXPECT_TRUE(wheel_list_below(window, inside, 5));
    EXPECT_EQ((*list)->visible.top, 0);
    EXPECT_FALSE(wheel_list_below(window, {int16_t(view.bottom + 5), inside.h}, -1));
}
