#include "tavolin/text/baseline_curve.h"

#include "tavolin/base/toolbox/record_fields.h"

#include <gtest/gtest.h>

namespace
{

void expect_near(PlanePoint place, PlanePoint expected, double tolerance = 1e-3)
{
    EXPECT_NEAR(place.x, expected.x, tolerance);
    EXPECT_NEAR(place.y, expected.y, tolerance);
}

TEST(BaselineCurve, CarriesLettersAlongAndBeyondItsEnds)
{
    DTCurveTransformation down;
    down.DeleteCurvePoint(1);
    down.InsertCurvePoint({0, 100}, 1);
    down.SetCurveMode(CurveMode::Turning);
    expect_near(down.CurvePointAt({51, -5}, {51, 0}), {5, 50});
    expect_near(down.CurvePointAt({53, 0}, {51, 0}), {0, 52});
    expect_near(down.CurvePointAt({151, 0}, {151, 0}), {0, 150});
    expect_near(down.CurvePointAt({-9, 0}, {-9, 0}), {0, -10});
    down.SetCurveMode(CurveMode::Upright);
    expect_near(down.CurvePointAt({51, -5}, {0, 0}), {0, 45});
}

TEST(BaselineCurve, LeavesStraightTextsInPlace)
{
    DTCurveTransformation curve;
    curve.TranslateCurve({10, 20});
    expect_near(curve.CurvePointAt({3, 4}, {100, 100}), {13, 24});
}

TEST(BaselineCurve, KeepsItsShapeWhenPointsComeOnIt)
{
    DTCurveTransformation curve;
    curve.SetCurveMode(CurveMode::Turning);
    const PlanePoint before = curve.CurvePointAt({120, 0}, {120, 0});
    const int added = curve.InsertCurvePoint({100, -52.5}, 2);
    EXPECT_EQ(added, 1);
    EXPECT_EQ(curve.Nodes().size(), 2u);
    expect_near(curve.CurvePointAt({120, 0}, {120, 0}), before, 0.5);
    EXPECT_EQ(curve.InsertCurvePoint(curve.Nodes()[0].end, 2), -1) << "there is a handle";
}

TEST(BaselineCurve, IsDividedByClicksOnBothSidesOfItsBends)
{
    for (double x = 20; x <= 180; x += 0.5)
        for (const double above : {-3.0, 0.0, 3.0}) {
            DTCurveTransformation curve;
            curve.SetCurveMode(CurveMode::Turning);
            const PlanePoint on_it = curve.CurvePointAt({x, 0}, {x, 0}), end = curve.Nodes().back().end;
            EXPECT_EQ(curve.InsertCurvePoint(on_it + PlanePoint{0, above}, 2), 1) << x << ", " << above;
            expect_near(curve.Nodes().front().end, on_it, 3); // below the pointer
            expect_near(curve.Nodes().back().end, end);
        }
    DTCurveTransformation curve;
    curve.SetCurveMode(CurveMode::Turning);
    EXPECT_EQ(curve.InsertCurvePoint({203, 3}, 2), 2) << "it goes on";
}

TEST(BaselineCurve, SurvivesPiecesWithoutLength)
{
    DTCurveTransformation curve;
    curve.MoveHandleTo(1, {0, 0}, {});
    curve.SelectCurveNode(1);
    for (const int control : {2, 3})
        curve.MoveHandleTo(control, {0, 0}, {});
    curve.SelectCurveNode(0);
    curve.MoveHandleTo(3, {0, 0}, {});
    curve.SetCurveMode(CurveMode::Turning);
    const PlanePoint place = curve.CurvePointAt({30, 0}, {30, 0});
    EXPECT_TRUE(std::isfinite(place.x) && std::isfinite(place.y));
}

TEST(BaselineCurve, IsStoredWithoutItsTurn)
{
    DTCurveTransformation curve;
    curve.RotateCurve(1);
    curve.SetCurveCentering(0.5f);
    curve.TranslateCurve({300, 200});
    BigEndianWriter writer;
    curve.WriteCurveRecord(writer);
    EXPECT_EQ(writer.bytes().size(), curve.CurveRecordSize());
    BigEndianReader fields(writer.bytes());
    EXPECT_EQ(fields.Get<uint32_t>(), 1u);
    EXPECT_EQ(fields.GetFloat(), 1);
    EXPECT_EQ(fields.GetFloat(), 0.5f);
    EXPECT_NEAR(fields.GetFloat(), 70, 1e-3);
    EXPECT_NEAR(fields.GetFloat(), -70, 1e-3);

    DTCurveTransformation read;
    BigEndianReader reader(writer.bytes());
    ASSERT_TRUE(read.ReadCurveRecord(reader));
    read.TranslateCurve({300, 200});
    expect_near(read.Nodes()[0].end, curve.Nodes()[0].end);
    read.RotateCurve(-1.1);
    EXPECT_NEAR(read.Angle(), 6.1831855, 1e-5);
}

} // namespace
