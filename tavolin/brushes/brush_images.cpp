#include "tavolin/brushes/brush_images.h"

#include "platform/drawing/bitmap_size.h"
#include "platform/drawing/jpeg_codec.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/replace_file.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/brushes/captured_dab.h"
#include "tavolin/brushes/methods.h"
#include "tavolin/brushes/variant_files.h"
#include "tavolin/brushes/variant_kinds.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/painting/sample_painting.h"

#include <cmath>
#include <map>
#include <sstream>
#include <utility>

namespace
{

constexpr uint32_t paper = 0xFFFFFF;
constexpr uint32_t ink = 0x1E1E1E;
constexpr int stripe_width = 5;

// What a cloner copies is not known yet, and nothing is wet: previews show the same stroke in ink, or erasing it.
PaintMethod method_of_preview(const BrushVariant& variant)
{
    using enum PaintMethod;
    switch (variant.pen_type) {
    case CloneFlatOverwrite:
        return FlatOverwrite;
    case CloneOpacity:
        return Opacity;
    case GrainCloneOpacity:
        return GrainPenOpacity;
    case GrainCloneBandpassOpacity:
        return GrainBandpassOpacity;
    case CloneDrop:
        return Drop;
    case WetRemoveDensity:
    case DigitalWetRemoveDensity:
        return RemoveDensity;
    default:
        return variant.pen_type;
    }
}

// The mean of squares of so many pixels a side.
BrushImage reduced(const BrushImage& large, int times)
{
    BrushImage small = {large.width / times, large.height / times, {}};
    for (int v = 0; v < small.height; ++v)
        for (int h = 0; h < small.width; ++h) {
            uint32_t red = 0, green = 0, blue = 0;
            for (int i = 0; i < times * times; ++i) {
                const int row = v * times + i / times, column = h * times + i % times;
                const uint32_t pixel = large.pixels[size_t(row) * size_t(large.width) + size_t(column)];
                red += pixel >> 16 & 0xFF;
                green += pixel >> 8 & 0xFF;
                blue += pixel & 0xFF;
            }
            const uint32_t all = uint32_t(times * times);
            small.pixels.push_back(red / all << 16 | green / all << 8 | blue / all);
        }
    return small;
}

// The pen of a sample stands upright and doesn't turn. Brushes that follow that would leave nothing: they show what
// they do at most.
void stop_following_the_hand(BrushVariant& brush)
{
    using V = BrushVariant;
    using Flags = BehaviorFlags;
    static constexpr std::pair<ExpressionSource V::*, uint32_t> expressions[] = {
        {&V::radius_animator, Flags::SizeInvert},   {&V::feature_size_animator, Flags::FeatureSizeInvert},
        {&V::flow_animator, Flags::FlowInvert},     {&V::opacity_animator, Flags::OpacityInvert},
        {&V::volume_animator, Flags::VolumeInvert}, {&V::resat_animator, Flags::ResaturationInvert},
    };
    for (const auto& [source, inverted] : expressions) {
        using enum ExpressionSource;
        const bool is_still = brush.*source == Tilt || brush.*source == Bearing || brush.*source == Rotation;
        if (is_still && !(brush.behavior_flags & inverted))
            brush.*source = None;
    }
    brush.graduation_animator = ExpressionSource::None; // the other color is the paper's
}

BrushImage render(const BrushVariant& variant, float radius, int width, int height,
                  const std::vector<BrushSavePnt>& points);

// In the brush's own size, and made smaller then: liquid ink has no hairs to leave out.
BrushImage render_ink(const BrushVariant& variant, float radius, int width, int height,
                      std::vector<BrushSavePnt> points)
{
    constexpr float most_times = 8;
    const int times = int(std::ceil(std::min(variant.radius / radius, most_times)));
    for (BrushSavePnt& point : points) {
        point.x *= times;
        point.y *= times;
        point.time *= times;
    }
    BrushVariant large = variant;
    large.radius = radius * float(times);
    const BrushImage image = render(large, large.radius, width * times, height * times, points);
    return image.pixels.empty() ? image : reduced(image, times);
}

BrushImage render(const BrushVariant& variant, float radius, int width, int height,
                  const std::vector<BrushSavePnt>& points)
{
    if (is_liquid_ink_variant(variant) && radius < variant.radius)
        return render_ink(variant, radius, width, height, points);
    BrushVariant small = variant;
    small.radius = radius;
    if (radius < variant.radius) {
        const auto shrunk = [&](float value) { return std::max(1.0f, value * radius / variant.radius); };
        small.speckle_scale = shrunk(variant.speckle_scale); // or it would fall between its hairs
        if (is_water_color_variant(variant)) {               // a small brush would drown in it
            const float share = radius / variant.radius;
            small.flow = shrunk(variant.flow);
            if (variant.dab_type != DabType::WaterColorAirbrush) // whose drops stay as they are
                small.wetness = variant.wetness * share * share;
        }
    }
    small.pen_control_flags &= ~PenControlFlags::SaveColors;
    small.pen_type = method_of_preview(variant);
    small.clone_sample = false;
    stop_following_the_hand(small);
    const bool erases = find_method(small.pen_type).category == MethodCategory::Eraser;
    SamplePainting painting(small, width, height, erases ? ink : paper, paper, ink);
    if (!painting.IsReady())
        return {};
    if (variant.resat < least_own_colour)
        painting.FillStripes(ink, stripe_width);
    painting.Stroke(points);
    return {width, height, painting.Pixels()};
}

// One touch in the middle of a square.
BrushImage render_dab(const BrushVariant& variant, float radius, int side)
{
    // Hairs with ink leave nothing before they move.
    const int length = is_liquid_ink_variant(variant) ? 8 : 1;
    std::vector<BrushSavePnt> touch = sample_stroke((side - length) / 2, side / 2, length, 0, 2 + length);
    constexpr int32_t rest = 30;
    for (BrushSavePnt& point : touch) {
        point.pressure = 0x10000;
        point.time *= rest; // a quick brush would be half dry
    }
    BrushVariant one_dab = variant;
    one_dab.stroke_type = StrokeType::Single;
    one_dab.jitter = 0;
    if (one_dab.opacity_animator == ExpressionSource::Angle) // a touch has none
        one_dab.opacity_animator = ExpressionSource::None;
    return render(one_dab, radius, side, side, touch);
}

} // namespace

bool write_jpeg_file(const std::filesystem::path& path, const BrushImage& image, PictureQuality quality)
{
    constexpr float usual_resolution = 72;
    std::ostringstream stream;
    JpegWriter writer(stream);
    if (image.width <= 0 || image.height <= 0 ||
        !writer.Begin(image.width, image.height, {.quality = float(quality) / 100}, usual_resolution, {}))
        return false;
    for (int row = 0; row < image.height; ++row)
        if (!writer.WriteRow(&image.pixels[size_t(row) * size_t(image.width)]))
            return false;
    if (!writer.Finish())
        return false;
    const std::string bytes = stream.str();
    FileReplacement file(path.string());
    file.Write({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
    return file.Finish();
}

BrushImage captured_dab_image()
{
    const CapturedDab& dab = engine_state().captured_dab;
    BrushImage image = {dab.width, dab.height, {}};
    for (const uint8_t grey : dab.pixels)
        image.pixels.push_back(grey * 0x010101u);
    return image;
}

BrushImage render_dab_preview(const BrushVariant& variant)
{
    constexpr float least_opacity = 0.7f; // many brushes only tell after a few dabs
    BrushVariant clear = variant;
    clear.opacity = std::max(variant.opacity, least_opacity);
    return render_dab(clear, 10, 30); // its grain and hairs, whatever its size
}

BrushImage render_dab_sample(const BrushVariant& variant, int side)
{
    return render_dab(variant, std::min(variant.radius, float(side) / 2 - 1), side);
}

BrushImage render_category_icon(const BrushVariant& variant)
{
    constexpr int side = 30;
    constexpr int margin = 6;
    return render(variant, std::min(variant.radius, 4.0f), side, side,
                  sample_stroke(margin, margin, side - 2 * margin, side - 2 * margin));
}

BrushImage render_sample(const BrushVariant& variant, int width, int height)
{
    const float radius = std::min(variant.radius, float(height) / 4);
    const int edge = int(radius) + 3;
    return render(variant, radius, width, height,
                  sample_stroke(edge, edge, std::max(1, width - 2 * edge), std::max(1, height - 2 * edge)));
}

BrushImage render_stroke_preview(const BrushVariant& variant)
{
    constexpr int width = 151;
    constexpr int height = 24;
    return render(variant, std::min(variant.radius, 3.5f), width, height, sample_stroke(6, 6, width - 12, height - 12));
}

void add_missing_category_icon(const BrushName& brush, const BrushVariant& variant)
{
    for (const BrushRoot root : {BrushRoot::User, BrushRoot::Program})
        if (is_there(category_icon_file(brush.library, brush.category, root)))
            return;
    const DabLoan dab(variant, brush);
    write_jpeg_file(category_icon_file(brush.library, brush.category, BrushRoot::User), render_category_icon(variant));
}

void write_variant_previews(const BrushName& brush, const BrushVariant& variant)
{
    const DabLoan dab(variant, brush);
    write_jpeg_file(variant_file(brush, VariantFile::DabPreview, BrushRoot::User), render_dab_preview(variant));
    write_jpeg_file(variant_file(brush, VariantFile::StrokePreview, BrushRoot::User), render_stroke_preview(variant));
}

std::filesystem::path variant_preview(const BrushName& brush, VariantFile preview)
{
    const std::filesystem::path file = find_variant_file(brush, preview);
    const bool shows_another = file == variant_file(brush, preview, BrushRoot::Program) &&
                               is_there(variant_file(brush, VariantFile::Definition, BrushRoot::User));
    const AlertSilence silence; // a damaged brush is told to whoever chooses it
    BrushVariant variant;
    if ((!file.empty() && !shows_another) || !read_variant_definition(brush, variant))
        return file;
    write_variant_previews(brush, variant);
    return find_variant_file(brush, preview);
}

std::shared_ptr<const NativeBitmap> brush_picture(const std::filesystem::path& file)
{
    struct Picture {
        std::filesystem::file_time_type written;
        std::shared_ptr<const NativeBitmap> bitmap;
    };
    static std::map<std::filesystem::path, Picture> pictures;
    std::error_code error;
    const auto written = std::filesystem::last_write_time(file, error);
    if (error)
        return nullptr;
    Picture& picture = pictures[file];
    if (!picture.bitmap || picture.written != written)
        picture = {written, load_bitmap(to_wide(file), most_icon_pixels)};
    return picture.bitmap;
}
