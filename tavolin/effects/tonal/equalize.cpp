#include "tavolin/effects/tonal/equalize.h"

#include "platform/drawing/graphics.h"
#include "platform/drawing/theme.h"
#include "tavolin/base/dialogs/mouse_waits.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/tonal/tone_tables.h"
#include "tavolin/effects/without_selection.h"
#include "tavolin/scripts/settings_commands.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numeric>

namespace
{

constexpr SettingsCommand record = {"equalize", 50};
constexpr int16_t progress_title = 166;

struct Settings {
    int16_t entire_image = 0; // whatever is selected
    EqualizeSettings tones = {.gamma = 89};
};

std::vector<ScriptSetting> settings_of(Settings& settings)
{
    return {word_setting("entire_image", settings.entire_image),
            short_setting("black_point", settings.tones.black_point, {0, 255}),
            short_setting("white_point", settings.tones.white_point, {0, 255}),
            short_setting("gamma", settings.tones.gamma, {0, 300}),
            short_setting("gamma_width", settings.tones.gamma_width, {50, 300}).MayBeMissing()};
}

void run_equalize(Settings settings)
{
    const ToneTables tables(build_equalize_table(settings.tones));
    const WithoutSelection whole(settings.entire_image ? current_document() : nullptr);
    if (run_effect({record.opcode, progress_title}, map_tones(tables)))
        record_settings(record, settings_of(settings));
}

bool equalize_script(const ScriptCall& call)
{
    static int16_t last_width = EqualizeSettings().gamma_width; // older records have none
    Settings settings;
    settings.tones.gamma_width = last_width;
    return run_settings_command(call, record, equalize_script, settings_of(settings), [&] {
        last_width = settings.tones.gamma_width;
        run_equalize(settings);
    });
}

const ScriptCommands commands = {equalize_script};

// --- The dialog

// Levels stand side by side within a frame; below it the marks of the two points.
class HistogramView
{
public:
    HistogramView(const LevelCounts& counts, EqualizeSettings& range, std::function<void()> moved)
        : m_counts(counts), m_range(range), m_moved(std::move(moved))
    {
    }

    void Draw(Graphics& graphics, const Rect& place) const
    {
        const int mark = MarkSize();
        const RECT box = {place.left, place.top, place.right, place.bottom - mark};
        graphics.FillRect({place.left - mark, place.top, place.right + mark, place.bottom}, theme::face);
        graphics.FillRect(box, theme::field);
        const int64_t most = std::max<int64_t>(1, *std::ranges::max_element(m_counts));
        const int room = box.bottom - box.top - mark;
        for (int level = 0; level < 256; ++level)
            if (const int height = int(m_counts[size_t(level)] * room / most); height > 0)
                graphics.FillRect(
                    {LeftOf(level, place), box.bottom - 1 - height, LeftOf(level + 1, place), box.bottom - 1},
                    theme::text);
        graphics.FrameRect(box, theme::border);
        DrawMark(graphics, place, m_range.black_point, theme::text);
        DrawMark(graphics, place, m_range.white_point, theme::accent_text);
    }

    // Takes the nearer mark along.
    bool Drag(Point press, const Rect& place)
    {
        const int pressed = LevelAt(press, place);
        const bool black = std::abs(pressed - m_range.black_point) < std::abs(pressed - m_range.white_point);
        do {
            const int level = LevelAt(press, place);
            if (black)
                m_range.black_point = int16_t(std::clamp(level, 0, m_range.white_point - 1));
            else
                m_range.white_point = int16_t(std::clamp(level, m_range.black_point + 1, 255));
            m_moved();
        } while (wait_click_or_drag(press) == MouseWait::Moved);
        return true;
    }

private:
    static int MarkSize() { return theme::scaled(9); }
    static int LeftOf(int level, const Rect& place) { return place.left + 1 + (rect_width(place) - 2) * level / 256; }
    static int LevelAt(Point point, const Rect& place)
    {
        return (point.h - place.left - 1) * 256 / (rect_width(place) - 2);
    }

    static void DrawMark(Graphics& graphics, const Rect& place, int level, uint32_t colour)
    {
        const float half = float(MarkSize()) / 2, top = float(place.bottom - MarkSize() + 1);
        const float h = float(LeftOf(level, place) + LeftOf(level + 1, place)) / 2, bottom = float(place.bottom) - 0.5f;
        const Path mark = Path().MoveTo(h, top).LineTo(h + half, bottom).LineTo(h - half, bottom).Close();
        graphics.FillPath(mark, colour);
        graphics.StrokePath(mark, {.colour = theme::text, .dashes = {}});
    }

    const LevelCounts& m_counts;
    EqualizeSettings& m_range;
    const std::function<void()> m_moved;
};

std::string format_tenths_percent(Fixed value)
{
    return slider_text_1dp(value * 100) + '%';
}

void show_point(EffectDialog& dialog, int16_t item, int level)
{
    uint8_t text[256];
    string_to_pstring(format_tenths_percent((255 - level) * 0x10000 / 255), text);
    dialog.SetItemText(item, text);
}

bool is_whole_document(const EffectTarget& target)
{
    const canvas& document = target.Document();
    return !document.selection_active && &target.Pixels() == &document;
}

} // namespace

void propose_points(const LevelCounts& luminance, EqualizeSettings& settings)
{
    const int64_t limit = std::accumulate(luminance.begin(), luminance.end(), int64_t(0)) / 100;
    const auto first_above = [limit](auto begin, auto end) {
        int64_t sum = 0;
        return int16_t(std::find_if(begin, end, [&](int64_t count) { return (sum += count) > limit; }) - begin);
    };
    settings.black_point = std::min<int16_t>(255, first_above(luminance.begin(), luminance.end()));
    settings.white_point = std::max<int16_t>(0, int16_t(255 - first_above(luminance.rbegin(), luminance.rend())));
    if (settings.black_point == settings.white_point)
        settings.black_point > 0 ? --settings.black_point : ++settings.white_point;
    if (settings.white_point <= settings.black_point) {
        settings.black_point = 0;
        settings.white_point = 255;
    }
}

void equalize_command()
{
    constexpr int16_t dialog_id = 67, gamma_title = 34, placing_cursor = 2;
    enum Item : int16_t { kHistogram = 3, kGamma = 4, kBlack = 5, kWhite = 6, kEntireImage = 7 };
    constexpr DialogSlider::Range gamma_range = {0, 0x10000, 0x10000 / 256};

    Settings settings;
    Fixed gamma = gamma_range.maximum / 2;
    EffectDialog dialog(dialog_id, nullptr);
    if (!dialog.IsReady())
        return;
    const auto tones = measure_tones(*dialog.Target());
    if (!tones)
        return;
    propose_points(tones->luminance, settings.tones);
    {
        TonePreview preview(dialog.Target()->Document());
        const auto show_points = [&] {
            dialog.DrawOwnItem(kHistogram);
            show_point(dialog, kBlack, settings.tones.black_point);
            show_point(dialog, kWhite, settings.tones.white_point);
        };
        const auto show = [&] {
            settings.tones.gamma = int16_t(std::lround((1 - gamma / 65536.0) * (settings.tones.gamma_width - 1)));
            const bool changes =
                settings.tones.black_point > 0 || settings.tones.white_point < 255 || gamma != gamma_range.maximum / 2;
            preview.Show(changes ? ToneTables(build_equalize_table(settings.tones)) : ToneTables(),
                         settings.entire_image != 0);
        };
        HistogramView histogram(tones->luminance, settings.tones, show_points);
        dialog.AddOwnItem(kHistogram,
                          {.draw = [&](Graphics& graphics, const Rect& place) { histogram.Draw(graphics, place); },
                           .press = [&](Point press) { return histogram.Drag(press, dialog.PlaceOf(kHistogram)); },
                           .hover = [](Point) { set_cursor(placing_cursor); }});
        dialog.AddSlider(kGamma, gamma_range, gamma, format_tenths_percent, gamma_title);
        const bool is_whole = is_whole_document(*dialog.Target());
        settings.entire_image = is_whole;
        dialog.AddCheckBox(kEntireImage, settings.entire_image);
        dialog.EnableControl(kEntireImage, !is_whole && &dialog.Target()->Pixels() == &dialog.Target()->Document());
        dialog.changed = show;
        show_points();
        show();
        if (!dialog.Run())
            return;
    }
    run_equalize(settings);
}
