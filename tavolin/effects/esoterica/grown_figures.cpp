#include "tavolin/effects/esoterica/grown_figures.h"

#include "bristlon/dynamic/deposit.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "bristlon/shared/random.h"
#include "platform/toolbox/fixed.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/document/canvas.h"
#include "tavolin/effects/effect_target.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/scripts/rect_mapping.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/settings_commands.h"
#include "tavolin/undo/document_change.h"

#include <algorithm>
#include <new>
#include <span>
#include <utility>

namespace
{

TaperedStroke::Edge edge_of(const GrowthSettings& settings)
{
    return settings.hard_edge ? TaperedStroke::Edge::Hard : TaperedStroke::Edge::Soft;
}

void paint(const EffectTarget& target, const CoverageMap& map, uint32_t colour)
{
    const bool on_layer = &target.Pixels() != &target.Document();
    std::vector<uint32_t> pixels(size_t(rect_width(map.Area())));
    for (int v = map.Area().top; v < map.Area().bottom; ++v) {
        target.Read(v, map.Area().left, pixels);
        const std::span<const uint8_t> coverage = map.Row(v);
        for (size_t i = 0; i < pixels.size(); ++i)
            pixels[i] = on_layer ? bristlon::mix_paint_transparent(colour, pixels[i], coverage[i] * 257 + 1)
                                 : blend_pixels(pixels[i], colour, uint16_t(coverage[i] * 257));
        target.Write(v, map.Area().left, pixels);
    }
}

Grown paint_branches(const EffectTarget& target, const std::vector<Branch>& branches, const GrownFigure& figure)
{
    constexpr int16_t messages = 1, progress_title = 415;
    Rect bounds = {32767, 32767, -32768, -32768};
    for (const Branch& branch : branches)
        bounds = united_rects(bounds, TaperedStroke::Bounds(branch.from, branch.to, branch.from_radius,
                                                            branch.to_radius, edge_of(figure.settings)));
    CoverageMap map(common_rect(bounds, target.Area()));
    if (is_empty_rect(map.Area()))
        return Grown::Outside;
    const BusyCursor busy;
    const ProgressScope progress(indexed_text(messages, progress_title));
    if (!draw_branches(map, branches, figure.settings, current_variant().profile,
                       [](float done) { return !progress_update(done, true); }))
        return Grown::Stopped;
    paint(target, map, figure.colour & 0xFFFFFF);
    return Grown::Painted;
}

// --- Scripts

constexpr SettingsCommand record = {"growth", 77};

std::vector<ScriptSetting> settings_of(GrownFigure& figure)
{
    constexpr const char* exact_degrees = "%9.4f";
    GrowthSettings& settings = figure.settings;
    return {fixed_setting("h", figure.middle_h),
            fixed_setting("v", figure.middle_v),
            fixed_setting("radius", figure.radius, {0, 32767}),
            long_setting("random", figure.random_state),
            fixed_setting("length", settings.length_factor, {0, 1.5}),
            fixed_setting("width", settings.width_factor, {0, 1.5}),
            fixed_setting("jitter", settings.jitter, {0, 1}),
            fixed_setting("first_width", settings.first_width, {0, 1}),
            fixed_setting("branches", settings.first_branches, {1, 20}),
            fixed_setting("levels", settings.levels, {1, 11}),
            angle_setting("spread", settings.spread, {0, 180}, exact_degrees),
            fixed_setting("spread_factor", settings.spread_factor, {0, 1.5}),
            colour_setting("", figure.colour).After("color"),
            word_setting("hard_edge", settings.hard_edge),
            word_setting("tree", settings.is_tree)};
}

SettingsList list_of(std::vector<GrownFigure>& figures, const int16_t& count)
{
    return {"figure", "end_growth", INT16_MAX, [&count] { return count; },
            [&figures](int index) {
                if (size_t(index) >= figures.size())
                    figures.resize(size_t(index) + 1);
                return settings_of(figures[size_t(index)]);
            }};
}

std::vector<ScriptSetting> count_setting(int16_t& count)
{
    return {short_setting("figures", count, {0, INT16_MAX})};
}

GrownFigure placed(const GrownFigure& recorded, const RectMapping& mapping)
{
    TNxPoint middle = {recorded.middle_h, recorded.middle_v};
    rect_mapping_map_fixed_point(mapping, middle);
    GrownFigure figure = recorded;
    figure.middle_h = middle.x;
    figure.middle_v = middle.y;
    figure.radius = FixMul(recorded.radius, mapping.scale_h);
    return figure;
}

void play(std::vector<GrownFigure> figures, const RectMapping& mapping)
{
    const std::optional<EffectTarget> target = target_of_growth();
    if (!target)
        return;
    DocumentChange change(target->Document());
    target->PrepareUndo(growth_step);
    for (GrownFigure& figure : figures) {
        figure = placed(figure, mapping);
        random_seed(figure.random_state);
        if (paint_figure(*target, figure) == Grown::Stopped)
            return;
    }
    change.Redraw(target->TakeChange());
    change.Finish(); // also when all lie outside: the script may take the step back
    record_figures(std::move(figures));
}

bool growth_script(const ScriptCall& call)
{
    int16_t count = 0;
    std::vector<GrownFigure> figures;
    return run_settings_command(
        call, record, growth_script, count_setting(count), [&] { play(std::move(figures), playback_mapping(call)); },
        list_of(figures, count));
}

const ScriptCommands commands = {growth_script};

} // namespace

Grown paint_figure(const EffectTarget& target, const GrownFigure& figure)
{
    const Point origin = target.Origin();
    try {
        return paint_branches(
            target,
            grow_branches(figure.settings, {figure.middle_h / 65536.0 - origin.h, figure.middle_v / 65536.0 - origin.v},
                          figure.radius / 65536.0),
            figure);
    } catch (const std::bad_alloc&) {
        show_alert_message(message_out_of_memory);
        return Grown::Stopped;
    }
}

void record_figures(std::vector<GrownFigure> figures)
{
    auto count = int16_t(std::min<size_t>(figures.size(), INT16_MAX));
    record_settings(record, count_setting(count), list_of(figures, count));
}

std::optional<EffectTarget> target_of_growth()
{
    std::optional<EffectTarget> target = EffectTarget::Find();
    if (target)
        target->MakeRoom(target->Whole());
    return target;
}

bool draw_branches(CoverageMap& map, const std::vector<Branch>& branches, const GrowthSettings& settings,
                   DabProfile tip, const std::function<bool(float done)>& goes_on)
{
    constexpr int band_rows = 16;
    constexpr size_t pixels_between_reports = 20'000'000, most_between_reports = 1000;
    const Rect& area = map.Area();
    std::vector<TaperedStroke> bands;
    for (int top = area.top; top < area.bottom; top += band_rows)
        bands.emplace_back(map, edge_of(settings), tip,
                           common_rect({to_short(top), area.left, to_short(top + band_rows), area.right}, area));
    const size_t pixels = size_t(rect_width(area)) * size_t(rect_height(area));
    const size_t together =
        std::clamp<size_t>(pixels_between_reports / std::max<size_t>(pixels, 1), 1, most_between_reports);
    for (size_t first = 0; first < branches.size(); first += together) {
        if (!goes_on(float(first) / float(branches.size())))
            return false;
        const std::span some = std::span(branches).subspan(first, std::min(together, branches.size() - first));
#pragma omp parallel for schedule(dynamic)
        for (TaperedStroke& band : bands)
            for (size_t i = 0; i < some.size() && !band.HasFilledPart(); ++i) {
                band.LineTo(some[i].from, some[i].to, some[i].from_radius, some[i].to_radius);
                band.End();
            }
    }
    return true;
}
