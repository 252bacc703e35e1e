#include "toolbox_session.h"

#include "platform/screen/answers.h"

class Menus : public testing::Test, protected ToolboxSession
{
protected:
    void SetUp() override
    {
        AddMenu(100, L"File", "\x24New/N;Open.../O;(-;Recent;Close/W;Quit/Q");
        const MenuHandle recent = NewMenuUnicode(200, L"Recent");
        MacAppendMenu(recent, reinterpret_cast<ConstPascal>("\x0DSpring;Summer"));
        MacInsertMenu(recent, -1);
        m_recent = recent;
        SetItemCmd(GetMenuHandle(100), 4, kSubmenuCommand);
        SetItemMark(GetMenuHandle(100), 4, 200);
        AddMenu(101, L"Edit", "\x0EUndo/Z;!\x12Grid");
        MacDrawMenuBar();
        Settle();
    }

    void TearDown() override { DisposeMenu(m_recent); }

    // What the program does with a press in the menu bar.
    int32_t ChooseInBar()
    {
        EventRecord event;
        if (!WaitNextEvent(mDownMask, &event, 60, nullptr))
            return -1;
        WindowPtr window = nullptr;
        return MacFindWindow(event.where, &window) == inMenuBar ? MenuSelect(event.where) : -1;
    }

    MenuHandle m_recent = nullptr;
};

TEST_F(Menus, ReadTheMarksOfDefinitions)
{
    const MenuHandle file = GetMenuHandle(100);
    EXPECT_EQ(CountMenuItems(file), 6);
    EXPECT_FALSE(Qmw_GetItemEnabled(file, 3));
    int16_t command = 0;
    GetItemCmd(file, 1, &command);
    EXPECT_EQ(command, 'N');
    wchar_t text[20];
    ASSERT_TRUE(GetUnicodeMenuString(100, 2, text, 20));
    EXPECT_EQ(std::wstring(text), L"Open...");
    SetMenuItemText(file, 1, reinterpret_cast<ConstPascal>("\5A;B/C"));
    EXPECT_EQ(CountMenuItems(file), 6);
}

TEST_F(Menus, AnswerWhatWasClicked)
{
    for (const bool program_is_busy : {false, true}) {
        screen.Click(25, 10); // "File" stays open
        screen.Click(40, 24 + 4 + 33);
        if (program_is_busy) {
            screen.LetWait();
            screen.Advance(1000);
        }
        EXPECT_EQ(ChooseInBar(), 100 << 16 | 2);
    }
}

TEST_F(Menus, AnswerAPressThatIsReleasedOnAnItem)
{
    screen.Drag({25, 10}, {40, 24 + 4 + 11});
    EXPECT_EQ(ChooseInBar(), 100 << 16 | 1);
}

TEST_F(Menus, StayOpenAfterASlowAndTremblingClickOnTheirTitle)
{
    screen.MoveMouse(25, 20);
    screen.PressButton(VK_LBUTTON);
    screen.Advance(450);
    screen.MoveMouse(31, 30); // on the first item
    screen.ReleaseButton(VK_LBUTTON);
    screen.Click(40, 24 + 4 + 33);
    EXPECT_EQ(ChooseInBar(), 100 << 16 | 2);
}

TEST_F(Menus, LieBesideThePointerAlsoAtTheEdgesOfTheScreen)
{
    for (const POINT place : {POINT{200, 760}, POINT{1020, 300}, POINT{1020, 760}}) {
        screen.MoveMouse(place.x, place.y);
        Settle();
        screen.Advance(400);
        screen.Click(place.x, place.y); // only closes
        EXPECT_EQ(PopUpMenuSelect(m_recent, int16_t(place.y), int16_t(place.x), 0), 0) << place.x;
        Settle();
    }
}

TEST_F(Menus, ChooseNothingByADoubleClickOnAListThatWasPushedUnderThePointer)
{
    for (const uint32_t held : {100, 450}) {
        screen.MoveMouse(210, 760);
        screen.PressButton(VK_LBUTTON);
        Settle();
        screen.Advance(held);
        screen.ReleaseButton(VK_LBUTTON);
        screen.Advance(200);
        screen.PressButton(VK_LBUTTON);
        screen.Advance(held);
        screen.ReleaseButton(VK_LBUTTON);
        screen.Click(600, 100); // only closes
        EXPECT_EQ(PopUpMenuSelect(m_recent, 750, 200, 1), 0) << held;
        Settle();
    }
}

TEST_F(Menus, StayClosedAfterADoubleClickOnTheWideButtonBelowThem)
{
    const WindowPtr window = Open({100, 100, 600, 600}, kPaletteWindow);
    for (const auto& [height, arrives] : {std::pair(210, false), {260, true}}) {
        screen.Advance(1000);
        screen.Click(210, 210); // opens it
        EventRecord event;
        EXPECT_TRUE(WaitNextEvent(mDownMask, &event, 60, nullptr));
        screen.Advance(1000);
        screen.Click(450, height);
        screen.Click(450, height);
        EXPECT_EQ(PopUpMenuSelect(m_recent, 200, 200, 1) & 0xFFFF, 0);
        EXPECT_EQ(WaitNextEvent(mDownMask, &event, 60, nullptr), arrives) << height;
    }
    DisposeWindow(window);
}

TEST_F(Menus, StayOpenWhenAPensTipBounces)
{
    screen.Advance(1000);
    for (const POINT place : {POINT{25, 10}, POINT{25, 10}, POINT{40, 24 + 4 + 33}})
        for (const bool down : {true, false}) {
            screen.Pen({.x = double(place.x), .y = double(place.y), .device = PenDevice::Pen, .down = down});
            screen.Advance(down ? 50 : 20);
        }
    EXPECT_EQ(ChooseInBar(), 100 << 16 | 2);
}

TEST_F(Menus, OpenByATapOnAnotherTitleAndCloseByTheNext)
{
    constexpr POINT edit = {65, 10};
    screen.Click(25, 10);
    screen.Click(edit.x, edit.y);
    screen.Click(edit.x, 24 + 4 + 11);
    EXPECT_EQ(ChooseInBar(), 101 << 16 | 1);

    screen.Click(25, 10);
    screen.Click(edit.x, edit.y);
    screen.Click(edit.x, edit.y);
    EXPECT_EQ(ChooseInBar(), 0);
}

TEST_F(Menus, StayAboveWindowsThatAreMadeMeanwhile)
{
    static HWND s_made;
    const TimerProc make_window = [](HWND, UINT, uintptr_t, uint32_t) {
        s_made = CreateWindowExW(0, L"test main", L"", WS_POPUP | WS_VISIBLE, 600, 600, 50, 50, nullptr, 0, nullptr,
                                 nullptr);
    };
    PostMessage(session.main_window, WM_TIMER, 1, LPARAM(make_window));
    const uint32_t before = screen.Pixel(210, 206);
    uint32_t seen = before;
    screen.WhenWaiting([&] {
        seen = screen.Pixel(210, 206);
        screen.TypeKey(VK_ESCAPE);
        return true;
    });
    PopUpMenuSelect(m_recent, 200, 200, 0);
    EXPECT_NE(seen, before);
    DestroyWindow(s_made);
}

TEST_F(Menus, TakeTheirKeysThemselvesWhereTextIsTyped)
{
    const HWND edit = CreateWindowExW(0, L"Edit", L"", WS_CHILD | WS_VISIBLE, 0, 100, 200, 22, session.main_window, 0,
                                      nullptr, nullptr);
    SetFocus(edit);
    Settle();
    EXPECT_TRUE(screen.ExpectsText());
    bool expected = true;
    screen.WhenWaiting([&] {
        expected = screen.ExpectsText();
        screen.TypeKey(VK_ESCAPE);
        return true;
    });
    PopUpMenuSelect(m_recent, 200, 200, 0);
    EXPECT_FALSE(expected) << "an input method would take them";
    DestroyWindow(edit);
}

TEST_F(Menus, OpenByF10AlsoFromADocument)
{
    const WindowPtr document = Open({100, 100, 300, 300}, kDocumentWindow);
    Settle();
    for (const int key : {VK_F10, VK_DOWN, VK_RETURN})
        screen.TypeKey(key);
    EXPECT_EQ(ChooseInBar(), 100 << 16 | 2);

    screen.PressKey(VK_CONTROL); // a shortcut like any other
    screen.TypeKey(VK_F10);
    screen.ReleaseKey(VK_CONTROL);
    EventRecord event;
    EXPECT_TRUE(WaitNextEvent(keyDownMask, &event, 60, nullptr));
    DisposeWindow(document);
}

TEST_F(Menus, WorkByKeyboard)
{
    screen.PressKey(VK_MENU);
    screen.TypeKey('F', L"f");
    screen.ReleaseKey(VK_MENU);
    for (const int key : {VK_DOWN, VK_DOWN, VK_RIGHT, VK_DOWN, VK_RETURN}) // over the line, into the submenu
        screen.TypeKey(key);
    EXPECT_EQ(ChooseInBar(), 200 << 16 | 2);
}

TEST_F(Menus, LeaveWithoutAnAnswer)
{
    screen.Click(25, 10);
    screen.Click(600, 500);
    EXPECT_EQ(ChooseInBar(), 0);
    screen.TypeKey(VK_ESCAPE);
    EXPECT_EQ(PopUpMenuSelect(m_recent, 200, 200, 1) & 0xFFFF, 0);
}

TEST_F(Menus, OpenWithoutItems)
{
    const MenuHandle empty = NewMenuUnicode(300, L"Empty");
    MacInsertMenu(empty, -1);
    for (const int key : {VK_DOWN, VK_RETURN, VK_ESCAPE})
        screen.TypeKey(key);
    EXPECT_EQ(PopUpMenuSelect(empty, 200, 200, 1) & 0xFFFF, 0);
    DisposeMenu(empty);
}

TEST_F(Menus, AskTheProgramBeforeTheyOpen)
{
    static constexpr EventType kOpening = {'menu', kMenuOpening};
    const auto disable_first = [](void*, EventRef event, void*) -> Err {
        MenuHandle menu = nullptr;
        if (GetEventParameter(event, '----', &menu))
            DisableItem(menu, 1);
        return kEventNotHandled;
    };
    InstallEventHandler(GetApplicationEventTarget(), disable_first, 1, &kOpening, nullptr);
    screen.TypeKey(VK_DOWN);
    screen.TypeKey(VK_RETURN);
    EXPECT_EQ(PopUpMenuSelect(m_recent, 200, 200, 0), 200 << 16 | 2);
    EXPECT_FALSE(Qmw_GetItemEnabled(m_recent, 1));
}

TEST_F(Menus, GiveTheQueuedAnswer)
{
    queue_answer(Question::PopUpMenu, {2, {}});
    EXPECT_EQ(PopUpMenuSelect(m_recent, 200, 200, 0), 200 << 16 | 2);
}
