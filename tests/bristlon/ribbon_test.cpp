#include "tests/bristlon/test_strokes.h"

#include <cmath>
#include <gtest/gtest.h>
#include <random>
#include <utility>

TEST(Ribbon, PaintsEveryPixelOfABendOnce)
{
    SmallHost host(300, 300);
    BrushVariant brush = brush_of(DabType::Rendered, 15);
    brush.profile = DabProfile::Trapezoid;
    brush.opacity = 0.5f;
    host.Use(brush);
    std::vector<BrushSavePnt> bend;
    for (int i = 0; i <= 60; ++i)
        bend.push_back(SmallHost::At(150 + 90 * std::cos(i * 0.05), 150 + 90 * std::sin(i * 0.05)));
    host.Stroke(bend);
    int wrong = 0;
    for (int i = 5; i < 55; ++i)
        for (int radius = 78; radius <= 102; ++radius) {
            const double angle = i * 0.05 + 0.02;
            const uint32_t pixel = host.Pixel(int(150 + radius * std::cos(angle)), int(150 + radius * std::sin(angle)));
            wrong += std::abs(int(pixel & 0xFF) - 128) > 3;
        }
    EXPECT_EQ(wrong, 0);
}

struct CountedCopies : IMip {
    uint32_t Sample(Fixed, Fixed, Fixed level, int32_t) const override { return uint32_t(level + 0x8000) >> 16; }
    bool HasLevels() const override { return true; }
};

TEST(Ribbon, ThatGoesNowhereIsAnEvenDot)
{
    SmallHost host(200, 200);
    BrushVariant brush = brush_of(DabType::Rendered, 20);
    brush.profile = DabProfile::Trapezoid;
    brush.opacity = 0.5f;
    host.Use(brush);
    host.Stroke({SmallHost::At(100, 100)});
    EXPECT_NEAR(painted_pixels(host), M_PI * 20.5 * 20.5, 80);
    for (int v = 84; v <= 116; v += 4)
        for (int h = 90; h <= 110; ++h)
            EXPECT_NEAR(host.Pixel(h, v) & 0xFF, 128, 3) << h << ", " << v;
}

TEST(Ribbon, ReadsPatternsFromCopiesOfItsOwnSize)
{
    SmallHost host(200, 100);
    CountedCopies copies;
    PictureRecord& pattern = host.SetCloneSource(160, 160, 0xFF0000);
    pattern.attachment = &copies;
    for (const auto& [radius, wanted] : {std::pair(10.0f, 3u), {40.0f, 1u}, {80.0f, 0xFF0000u}}) {
        BrushVariant brush = brush_of(DabType::Rendered, radius);
        brush.profile = DabProfile::Trapezoid;
        brush.brush_source = BrushSource::Pattern;
        host.Use(brush);
        host.Stroke(line(10, 50, 190, 50, 20));
        EXPECT_EQ(host.Pixel(100, 50), wanted) << radius;
    }
    pattern.attachment = nullptr;
}

TEST(Ribbon, LeavesNoPinholesBetweenItsParts)
{
    constexpr int side = 240;
    std::mt19937 random(5);
    for (int stroke = 0; stroke < 20; ++stroke) {
        SmallHost host(side, side);
        BrushVariant brush = brush_of(DabType::Rendered, 9);
        brush.profile = DabProfile::Trapezoid;
        host.Use(brush);
        std::vector<BrushSavePnt> way;
        for (double x = 120, y = 120, angle = 0; way.size() < 12; angle += int(random() % 100) / 60.0 - 0.8) {
            way.push_back(SmallHost::At(std::round(x), std::round(y)));
            x += 13 * std::cos(angle);
            y += 13 * std::sin(angle);
        }
        host.Stroke(way);
        for (int v = 1; v < side - 1; ++v)
            for (int h = 1; h < side - 1; ++h) {
                const bool is_hole = host.Pixel(h, v) == paper && host.Pixel(h - 1, v) != paper &&
                                     host.Pixel(h + 1, v) != paper && host.Pixel(h, v - 1) != paper &&
                                     host.Pixel(h, v + 1) != paper;
                EXPECT_FALSE(is_hole) << stroke << ": " << h << ", " << v;
            }
    }
}
