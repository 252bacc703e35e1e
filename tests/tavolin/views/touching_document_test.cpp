#include "tests/tavolin/views/document_window_fixture.h"

#include "tavolin/views/view_gestures.h"
#include "tavolin/views/view_rotation.h"
#include "tavolin/views/view_zoom.h"

#include <numbers>

struct TouchingDocument : DocumentOnScreen {
    bool is_busy = false; // and sees what the fingers did only when they have gone

    // Both fingers go straight from their first places to their last.
    void Move(POINT from_a, POINT from_b, POINT to_a, POINT to_b)
    {
        constexpr int steps = 20;
        const auto between = [](POINT from, POINT to, int step) {
            return POINT{from.x + (to.x - from.x) * step / steps, from.y + (to.y - from.y) * step / steps};
        };
        for (int step = 0; step <= steps; ++step) {
            const POINT a = between(from_a, to_a, step), b = between(from_b, to_b, step);
            screen.Touch(1, a.x, a.y);
            screen.Touch(2, b.x, b.y);
            if (!is_busy)
                screen.RunUntilIdle();
        }
        screen.LiftFinger(1);
        screen.LiftFinger(2);
        if (is_busy)
            screen.LetWait();
        screen.RunUntilIdle();
    }
};

TEST_F(TouchingDocument, OneFingerPaints)
{
    const POINT from = OnScreen(100, 150), to = OnScreen(500, 150);
    screen.Touch(1, from.x, from.y);
    for (int x = from.x + 10; x <= to.x; x += 10)
        screen.Touch(1, x, from.y);
    screen.LiftFinger(1);
    screen.RunUntilIdle();
    for (int h = 105; h < 495; h += 10)
        EXPECT_LT(Pixel(h, 150), 0x080808u) << h;
}

TEST_F(TouchingDocument, TwoFingersMoveTheViewAndPaintNothing)
{
    set_view_scale(4 * 0x10000, Area());
    const Fixed zoom = View().zoom;
    const POINT a = {300, 300}, b = {500, 300}, before = OnScreen(300, 150);
    Move(a, b, {a.x + 100, a.y - 60}, {b.x + 100, b.y - 60});
    EXPECT_NEAR(OnScreen(300, 150).x, before.x + 100, 12);
    EXPECT_NEAR(OnScreen(300, 150).y, before.y - 60, 12);
    EXPECT_EQ(View().zoom, zoom);

    Move(a, b, {a.x - 100, a.y}, {b.x + 100, b.y});
    EXPECT_GT(View().zoom, zoom);
    EXPECT_EQ(View().rotation, 0);

    Move(a, b, {400, 400}, {400, 200});
    EXPECT_NEAR(View().rotation / 65536.0, std::numbers::pi / 2, 0.15);
    EXPECT_TRUE(document->history.undo.empty());
}

TEST_F(TouchingDocument, WhatTwoFingersHoldStaysBelowThem)
{
    set_view_scale(0x10000, Area());
    const POINT a = OnScreen(200, 100), b = OnScreen(300, 100);
    Move(a, b, {a.x - 50, a.y}, {b.x + 50, b.y});
    EXPECT_NEAR(View().zoom / 65536.0, 2, 0.02);
    EXPECT_NEAR(OnScreen(200, 100).x, a.x - 50, 2);
    EXPECT_NEAR(OnScreen(300, 100).x, b.x + 50, 2);
}

TEST_F(TouchingDocument, TwoFingersLeaveTheSameViewWhenTheProgramWasBusy)
{
    const POINT a = OnScreen(200, 100), b = OnScreen(300, 100);
    POINT patient = {};
    for (const bool busy : {false, true}) {
        is_busy = busy;
        set_view_rotation(Area(), 0);
        set_view_scale(0x10000, Area());
        center_view_on_picture(Area());
        Move(a, b, {a.x + 100, a.y + 60}, {b.x + 150, b.y - 60}); // they push, spread and turn it
        if (!busy)
            patient = OnScreen(200, 100);
    }
    EXPECT_NEAR(OnScreen(200, 100).x, patient.x, 3);
    EXPECT_NEAR(OnScreen(200, 100).y, patient.y, 3);
}

TEST(RotationByFingers, SettlesUpright)
{
    constexpr double degree = std::numbers::pi / 180;
    EXPECT_EQ(rotation_by_fingers(0, 3 * degree), 0);
    EXPECT_EQ(rotation_by_fingers(0, -3 * degree), 0);
    EXPECT_NEAR(rotation_by_fingers(0, 6 * degree), 6 * degree, 1e-9);
    EXPECT_NEAR(rotation_by_fingers(350 * degree, 30 * degree), 20 * degree, 1e-9);
}
