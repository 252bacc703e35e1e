#include "platform/toolbox/text.h"
#include "riplib/picture_database.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/colour/colour_sources.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/colour/profile_changes.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_copies.h"
#include "tavolin/layers/layer_dropping.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/scripts/missing_parts.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/selection/clipboard.h"
#include "tavolin/selection/copies_in_scripts.h"
#include "tavolin/text/text_commands.h"
#include "tavolin/text/text_layers.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_stack_entry.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/drawn_layers.h"

#include "bristlon/wet/digital_wet.h"

#include <algorithm>
#include <vector>

// Paste, Paste in Place and Paste in New Image.

namespace
{

constexpr uint16_t paste_opcode = 39, new_picture_opcode = 40;
constexpr int16_t no_new_document = 133;
constexpr int farthest = 32000;

// --- Into the current document

// Keeps a copy of that size where 16 bits can tell its place.
Point limited_corner(int left, int top, const Rect& bounds)
{
    return {int16_t(std::clamp(top, -farthest, farthest - std::min(rect_height(bounds), farthest))),
            int16_t(std::clamp(left, -farthest, farthest - std::min(rect_width(bounds), farthest)))};
}

Rect centred_rect(const TNxPoint& centre, int width, int height)
{
    const auto corner = [](int64_t middle, int side) { return int((middle - side * 0x8000LL + 0x8000) >> 16); };
    return moved_rect({0, 0, int16_t(height), int16_t(width)}, corner(centre.x, width), corner(centre.y, height));
}

// In the middle of the window; where it would reach beyond the picture there, as after cropping, of what that shows.
Rect place_in_view(const canvas& document, int width, int height)
{
    const Rect whole = document.Whole(), place = centred_rect(document.view_state.view_centre, width, height);
    if (united_rects(place, whole) == whole)
        return place;
    const Rect shown = common_rect(document.WindowToPictureRect(document.view_state.content_rect), whole);
    const Rect& area = is_empty_rect(shown) ? whole : shown;
    return centred_rect({(area.left + area.right) * 0x8000, (area.top + area.bottom) * 0x8000}, width, height);
}

// In the middle of what is shown comes what is painted: a layer of a larger picture reaches far beyond it.
Point centred_corner(const canvas& document, cruiser& item)
{
    const Rect bounds = get_layer_bounds(item), paint = painted_bounds(document, item);
    const int wider = rect_width(bounds) - document.width, higher = rect_height(bounds) - document.height;
    // A layer keeps its place in pictures of the same size, whatever part is shown; strokes may lead over the edge.
    if (get_clipboard_contents().source_area == document.Whole()) {
        if (wider >= 0 && higher >= 0 && !is_empty_rect(common_rect(paint, document.Whole())))
            return {bounds.top, bounds.left};
    } else if (wider == 0 && higher == 0)
        return {0, 0}; // a piece as large as the picture fills it
    const Rect place = place_in_view(document, rect_width(paint), rect_height(paint));
    return limited_corner(place.left + bounds.left - paint.left, place.top + bounds.top - paint.top, bounds);
}

void name_floater(cruiser& floater)
{
    constexpr int16_t interface_texts = 400, floater_name = 115;
    std::wstring name;
    get_ind_string_w(name, interface_texts, floater_name);
    floater.name = name;
}

// Above the current layer. A floater makes room for another one, and anything else goes above the layer that holds it.
LayerPlace place_of_paste(canvas& document, cruiser& pasted)
{
    cruiser* const current = document.current_layer;
    if (!current)
        return top_of(document);
    if (cruiser& place = place_outside_locks(*current); &place != current)
        return right_above(place);
    layer* const holder = floats_on(*current);
    if (!holder)
        return right_above(*current);
    if (pasted.type != CruiserType::Image || is_container(pasted) || !drop_layer(&document, current, false))
        return right_above(*holder);
    name_floater(pasted);
    return top_of(*holder);
}

void insert_pasted(canvas& document, cruiser& pasted)
{
    const LayerPlace place = place_of_paste(document, pasted);
    prepare_undo_kind(&document, UndoKind::LayerAdded, int16_t(paste_opcode), false);
    if (undo_stack_entry* const step = open_undo_step())
        step->other_layers.emplace(document);
    undo_entry_save_selection(&document);
    clear_current_layer(&document, false);
    put_layer(pasted, place);
    undo_entry_add_object(&pasted);
    select_layer(&document, &pasted);
    clear_selection(&document);
}

// Takes it over; null: there is no memory.
bool paste_to(canvas& document, cruiser* pasted, Point corner)
{
    const BusyCursor busy;
    if (!pasted)
        return false;
    const Rect bounds = get_layer_bounds(*pasted);
    {
        const ScriptRecordingPause one_record;
        give_texts_to(&document, *pasted);
        offset_layer(&document, pasted, corner.h - bounds.left, corner.v - bounds.top);
        set_default_layer_name(pasted, &document);
        pasted->belongs_to_frame = false; // whatever it was copied from
        show_relief_of(document, *pasted);
        DocumentChange change(document);
        insert_pasted(document, *pasted);
        note_layer_changed(&document, pasted);
        change.IsDrawn();
        change.Finish();
        new_tool(ToolKind::LayerAdjuster);
    }
    record_paste(corner, rect_height(bounds), rect_width(bounds));
    return true;
}

bool paste_copy(canvas& document, Point corner)
{
    const clipboard_contents& clipboard = get_clipboard_contents();
    cruiser* const copy = copy_layer_to_new_layer(clipboard.item);
    if (copy)
        carry_copy(&document);
    if (copy && clipboard.color_settings)
        convert_newcomer(*copy, *clipboard.color_settings, document);
    return paste_to(document, copy, corner);
}

// --- Into a new one

std::wstring new_picture_name()
{
    static int number = 0;
    std::wstring name;
    get_ind_string_w(name, 1, 6);
    return name + L"-" + std::to_wstring(++number);
}

void copy_plane(const layer& from, const picture_database& source, const canvas& document,
                const picture_database& target)
{
    std::vector<uint32_t> row(static_cast<size_t>(document.width));
    for (int v = 0; v < document.height; ++v) {
        source->pb_get(v + from.bounds.top - from.origin_v, from.bounds.left - from.origin_h, document.width,
                       row.data());
        target->pb_put(v, 0, document.width, row.data());
    }
}

// Without the paint that is still wet: it stays so.
void copy_pixels(layer& from, canvas& document)
{
    std::vector<uint32_t> row(static_cast<size_t>(document.width));
    for (int v = 0; v < document.height; ++v) {
        from.pixels->pb_get(v + from.bounds.top - from.origin_v, from.bounds.left - from.origin_h, document.width,
                            row.data());
        lay_on_paper(from, v, document.paper_color, row);
        document.pixels->pb_put(v, 0, document.width, row.data());
    }
}

void copy_wet_paint(const layer& from, canvas& document)
{
    constexpr int16_t undo_kind_of_wet_paint = 153;
    if (!from.digital_wet || !database_ref_is_valid(from.digital_wet_plane))
        return;
    document.digital_wet = new DigitalWet(&document, undo_kind_of_wet_paint, true);
    if (!database_ref_is_valid(document.digital_wet_plane))
        return;
    copy_plane(from, from.digital_wet_plane, document, document.digital_wet_plane);
    document.digital_wet->SetWetRect(&document);
}

void copy_relief(const layer& from, canvas& document)
{
    if (!database_ref_is_valid(from.depth_plane) || !ensure_impasto_map(&document))
        return;
    copy_plane(from, from.depth_plane, document, document.depth_plane);
    document.impasto_display = true;
}

void take_settings(const clipboard_contents& clipboard, const layer& from, canvas& document)
{
    document.resolution = from.resolution;
    document.resolution_unit = from.resolution_unit;
    document.width_unit = from.width_unit;
    document.height_unit = from.height_unit;
    document.resolution_display_unit = from.resolution_display_unit;
    if (clipboard.color_settings)
        colours_of(document).CopySettingsFrom(*clipboard.color_settings);
}

// What was selected in the other document can be selected again here.
void take_selection(const clipboard_contents& clipboard, canvas& document)
{
    if (list_is_empty(&clipboard.paths) && !clipboard.selection_is_mask)
        return;
    auto kept = capture_selection(&document, true);
    kept->is_mask = clipboard.selection_is_mask;
    kept->from_paths = !list_is_empty(&clipboard.paths);
    kept->mask_bounds = document.Whole();
    if (kept->from_paths)
        frisket_list_copy(kept->friskets, clipboard.paths);
    document.removed_selection = std::move(kept);
}

canvas* new_picture_from(const clipboard_contents& clipboard, layer& from)
{
    canvas* const document =
        new_document(rect_height(from.bounds), rect_width(from.bounds), new_picture_name(), 0, true);
    if (!document)
        return nullptr;
    document->paper_color = get_current_paper_color();
    copy_pixels(from, *document);
    if (from.type == CruiserType::Image) {
        copy_wet_paint(from, *document);
        copy_relief(from, *document);
    }
    take_settings(clipboard, from, *document);
    take_selection(clipboard, *document);
    return document;
}

} // namespace

bool paste_at(int16_t left, int16_t top)
{
    canvas* const document = current_document();
    cruiser* const item = get_clipboard_contents().item;
    return document && item && paste_copy(*document, limited_corner(left, top, get_layer_bounds(*item)));
}

bool paste_clipboard()
{
    canvas* const document = current_document();
    if (!document)
        return false;
    if (text_is_edited()) {
        paste_into_edited_text();
        return true;
    }
    cruiser* const item = get_clipboard_contents().item;
    return item && paste_copy(*document, centred_corner(*document, *item));
}

void paste_nothing(Point corner, int height, int width)
{
    canvas* const document = current_document();
    if (!document || text_is_edited())
        return;
    note_missing_layer(wide_to_utf8(StringTable::Instance().Lookup(L"Message Boxes", L"Copied Before")));
    const int below = std::clamp(height, 1, max_picture_side), right = std::clamp(width, 1, max_picture_side);
    const Rect size = {0, 0, int16_t(below), int16_t(right)};
    const Point place = limited_corner(corner.h, corner.v, size);
    paste_to(*document, new_stand_in(document, moved_rect(size, place.h, place.v)), place);
}

bool paste_in_place()
{
    const clipboard_contents& clipboard = get_clipboard_contents();
    if (text_is_edited() || !clipboard.item || clipboard.source_document != current_document())
        return paste_clipboard();
    const Rect bounds = get_layer_bounds(*clipboard.item);
    return paste_at(bounds.left, bounds.top);
}

bool paste_into_new_picture()
{
    const clipboard_contents& clipboard = get_clipboard_contents();
    layer* const from = as_painted_layer(clipboard.item);
    if (!from || is_empty_rect(from->bounds))
        return false;
    const BusyCursor busy;
    const OwnedCruiser<layer> shown = unmasked_copy(*from);
    canvas* const document = shown ? new_picture_from(clipboard, *shown) : nullptr;
    if (!document || !open_document_window(document)) {
        show_alert_message(no_new_document);
        return false;
    }
    tell_document_changed(*document);
    carry_copy(nullptr);
    record_script_opcode(new_picture_opcode);
    return true;
}
