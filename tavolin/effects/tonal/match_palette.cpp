#include "tavolin/effects/tonal/match_palette.h"

#include "bristlon/shared/fixed_math.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/menu_lines.h"
#include "tavolin/document/canvas.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/told_colour_statistics.h"
#include "tavolin/upcalls/document_windows.h"

#include <algorithm>
#include <map>

namespace
{

constexpr EffectName name = {342, 234, 400};

struct Settings {
    Fixed colour = 0, colour_variation = 0;
    Fixed brightness = 0, brightness_variation = 0;
    Fixed amount = 0x10000;
};

ColourStatistics matched(const ColourStatistics& target, const ColourStatistics& source, const Settings& settings)
{
    const double amount = settings.amount / 65536.0;
    const auto towards = [amount](const ChannelStatistics& from, const ChannelStatistics& to, Fixed part,
                                  Fixed variation) -> ChannelStatistics {
        const double share = amount * part / 65536.0;
        return {from.mean + share * (to.mean - from.mean),
                (1 + amount * variation / 65536.0) * (from.deviation + share * (to.deviation - from.deviation))};
    };
    return {towards(target.brightness, source.brightness, settings.brightness, settings.brightness_variation),
            towards(target.blue, source.blue, settings.colour, settings.colour_variation),
            towards(target.red, source.red, settings.colour, settings.colour_variation)};
}

// --- In scripts, which tell what the source is like: it may be gone

constexpr auto fields = with_colour_statistics({
    {"color", ScriptNumber::Value, 0, 1},
    {"color_variation", ScriptNumber::Value, -1, 1},
    {"brightness", ScriptNumber::Value, 0, 1},
    {"brightness_variation", ScriptNumber::Value, -1, 1},
    {"amount", ScriptNumber::Value, 0, 1},
});
constexpr NumberScriptCommand match_record = {"match_palette", 361, ScriptNeeds::Picture, fields};

void match_as_told(ScriptNumbers told)
{
    PlayedNumbers next(fields, told);
    Settings settings;
    for (Fixed* const part : {&settings.colour, &settings.colour_variation, &settings.brightness,
                              &settings.brightness_variation, &settings.amount})
        *part = nearest_fixed(next());
    const ColourStatistics source = colour_statistics_told_by(told);
    const EffectWork work = [&](EffectSurface& surface) {
        const ColourStatistics now = measure_colours(
            surface.Area(), [&](int v, int h, std::span<uint32_t> pixels) { surface.Read(v, h, pixels); });
        const ColourTransfer transfer(now, matched(now, source, settings));
        return change_pixels(surface, [&](uint32_t pixel) { return transfer.Of(pixel); });
    };
    if (run_effect(name, work))
        record_script_numbers(match_record, told);
}

void match_and_tell(const Settings& settings, const ColourStatistics& source)
{
    std::vector<int32_t> told = {settings.colour, settings.colour_variation, settings.brightness,
                                 settings.brightness_variation, settings.amount};
    tell_colour_statistics(told, source);
    match_as_told(told);
}

bool match_command(const ScriptCall& call)
{
    return run_number_script_command(call, match_record, match_command, match_as_told);
}

const ScriptCommands commands = {match_command};

// --- The dialog

// Documents are measured once for each dialog.
class PaletteMatch
{
public:
    PaletteMatch(const EffectTarget& target, const Settings& settings, const int16_t& source)
        : m_settings(settings),
          m_source(source),
          m_documents(open_documents()),
          m_target(measure_colours(target.Area(),
                                   [&](int v, int h, std::span<uint32_t> pixels) { target.Read(v, h, pixels); }))
    {
    }

    const std::vector<canvas*>& Documents() const { return m_documents; }

    bool Run(EffectSurface& surface)
    {
        const ColourTransfer transfer(m_target, matched(m_target, Source(), m_settings));
        return change_pixels(surface, [&](uint32_t pixel) { return transfer.Of(pixel); });
    }

    const ColourStatistics& Source()
    {
        canvas* const document = m_documents[size_t(m_source - 1)];
        const auto [found, is_new] = m_sources.try_emplace(document);
        if (is_new)
            found->second = measure_document(*document);
        return found->second;
    }

private:
    const Settings& m_settings;
    const int16_t& m_source;
    const std::vector<canvas*> m_documents;
    const ColourStatistics m_target;
    std::map<canvas*, ColourStatistics> m_sources;
};

MenuHandle menu_of(const std::vector<canvas*>& documents)
{
    constexpr int16_t documents_menu = 211;
    const MenuHandle menu = MacGetMenu(documents_menu);
    if (menu)
        for (const canvas* const document : documents)
            append_menu_text(menu, document->file_name.GetWide());
    return menu;
}

} // namespace

void match_palette_command()
{
    constexpr int16_t dialog_id = 550;
    enum Item : int16_t { kReset = 3, kPreview = 4, kSource = 6, kSliders = 7 };
    enum Title : int16_t { kColour = 183, kVariation = 65, kBrightness = 34, kAmount = 18 };
    constexpr DialogSlider::Range part = {0, 0x10000, 0x10000 / 256}, change = {-0x10000, 0x10000, 0x10000 / 256};

    static Settings last;
    static int16_t last_source = 1;
    Settings settings = last;
    int16_t source = last_source;
    std::unique_ptr<PaletteMatch> match;
    const EffectWork work = [&](EffectSurface& surface) { return match->Run(surface); };
    EffectDialog dialog(dialog_id, work);
    if (!dialog.IsReady())
        return;
    {
        const BusyCursor busy;
        match = std::make_unique<PaletteMatch>(*dialog.Target(), settings, source);
    }
    source = std::clamp<int16_t>(source, 1, int16_t(match->Documents().size()));
    dialog.AddPreview(kPreview);
    dialog.AddPopup(kSource, menu_of(match->Documents()), source);
    int16_t item = kSliders;
    dialog.AddSlider(item++, part, settings.colour, slider_text_percent, kColour);
    dialog.AddSlider(item++, change, settings.colour_variation, slider_text_percent, kVariation);
    dialog.AddSlider(item++, part, settings.brightness, slider_text_percent, kBrightness);
    dialog.AddSlider(item++, change, settings.brightness_variation, slider_text_percent, kVariation);
    dialog.AddSlider(item++, part, settings.amount, slider_text_percent, kAmount);
    dialog.AddButton(kReset, [&] {
        settings = {};
        dialog.RefreshItems();
    });
    if (!dialog.Run())
        return;
    last = settings;
    last_source = source;
    match_and_tell(settings, match->Source());
}
