#include "toolbox_session.h"

#include "platform/toolbox/regions.h"

namespace
{

void paint(WindowPtr window, const RGBColor& colour)
{
    MacSetPort(window);
    RGBForeColor(&colour);
    PaintRect(&window->portRect);
}

constexpr RGBColor kRed = {0xFFFF, 0, 0};
constexpr RGBColor kBlue = {0, 0, 0xFFFF};

const EventRecord* find(const std::vector<EventRecord>& events, uint16_t what)
{
    const auto found = std::ranges::find(events, what, &EventRecord::what);
    return found == events.end() ? nullptr : &*found;
}

} // namespace

class ToolboxWindows : public testing::Test, protected ToolboxSession
{
};

TEST_F(ToolboxWindows, DrawOnTheScreenWhereTheirContentIs)
{
    const WindowPtr window = Open({100, 200, 200, 400}, kPaletteWindow);
    Settle();
    paint(window, kRed);
    Settle();
    EXPECT_EQ(screen.Pixel(200, 100), 0xFF0000u);
    EXPECT_EQ(screen.Pixel(399, 199), 0xFF0000u);
    EXPECT_NE(screen.Pixel(400, 199), 0xFF0000u);
    Point corner = {0, 0};
    LocalToGlobal(&corner);
    EXPECT_EQ(corner, (Point{100, 200}));
    DisposeWindow(window);
}

TEST_F(ToolboxWindows, InFrontAreNotDrawnOver)
{
    const WindowPtr document = Open({100, 100, 400, 500}, kDocumentWindow);
    const WindowPtr other = Open({150, 150, 250, 300}, kDocumentWindow);
    const WindowPtr palette = Open({300, 300, 350, 400}, kPaletteWindow);
    Settle();
    EXPECT_EQ(FrontWindow(), palette);
    paint(other, kBlue);
    paint(palette, kBlue);
    paint(document, kRed);
    Settle();
    EXPECT_EQ(screen.Pixel(120, 120), 0xFF0000u);
    EXPECT_EQ(screen.Pixel(200, 200), 0x0000FFu);
    EXPECT_EQ(screen.Pixel(320, 320), 0x0000FFu);
    for (const WindowPtr window : {document, other, palette})
        DisposeWindow(window);
}

TEST_F(ToolboxWindows, AskForAnUpdateUntilItBegins)
{
    const WindowPtr window = Open({100, 100, 200, 200}, kPaletteWindow);
    EventRecord event;
    for (int time = 0; time < 3; ++time) {
        ASSERT_TRUE(GetNextEvent(updateMask, &event));
        EXPECT_EQ(event.message, uintptr_t(window));
    }
    BeginUpdate(window);
    EndUpdate(window);
    EXPECT_FALSE(GetNextEvent(updateMask, &event));

    const Rect part = {10, 10, 20, 20};
    MacSetPort(window);
    InvalRect(&part);
    ASSERT_TRUE(GetNextEvent(updateMask, &event));
    BeginUpdate(window);
    paint(window, kRed); // reaches only the part
    EndUpdate(window);
    Settle();
    EXPECT_EQ(screen.Pixel(115, 115), 0xFF0000u);
    EXPECT_NE(screen.Pixel(125, 115), 0xFF0000u);
    DisposeWindow(window);
}

TEST_F(ToolboxWindows, HearOfMouseAndKeys)
{
    const WindowPtr document = Open({100, 100, 400, 500}, kDocumentWindow);
    Settle();
    screen.PressKey(VK_CONTROL);
    screen.TypeKey('S');
    screen.ReleaseKey(VK_CONTROL);
    screen.TypeKey(VK_F1);
    screen.Click(150, 160);
    screen.RunUntilIdle([] { return false; });
    const std::vector<EventRecord> events = Settle();
    const EventRecord* key = find(events, keyDown);
    ASSERT_TRUE(key);
    EXPECT_EQ(key->message & 0xFFFF, 0x0173u);
    EXPECT_EQ(key->modifiers & cmdKey, cmdKey);
    const EventRecord* press = find(events, mouseDown);
    ASSERT_TRUE(press);
    EXPECT_EQ(press->where, (Point{160, 150}));
    EXPECT_TRUE(find(events, mouseUp));
    WindowPtr found = nullptr;
    EXPECT_EQ(MacFindWindow(press->where, &found), inContent);
    EXPECT_EQ(found, document);
    DisposeWindow(document);
}

TEST_F(ToolboxWindows, EventsTellWhenAndWhereTheHandMadeThemHoweverLateTheyAreRead)
{
    const WindowPtr window = Open({100, 200, 200, 400}, kPaletteWindow);
    Settle();
    screen.SetPace(100);
    screen.Click(250, 150);
    screen.TypeKey('A', L"a");
    screen.MoveMouse(390, 190);
    screen.LetWait();
    screen.Advance(5000);
    const std::vector<EventRecord> events = Settle();
    const EventRecord *const press = find(events, mouseDown), *const release = find(events, mouseUp),
                      *const key = find(events, keyDown);
    ASSERT_TRUE(press && release && key);
    EXPECT_EQ(release->when - press->when, 6u);
    EXPECT_EQ(key->where, (Point{150, 250}));
    DisposeWindow(window);
}

TEST_F(ToolboxWindows, LoopsThatPollSeeTheMouseMove)
{
    const WindowPtr window = Open({100, 100, 400, 500}, kPaletteWindow);
    Settle();
    screen.Drag({150, 150}, {250, 180});
    EventRecord event;
    ASSERT_TRUE(WaitNextEvent(mDownMask, &event, 60, nullptr));
    MacSetPort(window);
    Point mouse = {};
    int turns = 0;
    while (StillDown() && ++turns < 1000)
        GetMouse(&mouse);
    EXPECT_LT(turns, 1000);
    EXPECT_EQ(mouse, (Point{80, 150}));
    EXPECT_TRUE(GetNextEvent(mUpMask, &event));
    DisposeWindow(window);
}

TEST_F(ToolboxWindows, AWaitEndsInTimeOrWhenTheMouseLeaves)
{
    EventRecord event;
    const uint32_t start = TickCount();
    EXPECT_FALSE(WaitNextEvent(everyEvent, &event, 30, nullptr));
    EXPECT_EQ(event.what, nullEvent);
    EXPECT_NEAR(TickCount() - start, 30, 1);

    const RgnHandle region = NewRgn();
    const Rect around = {0, 0, 50, 50};
    RectRgn(region, &around);
    screen.MoveMouse(20, 20);
    Settle();
    screen.MoveMouse(60, 20);
    WaitNextEvent(everyEvent, &event, 600, region);
    EXPECT_EQ(event.what, osEvt);
    EXPECT_EQ(event.message >> 24, 0xFAu);
    DisposeRgn(region);
}

TEST_F(ToolboxWindows, TheCloseButtonIsAPressThatTheProgramAnswers)
{
    const WindowPtr palette = Open({100, 100, 200, 200}, kPaletteWindow);
    Settle();
    SendMessage(palette->native, WM_SYSCOMMAND, SC_CLOSE, 0);
    const std::vector<EventRecord> events = Settle();
    const EventRecord* press = find(events, mouseDown);
    ASSERT_TRUE(press);
    WindowPtr window = nullptr;
    EXPECT_EQ(MacFindWindow(press->where, &window), inGoAway);
    EXPECT_EQ(window, palette);
    EXPECT_TRUE(TrackGoAway(window, press->where));
    EXPECT_NE(MacFindWindow({10, 10}, &window), inGoAway);
    DisposeWindow(palette);
}

TEST_F(ToolboxWindows, ReferenceIdsOutliveTheirValue)
{
    const WindowPtr window = Open({100, 100, 200, 200}, kPaletteWindow);
    SetWRefCon(window, 0x123456789);
    const uint32_t id = GetRefConId(window);
    SetWRefCon(window, 7);
    EXPECT_EQ(ResolveRefCon(id), 0x123456789);
    EXPECT_EQ(ResolveRefCon(id + 50), 0);
    DisposeWindow(window);
}

TEST_F(ToolboxWindows, MoveAndTakeTheirSizeByTheirContent)
{
    for (const int16_t definition : {kDocumentWindow, kPaletteWindow}) {
        const WindowPtr window = Open({100, 100, 200, 200}, definition);
        MacMoveWindow(window, 300, 250, false);
        SizeWindow(window, 120, 80, true);
        EXPECT_EQ((*window->contRgn)->bounds, (Rect{250, 300, 330, 420})) << definition;
        EXPECT_EQ(window->portRect, (Rect{0, 0, 80, 120}));
        DisposeWindow(window);
    }
}

TEST_F(ToolboxWindows, TheCommandLineNamesFiles)
{
    session.arguments = {L"/home/a\"\nb.rif", L"", L"c d.png"};
    session.start_folder = L"/tmp";
    Qmw_InitSession(session);
    int16_t kind = 1;
    int16_t count = 0;
    std::vector<std::wstring> files;
    GetAppParms(&kind, &count, &files);
    EXPECT_EQ(files, (std::vector<std::wstring>{L"/home/a\"\nb.rif", L"/tmp/c d.png"}));
}
