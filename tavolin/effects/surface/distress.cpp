#include "tavolin/effects/surface/distress.h"

#include "bristlon/shared/fixed_math.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/float_field.h"
#include "tavolin/effects/strength_map.h"
#include "tavolin/effects/surroundings.h"
#include "tavolin/scripts/settings_commands.h"

#include <algorithm>
#include <vector>

namespace
{

constexpr SettingsCommand record = {"distress", 305};
constexpr int16_t progress_title = 609;

// Menu 530 offers these, and behind a line the channels of the document.
enum Source : int16_t { kPaper = 1, kCloneLuminance = 2, kFirstChannel = 4 };

struct Settings {
    float edge_size = 12;
    float edge_amount = 0.5f; // 0: edges stay as they are
    float smoothing = 3;
    float variance = 0.6f; // how much of the texture shows
    float threshold = 0.5f;
    int16_t source = kPaper; // of the texture
};

std::vector<ScriptSetting> settings_of(Settings& settings)
{
    return {single_setting("edge_size", settings.edge_size, {0, 100}),
            single_setting("edge_amount", settings.edge_amount, {0, 100}),
            single_setting("smoothing", settings.smoothing, {0, 100}),
            single_setting("variance", settings.variance, {0, 2}),
            single_setting("threshold", settings.threshold, {0, 3}),
            short_setting("using", settings.source, {1, 32767})};
}

int16_t strength_source(int16_t source)
{
    return source == kPaper            ? int16_t(StrengthSource::Paper)
           : source == kCloneLuminance ? int16_t(StrengthSource::CloneLuminance)
           : source >= kFirstChannel   ? strength_source_of_choice(source, kFirstChannel)
                                       : int16_t(0);
}

void add_texture(FloatField& field, const StrengthMap& texture, float amount)
{
#pragma omp parallel for schedule(dynamic, 16)
    for (int v = field.Area().top; v < field.Area().bottom; ++v) {
        const std::span<const uint8_t> values = texture.Row(v);
        const std::span<float> numbers = field.Row(v);
        for (size_t i = 0; i < values.size(); ++i)
            numbers[i] += amount / 255 * float(values[i]);
    }
}

EffectWork distress_with(const Settings& settings)
{
    return with_surroundings([&settings](EffectSurface& surface) {
        constexpr int around = 128;
        FloatField field(surface, grey_on_white, around);
        if (settings.edge_amount != 0)
            field.RaiseLocalContrast(settings.edge_size, settings.edge_amount);
        if (!surface.Progress(0.3f))
            return false;
        field.Blur(settings.smoothing);
        add_texture(field, StrengthMap(surface, strength_source(settings.source), field.Area()), settings.variance);
        if (!surface.Progress(0.6f))
            return false;
        const float threshold = (settings.variance + 1) * settings.threshold;
        return change_rows(surface, [&](const EffectRow& row) {
            std::vector<uint8_t> white(row.pixels.size());
            field.ReadCoverage(row.v, row.h, threshold, white);
            for (size_t i = 0; i < white.size(); ++i)
                row.pixels[i] = (row.pixels[i] & 0xFF000000) | white[i] * 0x010101u;
        });
    });
}

void run_distress(Settings settings)
{
    settings.edge_size = std::clamp(settings.edge_size, 0.0f, 1000.0f);
    settings.smoothing = std::clamp(settings.smoothing, 0.0f, 1000.0f);
    if (run_effect({record.opcode, progress_title}, distress_with(settings)))
        record_settings(record, settings_of(settings));
}

bool distress_script(const ScriptCall& call)
{
    Settings settings;
    return run_settings_command(call, record, distress_script, settings_of(settings), [&] { run_distress(settings); });
}

const ScriptCommands commands = {distress_script};

struct Slider {
    float Settings::*value;
    DialogSlider::Range range;
    int16_t title;
    DialogSlider::ValueText text;
};
constexpr Fixed one = 0x10000;
constexpr Slider sliders[] = {{&Settings::edge_size, {one, 100 * one, one / 10}, 169, slider_text_1dp},
                              {&Settings::edge_amount, {0, one, one / 100}, 170, slider_text_percent},
                              {&Settings::smoothing, {one, 100 * one, one / 10}, 160, slider_text_1dp},
                              {&Settings::variance, {0, 2 * one, one / 256}, 161, slider_text_percent},
                              {&Settings::threshold, {0, 3 * one, one / 256}, 162, slider_text_percent}};

} // namespace

void distress_command()
{
    constexpr int16_t dialog_id = 532, menu = 530;
    enum Item : int16_t { kPreview = 3, kSliders = 4, kSource = 10 };

    static Settings last;
    Settings settings = last;
    if (!strength_source_exists(strength_source(settings.source)))
        settings.source = kPaper;
    EffectDialog dialog(dialog_id, distress_with(settings));
    if (!dialog.IsReady())
        return;
    dialog.AddPreview(kPreview);
    dialog.counts_around = 130;
    Fixed values[std::size(sliders)];
    for (size_t i = 0; i < std::size(sliders); ++i) {
        const Slider& slider = sliders[i];
        values[i] = nearest_fixed(settings.*slider.value);
        dialog.AddSlider(int16_t(kSliders + i), slider.range, values[i], slider.text, slider.title);
    }
    dialog.AddPopupWithChannels(kSource, menu, settings.source, {kCloneLuminance});
    dialog.changed = [&] {
        for (size_t i = 0; i < std::size(sliders); ++i)
            settings.*sliders[i].value = float(values[i]) / 65536;
    };
    if (!dialog.Run())
        return;
    last = settings;
    run_distress(settings);
}
