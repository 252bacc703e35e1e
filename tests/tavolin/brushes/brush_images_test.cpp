#include "tavolin/brushes/brush_images.h"

#include "tests/tavolin/painting/painter.h"

#include <numeric>

namespace
{

struct BrushImages : Painter {
    static int InkIn(const BrushImage& image)
    {
        return std::accumulate(image.pixels.begin(), image.pixels.end(), 0,
                               [](int ink, uint32_t pixel) { return ink + 255 - int(pixel & 0xFF); });
    }
};

} // namespace

// A sample's pen stands upright. Tilted, sprays would fall beside the picture.
TEST_F(BrushImages, ShowWhatABrushPaintsThatFollowsTheTiltOfThePen)
{
    BrushVariant brush = PlainBrush();
    brush.radius = 20;
    brush.flow = 50;
    for (const DabType type : {DabType::Circular, DabType::Airbrush})
        for (ExpressionSource BrushVariant::*const animator :
             {&BrushVariant::opacity_animator, &BrushVariant::radius_animator, &BrushVariant::graduation_animator,
              &BrushVariant::resat_animator}) {
            brush.dab_type = type;
            BrushVariant tilting = brush;
            tilting.*animator = ExpressionSource::Tilt;
            for (const auto& render : {render_dab_preview, render_stroke_preview})
                EXPECT_GT(2 * InkIn(render(tilting)), InkIn(render(brush))) << int(type);
        }
}
