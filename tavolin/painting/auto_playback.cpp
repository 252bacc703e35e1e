#include "tavolin/engine/clone_points.h"
#include "tavolin/painting/recorded_stroke.h"

#include "bristlon/shared/random.h"
#include "bristlon/store/methods.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/document/canvas.h"
#include "tavolin/engine/stroke_state.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/painting/digital_wet_commands.h"
#include "tavolin/painting/ink_eraser.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/painting/painting_run.h"
#include "tavolin/painting/wash_drying.h"
#include "tavolin/scripts/settings_commands.h"
#include "tavolin/undo/document_change.h"

namespace
{

constexpr uint16_t auto_playback_opcode = 72;

// The strokes at random places are one step.
class OneUndoStep
{
public:
    OneUndoStep()
    {
        stroke_state().undo_prepared = false;
        stroke_state().shared_undo_name = auto_playback_opcode;
    }
    ~OneUndoStep() { stroke_state().shared_undo_name = 0; }
    OneUndoStep(const OneUndoStep&) = delete;
};

Fixed random_between(int16_t from, int16_t to)
{
    return from * 65536 + Fixed((int64_t(random_u16()) * (to - from)));
}

int32_t paint_strokes(const canvas& document, std::optional<int32_t> recorded_count)
{
    const Rect area = paintable_area(document);
    const OneUndoStep step;
    const int32_t count = recorded_count.value_or(strokes_of_a_pass(document));
    PaintingRun run(recorded_count ? PaintingRun::Stop::ByEscapeOnly : PaintingRun::Stop::ByPainter);
    int32_t painted = 0;
    while (painted < count && run.GoesOn()) {
        const BrushSavePnt place = {.x = random_between(area.left, area.right),
                                    .y = random_between(area.top, area.bottom)};
        if (!paint_at_point(place, true, {})) // whole strokes: scripts know how many
            break;
        ++painted;
    }
    return painted;
}

std::vector<ScriptSetting> settings_of(int32_t& count)
{
    return {long_setting("", count)};
}
constexpr SettingsCommand record = {"auto_playback", auto_playback_opcode};

bool auto_playback_command(const ScriptCall& call)
{
    int32_t count = 0;
    return run_settings_command(call, record, auto_playback_command, settings_of(count), [&] { auto_playback(count); });
}

const ScriptCommands commands = {auto_playback_command};

void paint_with_brush_in_hand(canvas& document, std::optional<int32_t> count)
{
    const ToolVariantInUse in_use;
    if (!check_stroke_preconditions(count ? StrokeCaller::Script : StrokeCaller::Pen))
        return;
    set_pen_type();
    if (clone_colour_in_use())
        reset_clone_points();
    const BusyCursor cursor;
    DocumentChange change(document);
    const bool wash_dries = !count && wash_hides_strokes_in(paintable_area(document));
    stroke_state().wash_dries = wash_dries;
    int32_t painted = paint_strokes(document, count);
    change.Finish();
    if (wash_dries && !std::exchange(stroke_state().wash_dries, false))
        record_dry_command(); // with the first stroke
    tell_recorded_stroke();
    record_settings(record, settings_of(painted));
}

} // namespace

int32_t strokes_of_a_pass(const canvas& document)
{
    constexpr double strokes_a_pixel = 0.05;
    const picture* const source = clone_points().clone_source;
    const picture& covered = source ? *source : document;
    return int32_t(strokes_a_pixel * covered.height * covered.width);
}

void auto_playback(std::optional<int32_t> count)
{
    canvas* const document = current_document();
    if (!document)
        return;
    begin_ink_eraser();
    paint_with_brush_in_hand(*document, count);
    end_ink_eraser();
}
