#include "platform/drawing/context.h"
#include "platform/screen/answers.h"
#include "platform/screen/memory_screen.h"
#include "platform/toolbox/text.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialogs.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/services.h"
#include "platform/windows/window.h"

using testing::ElementsAre;

namespace
{
struct Report {
    int id, code;

    friend bool operator==(const Report&, const Report&) = default;
};
std::vector<Report>* reports = nullptr;

LRESULT parent_procedure(HWND window, UINT message, WPARAM w, LPARAM l)
{
    if (reports && (message == WM_COMMAND || message == WM_HSCROLL))
        reports->push_back(
            {message == WM_COMMAND ? low_word(w) : -1, message == WM_COMMAND ? high_word(w) : low_word(w)});
    return DefWindowProc(window, message, w, l);
}

struct Controls : testing::Test {
    MemoryScreen screen{400, 300};
    std::vector<Report> heard;
    HWND parent = nullptr;

    Controls()
    {
        WindowClass description;
        description.name = L"ControlParent";
        description.procedure = parent_procedure;
        description.background = GetSysColorBrush(COLOR_BTNFACE);
        RegisterClass(description);
        parent = CreateWindowExW(0, L"ControlParent", L"", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0, 0, 400, 300, nullptr, 0,
                                 nullptr, nullptr);
        reports = &heard;
    }
    ~Controls() override
    {
        reports = nullptr;
        DestroyWindow(parent);
    }

    HWND Make(const wchar_t* type, int id, RECT place, uint32_t style = 0, const wchar_t* text = L"")
    {
        return CreateWindowExW(0, type, text, WS_CHILD | WS_VISIBLE | WS_TABSTOP | style, place.left, place.top,
                               place.right - place.left, place.bottom - place.top, parent, id, nullptr, nullptr);
    }

    // Feeds the keyboard through the dialog's keys, as a dialog's own loop does.
    void RunAsDialog()
    {
        screen.RunUntilIdle([this] {
            MSG message;
            if (!PeekMessage(&message, nullptr, 0, 0, PM_REMOVE))
                return false;
            if (!IsDialogMessage(parent, &message))
                DispatchMessage(&message);
            return true;
        });
    }
};
} // namespace

TEST_F(Controls, AButtonReportsAReleaseInside)
{
    Make(L"button", 7, {10, 10, 90, 30});
    screen.MoveMouse(20, 20);
    screen.PressButton(VK_LBUTTON);
    screen.RunUntilIdle();
    EXPECT_THAT(heard, ElementsAre());
    screen.ReleaseButton(VK_LBUTTON);
    screen.RunUntilIdle();
    EXPECT_THAT(heard, ElementsAre(Report{7, BN_CLICKED}));

    screen.Drag({20, 20}, {200, 200});
    screen.RunUntilIdle();
    EXPECT_EQ(heard.size(), 1u) << "a release outside takes the press back";
    screen.TypeKey(VK_SPACE, L" ");
    screen.RunUntilIdle();
    EXPECT_EQ(heard.size(), 2u);
}

TEST_F(Controls, ATipThatBouncesSwitchesACheckBoxOnce)
{
    const HWND box = Make(L"Button", 1, {0, 0, 90, 20}, BS_AUTOCHECKBOX);
    const auto tap_twice = [&](uint32_t held, uint32_t lifted) {
        screen.Advance(1000);
        for (const bool down : {true, false, true, false}) {
            screen.Pen({.x = 20, .y = 10, .device = PenDevice::Pen, .down = down});
            screen.Advance(down ? held : lifted);
        }
        screen.RunUntilIdle();
        return SendMessage(box, BM_GETCHECK, 0, 0);
    };
    EXPECT_EQ(tap_twice(20, 20), BST_CHECKED);
    EXPECT_EQ(tap_twice(10, 60), BST_UNCHECKED);
    EXPECT_EQ(tap_twice(60, 60), BST_UNCHECKED) << "a quick hand switches there and back";
}

TEST_F(Controls, AComboBoxStaysOpenAfterAClickThatSlipsIntoItsList)
{
    const HWND combo = Make(L"ComboBox", 5, {0, 0, 100, 200}, CBS_DROPDOWNLIST | CBS_HASSTRINGS);
    for (const wchar_t* item : {L"Oil", L"Chalk"})
        SendMessage(combo, CB_ADDSTRING, 0, LPARAM(item));
    RECT closed;
    GetWindowRect(combo, &closed);
    const int line = closed.bottom - closed.top;

    for (int click = 0; click < 2; ++click) { // the second one begins on the first line
        screen.MoveMouse(20, line - 3 + click * 8);
        screen.PressButton(VK_LBUTTON);
        screen.Advance(100);
        screen.MoveMouse(20, line + 5);
        screen.ReleaseButton(VK_LBUTTON);
        screen.Advance(100);
    }
    screen.RunUntilIdle();
    EXPECT_EQ(SendMessage(combo, CB_GETCURSEL, 0, 0), CB_ERR);
    screen.Drag({20, line + 5}, {20, line + 30}, 1);
    screen.RunUntilIdle();
    EXPECT_EQ(SendMessage(combo, CB_GETCURSEL, 0, 0), 1);
}

TEST_F(Controls, AQuickHandChoosesTheLineNextToTheFieldThatItClicked)
{
    const HWND combo = Make(L"ComboBox", 5, {0, 0, 100, 200}, CBS_DROPDOWNLIST | CBS_HASSTRINGS);
    SendMessage(combo, CB_ADDSTRING, 0, LPARAM(L"Oil"));
    RECT closed;
    GetWindowRect(combo, &closed);
    const int line = closed.bottom - closed.top;
    const auto choose = [&](PenDevice device, double from, double to) {
        SendMessage(combo, CB_SETCURSEL, WPARAM(CB_ERR), 0);
        screen.Advance(1000);
        for (const double y : {from, to}) {
            for (const bool down : {true, false}) {
                screen.Pen({.x = 20, .y = line + y, .device = device, .down = down});
                screen.Advance(down ? 80 : 300);
            }
        }
        screen.RunUntilIdle();
        return SendMessage(combo, CB_GETCURSEL, 0, 0);
    };
    EXPECT_EQ(choose(PenDevice::Mouse, -4, 6), 0);
    EXPECT_EQ(choose(PenDevice::Pen, -4, 6), 0);
    EXPECT_EQ(choose(PenDevice::Touch, -10, 10), 0);
}

TEST_F(Controls, APressThatClosesAListTakesTheNextFromNoButton)
{
    Make(L"Button", 7, {200, 0, 290, 20});
    Make(L"msctls_trackbar32", 8, {200, 30, 290, 50});
    const HWND combo = Make(L"ComboBox", 5, {0, 0, 150, 200}, CBS_DROPDOWNLIST | CBS_HASSTRINGS);
    SendMessage(combo, CB_ADDSTRING, 0, LPARAM(L"Oil"));
    const auto tap_twice = [&](POINT place, uint32_t lifted) {
        screen.Advance(1000);
        screen.Click(5, 10); // opens the list
        screen.RunUntilIdle();
        screen.Advance(1000);
        heard.clear();
        for (const bool down : {true, false, true, false}) {
            screen.Pen({.x = double(place.x), .y = double(place.y), .device = PenDevice::Pen, .down = down});
            screen.Advance(down ? 90 : lifted);
        }
        screen.RunUntilIdle();
        EXPECT_EQ(GetCapture(), nullptr);
        return heard;
    };
    EXPECT_THAT(tap_twice({220, 10}, 100), ElementsAre(Report{5, CBN_CLOSEUP}, Report{7, BN_CLICKED}));
    EXPECT_THAT(tap_twice({250, 40}, 20), ElementsAre(Report{5, CBN_CLOSEUP})) << "the tip bounced over a slider";
    EXPECT_THAT(tap_twice({140, 10}, 100), ElementsAre(Report{5, CBN_CLOSEUP})) << "on the box: stays closed";
}

TEST_F(Controls, OneRadioButtonOfAGroupIsChosen)
{
    const HWND first = Make(L"Button", 1, {0, 0, 90, 20}, BS_AUTORADIOBUTTON | WS_GROUP);
    const HWND second = Make(L"Button", 2, {0, 20, 90, 40}, BS_AUTORADIOBUTTON);
    const HWND other = Make(L"Button", 3, {0, 40, 90, 60}, BS_AUTORADIOBUTTON | WS_GROUP);
    for (const int y : {10, 50, 30})
        screen.Click(20, y);
    screen.RunUntilIdle();
    const auto checked = [](HWND button) { return SendMessage(button, BM_GETCHECK, 0, 0) == BST_CHECKED; };
    EXPECT_FALSE(checked(first));
    EXPECT_TRUE(checked(second));
    EXPECT_TRUE(checked(other));
}

TEST_F(Controls, AnEditFieldTakesTextKeysAndTheClipboard)
{
    const HWND edit = Make(L"Edit", 4, {0, 0, 200, 22}, 0, L"two words");
    screen.RunUntilIdle();
    EXPECT_FALSE(screen.ExpectsText());
    SetFocus(edit);
    screen.TypeKey(VK_END);
    screen.TypeText(L"ß!");
    screen.RunUntilIdle();
    EXPECT_TRUE(screen.ExpectsText());
    EXPECT_EQ(GetWindowText(edit), L"two wordsß!");

    screen.TypeKey(VK_HOME);
    screen.PressKey(VK_SHIFT);
    screen.PressKey(VK_CONTROL);
    screen.TypeKey(VK_RIGHT);
    screen.ReleaseKey(VK_SHIFT);
    screen.TypeKey('X', L"x");
    screen.ReleaseKey(VK_CONTROL);
    screen.RunUntilIdle();
    EXPECT_EQ(GetWindowText(edit), L"wordsß!");
    EXPECT_EQ(clipboard_text(), L"two ");

    for (const wchar_t* const typed : {L"", L"50"}) { // the second in place of what is selected again
        screen.TypeText(typed);
        screen.PressKey(VK_CONTROL);
        screen.TypeKey('Z', L"z");
        screen.ReleaseKey(VK_CONTROL);
        screen.RunUntilIdle();
        EXPECT_EQ(GetWindowText(edit), L"two wordsß!");
    }

    heard.clear();
    SetWindowTextW(edit, L"new");
    EXPECT_THAT(heard, ElementsAre(Report{4, EN_CHANGE}));
}

TEST_F(Controls, AnEditFieldUndoesTogetherWhatWasTypedAndErasedInARow)
{
    const HWND edit = Make(L"Edit", 4, {0, 0, 200, 22}, 0, L"100%");
    SetFocus(edit);
    screen.TypeKey(VK_END);
    for (int i = 0; i < 3; ++i)
        screen.TypeKey(VK_BACKSPACE);
    screen.TypeText(L"5");
    screen.TypeKey(VK_HOME);
    screen.TypeText(L"2");
    screen.PressKey(VK_CONTROL);
    for (const wchar_t* const before : {L"15", L"100%", L"100%"}) {
        screen.TypeKey('Z', L"z");
        screen.RunUntilIdle();
        EXPECT_EQ(GetWindowText(edit), before);
    }
    screen.TypeKey('Y', L"y");
    screen.PressKey(VK_SHIFT);
    screen.TypeKey('Z', L"Z");
    screen.RunUntilIdle();
    EXPECT_EQ(GetWindowText(edit), L"215");
}

TEST_F(Controls, AComboBoxIsChosenFromByMouseAndKeys)
{
    const HWND combo = Make(L"ComboBox", 5, {0, 0, 100, 200}, CBS_DROPDOWNLIST | CBS_HASSTRINGS);
    for (const wchar_t* item : {L"Oil", L"Chalk", L"Charcoal", L"Ink"})
        SendMessage(combo, CB_ADDSTRING, 0, LPARAM(item));
    RECT closed;
    GetWindowRect(combo, &closed);
    const int line = closed.bottom - closed.top;
    ASSERT_LT(line, 30) << "the open list is part of the height that was asked for";

    screen.Click(20, 10);
    screen.RunUntilIdle();
    EXPECT_FALSE(screen.ExpectsText()) << "an input method would take the keys of the open list";
    screen.Click(20, line + 30);
    screen.RunUntilIdle();
    EXPECT_EQ(SendMessage(combo, CB_GETCURSEL, 0, 0), 1);
    screen.TypeKey(VK_DOWN);
    screen.TypeKey('I', L"i");
    screen.RunUntilIdle();
    EXPECT_EQ(SendMessage(combo, CB_GETCURSEL, 0, 0), 3);
    screen.MoveMouse(20, 10);
    screen.Wheel(120);
    screen.RunUntilIdle();
    EXPECT_EQ(SendMessage(combo, CB_GETCURSEL, 0, 0), 2);
    SetFocus(parent);
    screen.Wheel(120);
    screen.RunUntilIdle();
    EXPECT_EQ(SendMessage(combo, CB_GETCURSEL, 0, 0), 2) << "the pointer only passed over it";
    EXPECT_EQ(SendMessage(combo, CB_SETCURSEL, 9, 0), CB_ERR) << "an index out of range clears";

    screen.Click(20, 10);
    screen.Click(300, 250); // beside the list
    screen.RunUntilIdle();
    EXPECT_EQ(SendMessage(combo, CB_GETCURSEL, 0, 0), CB_ERR);
    EXPECT_EQ(GetCapture(), nullptr);

    screen.PressKey(VK_MENU);
    screen.TypeKey(VK_DOWN);
    screen.ReleaseKey(VK_MENU);
    screen.TypeKey(VK_END);
    screen.RunUntilIdle();
    EXPECT_EQ(SendMessage(combo, CB_GETCURSEL, 0, 0), CB_ERR) << "the list is open";
    screen.TypeKey(VK_RETURN, L"\r");
    screen.RunUntilIdle();
    EXPECT_EQ(SendMessage(combo, CB_GETCURSEL, 0, 0), 3);
}

TEST_F(Controls, AListGoesToTheLineThatIsTyped)
{
    for (const auto& [text, line] : {std::pair(L"003", 2), {L"oo", 4}, {L"ooo", 3}, {L"oi", 3}}) {
        const HWND list = Make(L"ListBox", 7, {0, 0, 100, 200}, LBS_HASSTRINGS);
        for (const wchar_t* item : {L"001.png", L"002.png", L"003.png", L"Oil", L"Ochre"})
            SendMessage(list, LB_ADDSTRING, 0, LPARAM(item));
        SetFocus(list);
        screen.TypeText(text);
        screen.RunUntilIdle();
        EXPECT_EQ(SendMessage(list, LB_GETCURSEL, 0, 0), line) << wide_to_utf8(text);
        DestroyWindow(list);
    }
}

TEST_F(Controls, ASliderReportsEveryStepAndTheEnd)
{
    const HWND slider = Make(L"msctls_trackbar32", 6, {0, 0, 212, 20});
    SendMessage(slider, TBM_SETRANGEMAX, false, 200);
    screen.Drag({6, 10}, {106, 10}, 2);
    screen.RunUntilIdle();
    EXPECT_EQ(SendMessage(slider, TBM_GETPOS, 0, 0), 100);
    EXPECT_THAT(heard, ElementsAre(Report{-1, TB_THUMBTRACK}, Report{-1, TB_THUMBTRACK}, Report{-1, TB_THUMBPOSITION},
                                   Report{-1, TB_ENDTRACK}));
}

TEST_F(Controls, AClickOnASlidersKnobChangesNothing)
{
    const HWND slider = Make(L"msctls_trackbar32", 6, {0, 0, 212, 20});
    SendMessage(slider, TBM_SETRANGEMAX, false, 2000);
    SendMessage(slider, TBM_SETPOS, true, 1003);
    for (const auto& [end, position] : {std::pair(103, 1003), std::pair(206, 2000), std::pair(0, 0)}) {
        SendMessage(slider, TBM_SETPOS, true, 1003);
        screen.Drag({103, 10}, {end, 10}, 1);
        screen.RunUntilIdle();
        EXPECT_EQ(SendMessage(slider, TBM_GETPOS, 0, 0), position);
    }
}

TEST_F(Controls, AHandThatTremblesOnTheOuterHalfOfAKnobAtAnEndChangesNothing)
{
    const HWND slider = Make(L"msctls_trackbar32", 6, {0, 0, 212, 20});
    SendMessage(slider, TBM_SETRANGEMAX, false, 2000);
    for (const auto& [end, press, inwards] : {std::tuple(2000, 210, -1), {0, 2, 1}}) {
        SendMessage(slider, TBM_SETPOS, true, end);
        screen.MoveMouse(press, 10);
        screen.PressButton(VK_LBUTTON);
        screen.RunUntilIdle();
        screen.Advance(300);
        screen.MoveMouse(press + inwards, 10);
        screen.RunUntilIdle();
        EXPECT_EQ(SendMessage(slider, TBM_GETPOS, 0, 0), end);
        screen.ReleaseButton(VK_LBUTTON);
        screen.RunUntilIdle();
    }
}

TEST_F(Controls, AHeldArrowOfAScrollBarRepeats)
{
    const HWND bar = Make(L"SCROLLBAR", 8, {0, 0, 200, 15});
    ScrollInfo range;
    range.max = 50;
    SetScrollInfo(bar, SB_CTL, &range, true);
    screen.MoveMouse(195, 7);
    screen.PressButton(VK_LBUTTON);
    SetTimer(parent, 1, 1000, [](HWND window, UINT, uintptr_t id, uint32_t) {
        KillTimer(window, id);
        ReleaseCapture();
    });
    screen.RunUntilIdle();
    const auto lines = std::count(heard.begin(), heard.end(), Report{-1, SB_LINEDOWN});
    EXPECT_GT(lines, 5);
    EXPECT_LT(lines, 30);
    EXPECT_EQ(heard.back(), (Report{-1, SB_ENDSCROLL}));
}

TEST_F(Controls, ATipAppearsWhereTheMouseRests)
{
    const HWND button = Make(L"Button", 1, {0, 0, 50, 20});
    const HWND tip = CreateWindowExW(WS_EX_TOPMOST, L"tooltips_class32", L"", WS_POPUP, CW_USEDEFAULT, 0, 0, 0, button,
                                     0, nullptr, nullptr);
    TOOLINFO tool;
    tool.flags = TTF_IDISHWND | TTF_SUBCLASS;
    tool.window = button;
    tool.id = uintptr_t(button);
    tool.text = L"Presses";
    SendMessage(tip, TTM_ADDTOOLW, 0, LPARAM(&tool));
    SendMessage(tip, TTM_SETDELAYTIME, TTDT_INITIAL, 300);
    screen.MoveMouse(10, 10);
    screen.RunUntilIdle();
    screen.Advance(200);
    screen.MoveMouse(11, 9); // no hand keeps still
    screen.RunUntilIdle();
    screen.Advance(99);
    screen.RunUntilIdle();
    EXPECT_FALSE(IsWindowVisible(tip));
    screen.Advance(1);
    screen.RunUntilIdle();
    EXPECT_TRUE(IsWindowVisible(tip));
    RECT place;
    GetWindowRect(tip, &place);
    const auto pixels = [&] {
        std::vector<uint32_t> seen;
        for (int y = place.top; y < place.bottom; ++y)
            for (int x = place.left; x < place.right; ++x)
                seen.push_back(screen.Pixel(x, y));
        return seen;
    };
    const std::vector<uint32_t> before = pixels();
    tool.text = L"sesserP"; // as wide
    SendMessage(tip, TTM_UPDATETIPTEXTW, 0, LPARAM(&tool));
    screen.RunUntilIdle();
    EXPECT_NE(pixels(), before);
    screen.Click(10, 10);
    screen.RunUntilIdle();
    EXPECT_FALSE(IsWindowVisible(tip));

    for (const int x : {90, 10}) {
        screen.MoveMouse(x, 10);
        screen.RunUntilIdle();
    }
    screen.Advance(300);
    screen.RunUntilIdle();
    screen.TypeKey(VK_SHIFT);
    screen.RunUntilIdle();
    EXPECT_TRUE(IsWindowVisible(tip));
    screen.TypeKey(VK_DOWN);
    screen.RunUntilIdle();
    EXPECT_FALSE(IsWindowVisible(tip));
}

TEST_F(Controls, TheKeyboardGoesRoundADialog)
{
    const HWND first = Make(L"Edit", 10, {0, 0, 90, 20});
    Make(L"Static", 11, {0, 20, 90, 40}, 0, L"&Height");
    const HWND second = Make(L"Edit", 12, {0, 40, 90, 60});
    Make(L"Button", IDOK, {0, 60, 90, 80}, BS_DEFPUSHBUTTON, L"OK");
    const HWND cancel = Make(L"Button", IDCANCEL, {0, 80, 90, 100});
    SetWindowLong(GetDlgItem(parent, 11), GWL_STYLE, WS_CHILD);
    SetFocus(first);
    screen.TypeKey(VK_TAB, L"\t");
    RunAsDialog();
    EXPECT_EQ(GetFocus(), second);
    screen.PressKey(VK_SHIFT);
    screen.TypeKey(VK_TAB, L"\t");
    screen.TypeKey(VK_TAB, L"\t");
    screen.ReleaseKey(VK_SHIFT);
    RunAsDialog();
    EXPECT_EQ(GetFocus(), cancel);

    SetFocus(first);
    screen.PressKey(VK_MENU);
    screen.TypeKey('H', L"h");
    screen.ReleaseKey(VK_MENU);
    RunAsDialog();
    EXPECT_EQ(GetFocus(), second);

    heard.clear();
    screen.TypeKey(VK_RETURN, L"\r");
    screen.TypeKey(VK_ESCAPE);
    RunAsDialog();
    EXPECT_THAT(heard, ElementsAre(Report{IDOK, BN_CLICKED}, Report{IDCANCEL, 0}));
}

TEST_F(Controls, AControlInATransparentHostSurvivesItsParentsPainting)
{
    SetWindowLong(parent, GWL_STYLE, GetWindowLong(parent, GWL_STYLE) | WS_CLIPCHILDREN);
    const HWND host = CreateWindowExW(WS_EX_CONTROLPARENT | WS_EX_TRANSPARENT, L"Static", L"", WS_CHILD | WS_VISIBLE,
                                      10, 10, 100, 40, parent, 0, nullptr, nullptr);
    CreateWindowExW(0, L"Button", L"", WS_CHILD | WS_VISIBLE | BS_DEFPUSHBUTTON, 0, 0, 50, 20, host, 99, nullptr,
                    nullptr);
    screen.RunUntilIdle();
    const uint32_t button = screen.Pixel(20, 20);
    ASSERT_NE(button, screen.Pixel(80, 20));
    InvalidateRect(parent, nullptr, true);
    screen.RunUntilIdle();
    EXPECT_EQ(screen.Pixel(20, 20), button);
}

TEST_F(Controls, AMessageBoxIsAnsweredByKeysAndKeepsOthersOut)
{
    Make(L"button", 7, {10, 10, 90, 30});
    screen.Click(20, 20);
    screen.TypeKey(VK_RETURN, L"\r");
    EXPECT_EQ(MessageBoxW(parent, L"Save?", L"", MB_YESNOCANCEL | MB_ICONQUESTION), IDYES);
    EXPECT_THAT(heard, ElementsAre()) << "the button below must not hear of the press";

    screen.TypeKey(VK_ESCAPE);
    EXPECT_EQ(MessageBoxW(parent, L"Save?", L"", MB_YESNOCANCEL), IDCANCEL);
    screen.TypeKey(VK_ESCAPE);
    EXPECT_EQ(MessageBoxW(parent, L"Saved.", L"", MB_OK), IDOK);
    screen.PressKey(VK_MENU);
    screen.TypeKey('N', L"n");
    screen.ReleaseKey(VK_MENU);
    EXPECT_EQ(MessageBoxW(parent, L"Save?", L"", MB_YESNO), IDNO);
    screen.TypeKey('N', L"n");
    EXPECT_EQ(MessageBoxW(parent, L"Save?", L"", MB_YESNO), IDNO) << "without Alt too, where nobody types";
    screen.PressKey(VK_CONTROL);
    screen.TypeKey('N', L"n");
    screen.ReleaseKey(VK_CONTROL);
    screen.TypeKey(VK_ESCAPE);
    EXPECT_EQ(MessageBoxW(parent, L"Save?", L"", MB_YESNOCANCEL), IDCANCEL) << "a shortcut is no answer";

    queue_answer(Question::Alert, {IDNO, {}});
    EXPECT_EQ(MessageBoxW(parent, L"Replace it?", L"", MB_YESNO), IDNO);
    screen.TypeKey(VK_ESCAPE);
    EXPECT_EQ(MessageBoxW(parent, L"Replace it?", L"", MB_YESNO), IDNO);
    EXPECT_EQ(asked_questions().back(), L"Replace it?");
}

TEST_F(Controls, AMessageLongerThanTheScreenIsScrolledAndItsButtonsStayInSight)
{
    std::wstring text;
    for (int i = 0; i < 200; ++i)
        text += L"One more file is missing.\n";
    RECT box{};
    screen.WhenWaiting([&, asked = false]() mutable {
        GetWindowRect(FindWindowExA(nullptr, nullptr, "PlatformDialog", nullptr), &box);
        screen.TypeKey(VK_ESCAPE);
        return !std::exchange(asked, true);
    });
    EXPECT_EQ(MessageBoxW(parent, text, L"", MB_OKCANCEL), IDCANCEL);
    EXPECT_GT(box.bottom, 200);
    EXPECT_LE(box.bottom, 300);
}
