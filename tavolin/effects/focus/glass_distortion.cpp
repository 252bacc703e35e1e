#include "tavolin/effects/focus/glass_distortion.h"

#include "bristlon/shared/fixed_math.h"
#include "nxcore/geometry/plane_point.h"
#include "nxcore/memory/thread_errors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/mask_values.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/pixel_sampler.h"
#include "tavolin/effects/relief_heights.h"
#include "tavolin/effects/surroundings.h"
#include "tavolin/engine/stroke_state.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/settings_commands.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

constexpr SettingsCommand record = {"glass_distortion", 63};
constexpr int16_t progress_title = 177;
constexpr Fixed one = 0x10000, full_turn = 411776; // radians

std::vector<ScriptSetting> settings_of(Glass& glass)
{
    return {single_setting("scale", glass.scale, {0.0999, 10000}, "%10.5f"),
            short_setting("using", glass.source, {1, 32767}),
            single_setting("normalize", glass.mean, {}, "%10.5f"),
            short_setting("nsamples", glass.samples, {1, 20}),
            short_setting("inv", glass.inverted, {0, 1}).MayBeMissing(),
            fixed_setting("direc", glass.direction, {0, full_turn / 65536.0}, "%7.4f").MayBeMissing(),
            short_setting("quality", glass.quality, {1, 2}).MayBeMissing(),
            fixed_setting("soften", glass.softness, {0, 50}, "%8.2f").MayBeMissing(),
            short_setting("map", glass.way, {1, 3}).MayBeMissing(),
            short_setting("behind", glass.behind, {0, 1}).MayBeMissing()};
}

// --- How far pixels are moved

struct Slope {
    double here, right, above;
};

// Recordings keep the mean of what glass is bent by: differences of whole colours, and not of three channels.
int unit_of(const ReliefHeights& relief)
{
    return relief.Unit() / relief.Steps();
}

double strength_of(const Slope& slope, int16_t way, int unit)
{
    return way == Glass::Refraction      ? std::hypot(slope.here - slope.right, slope.above - slope.here)
           : way == Glass::AllDirections ? std::floor(slope.here / unit)
                                         : slope.here;
}

class GlassBending
{
public:
    GlassBending(const Glass& glass, const ReliefHeights& relief, double mean)
        : m_way(glass.way),
          m_unit(unit_of(relief)),
          m_factor(double(glass.scale) * double(glass.scale) / (mean > 0 ? mean : 1))
    {
        const double direction = glass.direction / 65536.0;
        m_direction = {std::cos(direction), std::sin(direction)};
        const int first = int(std::lround(256 * direction / (2 * std::numbers::pi)));
        for (size_t i = 0; i < m_turned.size(); ++i) {
            const double angle = 2 * std::numbers::pi * (int(i) + first) / 256;
            m_turned[i] = {100 * std::cos(angle), 100 * std::sin(angle)};
        }
    }

    PlanePoint Of(const Slope& slope) const
    {
        switch (m_way) {
        case Glass::OneDirection:
            return Limited(slope.here * m_direction);
        case Glass::AllDirections:
            return Limited(m_turned[size_t(slope.here / m_unit) & 255]);
        default:
            return Limited({slope.here - slope.right, slope.above - slope.here});
        }
    }

    int Farthest() const // in pixels
    {
        const double most = m_way == Glass::AllDirections ? 100 : 255 * m_unit;
        return int(std::min(m_factor * most, farthest)) + 2;
    }

private:
    static constexpr double farthest = 32767;

    PlanePoint Limited(PlanePoint way) const
    {
        return {std::clamp(way.x * m_factor, -farthest, farthest), std::clamp(way.y * m_factor, -farthest, farthest)};
    }

    const int16_t m_way;
    const int m_unit;
    const double m_factor;
    PlanePoint m_direction;
    std::array<PlanePoint, 256> m_turned;
};

template <class Use>
void for_each_slope(const ReliefHeights& relief, int v, int width, const Use& use)
{
    const std::span<const int32_t> here = relief.Row(v), above = relief.Row(v - 1);
    const double steps = relief.Steps();
    for (int i = 0; i < width; ++i) {
        const size_t at = size_t(i);
        use(at, Slope{here[at] / steps, here[at + 1] / steps, above[at] / steps});
    }
}

ReliefHeights relief_of(const EffectSurface& surface, const Glass& glass)
{
    return {surface, glass.source, glass.inverted != 0, glass.softness};
}

double mean_strength(const EffectSurface& surface, const Glass& glass)
{
    const ReliefHeights relief = relief_of(surface, glass);
    const Rect& area = surface.Area();
    const int width = rect_width(area);
    std::vector<double> sums(size_t(rect_height(area)));
    ThreadErrors errors;
#pragma omp parallel for schedule(static)
    for (int v = area.top; v < area.bottom; ++v)
        errors.Try([&] {
            for_each_slope(relief, v, width, [&](size_t, const Slope& slope) {
                sums[size_t(v - area.top)] += strength_of(slope, glass.way, unit_of(relief));
            });
        });
    errors.Rethrow();
    double sum = 0;
    for (const double of_row : sums)
        sum += of_row;
    return sum / (double(width) * rect_height(area));
}

// --- Running it

bool shows_canvas_behind(const EffectSurface& surface, const Glass& glass)
{
    const canvas* const document = surface.Document();
    return glass.behind && document && document->current_layer && !MaskValues(*document).Exist();
}

// What the glass shows, and its place.
struct SeenPixels {
    SeenPixels(const EffectSurface& surface, bool behind, int farthest)
        : pixels(behind ? CanvasPixels(*surface.Document(), farthest) : EffectCopy(surface, farthest)),
          origin(behind ? surface.Origin() : Point{0, 0})
    {
    }

    const EffectCopy pixels;
    const Point origin;

private:
    static EffectCopy CanvasPixels(canvas& document, int farthest)
    {
        const EffectTarget target(document, document, document.Whole());
        TargetSurface all(target);
        return EffectCopy(SeenSurface(all), farthest);
    }
};

bool distort(EffectSurface& surface, const Glass& glass)
{
    const int width = rect_width(surface.Area());
    const ReliefHeights relief = relief_of(surface, glass);
    const GlassBending bending(glass, relief, double(glass.mean));
    const int samples = std::clamp<int>(glass.samples, 1, 100);
    const bool behind = shows_canvas_behind(surface, glass);
    const EffectWork bend = [&](EffectSurface& bent) {
        const SeenPixels seen(bent, behind, std::min(bending.Farthest() * samples, 32767));
        const PixelSampler sampler(seen.pixels);
        return make_rows(bent, [&](const EffectRow& row) {
            for_each_slope(relief, row.v, width, [&](size_t i, const Slope& slope) {
                const PlanePoint way = bending.Of(slope);
                const double x = row.h + int(i) + seen.origin.h + 0.5, y = row.v + seen.origin.v + 0.5;
                const auto sample = [&](int step) {
                    return glass.quality == Glass::Nearest ? sampler.Nearest(x + step * way.x, y + step * way.y)
                                                           : sampler.Between(x + step * way.x, y + step * way.y);
                };
                if (samples == 1) {
                    row.pixels[i] = sample(1);
                    return;
                }
                PixelMean mean;
                for (int step = 1; step <= samples; ++step)
                    mean.Add(sample(step));
                row.pixels[i] = mean.Colour();
            });
        });
    };
    return behind ? bend(surface) : with_relief(bend)(surface);
}

// What has gone since, or never was, gives way to the paper.
void use_source_at_hand(Glass& glass)
{
    if (!height_source_exists(glass.source))
        glass.source = int16_t(HeightSource::Paper);
}

Glass& last_glass()
{
    static Glass last;
    return last;
}

void run_glass_distortion(Glass glass)
{
    use_source_at_hand(glass);
    // Paint moves beyond the edge of a layer, some of it much farther than the mean.
    const int room = std::max(50, int(std::min(32767.0f, 4 * glass.scale * glass.scale)));
    if (run_effect({record.opcode, progress_title}, distort_with(glass), spread_by(room)))
        record_settings(record, settings_of(glass));
}

// What older scripts leave out
Glass plain_glass()
{
    Glass glass;
    glass.quality = Glass::Nearest;
    glass.softness = 0;
    return glass;
}

// A line may end after the first four settings, and before the last one.
bool parse(const ScriptCall& call)
{
    Glass glass = plain_glass();
    double scale = 0, mean = 0;
    ScriptTextCursor& text = *call.text;
    if (!text.ReadDouble("scale", scale, 0.0999, 10000) || !text.ReadShort("using", glass.source, 1, 32767) ||
        !text.ReadDouble("normalize", mean) || !text.ReadShort("nsamples", glass.samples, 1, 20))
        return false;
    glass.scale = float(scale);
    glass.mean = float(mean);
    if (!text.AtEnd() &&
        (!text.ReadShort("inv", glass.inverted, 0, 1) ||
         !text.ReadFixed("direc", glass.direction, 0, full_turn / 65536.0) ||
         !text.ReadShort("quality", glass.quality, 1, 2) || !text.ReadFixed("soften", glass.softness, 0, 50) ||
         !text.ReadShort("map", glass.way, 1, 3) || (!text.AtEnd() && !text.ReadShort("behind", glass.behind, 0, 1))))
        return false;
    if (!text.ExpectEnd())
        return false;
    const RecordInto into(*call.session);
    record_settings(record, settings_of(glass));
    return true;
}

bool glass_distortion_script_proc(const ScriptCall& call)
{
    if (call.mode == ScriptMode::ParseText)
        return parse(call);
    constexpr int32_t shortest = 12; // without the settings that came later
    constexpr int16_t streaks = 20;
    Glass glass = plain_glass();
    return run_settings_command(call, record, glass_distortion_script_proc, settings_of(glass), [&] {
        if (call.header.PayloadSize() == shortest) {
            glass.direction = stroke_state().direction;
            glass.way = glass.samples == streaks ? Glass::OneDirection : Glass::Refraction;
        }
        last_glass() = glass;
        run_glass_distortion(glass);
    });
}

const ScriptCommands commands = {glass_distortion_script_proc};

// --- The dialog

// Powers of two
std::string scale_text(Fixed value)
{
    return slider_text_2dp(nearest_fixed(std::exp2(value / 65536.0)));
}

bool ask_for_glass(Glass& glass)
{
    constexpr int16_t dialog_id = 90, sources_menu = 55, ways_menu = 10, qualities_menu = 11;
    enum Item : int16_t {
        kScale = 3,
        kSamples = 4,
        kDirectionSlider = 5,
        kPreview = 6,
        kSource = 8,
        kSoftness = 9,
        kInverted = 10,
        kWay = 12,
        kQuality = 14
    };
    enum Title : int16_t { kScaleTitle = 47, kSamplesTitle = 65, kDirectionTitle = 117, kSoftnessTitle = 118 };

    use_source_at_hand(glass);
    Fixed scale = nearest_fixed(std::log2(std::max(std::abs(glass.scale), 0.001f))), samples = glass.samples * one;
    EffectDialog dialog(dialog_id, distort_with(glass));
    if (!dialog.IsReady())
        return false;
    dialog.AddPreview(kPreview);
    dialog.AddSlider(kSoftness, {0, 50 * one, one / 3}, glass.softness, slider_text_1dp, kSoftnessTitle);
    dialog.AddSlider(kScale, {-one, 4 * one, one / 50}, scale, scale_text, kScaleTitle);
    dialog.AddSlider(kSamples, {one, 20 * one, one}, samples, slider_text_whole, kSamplesTitle);
    dialog.AddSlider(kDirectionSlider, {0, full_turn, 1143}, glass.direction, slider_text_radians, kDirectionTitle);
    dialog.AddPopupWithChannels(kSource, sources_menu, glass.source,
                                {int16_t(HeightSource::CloneDifference), int16_t(HeightSource::CloneLuminance)});
    dialog.AddPopup(kWay, ways_menu, glass.way);
    dialog.AddPopup(kQuality, qualities_menu, glass.quality);
    dialog.AddCheckBox(kInverted, glass.inverted);
    dialog.changed = [&] {
        glass.scale = float(std::exp2(scale / 65536.0));
        glass.samples = int16_t((samples + one / 2) >> 16);
    };
    return dialog.Run();
}

} // namespace

EffectWork distort_with(Glass& glass)
{
    return [&glass](EffectSurface& surface) {
        if (surface.IsPreview() || !(glass.mean > 0)) {
            const SeenSurface seen(surface);
            glass.mean = float(is_empty_rect(seen.Area()) ? mean_strength(surface, glass) : mean_strength(seen, glass));
        }
        return with_surroundings([&glass](EffectSurface& seen) { return distort(seen, glass); })(surface);
    };
}

void glass_distortion_command()
{
    Glass glass = last_glass();
    if (!ask_for_glass(glass))
        return;
    last_glass() = glass;
    run_glass_distortion(glass);
}
