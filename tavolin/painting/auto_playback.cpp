#include "tavolin/painting/recorded_stroke.h"

#include "bristlon/store/methods.h"
#include "platform/toolbox/fixed.h"
#include "tavolin/app/toolbox/user_abort.h"
#include "tavolin/commands/interface_state.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/view_compositing.h"
#include "tavolin/interface/cursors.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/painting/stroke_state.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/undo_steps.h"
#include "tavolin/selection/selection.h"

namespace
{

constexpr uint16_t auto_playback_opcode = 72;
constexpr int32_t most_strokes = 1000; // unless Escape ends them before

// Strokes at random places add no steps of their own to the one around them.
class OneUndoStep
{
public:
    explicit OneUndoStep(canvas& owner)
        : document(owner), playback_before(std::exchange(recorded_stroke().playback_mode, true))
    {
        document.undo_suspended = true;
    }
    ~OneUndoStep()
    {
        document.undo_suspended = false;
        recorded_stroke().playback_mode = playback_before;
        finish_undo_step();
    }
    OneUndoStep(const OneUndoStep&) = delete;

private:
    canvas& document;
    const bool playback_before;
};

Fixed random_between(int16_t from, int16_t to)
{
    return from * 65536 + Fixed((int64_t(uint16_t(Random())) * (to - from)));
}

// What the strokes may reach: the area and the stroke's own extent around it, in pixels of the target.
Rect reached_area(const Rect& area, const picture& target)
{
    const Rect margin = recorded_stroke().list.Bounds();
    return {int16_t(area.top + margin.top - 1 - target.origin_v),
            int16_t(area.left + margin.left - 1 - target.origin_h),
            int16_t(area.bottom + margin.bottom + 1 - target.origin_v),
            int16_t(area.right + margin.right + 1 - target.origin_h)};
}

bool prepare_undo_of_strokes(canvas& document, const Rect& area)
{
    picture* const target = stroke_state().paint_picture;
    const Rect reached = reached_area(area, *target);
    if (target == &document)
        return prepare_undo_rect(&document, reached, auto_playback_opcode);
    return prepare_undo_given_layer_rect(&document, target, &reached, auto_playback_opcode);
}

int32_t paint_strokes(canvas& document, const Rect& area, int32_t count)
{
    const OneUndoStep step(document);
    int32_t painted = 0;
    clear_user_abort();
    while (painted < count && !user_abort_pressed()) {
        const BrushSavePnt place = {.x = random_between(area.left, area.right),
                                    .y = random_between(area.top, area.bottom)};
        if (!paint_at_point(place, true, {.check_abort = true}))
            break;
        ++painted;
    }
    return painted;
}

bool auto_playback_command(const ScriptCall& call)
{
    int32_t count = 0;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("auto_playback", auto_playback_command);
        register_script_opcode(auto_playback_opcode, auto_playback_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ReadLong({}, count) || !call.text->ExpectEnd())
            return false;
        session_put_header(*call.session, {auto_playback_opcode, 0, 12});
        session_put_long(*call.session, count);
        return true;
    case ScriptMode::PrintText:
        return session_get_long(*call.session, count) && script_print_line("auto_playback " + std::to_string(count));
    case ScriptMode::PlayBack:
        if (!session_get_long(*call.session, count))
            return false;
        auto_playback(count);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {auto_playback_command};

} // namespace

void auto_playback(std::optional<int32_t> count)
{
    canvas* const document = current_document();
    if (!document)
        return;
    set_pen_type();
    if (!check_stroke_preconditions(StrokeCaller::Replay))
        return;
    const Rect whole = {0, 0, document->height, document->width};
    const Rect area = picture_has_selection(document) ? document->mask_bounds : whole;
    const busy_cursor cursor;
    int32_t painted = 0;
    if (prepare_undo_of_strokes(*document, area))
        painted = paint_strokes(*document, area, count.value_or(most_strokes));
    record_script_header({auto_playback_opcode, 0, 12});
    record_script_long(painted);
    invalidate_picture_rect(document, nullptr);
    mark_document_modified(document, true);
    update_last_effect_items();
}
