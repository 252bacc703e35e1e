#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/scripts/script_texts.h"

#include "riplib/picture_database.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/pixels/picture_sampling.h"
#include "tavolin/engine/paper_grain.h"

#include <cmath>

// Effects that look around each pixel, where a picture, a layer or a tile ends.

namespace
{

constexpr int16_t height = 120, width = 160;

// Shapes and dots, with contrast right at the edges.
uint32_t photograph(int v, int h)
{
    const int dots = (v * 7919 + h * 104729) >> 3 & 31;
    const bool is_bar = (v > 40 && v < 52) || (h > 100 && h < 106);
    const int red = is_bar ? 10 : 128 + int(90 * std::sin(v / 17.0) * std::cos(h / 23.0)) + dots;
    return uint32_t(red) << 16 | uint32_t((v / 30 + h / 30) % 2 * 190 + dots) << 8 | uint32_t(v * 255 / height);
}

// `corner` is that of the picture, for those that have a place in the document.
std::vector<std::string> effects(Point corner)
{
    const std::string all_channels = " highlight 1 shadow 1 sharpen_red 1 sharpen_green 1 sharpen_blue 1\n";
    const std::string centre =
        " cen_x " + std::to_string(corner.h + 70) + " cen_y " + std::to_string(corner.v + 50) + "\n";
    std::vector<std::string> lines = {
        "soften radius 7\n",
        "motion_blur radius 20 angle 0.5 thinness 0.3\n",
        "super_soften radius 8 wraps 0\n",
        "variable_blur_concentration maximum 20 minimum 1 using 3\n",
        "path_blur bias 0.5 size 16\n  hex_data  00000000000000000020000000100000\n",
        "glass_distortion scale 2 using 3 normalize 300 nsamples 1 inv 0 direc 0 quality 2 soften 6 map 1 behind 0\n",
        "new_apply_surface_texture using 3 amount 100 picture 4096 shine 0 zscale 9 exposure 1 nlights 1 refl 0 "
        "soften 20 inv 0\n  light brightness 1.2 conc 4 dir_x -0.7 dir_y 0 dir_z 0.7 red 1 green 1 blue 1\n"
        "end_apply_surface_texture\n",
        "woodcut black_edge 40 erosion_time 4 erosion_edge 2 heaviness 0.5 color_source 2 n_colors 2 color_edge 5 "
        "output_black 1 output_color 1\n  match_color red 250 green 0 blue 0\n  match_color red 0 green 0 blue 250\n"
        "  fill_color red 255 green 255 blue 0\n  fill_color red 0 green 128 blue 0\nend_woodcut\n",
        "sketch sensitivity 2 smoothing 3 grain 1 threshold_high 0.4 threshold_low 0.1\n",
        "distress edge_size 12 edge_amount 0.5 smoothing 3 variance 0.6 threshold 0.5 using 1\n"};
    lines.push_back("zoom_blur amount 0.2 in 0" + centre);
    for (const char* const focus : {"0 aperture_type 0", "1 aperture_type 0", "2 aperture_type 1"})
        lines.push_back("image_processor operation " + std::string(focus) + " amount 12" + all_channels);
    return lines;
}

using Colours = std::function<uint32_t(int v, int h)>;

// What an effect makes of a picture, on the canvas or on a layer that fills it: the part of one tile, from a corner on.
std::vector<uint32_t> result(canvas& document, bool on_layer, const Colours& colours, const std::string& effect,
                             Point corner)
{
    const ShownPixels view(document);
    set_current_document(&document);
    picture* target = &document;
    if (on_layer) {
        layer* const made = new_layer_for_rect(&document, document.Whole(), 0xFF000000);
        made->opacity = 0xFFFF;
        made->masking_on = true;
        put_layer(*made, top_of(document));
        set_current_layer(&document, made);
        target = made;
    }
    for (int v = 0; v < document.height; ++v)
        for (int h = 0; h < document.width; ++h) {
            const uint32_t colour = colours(v, h);
            target->pixels->pb_put(v - target->origin_v, h - target->origin_h, 1, &colour);
        }
    play_text(effect);
    std::vector<uint32_t> pixels;
    for (int v = corner.v; v < corner.v + height; ++v)
        for (int h = corner.h; h < corner.h + width; ++h)
            pixels.push_back(target->pixels->GetPixel(v - target->origin_v, h - target->origin_h));
    set_current_document(nullptr);
    return pixels;
}

Owned<canvas> new_picture(int16_t rows, int16_t columns)
{
    return Owned<canvas>(new_document(rows, columns, "", 0xFFFFFF, false));
}

int largest_difference(const std::vector<uint32_t>& a, const std::vector<uint32_t>& b)
{
    int most = 0;
    for (size_t i = 0; i < a.size(); ++i)
        for (int shift = 0; shift < 32; shift += 8)
            most = std::max(most, std::abs(int(a[i] >> shift & 0xFF) - int(b[i] >> shift & 0xFF)));
    return most;
}

struct EffectsBeyondEdges : testing::Test {
    EffectsBeyondEdges()
    {
        RIP_instance().init();
        session_init();
        const PaperTexture paper = {4, 2, false, {0, 255, 255, 0, 60, 255, 200, 0}}; // tiles hold whole ones
        EXPECT_TRUE(install_paper_texture(paper));
    }
    ~EffectsBeyondEdges() override { get_current_paper() = {}; }
};

} // namespace

TEST_F(EffectsBeyondEdges, DoToAFullLayerWhatTheyDoToTheCanvas)
{
    for (const std::string& effect : effects({0, 0})) {
        const auto made = [&](bool on_layer) {
            return result(*new_picture(height, width), on_layer, photograph, effect, {0, 0});
        };
        EXPECT_LE(largest_difference(made(true), made(false)), 1) << effect;
    }
}

TEST_F(EffectsBeyondEdges, DoToAPatternWhatTheyDoToItsCloth)
{
    for (const WrapKind kind : {WrapKind::Plain, WrapKind::ShiftedColumns})
        for (const bool on_layer : {false, true})
            for (size_t i = 0; i < effects({}).size(); ++i) {
                const Owned<canvas> tile = new_picture(height, width), cloth = new_picture(3 * height, 3 * width);
                tile->wrap_on = true;
                tile->wrap_kind = kind;
                tile->wrap_shift = kind == WrapKind::Plain ? 0 : height / 2;
                const auto woven = [&](int v, int h) {
                    int x = h - width, y = v - height;
                    wrap_or_clamp_pixel_position(x, y, *tile);
                    return photograph(y, x);
                };
                const std::string effect = effects({0, 0})[i];
                EXPECT_LE(
                    largest_difference(result(*tile, on_layer, photograph, effect, {0, 0}),
                                       result(*cloth, on_layer, woven, effects({height, width})[i], {height, width})),
                    1)
                    << effect << (on_layer ? "on a layer" : "");
            }
}

// Strokes with gaps would get denser towards the edge if what is beyond it came on top of the nearest pixels.
TEST_F(EffectsBeyondEdges, SeeHatchingThatGoesOnAsItIs)
{
    const auto opacities = [](int16_t columns) {
        const Owned<canvas> document = new_picture(height, columns);
        const ShownPixels view(*document);
        set_current_document(document.get());
        layer* const hatched = new_layer_for_rect(document.get(), {0, 0, height, width + 60}, 0xFF000000);
        hatched->opacity = 0xFFFF;
        hatched->masking_on = true;
        put_layer(*hatched, top_of(*document));
        for (int16_t v = 0; v < height; ++v)
            for (int16_t h = 40; h < width + 60; ++h)
                if ((h + v) % 12 < 4)
                    DocumentTest::fill(*hatched, {v, h, int16_t(v + 1), int16_t(h + 1)}, 0x00209020);
        set_current_layer(document.get(), hatched);
        play_text("soften radius 20\n");
        std::vector<uint32_t> found;
        for (int h = 0; h < width; ++h)
            found.push_back(hatched->pixels->GetPixel(60 - hatched->origin_v, h - hatched->origin_h) & 0xFF000000);
        set_current_document(nullptr);
        return found;
    };
    EXPECT_LE(largest_difference(opacities(width), opacities(width + 60)), 2);
}

// Seen when the layer is moved.
TEST_F(EffectsBeyondEdges, KeepTheShapeOfWhatHangsOverAnEdge)
{
    const Owned<canvas> document = new_picture(height, width);
    const ShownPixels view(*document);
    set_current_document(document.get());
    layer* const leaf = new_layer_for_rect(document.get(), {40, 140, 60, 180}, 0xFF000000);
    leaf->opacity = 0xFFFF;
    put_layer(*leaf, top_of(*document));
    DocumentTest::fill(*leaf, {40, 140, 60, 180}, 0x00209020);
    set_current_layer(document.get(), leaf);
    play_text("soften radius 4\n");
    const auto opacity_at = [&](int h) {
        return 255 - (leaf->pixels->GetPixel(50 - leaf->origin_v, h - leaf->origin_h) >> 24);
    };
    EXPECT_EQ(opacity_at(159), 255u);
    EXPECT_EQ(opacity_at(160), 255u);
    EXPECT_GT(opacity_at(181), 0u);
    EXPECT_EQ(opacity_at(186), 0u);
    set_current_document(nullptr);
}
