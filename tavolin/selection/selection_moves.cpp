#include "tavolin/selection/selection_moves.h"

#include "riplib/picture_database.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/settings_commands.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/recorded_group.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/command_request.h"
#include "tavolin/upcalls/selections.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>
#include <vector>

namespace
{

constexpr uint16_t translate_opcode = 291;
constexpr int16_t move_name = translate_opcode, layers_moved = 32; // undo steps

// What moves away leaves unselected pixels.
void offset_selection_mask(canvas& document, const Rect& from, int dh, int dv)
{
    const Rect whole = document.Whole();
    const Rect area = common_rect(united_rects(from, moved_rect(from, dh, dv)), whole);
    const int width = rect_width(area), height = rect_height(area);
    std::vector<uint32_t> row(static_cast<size_t>(width));
    for (int i = 0; i < height; ++i) {
        const int v = dv > 0 ? area.bottom - 1 - i : area.top + i; // never over what is still to be read
        const int source = v - dv;
        std::ranges::fill(row, 0xFF000000);
        const int first = std::max(area.left, int16_t(from.left + dh)),
                  last = std::min(area.right, int16_t(from.right + dh));
        if (source >= from.top && source < from.bottom && first < last)
            document.pixels->pb_get(source, first - dh, last - first, &row[size_t(first - area.left)]);
        document.pixels->pb_put_alpha(v, area.left, width, row.data());
    }
}

constexpr SettingsCommand translating = {"translate_selection", translate_opcode};
std::vector<ScriptSetting> settings_of(int16_t& dh, int16_t& dv)
{
    constexpr SettingLimits farthest = {-32767, 32767};
    return {short_setting("dx", dh, farthest), short_setting("dy", dv, farthest)};
}

bool translate_command(const ScriptCall& call)
{
    int16_t dh = 0, dv = 0;
    return run_settings_command(call, translating, translate_command, settings_of(dh, dv), [&] {
        const Point way = played_way(call, dh, dv);
        translate_selection(current_document(), way.h, way.v);
    });
}

const ScriptCommands commands = {translate_command};

} // namespace

bool translate_selection(canvas* document, int dh, int dv, bool same_step)
{
    const bool comes_to_nothing = dh == 0 && dv == 0 && !is_script_playing(); // there Undo counts it
    if (!picture_has_selection(document) || comes_to_nothing)
        return false;
    const Rect whole = document->Whole();
    const Rect from = common_rect(document->mask_bounds, whole);
    const Rect to = common_rect(moved_rect(from, dh, dv), whole);
    if (is_empty_rect(from) || is_empty_rect(to))
        return false;
    DocumentChange change(*document);
    if (!same_step || !newest_undo_step_is(*document, UndoKind::Pixels, move_name))
        prepare_undo_selection(document, move_name);
    if (any_selection_path_marked(document)) {
        offset_selected_friskets(document->friskets, dh * 65536, dv * 65536);
        rebuild_selection_from_friskets(document);
    } else {
        offset_selection_mask(*document, from, dh, dv);
        if (rect_width(to) == rect_width(document->mask_bounds) &&
            rect_height(to) == rect_height(document->mask_bounds)) {
            offset_marquee(document, dh, dv); // large outlines take long to trace
            document->mask_bounds = to;
            document->selection_from_paths = false;
            document->selection_is_mask = true;
        } else {
            recompute_selection_marquee(*document, nullptr); // a part is gone
        }
        if (document->selection_is_rect)
            document->op_rect = document->mask_bounds;
    }
    change.Finish();
    int16_t moved_h = to_short(dh), moved_v = to_short(dv);
    record_settings(translating, settings_of(moved_h, moved_v));
    return true;
}

void move_selection(const CommandRequest& request, int dh, int dv)
{
    canvas* const document = current_document();
    if (!document || !document->view)
        return;
    const long quarters = std::lround(document->view_state.rotation / 65536.0 / (std::numbers::pi / 2)) & 3;
    for (long i = 0; i < quarters; ++i) // towards the side of the screen that the key shows
        dh = -std::exchange(dv, dh);
    const double pixel =
        (document->current_layer ? document->InverseZoomAtLeastOne() : document->InverseZoom()) / 65536.0;
    // At least one pixel: enlarged views would swallow the key.
    const auto in_picture = [pixel](int steps) {
        const int moved = int(std::lround(steps * pixel));
        return moved == 0 ? (steps > 0) - (steps < 0) : moved;
    };
    if (keys_reach_points(*document)) {
        move_selected_points_by(*document, {in_picture(dh) * 65536, in_picture(dv) * 65536});
        return;
    }
    const bool moves_layers = document->current_layer, goes_on = request.IsRepeatedKey();
    if (!moves_layers && !picture_has_selection(document)) {
        if (!goes_on)
            message_box_by_key("Nothing Chosen");
        return;
    }
    const int16_t name = moves_layers ? layers_moved : move_name;
    const RecordedAsOneStep step(int16_t(goes_on ? -name : name));
    if (moves_layers)
        move_selected_layers(*document, in_picture(dh), in_picture(dv), goes_on);
    else
        translate_selection(document, in_picture(dh), in_picture(dv), goes_on);
}
