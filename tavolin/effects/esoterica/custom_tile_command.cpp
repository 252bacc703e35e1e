#include "bristlon/shared/pixels.h"
#include "bristlon/store/clone.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/mask_values.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/esoterica/custom_tile.h"
#include "tavolin/effects/esoterica/tile_motifs.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/engine/paper_grain.h"
#include "tavolin/scripts/settings_commands.h"

#include <algorithm>

namespace
{

constexpr SettingsCommand record = {"custom_tile", 276};
constexpr int16_t interface_texts = 400, progress_title = 40;
constexpr Fixed one = 0x10000;

// Null: tiles follow something else, or the channel has gone.
const channel_item* channel_of(const canvas& document, const TileOptions& options)
{
    return get_channel_by_index(document, options.source - int16_t(TileSource::FirstChannel) + 1, false);
}

// What has gone since gives bricks.
void use_source_at_hand(const canvas& document, TileOptions& options)
{
    const bool is_channel = options.source > int16_t(TileSource::Paper);
    const bool is_clone = options.source == int16_t(TileSource::CloneSource);
    if (options.source < 1 || (is_channel && !channel_of(document, options)) ||
        (is_clone && !clone_points().clone_source))
        options.source = int16_t(TileSource::Bricks);
}

// --- Scripts have whole numbers where the dialog has sliders.

struct Record {
    explicit Record(const TileOptions& options)
        : m_options(options),
          m_blur_radius(Whole(options.blur_radius)),
          m_blur_passes(Whole(options.blur_passes)),
          m_thickness(Whole(options.thickness)),
          m_brick_width(Whole(options.brick_width)),
          m_brick_height(Whole(options.brick_height)),
          m_threshold(Whole(options.threshold))
    {
    }

    std::vector<ScriptSetting> Settings()
    {
        return {short_setting("using", m_options.source, {1, 42}),
                colour_setting("1", m_options.grout_colour),
                short_setting("use_grout", m_options.paints_grout, {0, 1}),
                short_setting("blur_radius", m_blur_radius, {1, 20}),
                short_setting("blur_passes", m_blur_passes, {0, 5}),
                short_setting("thickness", m_thickness, {1, 20}),
                short_setting("brick_width", m_brick_width, {2, 100}),
                short_setting("brick_height", m_brick_height, {2, 100}),
                fixed_setting("angle", m_options.angle, {0, 180}, "%4.1f"),
                fixed_setting("scale", m_options.scale, {1, 100}, "%4.1f"),
                short_setting("threshold", m_threshold, {1, 255})};
    }

    TileOptions Options() const
    {
        const auto between = [](int16_t value, int least, int most) {
            return std::clamp<int>(value, least, most) * one;
        };
        TileOptions read = m_options;
        read.blur_radius = between(m_blur_radius, 1, 20);
        read.blur_passes = between(m_blur_passes, 0, 5);
        read.thickness = between(m_thickness, 1, 20);
        read.brick_width = between(m_brick_width, 2, 100);
        read.brick_height = between(m_brick_height, 2, 100);
        read.angle = std::clamp(m_options.angle, 0, 180 * one);
        read.scale = std::clamp(m_options.scale, one, 100 * one);
        read.threshold = between(m_threshold, 1, 255);
        return read;
    }

private:
    static int16_t Whole(Fixed value) { return int16_t((value + one / 2) >> 16); }

    TileOptions m_options;
    int16_t m_blur_radius, m_blur_passes, m_thickness, m_brick_width, m_brick_height, m_threshold;
};

// --- The effect

TileValues values_for(const canvas& document, const TileOptions& options)
{
    if (options.source == int16_t(TileSource::Paper))
        return [](int row, int column, std::span<uint8_t> values) {
            get_document_grain_run(row, column, int(values.size()), values.data());
        };
    if (options.source == int16_t(TileSource::CloneSource))
        return [](int row, int column, std::span<uint8_t> values) {
            std::vector<uint32_t> pixels(values.size());
            clone_get(to_short(row), to_short(column), int16_t(pixels.size()), pixels.data());
            std::ranges::transform(pixels, values.begin(), [](uint32_t pixel) {
                return uint8_t((red_of(pixel) + 2 * green_of(pixel) + blue_of(pixel)) / 4);
            });
        };
    const MaskValues mask(document, channel_of(document, options));
    return [mask](int row, int column, std::span<uint8_t> values) {
        mask.Read(row, column, int(values.size()), values.data());
    };
}

// With some pixels around it, so that tiles at the edge are whole.
TiledPart part_of(const EffectSurface& surface)
{
    constexpr int margin = 20;
    const EffectCopy copy(surface, margin);
    const Rect bounds = copy.Bounds(), whole = surface.Document()->Whole();
    TiledPart part;
    part.area = moved_rect(bounds, surface.Origin().h, surface.Origin().v);
    part.has_transparency = surface.HasTransparency();
    part.middle = {int16_t(whole.bottom / 2), int16_t(whole.right / 2)};
    for (int v = bounds.top; v < bounds.bottom; ++v)
        part.pixels.insert(part.pixels.end(), copy.Row(v), copy.Row(v) + copy.Width());
    return part;
}

EffectWork tile_with(const TileOptions& options)
{
    return [&options](EffectSurface& surface) {
        TiledPart part = part_of(surface);
        return lay_tiles(part, options, values_for(*surface.Document(), options),
                         [&surface](float done) { return surface.Progress(done); }) &&
               make_rows(surface, [&part, origin = surface.Origin()](const EffectRow& row) {
                   const auto from = size_t(row.v + origin.v - part.area.top) * size_t(part.Width()) +
                                     size_t(row.h + origin.h - part.area.left);
                   std::copy_n(&part.pixels[from], row.pixels.size(), row.pixels.begin());
               });
    };
}

void run_custom_tile(TileOptions options)
{
    const canvas* const document = current_document();
    if (!document)
        return;
    use_source_at_hand(*document, options);
    if (run_effect({record.opcode, progress_title, interface_texts}, tile_with(options)))
        record_settings(record, Record(options).Settings());
}

bool tile_script(const ScriptCall& call)
{
    Record played{TileOptions()};
    return run_settings_command(call, record, tile_script, played.Settings(),
                                [&] { run_custom_tile(played.Options()); });
}

const ScriptCommands commands = {tile_script};

// --- The dialog

enum Item : int16_t {
    kPreview = 3,
    kSource = 4,
    kBlurRadius = 5,
    kBlurPasses = 6,
    kPaintsGrout = 7,
    kGroutColour = 8,
    kFirstOfSource = 9, // two sliders, whose meaning depends on the source
    kSecondOfSource = 10,
    kThickness = 12,
};

std::string whole_degrees(Fixed value)
{
    return slider_text_whole(value) + "\u00B0";
}

constexpr DialogSlider::Range up_to(int least, int most)
{
    return {least * one, most * one, one};
}

void add_sliders_of_source(EffectDialog& dialog, TileOptions& options)
{
    dialog.RemoveControl(kFirstOfSource);
    dialog.RemoveControl(kSecondOfSource);
    if (options.source >= int16_t(TileSource::CloneSource)) {
        dialog.AddSlider(kFirstOfSource, up_to(1, 255), options.threshold, slider_text_whole, 116);
    } else if (options.source >= int16_t(TilePattern::Hexagons)) {
        dialog.AddSlider(kFirstOfSource, up_to(0, 180), options.angle, whole_degrees, 102);
        dialog.AddSlider(kSecondOfSource, {one, 100 * one, one / 10}, options.scale, slider_text_1dp, 25);
    } else {
        dialog.AddSlider(kFirstOfSource, up_to(2, 100), options.brick_width, slider_text_pixels, 139);
        dialog.AddSlider(kSecondOfSource, up_to(2, 100), options.brick_height, slider_text_pixels, 140);
    }
}

} // namespace

void custom_tile_command()
{
    constexpr int16_t dialog_id = 156, source_menu = 527;
    static TileOptions last;
    TileOptions options = last;
    EffectDialog dialog(dialog_id, tile_with(options));
    if (!dialog.IsReady())
        return;
    use_source_at_hand(dialog.Target()->Document(), options);
    dialog.AddPreview(kPreview);
    dialog.AddPopupWithChannels(kSource, source_menu, options.source);
    dialog.AddSlider(kThickness, up_to(1, 20), options.thickness, slider_text_pixels, 108);
    dialog.AddCheckBox(kPaintsGrout, options.paints_grout);
    dialog.AddColour(kGroutColour, options.grout_colour);
    dialog.AddSlider(kBlurRadius, up_to(1, 20), options.blur_radius, slider_text_pixels, 142);
    dialog.AddSlider(kBlurPasses, up_to(0, 5), options.blur_passes, slider_text_whole, 138);
    add_sliders_of_source(dialog, options);
    int16_t shown_source = options.source;
    dialog.changed = [&] {
        if (std::exchange(shown_source, options.source) == options.source)
            return;
        use_source_at_hand(dialog.Target()->Document(), options);
        add_sliders_of_source(dialog, options);
    };
    if (!dialog.Run())
        return;
    last = options;
    run_custom_tile(options);
}
