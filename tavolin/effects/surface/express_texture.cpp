#include "tavolin/effects/surface/express_texture.h"

#include "bristlon/shared/fixed_math.h"
#include "platform/toolbox/menus.h"
#include "tavolin/document/channels.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/strength_map.h"
#include "tavolin/scripts/settings_commands.h"

#include "bristlon/shared/pixels.h"

#include <algorithm>
#include <array>

namespace
{

constexpr SettingsCommand record = {"express_texture", 149};
constexpr int16_t progress_title = 912;
constexpr Fixed one = 0x10000;
constexpr double most = 4;

enum Source : int16_t { kPaper = 1, kCloneLuminance = 3, kFirstChannel = 5 };

struct Settings {
    int16_t source = kPaper;
    double threshold = 1.1; // taken off the brightness of the picture
    double weight = 0.8;    // of the texture
    double contrast = 3;
};

std::vector<ScriptSetting> settings_of(Settings& settings)
{
    return {short_setting("using", settings.source, {1, 32767}),
            double_setting("thresh1", settings.threshold, {0, most}),
            double_setting("thresh2", settings.weight, {0, most}),
            double_setting("contrast", settings.contrast, {0, most})};
}

// The sources are those of strength maps without the first, "everywhere".
int16_t strength_source_of(const Settings& settings)
{
    return strength_source_of_choice(settings.source, kFirstChannel);
}

bool source_exists(const Settings& settings)
{
    return settings.source >= kPaper && strength_source_exists(strength_source_of(settings));
}

EffectWork express_with(const Settings& settings)
{
    return [&settings](EffectSurface& surface) {
        if (!source_exists(settings))
            return false;
        const auto fixed = [](double value, double unit) { return int64_t(value * unit + 0.5); };
        const double contrast = std::clamp(settings.contrast, 0.0, most);
        const int64_t threshold = fixed(std::clamp(settings.threshold, 0.0, most), 255);
        const int64_t weight = fixed(std::clamp(settings.weight, 0.0, most), one);
        const int64_t stretch = fixed(contrast * contrast, one);
        return change_with_strength(surface, strength_source_of(settings), [=](uint32_t pixel, uint8_t texture = 0) {
            const int64_t light = (texture * weight >> 16) + luminance(pixel) - threshold;
            const int64_t grey = std::clamp<int64_t>((light * stretch >> 16) + 128, 0, 255);
            return (pixel & 0xFF000000) | uint32_t(grey) * 0x010101;
        });
    };
}

void run_express_texture(Settings settings)
{
    if (source_exists(settings) && run_effect({record.opcode, progress_title}, express_with(settings)))
        record_settings(record, settings_of(settings));
}

bool express_texture_script(const ScriptCall& call)
{
    Settings settings;
    return run_settings_command(call, record, express_texture_script, settings_of(settings),
                                [&] { run_express_texture(settings); });
}

const ScriptCommands commands = {express_texture_script};

MenuHandle menu_of_sources()
{
    constexpr int16_t sources_menu = 95;
    const MenuHandle sources = MacGetMenu(sources_menu);
    if (!sources)
        return nullptr;
    append_channel_menu_items(sources);
    if (!strength_source_exists(int16_t(StrengthSource::CloneLuminance)))
        DisableItem(sources, kCloneLuminance);
    return sources;
}

} // namespace

void express_texture_command()
{
    constexpr int16_t dialog_id = 22, titles[] = {97, 98, 99};
    enum Item : int16_t { kPreview = 3, kFirstSlider = 4, kSource = 8 };

    static Settings last;
    Settings settings = last;
    if (!source_exists(settings))
        settings.source = kPaper;
    EffectDialog dialog(dialog_id, express_with(settings));
    if (!dialog.IsReady())
        return;
    dialog.AddPreview(kPreview);
    const std::array<double*, 3> values = {&settings.threshold, &settings.weight, &settings.contrast};
    std::array<Fixed, 3> shown = {};
    for (size_t i = 0; i < shown.size(); ++i) {
        shown[i] = to_fixed(*values[i]);
        dialog.AddSlider(int16_t(kFirstSlider + i), {0, Fixed(most) * one, one / 256}, shown[i], slider_text_percent,
                         titles[i]);
    }
    dialog.AddPopup(kSource, menu_of_sources(), settings.source);
    dialog.changed = [&] {
        for (size_t i = 0; i < shown.size(); ++i)
            *values[i] = shown[i] / double(one);
    };
    if (!dialog.Run())
        return;
    last = settings;
    run_express_texture(settings);
}
