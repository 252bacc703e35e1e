#include "tavolin/effects/focus/soften_sharpen.h"

#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "platform/drawing/vectors.h"
#include "tavolin/effects/aperture.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/multi_scale_filter.h"
#include "tavolin/effects/surroundings.h"
#include "tavolin/scripts/settings_commands.h"

#include <algorithm>

namespace
{

constexpr SettingsCommand record = {"image_processor", 304, ScriptNeeds::Picture, 2};
constexpr int16_t progress_title = 608;
constexpr Fixed one = 0x10000;

enum Operation : int16_t { kSoften = 0, kSharpen = 1, kHighPass = 2 };
enum ApertureKind : int16_t { kMultiScale = 0, kCircle = 1 };

struct Settings {
    int16_t operation = kSoften;
    int16_t aperture = kMultiScale;
    float amount = 3; // radius in pixels
    SharpenAmounts sharpening;
    int16_t red = 1, green = 1, blue = 1; // what is sharpened, except within a circle
};

std::vector<ScriptSetting> settings_of(Settings& settings)
{
    return {short_setting("operation", settings.operation, {0, 2}),
            short_setting("aperture_type", settings.aperture, {0, 1}),
            single_setting("amount", settings.amount, {0, 100}),
            single_setting("highlight", settings.sharpening.highlight, {0, 1}),
            single_setting("shadow", settings.sharpening.shadow, {0, 1}),
            short_setting("sharpen_red", settings.red, {0, 1}),
            short_setting("sharpen_green", settings.green, {0, 1}),
            short_setting("sharpen_blue", settings.blue, {0, 1})};
}

// --- With the multi-scale filter

// `combine(pixel, blurred)` gives the colours; the transparency stays. It holds its values, so that they stay in
// vectors.
template <class Combine>
[[FOR_WIDE_VECTORS]] void combine_rows(uint32_t* pixels, const uint32_t* blurred, size_t count, Combine combine)
{
#pragma omp simd
    for (size_t i = 0; i < count; ++i)
        pixels[i] = (pixels[i] & 0xFF000000) | combine(pixels[i], blurred[i]);
}

template <class Combine>
bool change_by_blur(EffectSurface& surface, float radius, const Combine& combine)
{
    return CMultiScaleFilter::ChangeRows(surface, radius, [&](const EffectRow& row, std::span<const uint32_t> around) {
        surface.Read(row.v, row.h, row.pixels);
        combine_rows(row.pixels.data(), around.data(), row.pixels.size(), combine);
    });
}

bool high_pass(EffectSurface& surface, float radius)
{
    return change_by_blur(surface, radius, [](uint32_t pixel, uint32_t blurred) {
        return change_colors(pixel, blurred,
                             [](int own, int around) { return std::clamp(own - around + 128, 0, 255); });
    });
}

class ChannelSharpening
{
public:
    ChannelSharpening(const SharpenAmounts& amounts, bool is_on)
        : m_highlight(is_on ? Weight(amounts.highlight) : 0), m_shadow(is_on ? Weight(amounts.shadow) : 0)
    {
    }

    int Of(int own, int around) const
    {
        const int difference = own - around;
        return std::clamp(own + (difference * (difference > 0 ? m_highlight : m_shadow) >> 16), 0, 255);
    }

private:
    static int Weight(float amount) { return int(std::clamp(amount, 0.0f, 1.0f) * one + 0.5f); }

    int m_highlight, m_shadow;
};

bool sharpen(EffectSurface& surface, float radius, const Settings& settings)
{
    const ChannelSharpening red(settings.sharpening, settings.red), green(settings.sharpening, settings.green),
        blue(settings.sharpening, settings.blue);
    return change_by_blur(surface, radius, [=](uint32_t pixel, uint32_t blurred) {
        return pack_pixel(0, red.Of(red_of(pixel), red_of(blurred)), green.Of(green_of(pixel), green_of(blurred)),
                          blue.Of(blue_of(pixel), blue_of(blurred)));
    });
}

bool soften(EffectSurface& surface, float radius)
{
    return CMultiScaleFilter::ChangeRows(surface, radius, [](const EffectRow& row, std::span<const uint32_t> blurred) {
        std::ranges::copy(blurred, row.pixels.begin());
    });
}

bool focus_by_scales(EffectSurface& surface, const Settings& settings)
{
    const float radius = std::clamp(settings.amount, 0.0f, Aperture::largest);
    if (radius == 0)
        return true;
    switch (settings.operation) {
    case kSoften:
        return soften(surface, radius);
    case kSharpen:
        return sharpen(surface, radius, settings);
    case kHighPass:
        return high_pass(surface, radius);
    }
    return false;
}

// --- Within a circle

bool focus_within_circle(EffectSurface& surface, const Settings& settings)
{
    const Aperture circle(settings.amount);
    switch (settings.operation) {
    case kSoften:
        return average_within(surface, circle);
    case kSharpen:
        return sharpen_within(surface, circle, settings.sharpening);
    case kHighPass:
        return high_pass_within(surface, circle);
    }
    return false;
}

EffectWork focus_with(const Settings& settings)
{
    return with_surroundings([&settings](EffectSurface& surface) {
        return settings.aperture == kCircle ? focus_within_circle(surface, settings)
                                            : focus_by_scales(surface, settings);
    });
}

// Steps of Undo have the names of older commands, one for each operation.
EffectName name_of(const Settings& settings)
{
    constexpr uint16_t opcodes[] = {21, 20, 22};
    return {opcodes[std::clamp<int16_t>(settings.operation, kSoften, kHighPass)], progress_title};
}

void run_focus(Settings settings)
{
    const float amount = std::clamp(settings.amount, 0.0f, Aperture::largest);
    const int spread = settings.operation == kSoften && amount > 0 ? int(1.25f * amount) + 1 : 0;
    if (run_effect(name_of(settings), focus_with(settings), spread_by(spread)))
        record_settings(record, settings_of(settings));
}

bool focus_script(const ScriptCall& call)
{
    Settings settings;
    return run_settings_command(call, record, focus_script, settings_of(settings), [&] { run_focus(settings); });
}

const ScriptCommands commands = {focus_script};

// --- The dialogs

enum Item : int16_t {
    kPreview = 3,
    kAmount = 4,
    kAperture = 5, // two buttons
    kHighlight = 7,
    kShadow = 8,
    kRed = 9,
    kGreen = 10,
    kBlue = 11,
};

// Within a circle, channels are not sharpened one by one.
void show_channels(EffectDialog& dialog, int16_t aperture)
{
    for (const int16_t item : {kRed, kGreen, kBlue}) {
        dialog.EnableControl(item, aperture == kMultiScale);
        if (aperture == kMultiScale)
            dialog.RefreshItem(item);
        else
            dialog.SetControlValue(item, true);
    }
}

void focus_command(Operation operation)
{
    constexpr int16_t dialogs[] = {534, 535, 536};
    constexpr int16_t amount_title = 159, highlight_title = 163, shadow_title = 164;
    constexpr DialogSlider::Range part = {0, one, one / 100};

    static Settings last;
    Settings settings = last;
    settings.operation = operation;
    Fixed amount = to_fixed(settings.amount), highlight = to_fixed(settings.sharpening.highlight),
          shadow = to_fixed(settings.sharpening.shadow);

    EffectDialog dialog(dialogs[operation], focus_with(settings));
    if (!dialog.IsReady())
        return;
    dialog.AddPreview(kPreview, operation == kSoften ? int(Aperture::largest) : 0);
    dialog.AddSlider(kAmount, {0, 100 * one, one / 10}, amount, slider_text_2dp, amount_title);
    dialog.AddRadios(kAperture, 2, settings.aperture);
    if (operation == kSharpen) {
        dialog.AddSlider(kHighlight, part, highlight, slider_text_percent, highlight_title);
        dialog.AddSlider(kShadow, part, shadow, slider_text_percent, shadow_title);
        dialog.AddCheckBox(kRed, settings.red);
        dialog.AddCheckBox(kGreen, settings.green);
        dialog.AddCheckBox(kBlue, settings.blue);
        show_channels(dialog, settings.aperture);
    }
    dialog.changed = [&] {
        settings.amount = float(amount) / one;
        settings.sharpening = {float(highlight) / one, float(shadow) / one};
        if (operation == kSharpen)
            show_channels(dialog, settings.aperture);
    };
    if (!dialog.Run())
        return;
    last = settings;
    run_focus(settings);
}

} // namespace

void soften_command()
{
    focus_command(kSoften);
}

void sharpen_command()
{
    focus_command(kSharpen);
}

void high_pass_command()
{
    focus_command(kHighPass);
}
