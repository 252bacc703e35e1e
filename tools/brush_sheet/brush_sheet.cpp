// Writes a picture with one stroke of every dynamic brush: brush_sheet FILE.png [DAB TYPE | tips]
// The stroke crosses older paint, turns, and gets its pressure like a hand's: light, firm, light.
#include "riplib/rip.h"
#include "tests/bristlon/small_host.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <numbers>
#include <png.h>

namespace
{

constexpr int width = 420, height = 260;
constexpr uint32_t brush_color = 0x1E5AA8, older_color = 0xE0A030, paper_color = 0xF8F6F0;

struct Specimen {
    DabType type;
    std::function<void(BrushVariant&)> tune = [](BrushVariant&) {};
};

void bristles(BrushVariant& brush)
{
    brush.radius = 22;
    brush.feature_size = 2.2f;
    brush.opacity = 0.7f;
    brush.min_radius_fraction = 0.35f;
    brush.radius_animator = ExpressionSource::Pressure;
    brush.resat = 0.6f;
    brush.bleed = 0.4f;
    brush.v_jitter = 0.08f;
}

void ink(BrushVariant& brush)
{
    brush.radius = 20;
    brush.feature_size = 7;
    brush.bristle_fraction = 0.55f;
    brush.advance = 0.4f;
    brush.smoothness = 0.6f;
    brush.volume = 0.5f;
    brush.min_radius_fraction = 0.4f;
    brush.radius_animator = ExpressionSource::Pressure;
}

void spray(BrushVariant& brush)
{
    brush.radius = 28;
    brush.spread = 0.6f;
    brush.feature_size = 1.6f;
    brush.opacity = 0.5f;
    brush.flow = 60;
    brush.min_flow = 0.2f;
    brush.flow_animator = ExpressionSource::Pressure;
}

void oil(BrushVariant& brush)
{
    brush.radius = 24;
    brush.feature_size = 1.8f;
    brush.oil_load = 0.9f;
    brush.oil_viscosity = 0.4f;
    brush.oil_blend = 0.25f;
    brush.oil_bristling = 0.8f;
    brush.oil_clumpiness = 0.3f;
    brush.oil_wetness = 0.5f;
    brush.oil_trailoff = 0.5f;
    brush.oil_profile = DabProfile::SoftRound;
    brush.min_radius_fraction = 0.5f;
    brush.radius_animator = ExpressionSource::Pressure;
}

void oil_bristles(BrushVariant& brush)
{
    oil(brush);
    brush.oil_blend = 0.08f;
}

const Specimen specimens[] = {
    {DabType::CamelHair, bristles},
    {DabType::Flat,
     [](BrushVariant& brush) {
         bristles(brush);
         brush.min_radius_fraction = 0.2f;
         brush.angle_animator = ExpressionSource::Bearing;
     }},
    {DabType::PaletteKnife,
     [](BrushVariant& brush) {
         bristles(brush);
         brush.feature_size = 0.7f;
         brush.opacity = 1;
         brush.bleed = 0.5f;
     }},
    {DabType::BristleSpray,
     [](BrushVariant& brush) {
         spray(brush);
         brush.feature_size = 5;
         brush.jitter = 0.3f;
     }},
    {DabType::Airbrush, spray},
    {DabType::PixelAirbrush, spray},
    {DabType::LineAirbrush,
     [](BrushVariant& brush) {
         spray(brush);
         brush.flow = 12;
     }},
    {DabType::Projection,
     [](BrushVariant& brush) {
         spray(brush);
         brush.opacity = 0.12f;
         brush.profile = DabProfile::Cubic;
         brush.opacity_animator = ExpressionSource::Pressure;
     }},
    {DabType::Rendered,
     [](BrushVariant& brush) {
         brush.radius = 20;
         brush.min_radius_fraction = 0.1f;
         brush.profile = DabProfile::WaterColor;
         brush.opacity = 0.8f;
         brush.radius_animator = ExpressionSource::Pressure;
     }},
    {DabType::LiquidInkCamelHair, ink},
    {DabType::LiquidInkFlat, ink},
    {DabType::LiquidInkPaletteKnife, ink},
    {DabType::LiquidInkBristleSpray,
     [](BrushVariant& brush) {
         ink(brush);
         brush.spread = 0.6f;
     }},
    {DabType::LiquidInkAirbrush,
     [](BrushVariant& brush) {
         spray(brush);
         brush.volume = 1;
         brush.smoothness = 0.5f;
         brush.opacity = 1;
     }},
    {DabType::WaterColorCamelHair, bristles},
    {DabType::WaterColorFlat, bristles},
    {DabType::WaterColorPaletteKnife, bristles},
    {DabType::WaterColorBristleSpray,
     [](BrushVariant& brush) {
         spray(brush);
         brush.feature_size = 5;
     }},
    {DabType::WaterColorAirbrush, spray},
    {DabType::BlendCamelHair, oil_bristles},
    {DabType::BlendFlat, oil_bristles},
    {DabType::DigitalOilTool, oil},
};

// Fluid brushes need a layer of their own kind.
void prepare_layer(SmallHost& host, DabType type)
{
    if (is_liquid_ink_dab_type(type))
        host.AddLayer(CruiserType::LiquidInk);
    else if (is_water_color_dab(type))
        host.AddLayer(CruiserType::WaterColor);
}

// Older paint in two bands, then an S of some 200 pen points.
std::vector<BrushSavePnt> s_curve()
{
    constexpr int points = 130;
    std::vector<BrushSavePnt> curve;
    for (int i = 0; i <= points; ++i) {
        const double t = double(i) / points;
        BrushSavePnt point =
            SmallHost::At(50 + t * (width - 100), height / 2.0 + 75 * std::sin(t * 2 * std::numbers::pi),
                          0.1 + 0.9 * std::sin(t * std::numbers::pi));
        point.time = i / 3;
        point.tilt = 0x2000;
        point.bearing = 0x2000;
        curve.push_back(point);
    }
    return curve;
}

uint32_t over(uint32_t below, uint32_t color, float opacity)
{
    uint32_t mixed = 0;
    for (int shift = 0; shift < 24; shift += 8) {
        const float from = float(below >> shift & 0xFF), to = float(color >> shift & 0xFF);
        mixed |= uint32_t(std::clamp(from + (to - from) * opacity, 0.0f, 255.0f)) << shift;
    }
    return mixed;
}

// The document with what lies on the fluid layer, as simply as it can be shown.
uint32_t seen_pixel(SmallHost& host, DabType type, int h, int v)
{
    const uint32_t below = SmallHost::Pixel(host.Document().pixels, h, v);
    PictureRecord& layer = host.Target();
    if (is_liquid_ink_dab_type(type)) {
        const float amount = std::bit_cast<float>(SmallHost::Pixel(layer.depth_plane, h, v));
        return over(below, SmallHost::Pixel(layer.wet_plane, h, v), std::clamp((amount - 0.3f) * 4, 0.0f, 1.0f));
    }
    if (is_water_color_dab(type)) {
        const uint32_t cell = SmallHost::Pixel(layer.digital_wet_plane, h, v);
        const auto channel = [&](int density_shift, int shift) {
            const float density = float(cell >> density_shift & 0x3FF) / 1023;
            return uint32_t(float(below >> shift & 0xFF) * std::exp(-4 * density)) << shift;
        };
        return channel(20, 16) | channel(10, 8) | channel(0, 0);
    }
    return below;
}

class Sheet
{
public:
    Sheet(int columns, int rows)
        : m_columns(columns), m_rows(rows), m_pixels(size_t(columns * width * rows * height * 3))
    {
    }

    void Put(int cell, int h, int v, uint32_t pixel)
    {
        const size_t row = size_t(cell / m_columns * height + v), column = size_t(cell % m_columns * width + h);
        uint8_t* bytes = &m_pixels[(row * size_t(m_columns * width) + column) * 3];
        bytes[0] = uint8_t(pixel >> 16);
        bytes[1] = uint8_t(pixel >> 8);
        bytes[2] = uint8_t(pixel);
    }

    bool Write(const char* file) const
    {
        png_image image = {};
        image.version = PNG_IMAGE_VERSION;
        image.width = png_uint_32(m_columns * width);
        image.height = png_uint_32(m_rows * height);
        image.format = PNG_FORMAT_RGB;
        return png_image_write_to_file(&image, file, 0, m_pixels.data(), 0, nullptr);
    }

private:
    const int m_columns, m_rows;
    std::vector<uint8_t> m_pixels;
};

// The same brush with a tip that bends.
void soften_tip(BrushVariant& brush)
{
    brush.behavior_flags |= BehaviorFlags::DeformableBrush;
    brush.boost = 0.7f;
    brush.dm_length = 1.5f;
    brush.dm_fanness = 0.3f;
    brush.dm_roundness = 1;
    brush.dm_profile = 0.3f;
    brush.dm_rigidity = 0.5f;
    brush.dm_friction = 0.5f;
    brush.dm_height_min = 0.4f;
}

void paint_specimen(const Specimen& specimen, bool soft_tip, Sheet& sheet, int cell)
{
    SmallHost host(width, height, paper_color);
    SmallHost::Fill(host.Document().pixels, {0, 150, height, 180}, older_color);
    SmallHost::Fill(host.Document().pixels, {0, 290, height, 296}, 0x902020);
    prepare_layer(host, specimen.type);
    BrushVariant brush = SmallHost::PlainBrush();
    brush.dab_type = specimen.type;
    specimen.tune(brush);
    if (soft_tip)
        soften_tip(brush);
    host.Use(brush);
    host.SetColor(brush_color);
    host.Stroke(s_curve());
    for (int v = 0; v < height; ++v)
        for (int h = 0; h < width; ++h)
            sheet.Put(cell, h, v, h == 0 || v == 0 ? 0x808080 : seen_pixel(host, specimen.type, h, v));
}

} // namespace

int main(int count, char** arguments)
{
    if (count < 2) {
        std::fprintf(stderr, "usage: brush_sheet FILE.png [DAB TYPE | tips]\n");
        return 1;
    }
    const bool soft_tips = count > 2 && std::string(arguments[2]) == "tips";
    const int only = count > 2 && !soft_tips ? std::atoi(arguments[2]) : -1;
    constexpr int columns = 4, rows = (int(std::size(specimens)) + columns - 1) / columns;
    Sheet sheet(only < 0 ? columns : 1, only < 0 ? rows : 1);
    int cell = 0;
    for (const Specimen& specimen : specimens)
        if (only < 0 || int(specimen.type) == only)
            paint_specimen(specimen, soft_tips, sheet, cell++);
    return sheet.Write(arguments[1]) ? 0 : 1;
}
