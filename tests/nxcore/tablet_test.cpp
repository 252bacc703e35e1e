#include "nxcore/tablet/tablet.h"
#include "platform/screen/back_end.h"
#include "platform/screen/clock.h"
#include "platform/screen/memory_screen.h"

namespace
{

class Tablet : public testing::Test
{
protected:
    void Pen(uint32_t time, double x, bool down, float tilt_x = 0, float tilt_y = 0, uint32_t pen = 7)
    {
        PenSample sample;
        sample.time = time;
        sample.x = x;
        sample.y = 20;
        sample.pressure = 0.25f;
        sample.tilt_x = tilt_x;
        sample.tilt_y = tilt_y;
        sample.values = PEN_PRESSURE | PEN_TILT;
        sample.device = PenDevice::Pen;
        sample.pen = pen;
        sample.down = down;
        sample.buttons = down;
        sample.near = true;
        screen.Pen(sample);
    }

    void Mouse(uint32_t time, double x, bool down)
    {
        PenSample sample;
        sample.time = time;
        sample.x = x;
        sample.down = down;
        sample.buttons = down;
        screen.Pen(sample);
    }

    std::vector<double> Places(double last)
    {
        std::vector<double> places;
        for (TNxScaledTabletPacket packet; tablet->ReadScaledPacket(packet);) {
            places.push_back(packet.x);
            if (packet.x == last)
                break;
        }
        return places;
    }

    MemoryScreen screen;
    std::unique_ptr<TNxTablet> tablet = TNxTablet::Create(250, 100);
    TNxScaledTabletPacket packet;
};

TEST_F(Tablet, HandsOutWhatThePenDid)
{
    Pen(10, 100.5, true, 45, 0);
    ASSERT_TRUE(tablet->ReadScaledPacket(packet));
    EXPECT_EQ(packet.kind, TNxSampleKind::Tablet);
    EXPECT_TRUE(packet.down);
    EXPECT_EQ(packet.x, 100.5);
    EXPECT_EQ(packet.pressure, 0.25);
    EXPECT_EQ(packet.tangentPressure, 0);
    EXPECT_NEAR(packet.tilt, 0.5, 1e-6);
    EXPECT_NEAR(packet.tiltDirection, 0, 1e-6);
    Pen(20, 100, true, 0, -30);
    ASSERT_TRUE(tablet->ReadScaledPacket(packet));
    EXPECT_NEAR(packet.tiltDirection, 0.25, 1e-6) << "away from the user";
}

TEST_F(Tablet, TheMouseHasFullPressure)
{
    screen.MoveMouse(30, 40);
    ASSERT_TRUE(tablet->ReadScaledPacket(packet));
    EXPECT_EQ(packet.kind, TNxSampleKind::Mouse);
    EXPECT_EQ(packet.x, 30);
    EXPECT_EQ(packet.pressure, 1);
}

TEST_F(Tablet, KeepsToItsRateWithAMouseButNotAtTheEndsOfAStroke)
{
    for (uint32_t time = 1; time <= 20; time++)
        Mouse(time, time, time > 2 && time < 20);
    const std::vector<double> places = Places(20);
    EXPECT_LE(places.size(), 8u);
    EXPECT_THAT(places, testing::Contains(3)) << "the first down";
    EXPECT_EQ(places.back(), 20);
}

TEST_F(Tablet, TakesAllThatAPenSendsAtOnce)
{
    for (uint32_t place = 1; place <= 7; place++)
        Pen(30, place, true);
    EXPECT_THAT(Places(7), testing::ElementsAre(1, 2, 3, 4, 5, 6, 7));
}

TEST_F(Tablet, ARestingPenGoesOnPainting)
{
    const uint32_t now = uint32_t(clock_milliseconds());
    Pen(now, 5, true);
    ASSERT_TRUE(tablet->ReadScaledPacket(packet));
    EXPECT_FALSE(tablet->ReadScaledPacket(packet));
    screen.Advance(10);
    ASSERT_TRUE(tablet->ReadScaledPacket(packet));
    EXPECT_EQ(packet.time, now + 10);
    EXPECT_EQ(packet.x, 5);
}

TEST_F(Tablet, FindsWhereAStrokeBegan)
{
    Pen(10, 1, false);
    Pen(20, 50, true);
    Pen(30, 60, true);
    EXPECT_TRUE(tablet->FindSample(20, 51, 20));
    ASSERT_TRUE(tablet->ReadScaledPacket(packet));
    EXPECT_EQ(packet.x, 50);
    Pen(40, 70, false);
    EXPECT_FALSE(tablet->FindSample(40, 500, 20));
}

TEST_F(Tablet, AStrokeAfterALongPauseKeepsItsBeginning)
{
    for (uint32_t time = 10; time < 2000; time += 10)
        Pen(time, 1, false);
    for (uint32_t step = 0; step < 5; step++)
        Pen(2000 + 10 * step, 50 + 10 * step, true);
    while (latest_pen_sample().x < 90) // all of it has come before the program looks
        fetch_screen_input();
    EXPECT_TRUE(tablet->FindSample(2000, 50, 20));
    ASSERT_TRUE(tablet->ReadScaledPacket(packet));
    EXPECT_EQ(packet.x, 50);
}

TEST_F(Tablet, AStrokeWhoseBeginningIsUnknownStartsAtThePen)
{
    const uint32_t now = uint32_t(clock_milliseconds());
    Pen(now, 1, false);
    ASSERT_TRUE(tablet->ReadScaledPacket(packet));
    Pen(now + 5, 50, true);
    EXPECT_TRUE(tablet->FindSample(now + 5, 500, 20));
    screen.Advance(20);
    ASSERT_TRUE(tablet->ReadScaledPacket(packet));
    EXPECT_TRUE(packet.down);
    EXPECT_EQ(packet.x, 50);
}

TEST_F(Tablet, TellsWhenAPenComesAndLeaves)
{
    TNxTabletEventData event;
    screen.MoveMouse(1, 1);
    ASSERT_TRUE(tablet->ReadScaledPacket(packet));
    tablet->ReadProximity(event);
    Pen(10, 1, false);
    ASSERT_TRUE(tablet->ReadScaledPacket(packet));
    ASSERT_TRUE(tablet->ReadProximity(event));
    EXPECT_EQ(event.proximity, TNxTabletEventData::kEntering);
    EXPECT_EQ(event.physicalId, 7u);
    EXPECT_FALSE(tablet->ReadProximity(event));
}

TEST_F(Tablet, TellsWhichPenPressedThoughAnotherHasComeSince)
{
    constexpr uint32_t eraser = 8;
    TNxTabletEventData event;
    Pen(10, 100, true, 0, 0, eraser);
    Pen(20, 200, false, 0, 0, eraser);
    Pen(30, 300, true);
    while (latest_pen_sample().x < 300)
        fetch_screen_input();
    ASSERT_TRUE(tablet->ReadProximity(event, 10, 100, 20));
    EXPECT_EQ(event.physicalId, eraser);
    EXPECT_TRUE(tablet->FindSample(10, 100, 20)) << "the stroke is still there";
    ASSERT_TRUE(tablet->ReadProximity(event, 30, 300, 20));
    EXPECT_EQ(event.physicalId, 7u);
}

} // namespace
