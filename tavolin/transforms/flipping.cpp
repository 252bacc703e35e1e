#include "tavolin/transforms/flipping.h"

#include "bristlon/wet/digital_wet.h"
#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/hidden_layers.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/mask_values.h"
#include "tavolin/document/pixels/transform_quad.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/reshaped_parts.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/layers/layer_rows.h"
#include "tavolin/layers/operation_target.h"
#include "tavolin/masks/mask_transfer.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/selection/selection_floating.h"
#include "tavolin/transforms/reshaped_guides.h"
#include "tavolin/transforms/reshaping.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/recorded_group.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/last_effects.h"
#include "tavolin/upcalls/selections.h"

#include <algorithm>
#include <optional>
#include <vector>

namespace
{

constexpr BareScriptCommand vertical_record = {"flip_vertical", 45, ScriptNeeds::Picture};
constexpr BareScriptCommand horizontal_record = {"flip_horizontal", 46, ScriptNeeds::Picture};
constexpr BareScriptCommand canvas_horizontal_record = {"flip_canvas_horizontal", 337, ScriptNeeds::Picture};
constexpr BareScriptCommand canvas_vertical_record = {"flip_canvas_vertical", 338, ScriptNeeds::Picture};

constexpr int16_t across_title = 48, down_title = 49;

int16_t title_of(bool horizontal)
{
    return horizontal ? across_title : down_title;
}

using Row = std::vector<uint32_t>;

Row read_row(const picture_database& database, const Rect& area, int v)
{
    Row row(size_t(rect_width(area)));
    database->pb_get(v, area.left, int(row.size()), row.data());
    return row;
}

// --- What a flip would leave as it is

// `counted` are the bits that it would exchange.
bool is_symmetrical(const picture_database& database, const Rect& area, bool horizontal, uint32_t counted)
{
    if (!database_ref_is_valid(database))
        return true;
    const int last = horizontal ? area.bottom : (area.top + area.bottom) / 2;
    for (int v = area.top; v < last; ++v) {
        const Row row = read_row(database, area, v);
        Row mirrored = horizontal ? row : read_row(database, area, area.top + area.bottom - 1 - v);
        if (horizontal)
            std::ranges::reverse(mirrored);
        if (!std::ranges::equal(row, mirrored, [counted](uint32_t a, uint32_t b) { return ((a ^ b) & counted) == 0; }))
            return false;
    }
    return true;
}

bool is_symmetrical(const picture& object, const Rect& area, bool horizontal)
{
    // In a document, one path is the selected rectangle itself.
    const bool has_more = list_count(&object.friskets) > object.is_canvas || !list_is_empty(&object.mask_channels) ||
                          !list_is_empty(&object.annotations) || object.layer_mask ||
                          (!object.is_canvas && !list_is_empty(&object.members));
    return !has_more && is_symmetrical(object.pixels, area, horizontal, object.is_canvas ? 0xFFFFFF : 0xFFFFFFFF) &&
           is_symmetrical(object.depth_plane, area, horizontal, 0xFFFF) &&
           is_symmetrical(object.digital_wet_plane, area, horizontal, 0xFFFFFFFF);
}

bool are_symmetrical_layers(const canvas& document, const std::vector<cruiser*>& layers, bool horizontal)
{
    return std::ranges::all_of(layers, [&](const cruiser* item) {
        if (!is_plain_image(*item))
            return false;
        const auto& object = static_cast<const layer&>(*item);
        const Rect area = fitted_bounds(object, document);
        return is_symmetrical(object, moved_rect(area, -object.origin_h, -object.origin_v), horizontal);
    });
}

bool is_symmetrical_about_canvas(const canvas& document, const cruiser& item, bool horizontal)
{
    if (!is_plain_image(item))
        return false;
    const auto& object = static_cast<const layer&>(item);
    const std::optional<Rect> content = content_area(object);
    const Rect area = content.value_or(Rect{}), place = moved_rect(area, object.origin_h, object.origin_v);
    const bool lies_in_middle =
        horizontal ? place.left + place.right == document.width : place.top + place.bottom == document.height;
    return (!content || lies_in_middle) && is_symmetrical(object, area, horizontal);
}

// --- A rectangle, in place

template <class Read, class Write>
void mirror_rows(const Rect& area, bool horizontal, const Read& read, const Write& write)
{
    auto upper = read(area.top);
    if (horizontal) {
        for (int v = area.top; v < area.bottom; ++v) {
            upper = read(v);
            std::ranges::reverse(upper);
            write(v, upper);
        }
        return;
    }
    for (int top = area.top, bottom = area.bottom - 1; top < bottom; ++top, --bottom) {
        upper = read(top);
        write(top, read(bottom));
        write(bottom, upper);
    }
}

void mirror_database(const picture_database& database, const Rect& area, bool horizontal, bool keeps_top_bytes)
{
    if (!database_ref_is_valid(database))
        return;
    const int count = rect_width(area);
    mirror_rows(
        area, horizontal, [&](int v) { return read_row(database, area, v); },
        [&](int v, const Row& row) {
            if (keeps_top_bytes)
                database->pb_put_nomask(v, area.left, count, row.data());
            else
                database->pb_put(v, area.left, count, row.data());
        });
}

void flip_mask(canvas& document, const MaskValues& mask, const Rect& wanted, bool horizontal, int16_t name)
{
    const Rect area = common_rect(wanted, mask.Place());
    if (is_empty_rect(area))
        return;
    prepare_undo_of_mask(document, area, name);
    const int count = rect_width(area);
    mirror_rows(
        area, horizontal,
        [&](int v) {
            std::vector<uint8_t> row(static_cast<size_t>(count));
            mask.Read(v, area.left, count, row.data());
            return row;
        },
        [&](int v, const std::vector<uint8_t>& row) { mask.Write(v, area.left, count, row.data()); });
}

// The document's own colours, while what is selected stays selected. Its channels are mirrored as a whole, selection
// paths about the same middle.
bool flip_document_rect(canvas& document, const Rect& area, bool horizontal, int16_t name)
{
    if (tell_unchanged(is_symmetrical(document, area, horizontal)))
        return false;
    prepare_undo_kind(&document, UndoKind::CanvasFlipped, name, false);
    undo_entry_save_geometry(&document);
    mirror_database(document.pixels, area, horizontal, true);
    mirror_database(document.depth_plane, area, horizontal, false);
    mirror_database(document.digital_wet_plane, area, horizontal, false);
    if (document.digital_wet)
        document.digital_wet->SetWetRect(&document);
    for (mask_channel& channel : list_members<mask_channel>(document.mask_channels))
        horizontal ? flip_channel_horizontal(document, &channel) : flip_channel_vertical(document, &channel);
    if (!list_is_empty(&document.friskets)) {
        reshape_outlines(document.friskets, mirrored_quad(area, horizontal));
        rebuild_selection_from_friskets(&document);
    }
    return true;
}

// --- Layers, and the whole document

transform_quad mirrored_in(const Rect& whole, const Rect& bounds, bool horizontal)
{
    return quad_of_rect(mirrored_quad(whole, horizontal), bounds);
}

bool flip_layers(canvas& document, bool horizontal, int16_t name)
{
    std::vector<cruiser*> flipped = selected_layer_rows(document);
    if (!leave_out_locked_layers(flipped) ||
        tell_unchanged(!flipped.empty() && are_symmetrical_layers(document, flipped, horizontal)))
        return false;
    prepare_undo_layers(name, &document);
    FittedToPaint fitted(document);
    ReshapingProgress progress(title_of(horizontal), int(flipped.size()));
    // Several shapes are turned over as one, and so is what is drawn in each group.
    Rect all = flipped.empty() ? Rect{} : get_layer_bounds(*flipped.front());
    for (cruiser* const item : flipped)
        all = united_rects(all, get_layer_bounds(*item));
    const bool together = std::ranges::all_of(flipped, [](const cruiser* item) { return holds_only_shapes(*item); });
    const bool done = std::ranges::all_of(flipped, [&](cruiser* item) {
        const bool is_group = item->type == CruiserType::Group;
        const Rect whole = together ? all : is_group ? painted_bounds(document, *item) : get_layer_bounds(*item);
        return reshape_layers(
            document, {item}, [&](const Rect& bounds) { return mirrored_in(whole, bounds, horizontal); },
            progress.Options());
    });
    if (!done)
        return false;
    fitted.Finish();
    return true;
}

bool flip_document(canvas& document, bool horizontal, int16_t name)
{
    prepare_undo_kind(&document, UndoKind::CanvasFlipped, name, false);
    std::vector<cruiser*> layers;
    for (cruiser& item : list_members<cruiser>(document.members))
        layers.push_back(&item);
    const Rect whole = document.Whole();
    ReshapingProgress progress(title_of(horizontal), 1 + int(layers.size()));
    undo_entry_save_selection(&document);
    if (!reshape_canvas(document, mirrored_quad(whole, horizontal), whole, progress.Options()) ||
        !reshape_layers(
            document, layers, [&](const Rect& bounds) { return mirrored_in(whole, bounds, horizontal); },
            progress.Options()))
        return false;
    if (document.selection_is_rect)
        document.op_rect = quad_bounds(mirrored_in(whole, document.op_rect, horizontal));
    remember_composition_guides(document);
    document.FlipDivineProportion(horizontal);
    document.FlipLayoutGrid(horizontal);
    return true;
}

// False: nothing was changed.
bool flip_target(canvas& document, bool horizontal, int16_t name)
{
    const MaskValues mask(document);
    const OperationTarget target = get_operation_target(&document, true);
    if (mask.Exist()) {
        flip_mask(document, mask, document.op_rect, horizontal, name);
        return true;
    }
    if (document.current_layer && !commit_selected_dynamic_layers(document))
        return false;
    if (!target.layer_target && target.rect_only)
        return flip_document_rect(document, document.op_rect, horizontal, name);
    if (!target.layer_target && !float_selection_to_layer(&document, &document, {.switch_tool = true}))
        return false;
    return flip_layers(document, horizontal, name);
}

void flip(bool horizontal, const BareScriptCommand& record, const char* key)
{
    canvas* const document = current_document();
    if (!document)
        return;
    const BusyCursor busy;
    const JoinedSteps steps(*document, int16_t(record.opcode));
    {
        const ScriptRecordingPause pause;
        DocumentChange change(*document);
        if (!flip_target(*document, horizontal, int16_t(record.opcode)))
            return;
        trace_marquee_outline(*document);
        change.Finish();
    }
    remind_of_hidden_layer(document->current_layer ? *document->current_layer : *document);
    store_last_effect(key);
    steps.Join([&] { record_script_opcode(record.opcode); });
}

void flip_canvas(bool horizontal, const BareScriptCommand& record)
{
    canvas* const document = current_document();
    if (!document)
        return;
    const JoinedSteps steps(*document, int16_t(record.opcode));
    {
        const ScriptRecordingPause pause;
        DocumentChange change(*document);
        if (!commit_dynamic_layers(*document) || tell_unchanged(is_symmetrical_document(*document, horizontal)))
            return;
        const BusyCursor busy;
        if (!flip_document(*document, horizontal, int16_t(record.opcode)))
            return;
        trace_marquee_outline(*document);
        change.Finish();
    }
    steps.Join([&] { record_script_opcode(record.opcode); });
}

bool horizontal_command(const ScriptCall& call)
{
    return run_bare_script_command(call, horizontal_record, horizontal_command, flip_horizontal);
}
bool vertical_command(const ScriptCall& call)
{
    return run_bare_script_command(call, vertical_record, vertical_command, flip_vertical);
}
bool canvas_horizontal_command(const ScriptCall& call)
{
    return run_bare_script_command(call, canvas_horizontal_record, canvas_horizontal_command, flip_canvas_horizontal);
}
bool canvas_vertical_command(const ScriptCall& call)
{
    return run_bare_script_command(call, canvas_vertical_record, canvas_vertical_command, flip_canvas_vertical);
}

const ScriptCommands commands = {horizontal_command, vertical_command, canvas_horizontal_command,
                                 canvas_vertical_command};

} // namespace

bool is_symmetrical_document(const canvas& document, bool horizontal)
{
    return std::ranges::all_of(
               list_members<const cruiser>(document.members),
               [&](const cruiser& item) { return is_symmetrical_about_canvas(document, item, horizontal); }) &&
           list_is_empty(&document.friskets) && !document.selection_active && document.guides.IsEmpty() &&
           !document.divine_proportion.shown && !document.layout_grid.shown &&
           is_symmetrical(document, document.Whole(), horizontal);
}

void flip_horizontal()
{
    flip(true, horizontal_record, "MenuOrientation|Flip_Horizontal");
}

void flip_vertical()
{
    flip(false, vertical_record, "MenuOrientation|Flip_Vertical");
}

void flip_canvas_horizontal()
{
    flip_canvas(true, canvas_horizontal_record);
}

void flip_canvas_vertical()
{
    flip_canvas(false, canvas_vertical_record);
}
