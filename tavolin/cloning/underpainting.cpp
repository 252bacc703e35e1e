#include "tavolin/cloning/underpainting.h"

#include "bristlon/shared/fixed_math.h"
#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/cloning/colour_schemes.h"
#include "tavolin/cloning/photo_painting.h"
#include "tavolin/cloning/source_image.h"
#include "tavolin/cloning/underpainting_palette.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/view_rendering.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/effect_target.h"
#include "tavolin/effects/smart_blur.h"
#include "tavolin/effects/strength_map.h"
#include "tavolin/effects/told_colour_statistics.h"
#include "tavolin/effects/tonal/adjust_colours.h"
#include "tavolin/effects/tonal/brightness_contrast.h"
#include "tavolin/scripts/held_records.h"
#include "tavolin/scripts/number_commands.h"
#include "tavolin/scripts/recordings.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/command_scope.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/ui_conditions.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <utility>
#include <vector>

namespace
{

constexpr EffectName underpainting_name = {341, 235, 400};

bool take_colours(EffectSurface& surface, const Underpainting& wanted)
{
    const ColourStatistics now =
        measure_colours(surface.Area(), [&](int v, int h, std::span<uint32_t> pixels) { surface.Read(v, h, pixels); });
    const ColourTransfer transfer(now, wanted.model_colours ? *wanted.model_colours
                                       : wanted.model       ? measure_document(*wanted.model)
                                                            : in_colour_scheme(now, wanted.scheme));
    return change_pixels(surface, [&](uint32_t pixel) { return transfer.Of(pixel); });
}

bool adjust(EffectSurface& surface, const UnderpaintingValues& values)
{
    const auto exponent = [](double level) { return (std::trunc(level) - 50) / 50; };
    const ColourAdjustment colours = {nearest_fixed(values.hue), nearest_fixed(values.saturation),
                                      nearest_fixed(values.value)};
    const auto everywhere = int16_t(StrengthSource::Uniform);
    if (colours != ColourAdjustment{} && !adjust_colors(colours, everywhere)(surface))
        return false;
    const double brightness = exponent(values.brightness), contrast = exponent(values.contrast);
    const ToneTables tones(brightness_contrast_table(brightness, contrast));
    if ((brightness != 0 || contrast != 0) && !map_tones(tones)(surface))
        return false;
    const auto blur = float(values.smart_blur);
    return blur <= 0 || smart_blur(blur)(surface);
}

bool change_colours(EffectSurface& surface, const Underpainting& wanted)
{
    return ((wanted.scheme == 0 && !wanted.model && !wanted.model_colours) || take_colours(surface, wanted)) &&
           adjust(surface, wanted.values);
}

// Where something is selected, that is the outline.
ByteArea mask_of(const Underpainting& wanted, const EffectTarget& selected)
{
    const canvas& document = selected.Document();
    const Rect all = document.Whole();
    if (!document.selection_active)
        return mask_of_edge(all, wanted.edge, wanted.edge_amount);
    ByteArea mask(all, 0);
    const Rect &area = selected.Area(),
               inside = common_rect(moved_rect(area, selected.Origin().h, selected.Origin().v), all);
    std::vector<uint8_t> unselected(size_t(std::max(rect_width(inside), 0)));
    for (int v = inside.top; v < inside.bottom; ++v) {
        selected.ReadUnselected(v - selected.Origin().v, inside.left - selected.Origin().h, unselected);
        std::ranges::transform(unselected, mask.Row(v) + inside.left, [](uint8_t part) { return uint8_t(255 - part); });
    }
    soften_edge(mask, wanted.edge_amount);
    return mask;
}

int hundredths(double value)
{
    return int(std::lround(value * 100));
}

// --- In scripts. Painters try many values: only the last try is written, once they go on.

constexpr auto fields = with_colour_statistics({
    {"brightness", ScriptNumber::Value, 0, 100},
    {"contrast", ScriptNumber::Value, 0, 100},
    {"hue", ScriptNumber::Value, -0.5, 0.5},
    {"saturation", ScriptNumber::Value, -2, 2},
    {"value", ScriptNumber::Value, -2, 2},
    {"smart_blur", ScriptNumber::Value, 0, 1},
    {"edge_amount", ScriptNumber::Value, 0, 1},
    {"edge", ScriptNumber::Long, 0, int(FadedEdge::Jagged)},
    {"scheme", ScriptNumber::Long, 0, colour_scheme_count},
    {"model", ScriptNumber::Long, 0, 1}, // whether the colours of another picture follow
});
// 341, which names the step, belongs to another command.
constexpr NumberScriptCommand script_record = {"underpainting", 292, ScriptNeeds::Picture, fields};

using ScriptRecord = std::vector<int32_t>;

ScriptRecord record_of(const Underpainting& wanted)
{
    const bool has_model = wanted.model || wanted.model_colours;
    const ColourStatistics model =
        wanted.model ? measure_document(*wanted.model) : wanted.model_colours.value_or(ColourStatistics{});
    const UnderpaintingValues& values = wanted.values;
    ScriptRecord record = {nearest_fixed(values.brightness),
                           nearest_fixed(values.contrast),
                           nearest_fixed(values.hue),
                           nearest_fixed(values.saturation),
                           nearest_fixed(values.value),
                           nearest_fixed(values.smart_blur),
                           nearest_fixed(wanted.edge_amount),
                           int32_t(wanted.edge),
                           wanted.scheme,
                           has_model};
    tell_colour_statistics(record, model);
    return record;
}

Underpainting told_by(ScriptNumbers record)
{
    PlayedNumbers next(fields, record);
    Underpainting told;
    for (double* const number :
         {&told.values.brightness, &told.values.contrast, &told.values.hue, &told.values.saturation, &told.values.value,
          &told.values.smart_blur, &told.edge_amount})
        *number = next();
    told.edge = FadedEdge(int16_t(next()));
    told.scheme = int16_t(next());
    if (next() != 0)
        told.model_colours = colour_statistics_told_by(record);
    return told;
}

ScriptRecord& unwritten_record()
{
    static ScriptRecord record;
    return record;
}

void write_record()
{
    const ScriptRecord record = std::exchange(unwritten_record(), {});
    if (!record.empty())
        record_script_numbers(script_record, record);
}

bool underpainting_command(const ScriptCall& call)
{
    if (call.mode == ScriptMode::Register)
        write_before_script_records(write_record);
    return run_number_script_command(call, script_record, underpainting_command, [](ScriptNumbers numbers) {
        write_record(); // what the painter tried before
        if (told_by(numbers).Apply()) {
            unwritten_record().assign(numbers.begin(), numbers.end());
            write_record();
        }
    });
}

const ScriptCommands commands = {underpainting_command};

// Scripts that hold the try already are told of it, and undo it as well.
void take_back_try()
{
    const bool is_written = unwritten_record().empty();
    unwritten_record().clear();
    undo_last(!is_written);
}

// A script plays on the picture as it stands, not on what the painter merely tries. Looks only bring brushes.
void scripts_begin(PlaybackMode mode)
{
    if (mode != PlaybackMode::Look && get_underpainting().IsPending())
        get_underpainting().Revert();
}

const PlaybackWatcher watcher(scripts_begin, [](bool) {});

} // namespace

bool UnderpaintingValues::operator==(const UnderpaintingValues& other) const
{
    using Value = double UnderpaintingValues::*;
    return std::ranges::all_of(
        std::initializer_list<Value>{&UnderpaintingValues::brightness, &UnderpaintingValues::contrast,
                                     &UnderpaintingValues::hue, &UnderpaintingValues::saturation,
                                     &UnderpaintingValues::value, &UnderpaintingValues::smart_blur},
        [&](Value value) { return hundredths(this->*value) == hundredths(other.*value); });
}

bool Underpainting::ChangesColours() const
{
    return scheme != 0 || model || model_colours || !(values == UnderpaintingValues{});
}

bool Underpainting::FadesEdges() const
{
    return edge != FadedEdge::None && hundredths(edge_amount) > 0;
}

bool Underpainting::IsPending() const
{
    // A recording that began after the try could not take it back where it plays.
    return (m_is_recorded || !is_script_recorded()) && m_document && m_document == current_document() &&
           m_document->current_layer == m_layer && undo_marker(*m_document) == m_step;
}

void Underpainting::Prepare(canvas& source) const
{
    if (!ChangesPicture())
        return;
    const BusyCursor busy;
    const EffectTarget whole(source, source, source.Whole());
    TargetSurface surface(whole);
    try {
        if (change_colours(surface, *this) && FadesEdges())
            fade_by_mask(mask_of(*this, whole), source.paper_color)(surface);
    } catch (const std::bad_alloc&) {
        show_alert_message(message_out_of_memory);
    }
}

void Underpainting::Refresh()
{
    if (paints_from_photographs()) {
        if (canvas* const painting = current_document(); painting && has_source_image(*painting)) {
            painting->BuildCloneDocument();
            painting->RefreshViewRect(painting->bounds); // tracing paper shows it
        }
        return;
    }
    const bool has_tried = IsPending();
    m_document = nullptr; // or the try would count as settled once its step goes
    if (has_tried)
        take_back_try();
    write_record();
    if (model && std::ranges::find(open_documents(), model) == open_documents().end())
        model = nullptr;
    if (!ChangesPicture())
        return;
    const ScriptRecord record = record_of(*this);
    canvas* const tried = current_document();
    if (!tried || !told_by(record).Apply()) // as it will be played
        return;
    unwritten_record() = record;
    if (!tried->undo_suspended) {
        m_document = tried;
        m_layer = m_document->current_layer;
        m_step = undo_marker(*m_document);
        m_is_recorded = is_script_recorded();
    }
}

bool Underpainting::Apply() const
{
    const std::optional<EffectTarget> selected = ChangesPicture() ? EffectTarget::Find() : std::nullopt;
    if (!selected || !selected->HasColours())
        return false;
    const auto prepare = [&](EffectSurface& surface) { return change_colours(surface, *this); };
    if (!FadesEdges())
        return run_effect(underpainting_name, prepare, *selected);
    picture& pixels = selected->Pixels();
    const EffectTarget whole(selected->Document(), pixels, pixels.Whole());
    const bool done = run_effect(
        underpainting_name,
        [&](EffectSurface& surface) {
            TargetSurface selected_part(*selected);
            const ByteArea mask = mask_of(*this, *selected);
            return prepare(selected_part) && fade_by_mask(mask, selected->Document().paper_color)(surface);
        },
        whole);
    invalidate_picture_rect(&selected->Document(), nullptr);
    return done;
}

void Underpainting::Forget()
{
    *this = {};
    refresh_underpainting_controls();
}

void Underpainting::Commit()
{
    if (!paints_from_photographs())
        Forget();
}

void Underpainting::Revert()
{
    if (IsPending()) {
        const AgreedCommand agreed; // what the tool finishes first makes the try stay
        if (!agreed)
            return;
        if (IsPending())
            take_back_try();
    }
    Forget();
    if (paints_from_photographs())
        Refresh();
}

void Underpainting::Settle()
{
    if (m_document && !IsPending())
        Forget();
}

Underpainting& get_underpainting()
{
    static Underpainting underpainting;
    return underpainting;
}

bool can_prepare_underpainting()
{
    const auto is = [](UiCondition condition) { return query_ui_condition(condition) == 1; };
    return is(kDocumentOpen) && query_ui_condition(kCanPaint) != 0 && !is(kSeveralLayers) && !is(kGroupSelected) &&
           !is(kChannelIsTarget) && !is(kLayerMaskIsTarget) && !is(kNotPlainLayer) && !is(kTransformTool);
}

void commit_underpainting()
{
    get_underpainting().Commit();
}

void revert_underpainting()
{
    get_underpainting().Revert();
}
