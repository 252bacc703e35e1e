#include "platform/screen/memory_screen.h"
#include "platform/screen/pen.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"

namespace
{
std::vector<Gesture>* gestures = nullptr;
std::vector<UINT>* buttons = nullptr;

LRESULT touched_procedure(HWND window, UINT message, WPARAM w, LPARAM l)
{
    if (message == WM_GESTURE && gestures)
        gestures->push_back(gesture_of(w, l));
    if ((message == WM_LBUTTONDOWN || message == WM_LBUTTONUP || message == WM_LBUTTONDBLCLK) && buttons)
        buttons->push_back(message);
    return DefWindowProc(window, message, w, l);
}

struct TouchScreen : testing::Test {
    MemoryScreen screen{800, 600};
    std::vector<Gesture> seen;
    std::vector<UINT> pressed;

    TouchScreen()
    {
        WindowClass description;
        description.name = L"Touched";
        description.procedure = touched_procedure;
        description.style = CS_DBLCLKS;
        RegisterClass(description);
        CreateWindowExW(0, L"Touched", L"", WS_POPUP | WS_VISIBLE, 0, 0, 800, 600, nullptr, 0, nullptr, nullptr);
        screen.RunUntilIdle();
        gestures = &seen;
        buttons = &pressed;
    }
    ~TouchScreen() override
    {
        gestures = nullptr;
        buttons = nullptr;
    }

    std::vector<Gesture> OfKind(GestureKind kind) const
    {
        std::vector<Gesture> found;
        std::ranges::copy_if(seen, std::back_inserter(found), [kind](const Gesture& g) { return g.kind == kind; });
        return found;
    }
};
} // namespace

TEST_F(TouchScreen, AFingerIsTheMouseAndLosesNothingOfItsWay)
{
    screen.SetPace(5);
    screen.Touch(7, 100, 100);
    for (int x = 101; x <= 140; ++x)
        screen.Touch(7, x, 100);
    screen.LiftFinger(7);
    screen.RunUntilIdle();
    EXPECT_THAT(pressed, testing::ElementsAre(WM_LBUTTONDOWN, WM_LBUTTONUP));
    PenSample sample;
    for (int x = 100; x <= 140; ++x) {
        ASSERT_TRUE(next_pen_sample(&sample));
        EXPECT_EQ(sample.x, x);
        EXPECT_TRUE(sample.down);
    }
}

TEST_F(TouchScreen, TwoTapsNearEachOtherAreADoubleClick)
{
    const auto move_over = [this](const std::vector<POINT>& places) {
        for (const POINT& place : places) {
            screen.Touch(1, place.x, place.y);
            screen.RunUntilIdle();
        }
        screen.LiftFinger(1);
        screen.RunUntilIdle();
    };
    move_over({{100, 100}});
    move_over({{112, 92}});
    EXPECT_THAT(pressed, testing::ElementsAre(WM_LBUTTONDOWN, WM_LBUTTONUP, WM_LBUTTONDBLCLK, WM_LBUTTONUP));
    pressed.clear();
    move_over({{300, 100}, {300, 200}, {300, 100}});
    move_over({{300, 100}});
    EXPECT_THAT(pressed, testing::ElementsAre(WM_LBUTTONDOWN, WM_LBUTTONUP, WM_LBUTTONDOWN, WM_LBUTTONUP))
        << "a finger that pushed something has not tapped";
}

TEST_F(TouchScreen, FingersLeaveAloneWhatTheMouseDrags)
{
    screen.SetPace(5);
    screen.MoveMouse(20, 20);
    screen.PressButton(VK_LBUTTON);
    screen.MoveMouse(30, 20);
    for (int x = 100; x <= 140; ++x)
        screen.Touch(7, x, 100);
    screen.MoveMouse(40, 20);
    screen.LiftFinger(7);
    screen.ReleaseButton(VK_LBUTTON);
    screen.RunUntilIdle();
    EXPECT_THAT(pressed, testing::ElementsAre(WM_LBUTTONDOWN, WM_LBUTTONUP));
    for (PenSample sample; next_pen_sample(&sample);)
        EXPECT_EQ(sample.y, 20);
}

TEST_F(TouchScreen, AFingerThatRestsPressesAfterAMoment)
{
    screen.Touch(1, 100, 100);
    screen.RunUntilIdle();
    EXPECT_TRUE(pressed.empty()) << "a second finger may follow";
    screen.Advance(100);
    screen.RunUntilIdle();
    EXPECT_THAT(pressed, testing::ElementsAre(WM_LBUTTONDOWN));
    screen.Touch(2, 300, 100);
    screen.Touch(2, 400, 300);
    screen.LiftFinger(2);
    screen.LiftFinger(1);
    screen.RunUntilIdle();
    EXPECT_THAT(pressed, testing::ElementsAre(WM_LBUTTONDOWN, WM_LBUTTONUP));
    EXPECT_TRUE(seen.empty()) << "a later finger is a hand that rests on the screen";
}

TEST_F(TouchScreen, WhatLiesThereBeforeThePenHasNoPartInItsStroke)
{
    const auto draw = [this](int y) {
        for (int x = 400; x <= 440; x += 4) {
            screen.Touch(1, 100, 500 + x % 3); // a hand never lies quite still
            screen.Pen({.x = double(x), .y = double(y), .device = PenDevice::Pen, .down = x < 440, .near = true});
        }
        screen.RunUntilIdle();
    };
    screen.Touch(1, 100, 500);
    draw(100);
    draw(120);
    EXPECT_THAT(pressed, testing::ElementsAre(WM_LBUTTONDOWN, WM_LBUTTONUP, WM_LBUTTONDOWN, WM_LBUTTONUP));
    for (PenSample sample; next_pen_sample(&sample);)
        EXPECT_GE(sample.x, 400);

    pressed.clear();
    screen.LiftFinger(1);
    screen.Touch(2, 100, 500);
    screen.RunUntilIdle();
    screen.Advance(900);
    screen.RunUntilIdle();
    EXPECT_TRUE(pressed.empty()) << "its pen may follow";
    screen.LiftFinger(2);
    screen.RunUntilIdle();
    EXPECT_THAT(pressed, testing::ElementsAre(WM_LBUTTONDOWN, WM_LBUTTONUP)) << "it was a finger";
}

TEST_F(TouchScreen, TwoFingersPushSpreadAndTurnWithoutPressing)
{
    const auto move_to = [this](POINT a, POINT b) {
        screen.Touch(1, a.x, a.y);
        screen.Touch(2, b.x, b.y);
        screen.RunUntilIdle();
    };
    move_to({300, 300}, {400, 300});
    move_to({340, 300}, {440, 300});
    move_to({345, 300}, {445, 300});
    const std::vector<Gesture> pushes = OfKind(GestureKind::Pan);
    ASSERT_FALSE(pushes.empty());
    EXPECT_TRUE(pushes.front().begins);
    EXPECT_EQ(pushes.back().place.x, 395);

    move_to({300, 300}, {500, 300});
    EXPECT_EQ(OfKind(GestureKind::Zoom).back().amount, 200);

    move_to({400, 400}, {400, 200});
    move_to({500, 300}, {300, 300});
    const Gesture turn = OfKind(GestureKind::Turn).back();
    EXPECT_FALSE(turn.begins);
    EXPECT_GT(turn.amount, 0x10000) << "counter-clockwise";

    screen.LiftFinger(2);
    move_to({600, 500}, {10, 10});
    screen.LiftFinger(2);
    screen.LiftFinger(1);
    screen.Advance(200);
    screen.RunUntilIdle();
    EXPECT_TRUE(pressed.empty());
}
