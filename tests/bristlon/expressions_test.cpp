#include "tests/bristlon/small_host.h"

#include "bristlon/engine/expressions.h"

using namespace bristlon;

namespace
{

constexpr Fixed one = 0x10000;

class ExpressionTest : public testing::Test
{
protected:
    Fixed Value(ExpressionSource source, bool inverted = false) { return eval_expression({source, inverted}, state); }

    SmallHost host{50, 50};
    BrushSavePnt point;
    BrushTrackingState state = {&point};
};

} // namespace

TEST_F(ExpressionTest, FollowsThePen)
{
    point.pressure = 0x4000;
    point.tilt = -5;
    point.wheel = 3 * one;
    EXPECT_EQ(Value(ExpressionSource::Pressure), 0x4000);
    EXPECT_EQ(Value(ExpressionSource::Pressure, true), 0xC000);
    EXPECT_EQ(Value(ExpressionSource::Tilt), 0);
    EXPECT_EQ(Value(ExpressionSource::Wheel), one);
    EXPECT_EQ(Value(ExpressionSource::Sequential), one);
}

TEST_F(ExpressionTest, MatchesTheDirectionOfTheStroke)
{
    EXPECT_EQ(Value(ExpressionSource::Angle), 0); // no movement yet
    state.step_x = one;
    EXPECT_NEAR(Value(ExpressionSource::Angle), one, 2);
    state = {&point, 0, 0, one};
    EXPECT_NEAR(Value(ExpressionSource::Angle), 0, 2);
}

TEST_F(ExpressionTest, VelocityChangesByAndBy)
{
    BrushVariant brush = SmallHost::PlainBrush();
    brush.velocity_bias = 1;
    host.Use(brush);
    reset_velocity();
    state.distance = 100 * one; // as fast as it gets
    EXPECT_EQ(Value(ExpressionSource::Velocity), one - 1024);
    EXPECT_EQ(Value(ExpressionSource::Velocity), one - 2048);
}

TEST(Stroke, SpacesItsDabsEvenlyAcrossPoints)
{
    SmallHost host(400, 100);
    BrushVariant brush = SmallHost::PlainBrush();
    brush.advance = 1; // 10 pixels
    host.Use(brush);
    host.Stroke({SmallHost::At(50, 50), SmallHost::At(54, 50), SmallHost::At(73, 50), SmallHost::At(100, 50)});
    std::vector<int> places;
    for (const Rect& rect : host.painted)
        places.push_back((rect.left + rect.right) / 2);
    EXPECT_THAT(places, testing::ElementsAre(50, 60, 70, 80, 90, 100));
}
