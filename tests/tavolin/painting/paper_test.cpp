#include "riplib/picture_database.h"
#include "tavolin/document/layer.h"
#include "tavolin/engine/paper_grain.h"
#include "tests/tavolin/painting/painter.h"

namespace
{

// A paper of single peaks that no other column or row repeats soon, in place of the usual one.
struct PaintOnPaper : Painter {
    PaintOnPaper()
    {
        PaperTexture texture = {64, 48, false, std::vector<uint8_t>(64 * 48)};
        for (int i = 0; i < 64 * 48; i += 7)
            texture.pixels[size_t(i)] = 255;
        install_paper_texture(texture);
        get_current_paper().offset_h = 5;
        get_current_paper().offset_v = 11;

        BrushVariant brush = PlainBrush();
        brush.pen_type = PaintMethod::GrainFlatOpacity;
        brush.behavior_flags |= BehaviorFlags::Grain;
        brush.grain = 1;
        Use(brush);
    }
    ~PaintOnPaper() override { get_current_paper() = {}; }

    // Paint lies on the peaks, and nowhere else. `origin` is that of the layer below the pen.
    template <class IsPainted>
    static void ExpectPaintOnPeaks(IsPainted is_painted)
    {
        for (int16_t v = 145; v < 155; ++v) {
            uint32_t grain[200];
            get_grain_run_words(v, 100, 200, grain);
            for (int h = 100; h < 300; ++h)
                ASSERT_EQ(is_painted(h, v), grain[h - 100] != 0) << h << ", " << v;
        }
    }
};

} // namespace

// What fills and effects read is what the pen feels, wherever the paper and the layer lie.
TEST_F(PaintOnPaper, MeetsTheGrainOfFillsAndEffects)
{
    Stroke({At(50, 150), At(350, 150)});
    ExpectPaintOnPeaks([this](int h, int v) { return Pixel(h, v) != 0xFFFFFF; });

    layer* const moved = AddLayer();
    moved->origin_h = 13;
    moved->origin_v = 9;
    Stroke({At(50, 150), At(350, 150)});
    ExpectPaintOnPeaks([=](int h, int v) { return moved->pixels->GetPixel(v - 9, h - 13) >> 24 != 0xFF; });
}
