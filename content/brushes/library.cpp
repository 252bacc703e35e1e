// The shipped brushes, written by the program's own writer, with the pictures that lists of brushes show.

#include "platform/not_built.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/resources.h"
#include "riplib/rip.h"
#include "tavolin/brushes/brush_images.h"
#include "tavolin/brushes/variant_files.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/materials/paper_grain.h"
#include "tavolin/painting/brush_engine_host.h"

#include <cstring>
#include <filesystem>
#include <functional>
#include <numbers>
#include <random>

namespace fs = std::filesystem;

namespace
{

using enum PaintMethod;
constexpr ExpressionSource by_pressure = ExpressionSource::Pressure;

// A round brush without any character of its own.
BrushVariant plain_brush(float radius)
{
    BrushVariant brush;
    brush.dab_flags = DabFlags::NewFormat;
    brush.radius = radius;
    brush.min_radius_fraction = 1;
    brush.radius_log = 1.05f;
    brush.min_angle = float(std::numbers::pi / 36);
    brush.thinness = 1;
    brush.min_x_squeeze = brush.min_y_squeeze = brush.max_x_squeeze = brush.max_y_squeeze = 1;
    brush.squeeze_log = 2;
    brush.transition_finish = 1.571f;
    brush.spread = 0.68f;
    brush.feature_size = brush.min_feature_size = 1;
    brush.max_feature_map = 20;
    brush.min_feature_rad = 1;
    brush.max_feature_rad = 100;
    brush.profile = DabProfile::Rounded;
    brush.oil_profile = DabProfile::SoftRound;
    brush.factor = 0.25f;
    brush.rand_rad = 0.5f;
    brush.speckle_scale = 5;
    brush.random_size = 0.3f;
    brush.bristle_fraction = 0.42f;
    brush.bristle_random_size = 0.7f;
    brush.dm_fanness = 0.1f;
    brush.dm_roundness = brush.dm_profile = 1;
    brush.dm_length = 3;
    brush.dm_rigidity = brush.dm_friction = brush.dm_height_min = 0.5f;

    brush.pen_type = Opacity;
    brush.opacity = brush.grain = brush.max_grain = 1;
    brush.z_drawing_type = ImpastoDepthMethod::Pen;
    brush.depth = brush.smoothing = brush.plow = 1;
    brush.smoothness = 1.42f;
    brush.volume = 1.2f;
    brush.min_volume = 1;
    brush.random_volume = 0.3f;
    brush.bristle_random_volume = 0.6f;
    brush.wetness = 38;
    brush.dry_rate = 0.03f;
    brush.evaporation_threshold = 0.53f;
    brush.diffusion_amount = 0.87f;
    brush.capillary_factor = 0.005f;
    brush.diffuse_direction = 4.712389f;
    brush.diffuse_accurate = brush.delayed_diffuse = true;
    brush.oil_load = 0.35f;
    brush.oil_viscosity = 0.2f;
    brush.oil_blend = brush.oil_clumpiness = 0.25f;
    brush.oil_bristling = 1;
    brush.oil_wetness = brush.oil_trailoff = 0.5f;

    brush.advance = 0.2f;
    brush.min_advance = 0.5f;
    brush.flow = 400;
    brush.damping = 0.5f;
    brush.njitter = 1;
    brush.bristle_scale = 1;
    brush.resat = 1;
    brush.resat_taper_dist = 1000;
    brush.mouse_pressure = brush.mouse_wheel = brush.velocity_bias = 1;
    brush.brush_tracking_vscale = 4;
    brush.brush_tracking_vpower = 1.38873291015625f;
    brush.brush_tracking_pscale = 0.28f;
    brush.brush_tracking_ppower = 2.23f;
    brush.brush_control_flags = brush.brush_control_flags2 = 0xFFFFFFFF;
    return brush;
}

// The size follows the pressure, down to a fraction of it.
void swell(BrushVariant& brush, float least)
{
    brush.min_radius_fraction = least;
    brush.radius_animator = by_pressure;
}

void catch_grain(BrushVariant& brush, float depth)
{
    brush.behavior_flags |= BehaviorFlags::Grain;
    brush.grain = depth;
}

// Paints only where the paper stands out: the more pressure, the deeper.
void touch_grain(BrushVariant& brush, float lightly, float firmly)
{
    catch_grain(brush, 1);
    brush.min_grain = lightly;
    brush.max_grain = firmly;
    brush.grain_animator = by_pressure;
}

void flatten(BrushVariant& brush, float thinness, float degrees)
{
    brush.thinness = thinness;
    brush.base_angle = degrees * float(std::numbers::pi / 180);
}

void bristles(BrushVariant& brush, float thickness, float scale)
{
    brush.dab_type = DabType::StaticBristle;
    brush.factor = thickness;
    brush.speckle_scale = scale;
}

struct ShippedBrush {
    const char* category;
    const char* name;
    float radius;
    std::function<void(BrushVariant&)> tune;
};

const ShippedBrush shipped_brushes[] = {
    {"Pencils", "2B Pencil", 1.6f,
     [](BrushVariant& b) {
         b.pen_type = GrainPenSubtractive;
         b.profile = DabProfile::Pencil;
         b.opacity = 0.42f;
         b.opacity_animator = by_pressure;
         catch_grain(b, 0.9f);
         swell(b, 0.7f);
     }},
    {"Pencils", "Soft Graphite", 6,
     [](BrushVariant& b) {
         b.pen_type = GrainPenSubtractive;
         b.profile = DabProfile::Pencil;
         b.opacity = 0.16f;
         b.opacity_animator = by_pressure;
         b.advance = 0.12f;
         catch_grain(b, 1);
         swell(b, 0.5f);
     }},
    {"Pencils", "Coloured Pencil", 2.6f,
     [](BrushVariant& b) {
         b.pen_type = GrainPenSubtractive;
         b.opacity = 0.22f;
         b.opacity_animator = by_pressure;
         catch_grain(b, 1);
     }},
    {"Pens", "Ink Pen", 3,
     [](BrushVariant& b) {
         b.profile = DabProfile::Trapezoid;
         b.advance = 0.08f;
         swell(b, 0.15f);
     }},
    {"Pens", "Fineliner", 1.4f,
     [](BrushVariant& b) {
         b.profile = DabProfile::Trapezoid;
         b.advance = 0.1f;
     }},
    {"Pens", "Broad Nib", 7,
     [](BrushVariant& b) {
         b.profile = DabProfile::Trapezoid;
         b.advance = 0.04f;
         flatten(b, 0.16f, 42);
     }},
    {"Chalk and Pastels", "Blackboard Chalk", 9,
     [](BrushVariant& b) {
         b.pen_type = GrainBandpassOpacity;
         b.profile = DabProfile::Trapezoid;
         b.opacity = 0.5f;
         b.advance = 0.15f;
         touch_grain(b, 0.06f, 0.12f);
     }},
    {"Chalk and Pastels", "Soft Pastel", 13,
     [](BrushVariant& b) {
         b.pen_type = GrainPenOpacity;
         b.profile = DabProfile::Trapezoid;
         b.opacity = 0.16f;
         b.opacity_animator = by_pressure;
         b.advance = 0.14f;
         catch_grain(b, 1);
     }},
    {"Chalk and Pastels", "Willow Charcoal", 10,
     [](BrushVariant& b) {
         b.pen_type = GrainBandpassOpacity;
         b.profile = DabProfile::Trapezoid;
         b.opacity = 0.22f;
         b.opacity_animator = by_pressure;
         b.advance = 0.1f;
         flatten(b, 0.4f, 60);
         touch_grain(b, 0.05f, 0.12f);
     }},
    {"Airbrushes", "Soft Airbrush", 28,
     [](BrushVariant& b) {
         b.profile = DabProfile::Cubic;
         b.opacity = 0.09f;
         b.opacity_animator = by_pressure;
         b.advance = 0.1f;
     }},
    {"Airbrushes", "Detail Airbrush", 7,
     [](BrushVariant& b) {
         b.profile = DabProfile::Cubic;
         b.opacity = 0.16f;
         b.opacity_animator = by_pressure;
         b.advance = 0.12f;
         swell(b, 0.4f);
     }},
    {"Airbrushes", "Bristle Spray", 16,
     [](BrushVariant& b) {
         b.dab_type = DabType::BristleSpray;
         b.feature_size = 1.4f;
         b.opacity = 0.3f;
         b.opacity_animator = by_pressure;
     }},
    {"Markers", "Chisel Marker", 11,
     [](BrushVariant& b) {
         b.pen_type = Subtractive;
         b.profile = DabProfile::Trapezoid;
         b.opacity = 0.07f;
         b.advance = 0.12f;
         flatten(b, 0.4f, 50);
     }},
    {"Oils and Acrylics", "Bristle Round", 13,
     [](BrushVariant& b) {
         bristles(b, 0.45f, 4);
         b.opacity = 0.75f;
         b.opacity_animator = by_pressure;
         b.advance = 0.08f;
         b.resat = 0.45f;
         b.bleed = 0.35f;
         swell(b, 0.6f);
     }},
    {"Oils and Acrylics", "Dry Brush", 18,
     [](BrushVariant& b) {
         bristles(b, 0.3f, 5);
         b.pen_type = GrainBandpassOpacity;
         b.opacity = 0.5f;
         b.advance = 0.06f;
         touch_grain(b, 0.055f, 0.11f);
         flatten(b, 0.45f, 80);
     }},
    {"Oils and Acrylics", "Opaque Acrylic", 12,
     [](BrushVariant& b) {
         b.profile = DabProfile::Trapezoid;
         b.opacity = 0.9f;
         b.advance = 0.08f;
         b.resat = 0.8f;
         b.bleed = 0.2f;
         swell(b, 0.4f);
     }},
    {"Oils and Acrylics", "Camel Hair Oil", 16,
     [](BrushVariant& b) {
         b.dab_type = DabType::CamelHair;
         b.feature_size = 1.6f;
         b.opacity = 0.8f;
         b.opacity_animator = by_pressure;
         b.resat = 0.5f;
         b.bleed = 0.4f;
         swell(b, 0.6f);
     }},
    {"Oils and Acrylics", "Palette Knife", 18,
     [](BrushVariant& b) {
         b.dab_type = DabType::PaletteKnife;
         b.feature_size = 1.2f;
         b.angle_animator = ExpressionSource::Bearing;
         b.resat = 0.6f;
         b.bleed = 0.4f;
     }},
    {"Oils and Acrylics", "Blending Oil", 16,
     [](BrushVariant& b) {
         b.dab_type = DabType::BlendCamelHair;
         b.feature_size = 1.6f;
         b.resat = 0.5f;
         b.bleed = 0.5f;
         swell(b, 0.6f);
     }},
    {"Oils and Acrylics", "Flat Oil", 16,
     [](BrushVariant& b) {
         b.dab_type = DabType::BlendFlat;
         b.feature_size = 1.6f;
         b.resat = 0.5f;
         b.bleed = 0.5f;
     }},
    {"Watercolours", "Round Wash", 16,
     [](BrushVariant& b) {
         b.pen_type = GrainDigitalWetSubtractive;
         b.profile = DabProfile::WaterColor;
         b.opacity = 0.12f;
         b.opacity_animator = by_pressure;
         b.advance = 0.12f;
         b.wet_fringe = 0.35f;
         b.post_diffuse = 2;
         catch_grain(b, 0.7f);
         swell(b, 0.35f);
     }},
    {"Watercolours", "Glaze", 24,
     [](BrushVariant& b) {
         b.pen_type = Subtractive;
         b.profile = DabProfile::Rounded;
         b.opacity = 0.03f;
         b.opacity_animator = by_pressure;
         b.advance = 0.06f;
         swell(b, 0.5f);
     }},
    {"Blenders", "Soft Blender", 16,
     [](BrushVariant& b) {
         b.profile = DabProfile::Cubic;
         b.opacity = 0.7f;
         b.opacity_animator = by_pressure;
         b.advance = 0.08f;
         b.resat = 0;
         b.bleed = 0.25f;
     }},
    {"Blenders", "Grainy Stump", 11,
     [](BrushVariant& b) {
         b.pen_type = GrainPenOpacity;
         b.opacity = 0.6f;
         b.advance = 0.1f;
         b.resat = 0;
         b.bleed = 0.45f;
         catch_grain(b, 0.6f);
     }},
    {"Erasers", "Hard Eraser", 10,
     [](BrushVariant& b) {
         b.dab_type = DabType::Eraser;
         b.pen_type = PaintMethod::Eraser;
         b.profile = DabProfile::Trapezoid;
         b.advance = 0.1f;
     }},
    {"Erasers", "Kneaded Eraser", 18,
     [](BrushVariant& b) {
         b.dab_type = DabType::Eraser;
         b.pen_type = PaintMethod::Eraser;
         b.profile = DabProfile::Cubic;
         b.opacity = 0.2f;
         b.opacity_animator = by_pressure;
         b.advance = 0.12f;
     }},
};

// The engine asks the program's resources for the hairs of bristle brushes: a plain grid does for small pictures.
void add_bristle_points(const fs::path& folder)
{
    constexpr uint32_t grid = 16;
    const std::wstring path = (folder / "library.tmp").wstring();
    CreateResFileW(path);
    OpenResFileW(path, kChangeResources);
    const uint16_t count = grid * grid;
    const Handle points = NewHandle(2 + count * 12);
    std::memcpy(*points, &count, 2);
    for (uint32_t i = 0; i < count; ++i) {
        const uint32_t shift = (i / grid) % 2 ? 0x08000000 : 0;
        const uint32_t values[3] = {((i % grid) << 28) + shift, (i / grid) << 28, 0x01000000};
        std::memcpy(*points + 2 + i * 12, values, sizeof values);
    }
    const uint8_t no_name[1] = {0};
    AddResource(points, 'PST2', 1, no_name);
    fs::remove(path);
}

// Something for grainy brushes to catch on; finer than real papers, as the pictures are small.
void lay_paper()
{
    constexpr int side = 96;
    std::mt19937 random(3);
    PaperTexture paper = {side, side, false, std::vector<uint8_t>(side * side)};
    std::vector<int> noise(side * side);
    for (int& value : noise)
        value = int(random() % 256);
    for (int i = 0; i < side * side; ++i) {
        const int across = (i + 1) % (side * side);
        const int down = (i + side) % (side * side);
        paper.pixels[size_t(i)] = uint8_t((noise[size_t(i)] + noise[size_t(across)] + noise[size_t(down)]) / 3);
    }
    install_paper_texture(paper);
}

bool write_brush(const fs::path& library, const ShippedBrush& shipped)
{
    BrushVariant brush = plain_brush(shipped.radius);
    brush.variant_name = shipped.name;
    shipped.tune(brush);
    const fs::path category = library / shipped.category;
    const std::string name = shipped.name;
    fs::create_directories(category);
    if (!write_variant_definition(brush, category / (name + ".xml")))
        return false;
    bool drawn = true;
    run_if_built([&] {
        const BrushImage dab = render_dab_preview(brush);
        const fs::path icon = library / (std::string(shipped.category) + ".jpg");
        drawn = write_jpeg_file(category / (name + ".nib"), dab) &&
                write_jpeg_file(category / (name + ".stk"), render_stroke_preview(brush)) &&
                (fs::exists(icon) || write_jpeg_file(icon, dab));
    });
    return drawn;
}

} // namespace

int main(int, char** arguments)
{
    const fs::path folder = arguments[1];
    const fs::path library = folder / "files" / "Brushes" / "Daubery Brushes";
    fs::remove_all(library);
    fs::create_directories(library);
    add_bristle_points(folder);
    RIP_instance().init();
    init_brush_engine();
    if (!brush_engine_start())
        return 1;
    reset_colors();
    lay_paper();
    for (const ShippedBrush& brush : shipped_brushes) {
        if (!write_brush(library, brush))
            return 1;
    }
    return 0;
}
