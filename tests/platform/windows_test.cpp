#include "platform/drawing/context.h"
#include "platform/screen/memory_screen.h"
#include "platform/screen/screen.h"
#include "platform/windows/dialogs.h"
#include "platform/windows/fine_timer.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/modal.h"
#include "platform/windows/services.h"
#include "platform/windows/window.h"

#include <map>
#include <thread>

using testing::ElementsAre;

namespace
{
struct Heard {
    HWND window;
    UINT message;

    friend bool operator==(const Heard&, const Heard&) = default;
};

// Records the messages that a test watches and answers those that it prepared.
struct Recorder {
    std::vector<UINT> watched;
    std::vector<Heard> heard;
    std::map<UINT, LRESULT> answers;
    std::function<void(HWND, UINT, WPARAM, LPARAM)> hook;

    std::vector<UINT> Messages() const
    {
        std::vector<UINT> messages;
        for (const Heard& entry : heard)
            messages.push_back(entry.message);
        return messages;
    }
};
Recorder* recorder = nullptr;

LRESULT recording_procedure(HWND window, UINT message, WPARAM w, LPARAM l)
{
    if (recorder) {
        if (std::find(recorder->watched.begin(), recorder->watched.end(), message) != recorder->watched.end())
            recorder->heard.push_back({window, message});
        if (recorder->hook)
            recorder->hook(window, message, w, l);
        if (recorder->answers.contains(message))
            return recorder->answers[message];
    }
    return DefWindowProc(window, message, w, l);
}

struct Windows : testing::Test {
    MemoryScreen screen{400, 300};
    Recorder record;
    HWND frame = nullptr;

    Windows()
    {
        WindowClass description;
        description.name = L"Recording";
        description.procedure = recording_procedure;
        description.background = GetSysColorBrush(COLOR_WINDOW);
        RegisterClass(description);
        frame = Make(nullptr, {0, 0, 400, 300}, WS_OVERLAPPEDWINDOW | WS_VISIBLE);
        screen.RunUntilIdle();
        recorder = &record;
    }
    ~Windows() override
    {
        recorder = nullptr;
        DestroyWindow(frame);
    }

    static HWND Make(HWND parent, RECT place, uint32_t style, uint32_t extended = 0)
    {
        return CreateWindowExW(extended, L"recording", L"", style, place.left, place.top, place.right - place.left,
                               place.bottom - place.top, parent, 0, nullptr, nullptr);
    }
};
} // namespace

TEST_F(Windows, AMoveAsksForTheCursorBeforeItArrives)
{
    record.watched = {WM_NCHITTEST, WM_SETCURSOR, WM_MOUSEMOVE};
    screen.MoveMouse(10, 10);
    screen.RunUntilIdle();
    EXPECT_THAT(record.Messages(), ElementsAre(WM_NCHITTEST, WM_SETCURSOR, WM_MOUSEMOVE));

    screen.PressButton(VK_LBUTTON);
    screen.RunUntilIdle();
    record.watched = {WM_SETCURSOR, WM_MOUSEMOVE};
    record.heard.clear();
    screen.MoveMouse(12, 12);
    screen.RunUntilIdle();
    EXPECT_THAT(record.Messages(), ElementsAre(WM_MOUSEMOVE)) << "while a button is held";
}

TEST_F(Windows, APressInAnInactiveWindowActivatesItFirst)
{
    const HWND palette = Make(frame, {100, 100, 200, 200}, WS_POPUP);
    ShowWindow(palette, SW_SHOWNOACTIVATE);
    ASSERT_EQ(GetActiveWindow(), frame);
    record.watched = {WM_MOUSEACTIVATE, WM_ACTIVATE, WM_KILLFOCUS, WM_SETFOCUS, WM_LBUTTONDOWN};
    screen.Click(150, 150);
    screen.RunUntilIdle();
    EXPECT_THAT(record.heard,
                ElementsAre(Heard{palette, WM_MOUSEACTIVATE}, Heard{frame, WM_ACTIVATE}, Heard{palette, WM_ACTIVATE},
                            Heard{frame, WM_KILLFOCUS}, Heard{palette, WM_SETFOCUS}, Heard{palette, WM_LBUTTONDOWN}));

    record.heard.clear();
    record.answers[WM_MOUSEACTIVATE] = MA_NOACTIVATEANDEAT;
    screen.Click(20, 20);
    screen.RunUntilIdle();
    EXPECT_THAT(record.heard, ElementsAre(Heard{frame, WM_MOUSEACTIVATE})) << "the press is swallowed";
    EXPECT_EQ(GetActiveWindow(), palette);
}

TEST_F(Windows, PositionMessagesComeInsideSetWindowPosAndMayChangeIt)
{
    const HWND child = Make(frame, {0, 0, 50, 50}, WS_CHILD | WS_VISIBLE);
    record.watched = {WM_WINDOWPOSCHANGING, WM_WINDOWPOSCHANGED, WM_MOVE, WM_SIZE};
    record.hook = [](HWND, UINT message, WPARAM, LPARAM l) {
        if (message == WM_WINDOWPOSCHANGING)
            reinterpret_cast<WINDOWPOS*>(l)->width = 77;
    };
    SetWindowPos(child, nullptr, 10, 20, 60, 60, SWP_NOZORDER);
    EXPECT_THAT(record.Messages(), ElementsAre(WM_WINDOWPOSCHANGING, WM_WINDOWPOSCHANGED, WM_MOVE, WM_SIZE));
    RECT place;
    GetWindowRect(child, &place);
    EXPECT_EQ(place.left, 10);
    EXPECT_EQ(place.right - place.left, 77);
}

TEST_F(Windows, InputComesBeforePaintingAndPaintingBeforeTimers)
{
    SetTimer(frame, 1, 10, nullptr);
    screen.Advance(20);
    InvalidateRect(frame, nullptr, true);
    screen.MoveMouse(5, 5);
    PostMessage(frame, WM_USER, 0, 0);
    record.watched = {WM_USER, WM_MOUSEMOVE, WM_PAINT, WM_ERASEBKGND, WM_TIMER};
    screen.RunUntilIdle();
    EXPECT_THAT(record.Messages(), ElementsAre(WM_USER, WM_MOUSEMOVE, WM_PAINT, WM_ERASEBKGND, WM_TIMER));
    KillTimer(frame, 1);
}

TEST_F(Windows, PaintWhatAFineTimerChanged)
{
    MSG message;
    while (PeekMessage(&message, nullptr, 0, 0, PM_REMOVE))
        DispatchMessage(&message);
    FineTimer timer;
    timer.Start(1, [&] {
        timer.Stop();
        InvalidateRect(frame, nullptr, true);
    });
    GetMessage(&message, nullptr, 0, 0);
    EXPECT_EQ(message.message, WM_PAINT);
}

TEST_F(Windows, ADragByTheCaptionRunsInsideThePressAndUncoversWhatLiesBelow)
{
    const HWND palette = Make(frame, {100, 100, 200, 200}, WS_POPUP | WS_CAPTION | WS_VISIBLE);
    screen.RunUntilIdle();
    const uint32_t ground = screen.Pixel(20, 20);
    const uint32_t frame_colour = screen.Pixel(100, 150);
    ASSERT_NE(ground, frame_colour);
    record.watched = {WM_NCLBUTTONDOWN, WM_MOVING, WM_EXITSIZEMOVE};
    record.hook = [](HWND, UINT message, WPARAM, LPARAM l) {
        if (message == WM_MOVING) // may be changed: this one keeps its height
            *reinterpret_cast<RECT*>(l) = moved(*reinterpret_cast<RECT*>(l), 0, 100 - reinterpret_cast<RECT*>(l)->top);
    };
    screen.Drag({150, 105}, {250, 145}, 2);
    screen.RunUntilIdle();
    EXPECT_THAT(record.Messages(), ElementsAre(WM_NCLBUTTONDOWN, WM_MOVING, WM_MOVING, WM_EXITSIZEMOVE));
    RECT place;
    GetWindowRect(palette, &place);
    EXPECT_EQ(place.left, 200);
    EXPECT_EQ(place.top, 100);
    EXPECT_EQ(screen.Pixel(100, 150), ground);
    EXPECT_EQ(screen.Pixel(200, 150), frame_colour);
}

TEST_F(Windows, ActivateAppReachesHiddenWindowsToo)
{
    const HWND hidden = Make(nullptr, {0, 0, 0, 0}, 0);
    record.watched = {WM_ACTIVATEAPP};
    screen.Activate(false);
    screen.RunUntilIdle();
    EXPECT_THAT(record.heard,
                testing::UnorderedElementsAre(Heard{frame, WM_ACTIVATEAPP}, Heard{hidden, WM_ACTIVATEAPP}));
    EXPECT_EQ(GetFocus(), nullptr);
    screen.Activate(true);
    screen.RunUntilIdle();
    EXPECT_EQ(GetActiveWindow(), frame);
    EXPECT_EQ(GetFocus(), frame);
}

TEST_F(Windows, WhatBecameActiveWhileThePainterWasAwayLooksActiveAfterwards)
{
    screen.Activate(false);
    screen.RunUntilIdle();
    SetActiveWindow(frame); // as dialogs do
    record.watched = {WM_NCACTIVATE};
    screen.Activate(true);
    screen.RunUntilIdle();
    EXPECT_THAT(record.heard, testing::ElementsAre(Heard{frame, WM_NCACTIVATE}));
}

TEST_F(Windows, LosingTheFocusEndsAHeldButton)
{
    screen.MoveMouse(5, 5);
    screen.PressButton(VK_LBUTTON);
    screen.Activate(false);
    int polls = 0;
    while (GetAsyncKeyState(VK_LBUTTON) & 0x8000 || polls < 20)
        ASSERT_LT(++polls, 200);
    screen.RunUntilIdle();
    EXPECT_EQ(GetKeyState(VK_LBUTTON), 0);
}

TEST_F(Windows, AKeyThatIsHeldWhenThePainterLeavesIsForgottenAlsoByWhoeverReadsItLate)
{
    screen.PressKey(VK_MENU);
    screen.Activate(false);
    screen.LetWait();
    MSG message;
    while (PeekMessage(&message, nullptr, WM_PAINT, WM_PAINT, PM_REMOVE))
        DispatchMessage(&message);
    screen.Activate(true);
    screen.RunUntilIdle();
    EXPECT_EQ(GetKeyState(VK_MENU), 0);
}

TEST_F(Windows, OnlyTheUncoveredPartIsPainted)
{
    const HWND child = Make(frame, {50, 50, 150, 150}, WS_CHILD | WS_VISIBLE);
    screen.RunUntilIdle();
    RECT painted{};
    record.hook = [&](HWND window, UINT message, WPARAM, LPARAM) {
        if (window == frame && message == WM_PAINT)
            GetUpdateRect(frame, &painted, false);
    };
    ShowWindow(child, SW_HIDE);
    screen.RunUntilIdle();
    EXPECT_EQ(painted.left, 50);
    EXPECT_EQ(painted.bottom, 150);
}

TEST_F(Windows, ScrollingMovesPixelsAndAsksForTheRest)
{
    const HDC context = GetDC(frame);
    const RECT mark{10, 10, 20, 20};
    const HBRUSH red = CreateSolidBrush(0x0000FF);
    FillRect(context, &mark, red);
    ReleaseDC(frame, context);
    DeleteBrush(red);
    const uint32_t ground = screen.Pixel(50, 50);
    const RECT area{0, 0, 100, 100};
    ScrollWindow(frame, 30, -5, &area, nullptr);
    EXPECT_EQ(screen.Pixel(40, 5), 0xFF0000u);
    EXPECT_EQ(screen.Pixel(49, 14), 0xFF0000u);
    EXPECT_EQ(screen.Pixel(50, 5), ground);
    RECT open;
    ASSERT_TRUE(GetUpdateRect(frame, &open, false));
    EXPECT_EQ(open.left, 0);
    EXPECT_EQ(open.right, 100);
    screen.RunUntilIdle();
    EXPECT_EQ(screen.Pixel(15, 15), ground);
}

TEST_F(Windows, AChildDrawsOnlyWhereNothingLiesAboveIt)
{
    const HWND below = Make(frame, {0, 0, 100, 100}, WS_CHILD | WS_VISIBLE);
    const HWND above = Make(frame, {50, 0, 150, 100}, WS_CHILD | WS_VISIBLE);
    screen.RunUntilIdle();
    const uint32_t ground = screen.Pixel(60, 50);
    const HDC context = GetDC(below);
    const RECT all{0, 0, 100, 100};
    const HBRUSH green = CreateSolidBrush(0x00FF00);
    FillRect(context, &all, green);
    ReleaseDC(below, context);
    DeleteBrush(green);
    EXPECT_EQ(screen.Pixel(49, 50), 0x00FF00u);
    EXPECT_EQ(screen.Pixel(50, 50), ground);
    EXPECT_EQ(WindowFromPoint({60, 50}), above);
}

TEST_F(Windows, SendMessageFromAnotherThreadWaitsForTheAnswer)
{
    record.answers[WM_USER + 5] = 42;
    LRESULT answer = 0;
    std::thread other([&] {
        answer = SendMessage(frame, WM_USER + 5, 0, 0);
        PostMessage(frame, WM_USER + 6, 0, 0);
    });
    MSG message;
    do {
        GetMessage(&message, nullptr, 0, 0);
    } while (message.message != WM_USER + 6);
    other.join();
    EXPECT_EQ(answer, 42);
}

TEST_F(Windows, AWindowMayDestroyItselfInItsOwnMessage)
{
    const HWND child = Make(frame, {0, 0, 50, 50}, WS_CHILD | WS_VISIBLE);
    record.hook = [&](HWND window, UINT message, WPARAM, LPARAM) {
        if (window == child && message == WM_LBUTTONDOWN)
            DestroyWindow(child);
    };
    screen.Click(10, 10);
    screen.RunUntilIdle();
    EXPECT_FALSE(IsWindow(child));
    EXPECT_EQ(WindowFromPoint({10, 10}), frame);
}

TEST_F(Windows, TheMouseLeavesOnce)
{
    const HWND child = Make(frame, {0, 0, 50, 50}, WS_CHILD | WS_VISIBLE);
    screen.MoveMouse(10, 10);
    screen.RunUntilIdle();
    TrackMouseEvent(child, TME_LEAVE);
    record.watched = {WM_MOUSELEAVE};
    screen.MoveMouse(20, 20);
    screen.MoveMouse(200, 200);
    screen.MoveMouse(20, 20);
    screen.MoveMouse(200, 200);
    screen.RunUntilIdle();
    EXPECT_THAT(record.heard, ElementsAre(Heard{child, WM_MOUSELEAVE}));
}

TEST_F(Windows, TypedCharactersFollowTheirKey)
{
    SetFocus(frame);
    std::wstring typed;
    record.hook = [&](HWND, UINT message, WPARAM w, LPARAM) {
        if (message == WM_CHAR)
            typed += wchar_t(w);
    };
    screen.TypeText(L"aß日𝄞");
    screen.TypeKey(VK_PROCESSKEY, L"óx");
    screen.RunUntilIdle();
    EXPECT_EQ(typed, L"aß日𝄞óx");
}

TEST_F(Windows, DocumentsAreActivatedAndMaximisedTogether)
{
    const HWND client =
        CreateWindowExW(0, L"mdiclient", L"", WS_CHILD | WS_VISIBLE, 0, 0, 400, 300, frame, 0, nullptr, nullptr);
    MDICREATESTRUCT wanted{L"recording", L"one", 0, 0, 100, 100, WS_VISIBLE, nullptr};
    const HWND first = HWND(SendMessage(client, WM_MDICREATE, 0, LPARAM(&wanted)));
    wanted = {L"recording", L"two", 50, 50, 100, 100, WS_VISIBLE, nullptr};
    const HWND second = HWND(SendMessage(client, WM_MDICREATE, 0, LPARAM(&wanted)));
    ASSERT_EQ(HWND(SendMessage(client, WM_MDIGETACTIVE, 0, 0)), second);

    screen.Click(30, 60);
    screen.RunUntilIdle();
    EXPECT_EQ(HWND(SendMessage(client, WM_MDIGETACTIVE, 0, 0)), first) << "a press activates the document";

    BringWindowToTop(second);
    EXPECT_EQ(HWND(SendMessage(client, WM_MDIGETACTIVE, 0, 0)), second) << "so does coming to the front";
    BringWindowToTop(first);

    SendMessage(client, WM_MDIMAXIMIZE, WPARAM(first), 0);
    RECT place;
    GetWindowRect(first, &place);
    EXPECT_EQ(place.right, 400);
    DestroyWindow(first);
    EXPECT_EQ(HWND(SendMessage(client, WM_MDIGETACTIVE, 0, 0)), second);

    wanted = {L"recording", L"three", 60, 60, 100, 100, WS_VISIBLE, nullptr};
    const HWND third = HWND(SendMessage(client, WM_MDICREATE, 0, LPARAM(&wanted)));
    const HWND fourth = HWND(SendMessage(client, WM_MDICREATE, 0, LPARAM(&wanted)));
    ShowWindow(fourth, SW_HIDE);
    DestroyWindow(fourth);
    EXPECT_EQ(HWND(SendMessage(client, WM_MDIGETACTIVE, 0, 0)), third) << "the frontmost follows a hidden one, too";
}

TEST_F(Windows, DroppedFilesArriveWhereTheyAreAccepted)
{
    DragAcceptFiles(frame, true);
    std::vector<std::wstring> paths;
    record.hook = [&](HWND, UINT message, WPARAM w, LPARAM) {
        if (message != WM_DROPFILES)
            return;
        paths = HDROP(w)->paths;
        DragFinish(HDROP(w));
    };
    screen.DropFiles(30, 30, {L"/tmp/a picture.png"});
    screen.RunUntilIdle();
    EXPECT_THAT(paths, ElementsAre(L"/tmp/a picture.png"));
}

TEST_F(Windows, OrdersOfOtherProgramsReachTheMainWindowByTheirNames)
{
    const UINT known = RegisterWindowMessageW(L"order of a shell");
    std::vector<UINT> heard;
    record.hook = [&](HWND window, UINT message, WPARAM, LPARAM) {
        if (window == frame && message > 0x8000)
            heard.push_back(message);
    };
    screen.Order(L"nobody knows it");
    screen.Order(L"order of a shell");
    screen.RunUntilIdle();
    EXPECT_THAT(heard, ElementsAre(known));
}

TEST_F(Windows, AnOpenMenuStaysAboveAWindowThatIsRaised)
{
    const HWND lower = Make(frame, {0, 0, 100, 100}, WS_POPUP | WS_VISIBLE);
    Make(frame, {0, 0, 100, 100}, WS_POPUP | WS_VISIBLE);
    ScreenWindow menu;
    menu.Place({0, 0, 50, 50});
    menu.Pixels().row(10)[10] = 0x123456;
    menu.Show(true);
    SetWindowPos(lower, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
    screen.RunUntilIdle();
    EXPECT_EQ(GetWindow(nullptr, GW_CHILD), lower);
    EXPECT_EQ(screen.Pixel(10, 10), 0x123456u);
}

TEST_F(Windows, LayeredWindowsBlendAndLetClicksThrough)
{
    screen.RunUntilIdle();
    const HWND ghost =
        Make(frame, {10, 10, 20, 20}, WS_POPUP | WS_VISIBLE, WS_EX_LAYERED | WS_EX_TRANSPARENT | WS_EX_NOACTIVATE);
    std::vector<uint32_t> pixels(100, 0xFF102030);
    const Surface picture{10, 10, 10, pixels.data()};
    UpdateLayeredWindow(ghost, nullptr, &picture, 255);
    EXPECT_EQ(screen.Pixel(15, 15), 0x102030u);
    EXPECT_EQ(WindowFromPoint({15, 15}), frame);
}

TEST_F(Windows, TheFrameFollowsTheDesktopAndHearsWhenItRests)
{
    const HWND palette = Make(frame, {350, 250, 450, 350}, WS_POPUP | WS_CAPTION | WS_VISIBLE);
    record.watched = {WM_SIZE, WM_EXITSIZEMOVE};
    screen.Resize(300, 200);
    screen.RunUntilIdle();
    EXPECT_THAT(record.heard, ElementsAre(Heard{frame, WM_SIZE}));
    screen.Advance(300);
    screen.RunUntilIdle();
    EXPECT_EQ(record.heard.back(), (Heard{frame, WM_EXITSIZEMOVE}));
    RECT place;
    GetWindowRect(frame, &place);
    EXPECT_EQ(place.right, 300);
    GetWindowRect(palette, &place);
    EXPECT_LT(place.left, 300);
    EXPECT_LT(place.top, 200);
}

TEST_F(Windows, ADialogStaysWhollyInSightWhenTheScreenIsTurned)
{
    const HWND dialog = Make(frame, {250, 50, 390, 150}, WS_POPUP | WS_CAPTION | WS_VISIBLE);
    const HWND pushed_over_the_edge = Make(frame, {350, 50, 490, 150}, WS_POPUP | WS_CAPTION | WS_VISIBLE);
    const auto left = [](HWND window) {
        RECT place;
        GetWindowRect(window, &place);
        return place.left;
    };
    screen.Resize(300, 400);
    screen.RunUntilIdle();
    EXPECT_EQ(left(dialog), 300 - 140);
    EXPECT_EQ(left(pushed_over_the_edge), 300 - 40);
    screen.Resize(400, 300);
    screen.RunUntilIdle();
    EXPECT_EQ(left(dialog), 300 - 140);
}

TEST_F(Windows, TheCloseButtonIsRefusedWhileADialogIsOpen)
{
    record.watched = {WM_CLOSE};
    record.answers[WM_CLOSE] = 0;
    {
        const ModalScope dialog(frame);
        screen.CloseButton();
        screen.RunUntilIdle();
    }
    screen.RunUntilIdle();
    EXPECT_TRUE(record.heard.empty());
}

TEST_F(Windows, TheCloseButtonWaitsWhileNobodyAcceptsIt)
{
    record.watched = {WM_CLOSE};
    record.answers[WM_CLOSE] = 0;
    accept_closing(false);
    EXPECT_FALSE(closing_waits());
    screen.CloseButton();
    EXPECT_TRUE(closing_waits());
    EXPECT_TRUE(closing_waits()) << "and goes on waiting";
    EXPECT_TRUE(record.heard.empty());
    accept_closing(true);
    screen.RunUntilIdle();
    EXPECT_EQ(record.Messages(), std::vector<UINT>{WM_CLOSE});
}

TEST_F(Windows, ADoubleClickOnADialogEndsWithTheDialog)
{
    record.watched = {WM_LBUTTONDOWN, WM_LBUTTONDBLCLK};
    for (const int clicks_before_it_ends : {1, 2}) {
        POINT button{};
        screen.WhenWaiting([&] {
            const HWND dialog = FindWindowExA(nullptr, nullptr, "PlatformDialog", nullptr);
            RECT place{};
            if (!dialog || !GetWindowRect(GetDlgItem(dialog, IDOK), &place))
                return false;
            button = {place.left + 5, place.top + 5};
            for (int i = 0; i < clicks_before_it_ends; ++i)
                screen.Click(button.x, button.y);
            return true;
        });
        ASSERT_EQ(MessageBoxW(frame, L"Done.", L"", MB_OK), IDOK);
        screen.Click(button.x, button.y);
        screen.RunUntilIdle();
        EXPECT_THAT(record.heard, ElementsAre()) << clicks_before_it_ends;
        screen.Advance(GetDoubleClickTime() + 1);
        screen.Click(button.x, button.y);
        screen.RunUntilIdle();
        EXPECT_THAT(record.heard, ElementsAre(Heard{frame, WM_LBUTTONDOWN}));
        record.heard.clear();
    }
}

TEST_F(Windows, ADoubleClickOnAListThatClosesLeavesTheDocumentBelowAlone)
{
    const HWND client =
        CreateWindowExW(0, L"mdiclient", L"", WS_CHILD | WS_VISIBLE, 0, 0, 400, 300, frame, 0, nullptr, nullptr);
    MDICREATESTRUCT wanted{L"recording", L"one", 0, 0, 300, 250, WS_VISIBLE, nullptr};
    const HWND document = HWND(SendMessage(client, WM_MDICREATE, 0, LPARAM(&wanted)));
    const HWND list = Make(frame, {100, 100, 200, 200}, WS_POPUP | WS_VISIBLE);
    record.watched = {WM_LBUTTONDOWN};
    record.hook = [list](HWND window, UINT message, WPARAM, LPARAM) {
        if (window == list && message == WM_LBUTTONUP)
            ShowWindow(list, SW_HIDE);
    };
    screen.Click(150, 150);
    screen.RunUntilIdle();
    screen.Click(151, 150);
    screen.RunUntilIdle();
    EXPECT_THAT(record.heard, ElementsAre(Heard{list, WM_LBUTTONDOWN}));
    screen.Advance(GetDoubleClickTime() + 1);
    screen.Click(150, 150);
    screen.RunUntilIdle();
    EXPECT_EQ(record.heard.back(), (Heard{document, WM_LBUTTONDOWN}));
}

TEST_F(Windows, ADoubleClickOnAListThatClosesLeavesThePaletteBelowAlone)
{
    const HWND palette = Make(frame, {50, 50, 250, 250}, WS_POPUP | WS_VISIBLE);
    const HWND list = Make(frame, {100, 100, 200, 200}, WS_POPUP | WS_VISIBLE);
    record.watched = {WM_LBUTTONDOWN};
    record.hook = [list](HWND window, UINT message, WPARAM, LPARAM) {
        if (window == list && message == WM_LBUTTONUP)
            ShowWindow(list, SW_HIDE);
    };
    for (int i = 0; i < 2; ++i) {
        screen.Click(150, 150);
        screen.RunUntilIdle();
    }
    EXPECT_THAT(record.heard, ElementsAre(Heard{list, WM_LBUTTONDOWN}));
    screen.Click(150, 150); // one by one
    screen.RunUntilIdle();
    EXPECT_EQ(record.heard.back(), (Heard{palette, WM_LBUTTONDOWN}));
}

namespace
{
// Keys and presses as the program hears them.
std::function<void(HWND, UINT, WPARAM, LPARAM)> write_down(std::string& heard)
{
    return [&heard](HWND, UINT message, WPARAM key, LPARAM) {
        if (message == WM_KEYDOWN && key == 'S')
            heard += GetKeyState(VK_CONTROL) < 0 ? "Ctrl+S " : "S ";
        if (message == WM_LBUTTONDOWN || message == WM_LBUTTONUP)
            heard += message == WM_LBUTTONDOWN ? "press " : "release ";
    };
}
} // namespace

TEST_F(Windows, WhatIsDoneBesideAProgressWindowComesInItsOrderWhenThatCloses)
{
    struct {
        POINT from, to;
        const char* heard;
    } const drags[] = {
        {{20, 250}, {60, 250}, "Ctrl+S press release Ctrl+S "},
        {{20, 250}, {150, 150}, "Ctrl+S press release Ctrl+S "},
        {{20, 150}, {300, 150}, "Ctrl+S press release Ctrl+S "},
        {{150, 150}, {20, 250}, "Ctrl+S Ctrl+S "},
    };
    std::string heard;
    record.hook = write_down(heard);
    const auto save = [this] {
        screen.PressKey(VK_CONTROL);
        screen.TypeKey('S', L"s");
        screen.ReleaseKey(VK_CONTROL);
    };
    for (const auto& drag : drags) {
        const HWND progress = Make(frame, {100, 100, 200, 200}, WS_POPUP | WS_VISIBLE);
        screen.RunUntilIdle();
        heard.clear();
        save();
        screen.Drag(drag.from, drag.to);
        save();
        screen.LetWait();
        end_presses_on(progress);
        DestroyWindow(progress);
        screen.RunUntilIdle();
        EXPECT_EQ(heard, drag.heard) << drag.from.x << " to " << drag.to.x;
        screen.Advance(GetDoubleClickTime() + 1);
    }
}

TEST_F(Windows, AStrokeIsNotLostToAProgressWindowThatCameLater)
{
    std::string heard;
    record.hook = write_down(heard);
    screen.Drag({150, 150}, {20, 250});
    screen.LetWait();
    screen.Advance(100);
    const HWND progress = Make(frame, {100, 100, 200, 200}, WS_POPUP | WS_VISIBLE);
    end_presses_on(progress);
    DestroyWindow(progress);
    screen.RunUntilIdle();
    EXPECT_EQ(heard, "press release ");
}

TEST_F(Windows, AStrokeThatFollowsAnAnswerAtOnceIsPainted)
{
    std::string heard;
    record.hook = write_down(heard);
    for (const POINT from : {POINT{5, 280}, POINT{200, 120}}) { // beside the box, and where it lies
        screen.WhenWaiting([&, asked = false]() mutable {
            screen.TypeKey(VK_RETURN, L"\r");
            screen.Drag(from, {30, 280});
            screen.LetWait();
            return !std::exchange(asked, true);
        });
        heard.clear();
        ASSERT_EQ(MessageBoxW(frame, L"Done.", L"", MB_OK), IDOK);
        screen.RunUntilIdle();
        EXPECT_EQ(heard, "press release ") << from.x;
    }
}

TEST_F(Windows, APressOnADialogThatWorksOnAfterItsKeyIsNoStroke)
{
    std::string heard;
    const HWND dialog = Make(frame, {100, 100, 200, 200}, WS_POPUP | WS_VISIBLE);
    record.hook = [&](HWND window, UINT message, WPARAM key, LPARAM l) {
        write_down(heard)(window, message, key, l);
        if (message != WM_KEYDOWN)
            return;
        screen.Advance(2000);
        screen.Click(150, 150);
        screen.LetWait();
        end_presses_on(dialog);
        DestroyWindow(dialog);
    };
    screen.Advance(100);
    screen.TypeKey(VK_RETURN, L"\r");
    screen.RunUntilIdle();
    EXPECT_FALSE(IsWindow(dialog));
    EXPECT_EQ(heard, "");
}

TEST_F(Windows, AStrokeIsPaintedWhereADialogLayThatWentWithItsQuestion)
{
    std::string heard;
    record.hook = write_down(heard);
    const HWND dialog = Make(frame, {100, 100, 200, 200}, WS_POPUP | WS_VISIBLE);
    screen.Advance(100);
    screen.WhenWaiting([&, asked = false]() mutable {
        screen.TypeKey(VK_RETURN, L"\r");
        screen.Drag({110, 110}, {30, 280});
        screen.LetWait();
        return !std::exchange(asked, true);
    });
    ASSERT_EQ(MessageBoxW(frame, L"Replace it?", L"", MB_OK), IDOK);
    end_presses_on(dialog);
    DestroyWindow(dialog);
    screen.RunUntilIdle();
    EXPECT_EQ(heard, "press release ");
}
