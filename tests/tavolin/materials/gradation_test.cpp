#include <gtest/gtest.h>

#include "tavolin/materials/gradation_layout.h"
#include "tavolin/materials/gradient_edit.h"

#include <functional>

namespace
{

constexpr Fixed one = 0x10000, half = one / 2;
constexpr uint32_t black = 0, white = 0xFFFFFF, red = 0xFF0000, blue = 0x0000FF;

Gradation between(uint32_t from, uint32_t to)
{
    Gradation gradation;
    gradation.points = {{0, from, 0}, {one, to, 0}};
    gradation.segments = {{}};
    return gradation;
}

// How light the pixels of a row are, or of a column.
std::vector<int> lightness_along(const Gradation& gradation, const Rect& area, Point centre, bool down)
{
    GradationRamp ramp;
    fill_gradation_ramp(gradation, ramp);
    GradationLayout layout(gradation, centre);
    layout.IncludeCorners(area);
    std::vector<int> lightness;
    for (int i = 0; i < 100; i += 33) {
        uint32_t pixel = 0;
        layout.GetRun(ramp, area.top + (down ? i : 0), area.left + (down ? 0 : i), 1, &pixel);
        lightness.push_back(int(pixel & 0xFF));
    }
    return lightness;
}

} // namespace

TEST(GradationLayout, SmoothsTheEdgeWhereTheLastColourMeetsTheFirst)
{
    for (const GradationType type : {GradationType::Circular, GradationType::Spiral}) {
        Gradation gradation = between(black, white);
        gradation.type = type;
        gradation.angle = one / 10; // the edge crosses rows at a flat angle
        gradation.spirality = one;
        GradationRamp ramp;
        fill_gradation_ramp(gradation, ramp);
        GradationLayout layout(gradation, {100, 100});
        layout.IncludeCorners({0, 0, 200, 200});
        int between_them = 0;
        for (int h = 110; h < 190; ++h)
            for (int v = 0; v < 200; ++v) {
                uint32_t pixel = 0;
                layout.GetRun(ramp, v, h, 1, &pixel);
                const int light = int(pixel & 0xFF);
                uint32_t above = 0, below = 0;
                layout.GetRun(ramp, v - 1, h, 1, &above);
                layout.GetRun(ramp, v + 1, h, 1, &below);
                between_them += std::abs(int(above & 0xFF) - int(below & 0xFF)) > 150 && light > 60 && light < 195;
            }
        EXPECT_GT(between_them, 10) << int(type);
    }
}

TEST(Gradation, GivesItsColoursInEveryOrder)
{
    const struct {
        GradationOrder order;
        std::vector<uint32_t> colours; // at the start, a quarter, the middle, the end
    } cases[] = {{GradationOrder::Normal, {black, 0x3F3F3F, 0x7F7F7F, white}},
                 {GradationOrder::Mirror, {black, 0x7F7F7F, white, black}},
                 {GradationOrder::Repeat, {black, 0x7F7F7F, black, white}},
                 {GradationOrder::Reverse, {white, 0xBFBFBF, 0x7F7F7F, black}},
                 {GradationOrder::ReverseMirror, {white, 0x7F7F7F, black, white}},
                 {GradationOrder::ReverseRepeat, {white, 0x7F7F7F, white, black}}};
    for (const auto& one_case : cases) {
        Gradation gradation = between(black, white);
        gradation.order = one_case.order;
        const Fixed places[] = {0, one / 4, half, one};
        for (size_t i = 0; i < 4; ++i)
            EXPECT_NEAR(gradation.ColourAt(places[i]) & 0xFF, one_case.colours[i] & 0xFF, 1)
                << int(one_case.order) << " at " << i;
    }
}

TEST(Gradation, BlendsBySlopesAndHues)
{
    Gradation soft = between(black, white);
    soft.segments[0].linear = false;
    EXPECT_NEAR(soft.ColourAt(one / 4) & 0xFF, 40, 1) << "flat at both ends";

    Gradation hues = between(blue, red);
    hues.segments[0].blend = GradationBlend::HueIncreasing;
    EXPECT_EQ(hues.ColourAt(half) & 0x00FF00, 0u) << "through magenta";
    EXPECT_GT(hues.ColourAt(half) & 0xFF, 0xE0u);
    hues.segments[0].blend = GradationBlend::HueDecreasing;
    EXPECT_GT(hues.ColourAt(half) & 0x00FF00, 0xE000u) << "through green";
}

TEST(Gradation, ComesBackFromItsRecordAndRefusesWhatItDoesNotHold)
{
    Gradation points = between(red, blue);
    points.points.insert(points.points.begin() + 1, {half, white, one});
    points.segments.push_back({GradationBlend::HueDecreasing, false, 0x4000});
    points.type = GradationType::Spiral;
    points.angle = one;
    const std::vector<uint8_t> record = write_gradation(points);
    const std::optional<Gradation> back = read_gradation(record);
    ASSERT_TRUE(back);
    EXPECT_EQ(back->points, points.points);
    EXPECT_EQ(back->segments, points.segments);
    EXPECT_EQ(write_gradation(*back), record);
    EXPECT_FALSE(read_gradation(std::span(record).first(record.size() - 1)));

    const struct {
        size_t place;
        uint8_t value;
        const char* what;
    } damages[] = {{1, 7, "an unknown version"}, {5, 25, "more points than there may be"}, {5, 0, "none"}};
    for (const auto& damage : damages) {
        std::vector<uint8_t> damaged = record;
        damaged[damage.place] = damage.value;
        EXPECT_FALSE(read_gradation(damaged)) << damage.what;
    }
}

TEST(Gradation, RunsOnceOverWhatItFills)
{
    const Rect area = {200, 300, 300, 400};
    Gradation gradation = between(black, white);
    EXPECT_EQ(lightness_along(gradation, area, {}, false), (std::vector{0, 84, 168, 252}));
    gradation.angle = Gradation::full_turn / 4; // upwards
    EXPECT_EQ(lightness_along(gradation, area, {}, true), (std::vector{255, 171, 87, 2}));

    gradation.type = GradationType::Radial;
    gradation.angle = 0;
    const std::vector<int> from_corner = lightness_along(gradation, area, {200, 300}, false);
    EXPECT_EQ(from_corner.front(), 0);
    EXPECT_NEAR(from_corner.back(), 255 * 99 / 141.4, 2) << "the opposite corner has the last colour";
}

TEST(GradientEdit, KeepsPointsInOrderWhileTheyMove)
{
    GradientEdit edit(between(black, white));
    ASSERT_TRUE(edit.AddPoint(one / 4, red));
    ASSERT_TRUE(edit.AddPoint(half));
    EXPECT_EQ(edit.Result().points[2].colour & 0xFF, 0x55u) << "as it was there";
    edit.SelectPoint(1);
    edit.MovePoint(one * 3 / 4);
    EXPECT_EQ(edit.SelectedPoint(), 2);
    EXPECT_EQ(edit.Result().points[2].colour, red);
    edit.DeletePoint();
    EXPECT_EQ(edit.PointCount(), 3);
    EXPECT_EQ(edit.Result().segments.size(), 2u);

    edit.SelectPoint(0);
    edit.MovePoint(half);
    edit.DeletePoint();
    EXPECT_EQ(edit.Result().points[0].position, 0) << "the ends stay";
    EXPECT_FALSE(edit.AddPoint(0));
    for (int i = 1; edit.PointCount() < int(Gradation::most_points); ++i)
        ASSERT_TRUE(edit.AddPoint(i * 100));
    EXPECT_FALSE(edit.AddPoint(one * 7 / 8)) << "there is no room for more";
}

TEST(GradientEdit, MakesPointsOfCapturedColours)
{
    Gradation captured;
    for (uint32_t i = 0; i < 256; ++i)
        captured.colours.push_back(i < 128 ? i * 0x010101 : i * 0x010000);
    const GradientEdit edit(captured);
    EXPECT_LE(edit.PointCount(), 4) << "no more than it takes";
    for (const Fixed place : {one / 8, one / 3, one * 5 / 6})
        EXPECT_NEAR(edit.Result().ColourAt(place) & 0xFF, captured.ColourAt(place) & 0xFF, 2);
}
