#include "tavolin/transforms/canvas_size.h"

#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/plugin_layer.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/layers/dynamic_layers.h"
#include "tavolin/layers/layer_databases.h"
#include "tavolin/layers/layer_margins.h"
#include "tavolin/layers/layer_removal.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/transforms/reshaped_guides.h"
#include "tavolin/transforms/reshaping.h"
#include "tavolin/transforms/resize_dialog.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <vector>

namespace
{

void move_layers(canvas& document, int dh, int dv)
{
    for (cruiser& member : list_members<cruiser>(document.members)) {
        offset_layer(&document, &member, dh, dv);
        undo_entry_add_layer_offset(&member, to_short(dh), to_short(dv));
    }
}

std::vector<layer*> layers_all_over(canvas& document)
{
    std::vector<layer*> found;
    for_each_layer_in(document, [&](cruiser& item) {
        auto* const object = dynamic_cast<layer*>(&item);
        if (object && has_content_bounds(*object) &&
            (common_rect(object->bounds, document.bounds) == document.bounds || has_room_all_over(document, *object)))
            found.push_back(object);
    });
    return found;
}

// Of a layer that covers the document: also where only its mask holds something.
Rect filled_bounds(const layer& object, const canvas& document)
{
    const Rect painted = fitted_bounds(object, document);
    return object.layer_mask
               ? common_rect(object.bounds, united_areas(painted, layer_mask_painted_area(*object.layer_mask)))
               : painted;
}

// The step keeps all paths as they were.
void drop_friskets_outside_canvas(canvas& document)
{
    const auto pixel = [](int32_t place) { return int((int64_t(place) + 0x8000) >> 16); };
    for (frisket& path : list_members<frisket>(document.friskets))
        if (const TNxRect& bounds = path.bounds; pixel(bounds.right) <= 0 || pixel(bounds.bottom) <= 0 ||
                                                 pixel(bounds.left) >= document.width ||
                                                 pixel(bounds.top) >= document.height) {
            list_remove(&path);
            frisket_dispose(&path);
        }
}

void drop_layers_outside_canvas(canvas& document)
{
    const Rect whole = document.Whole();
    std::vector<cruiser*> outside;
    for (cruiser& member : list_members<cruiser>(document.members))
        if (const Rect bounds = get_layer_bounds(member);
            !is_empty_rect(bounds) && is_empty_rect(common_rect(bounds, whole)))
            outside.push_back(&member);
    for (cruiser* member : outside)
        remove_layer(&document, member, false);
}

// A selection that was cut off would let nobody paint.
void keep_selection_inside(canvas& document)
{
    trace_marquee_outline(document);
    if (is_empty_rect(document.mask_bounds)) {
        const ScriptRecordingPause pause;
        clear_selection(&document);
    } else if (document.selection_is_rect) {
        document.op_rect = document.mask_bounds;
    }
}

} // namespace

bool set_canvas_area(canvas* document, const Rect& area)
{
    if (document->frame_of)
        return false;
    const int height = rect_height(area), width = rect_width(area);
    const bool is_too_large = std::max(height, width) > max_picture_side;
    if (height < 1 || width < 1 || is_too_large) {
        show_alert_message(is_too_large ? message_picture_too_large : message_out_of_memory);
        return false;
    }
    const int above = -area.top, left = -area.left;
    const int below = area.bottom - document->height, right = area.right - document->width;
    const bool grows = std::max({above, left, below, right}) > 0;
    const BusyCursor busy;
    DocumentChange change(*document);
    prepare_undo_kind(document, UndoKind::CanvasSize, grows ? canvas_size_opcode : crop_opcode, true);
    undo_entry_save_selection(document);
    const std::vector<layer*> all_over = layers_all_over(*document);
    undo_entry_replace_canvas(document, area);
    const quad_point moved = {double(left), double(above)};
    reshape_what_lies_on(*document, quad_of_places(1, moved));
    keep_view_on_picture(*document, 1, moved);
    document->op_rect = moved_rect(document->op_rect, left, above);
    move_layers(*document, left, above);
    for (layer* const object : all_over) { // commands work on what they cover
        undo_entry_save_layer_state(object);
        if (!object->layer_mask || !grows) // a mask takes bounds that lie elsewhere for a move
            set_layer_bounds(*document, *object, filled_bounds(*object, *document));
        extend_layer(*object, document->Whole());
    }
    if (!grows) {
        drop_layers_outside_canvas(*document);
        drop_friskets_outside_canvas(*document);
    }
    keep_selection_inside(*document);
    remember_composition_guides(*document);
    document->ResizeDivineProportion(above, left, below, right);
    document->ResizeLayoutGrid(above, left, below, right);
    change.Finish();
    record_canvas_area({above, left, below, right}, grows);
    return true;
}

bool apply_canvas_size(canvas& document, const CanvasMargins& margins)
{
    const bool done = document.current_layer ? resize_layer_by_margins(document, *document.current_layer, margins)
                                             : set_canvas_area(&document, area_with_margins(document.Whole(), margins));
    return done;
}

void canvas_size_command()
{
    canvas* const document = current_document();
    CanvasMargins margins;
    if (document && ask_canvas_margins(*document, margins) && margins != CanvasMargins{})
        apply_canvas_size(*document, margins);
}

// --- In scripts

namespace
{

struct CanvasCommand {
    uint16_t opcode;
    const char* keyword;
    std::array<const char*, 4> names;
    int16_t least;
    int sign; // of what is added
};
constexpr CanvasCommand canvas_size_record = {
    canvas_size_opcode, "canvas_size", {"add_top", "add_left", "add_bottom", "add_right"}, -32767, 1};
constexpr CanvasCommand crop_record = {crop_opcode, "crop", {"cut_top", "cut_left", "cut_bottom", "cut_right"}, 0, -1};

using Margins = std::array<int16_t, 4>;

bool parse_margins(const ScriptCall& call, const CanvasCommand& command)
{
    Margins margins = {};
    for (size_t side = 0; side < margins.size(); ++side)
        if (!call.text->ReadShort(command.names[side], margins[side], command.least, 32767))
            return false;
    if (!call.text->ExpectEnd())
        return false;
    session_put_header(*call.session, {command.opcode, 0, 16});
    for (const int16_t margin : margins)
        session_put_short(*call.session, margin);
    return true;
}

bool print_margins(const CanvasCommand& command, const Margins& margins)
{
    std::string line = command.keyword;
    for (size_t side = 0; side < margins.size(); ++side)
        line += std::string(" ") + command.names[side] + " " + std::to_string(margins[side]);
    return script_print_line(line);
}

bool play_margins(const CanvasCommand& command, const Margins& recorded, const RectMapping& mapping)
{
    canvas* const document = current_document();
    const Margins margins = {
        rect_mapping_scale_height(mapping, recorded[0]), rect_mapping_scale_width(mapping, recorded[1]),
        rect_mapping_scale_height(mapping, recorded[2]), rect_mapping_scale_width(mapping, recorded[3])};
    const auto added = [&](int side) { return command.sign * margins[size_t(side)]; };
    if (document)
        apply_canvas_size(*document, {added(0), added(1), added(2), added(3)}); // or leaves the size as it is
    return document != nullptr;
}

bool run_canvas_command(const ScriptCall& call, const CanvasCommand& command, ScriptCommandProc proc)
{
    if (call.mode == ScriptMode::Register) {
        register_script_keyword(command.keyword, proc);
        register_script_opcode(command.opcode, proc, ScriptNeeds::Picture);
        return true;
    }
    if (call.mode == ScriptMode::ParseText)
        return parse_margins(call, command);
    if (call.mode == ScriptMode::Describe)
        return session_skip_record(*call.session, call.header);
    Margins margins = {};
    for (int16_t& margin : margins)
        if (!session_get_short(*call.session, margin))
            return false;
    return call.mode == ScriptMode::PrintText ? print_margins(command, margins)
                                              : play_margins(command, margins, playback_mapping(call));
}

bool canvas_size_script_proc(const ScriptCall& call)
{
    return run_canvas_command(call, canvas_size_record, canvas_size_script_proc);
}

bool crop_script_proc(const ScriptCall& call)
{
    return run_canvas_command(call, crop_record, crop_script_proc);
}

const ScriptCommands commands = {canvas_size_script_proc, crop_script_proc};

} // namespace
