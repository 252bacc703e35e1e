#include "tavolin/effects/esoterica/pop_art_fill.h"

#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/strength_map.h"
#include "tavolin/engine/paper_texture.h"
#include "tavolin/materials/fill_source.h"
#include "tavolin/scripts/settings_commands.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

constexpr SettingsCommand record = {"pop_art", 275};
constexpr int16_t progress_title = 640;
constexpr Fixed one = 0x10000, smallest = one / 4, largest = 2 * one;
constexpr double most_contrast = 4;

// Menu 525 offers these, and behind a line the channels of the document.
enum Source : int16_t { kOriginal = 1, kGradation = 2, kCloneSource = 3, kLine = 4, kFirstChannel = 5 };

struct Settings {
    int16_t source = kOriginal;
    Fixed scale = one;
    uint32_t dark = 0x000000;
    uint32_t light = 0xFFFFFF;
    int16_t inverted = 0;
    double contrast = 3; // 0 mixes both colours evenly
};

std::vector<ScriptSetting> settings_of(Settings& settings)
{
    return {short_setting("using", settings.source, {1, 32767}),
            fixed_setting("scale", settings.scale, {0.25, 2}, "%4.1f"),
            colour_setting("1", settings.dark),
            colour_setting("2", settings.light),
            short_setting("inverted", settings.inverted, {0, 1}),
            double_setting("contrast", settings.contrast, {0, most_contrast})};
}

bool source_exists(int16_t source)
{
    if (source == kCloneSource)
        return strength_source_exists(int16_t(StrengthSource::CloneLuminance));
    return source == kOriginal || source == kGradation ||
           (source > kLine && strength_source_exists(strength_source_of_choice(source, kFirstChannel)));
}

// --- The screen: dots in diagonal rows, which repeat without seams

double height_of_dots(int v, int h)
{
    constexpr double period = 10, turn = 2 * std::numbers::pi / period, beside_pixels = 0.3;
    const double y = v + beside_pixels, x = h + beside_pixels / 2;
    return std::cos(turn * (x + y)) + std::cos(turn * (x - y));
}

// Every grey covers its share of the paper; black has no dots.
PaperTexture make_screen()
{
    constexpr int side = 40, highest = 235;
    std::vector<double> heights;
    for (int i = 0; i < side * side; ++i)
        heights.push_back(height_of_dots(i / side, i % side));
    std::vector<double> in_order = heights;
    std::ranges::sort(in_order);
    PaperTexture screen = {side, side, false, {}};
    for (const double height : heights) {
        const auto same = std::ranges::equal_range(in_order, height);
        const auto below = (same.begin() - in_order.begin()) + (same.end() - in_order.begin());
        screen.pixels.push_back(uint8_t(highest * below / (2 * side * side)));
    }
    return screen;
}

PaperTexture screen_of(const Settings& settings)
{
    static const PaperTexture original = make_screen();
    const Fixed scale = std::clamp(settings.scale, smallest, largest);
    PaperTexture screen = scale == one ? original : scale_paper_texture(original, scale);
    if (settings.inverted) {
        const auto [least, most] = std::ranges::minmax(screen.pixels);
        for (uint8_t& value : screen.pixels)
            value = uint8_t(most + least - value);
    }
    return screen;
}

// --- What decides between the colours, where it is not the picture itself: row by row, a value for each pixel

class Tones
{
public:
    Tones(const EffectSurface& surface, int16_t source) : m_area(surface.Area())
    {
        if (source == kGradation || source == kCloneSource)
            TakePaint(surface, source == kGradation ? FillSource::Gradation : FillSource::CloneSource);
        else if (source > kLine)
            m_channel.emplace(surface, strength_source_of_choice(source, kFirstChannel));
    }

    std::span<const uint8_t> Row(int v) const // empty: the picture
    {
        if (m_channel)
            return m_channel->Row(v);
        const size_t width = size_t(rect_width(m_area));
        return m_paint.empty() ? std::span<const uint8_t>()
                               : std::span(m_paint).subspan(size_t(v - m_area.top) * width, width);
    }

private:
    void TakePaint(const EffectSurface& surface, FillSource source)
    {
        const Rect& filled = surface.Document()->op_rect;
        const Point centre = {int16_t((filled.top + filled.bottom) / 2), int16_t((filled.left + filled.right) / 2)};
        std::optional<FillPaint> paint = FillPaint::Prepare(source, centre);
        if (!paint)
            return;
        paint->Include(filled);
        std::vector<uint32_t> row(size_t(rect_width(m_area)));
        for (int v = m_area.top; v < m_area.bottom; ++v) {
            paint->GetRun(v + surface.Origin().v, m_area.left + surface.Origin().h, int(row.size()), row.data());
            std::ranges::transform(row, std::back_inserter(m_paint),
                                   [](uint32_t pixel) { return uint8_t(luminance(pixel)); });
        }
    }

    const Rect m_area;
    std::vector<uint8_t> m_paint;
    std::optional<StrengthMap> m_channel;
};

EffectWork print_with(const Settings& settings)
{
    return [&settings](EffectSurface& surface) {
        const PaperTexture screen = screen_of(settings);
        const Tones tones(surface, settings.source);
        const double contrast = std::clamp(settings.contrast, 0.0, most_contrast);
        const Point origin = surface.Origin(); // dots meet from one layer to the next
        const auto steepness = int64_t(contrast * contrast * one + 0.5);
        const auto colour_at = [&](int tone, int dot) {
            constexpr int more = 68157, balance = 245;
            const int64_t light = ((((dot * more) >> 16) + tone - balance) * steepness >> 16) + 128;
            return light >= 255 ? settings.light
                   : light <= 0 ? settings.dark
                                : blend_pixels(settings.dark, settings.light, uint16_t(light * 257));
        };
        return change_rows(surface, [&](const EffectRow& row) {
            const std::span<const uint8_t> given = tones.Row(row.v);
            const int dot_row = wrapped(row.v + origin.v, screen.height);
            for (size_t i = 0; i < row.pixels.size(); ++i) {
                uint32_t& pixel = row.pixels[i];
                const int tone = given.empty() ? luminance(pixel) : given[i];
                const int dot = screen.Grey(dot_row, wrapped(row.h + int(i) + origin.h, screen.width));
                pixel = (pixel & 0xFF000000) | (colour_at(tone, dot) & 0xFFFFFF);
            }
        });
    };
}

void run_pop_art_fill(Settings settings)
{
    if (source_exists(settings.source) && run_effect({record.opcode, progress_title}, print_with(settings)))
        record_settings(record, settings_of(settings));
}

Settings& last_settings()
{
    static Settings last;
    return last;
}

bool pop_art_script(const ScriptCall& call)
{
    Settings settings;
    return run_settings_command(call, record, pop_art_script, settings_of(settings), [&] {
        last_settings() = settings;
        run_pop_art_fill(settings);
    });
}

const ScriptCommands commands = {pop_art_script};

} // namespace

void pop_art_fill_command()
{
    constexpr int16_t dialog_id = 153, menu = 525, size_title = 25, contrast_title = 136;
    constexpr int16_t dark_prompt = 385, light_prompt = 385;
    enum Item : int16_t { kPreview = 3, kSource = 5, kScale = 6, kDark = 7, kLight = 8, kInverted = 9, kContrast = 10 };

    Settings settings = last_settings();
    if (!source_exists(settings.source))
        settings.source = kOriginal;
    settings.scale = std::clamp(settings.scale, smallest, largest);
    Fixed contrast = to_fixed(std::clamp(settings.contrast, 0.0, most_contrast));
    EffectDialog dialog(dialog_id, print_with(settings));
    if (!dialog.IsReady())
        return;
    dialog.AddPreview(kPreview);
    dialog.AddPopupWithChannels(kSource, menu, settings.source, {kCloneSource});
    dialog.AddSlider(kScale, {smallest, largest, one / 20}, settings.scale, slider_text_percent, size_title);
    dialog.AddColour(kDark, settings.dark, dark_prompt);
    dialog.AddColour(kLight, settings.light, light_prompt);
    dialog.AddCheckBox(kInverted, settings.inverted);
    dialog.AddSlider(kContrast, {0, Fixed(most_contrast) * one, one / 256}, contrast, slider_text_percent,
                     contrast_title);
    dialog.changed = [&] { settings.contrast = contrast / double(one); };
    if (!dialog.Run())
        return;
    last_settings() = settings;
    run_pop_art_fill(settings);
}
