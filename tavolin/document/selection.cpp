#include "tavolin/document/selection.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/pixels/picture_sampling.h"
#include "tavolin/document/rects.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/position_readouts.h"
#include "tavolin/upcalls/selections.h"

#include "riplib/picture_database.h"

#include <algorithm>
#include <vector>

namespace
{

constexpr uint16_t selection_opcode = 30;
constexpr uint16_t select_none = 1;
constexpr uint8_t half_selected = 128;

// The mask or the friskets hold the selection.
bool is_shaped(const picture& document)
{
    return document.selection_is_mask || any_selection_path_marked(&document);
}

Rect inside(const picture& document, const Rect& area)
{
    return common_rect(area, document.Whole());
}

void copy_mask_rows(const picture_database& from, Point from_corner, const picture_database& to, Point to_corner,
                    int height, int width)
{
    std::vector<uint32_t> row(width);
    for (int v = 0; v < height; ++v) {
        from->pb_get(from_corner.v + v, from_corner.h, width, row.data());
        to->pb_put_alpha(to_corner.v + v, to_corner.h, width, row.data());
    }
}

} // namespace

bool picture_has_selection(const picture* document, bool* is_rect)
{
    const bool active = document && document->is_canvas && document->selection_active;
    if (is_rect)
        *is_rect = active && document->selection_is_rect;
    return active && (document->selection_is_rect || is_shaped(*document));
}

bool point_in_selection(const picture* document, Point point, bool* is_rect)
{
    const bool by_rect = document && document->path_mode && document->selection_is_rect;
    if (is_rect)
        *is_rect = by_rect;
    if (by_rect)
        return MacPtInRect(point, &document->op_rect);
    return document && document->selection_active && is_shaped(*document) &&
           picture_get_pixel(document, point.h, point.v) >> 24 < half_selected;
}

void clear_selection(picture* holder)
{
    if (!picture_has_selection(holder))
        return;
    auto* document = static_cast<canvas*>(holder);
    document->selection_active = false;
    if (document->view) {
        set_marquee_visible(document->view, false);
        set_frisket_outline_shown(document->view, false);
    }
    set_frisket_draw_mode(*document, 0);
    update_last_effect_items();
    UpdateInfoForMarqueeTools({}, {}, true);
    record_script_opcode_word(selection_opcode, select_none);
}

bool ended_selection_stands(const canvas& document)
{
    return !document.selection_active && !is_empty_rect(document.mask_bounds) &&
           (document.selection_is_rect || is_shaped(document));
}

bool selection_can_return(const canvas& document)
{
    return document.removed_selection || ended_selection_stands(document);
}

void end_selection(canvas& document)
{
    if (!picture_has_selection(&document))
        return;
    const ScriptRecordingPause pause;
    undo_entry_save_selection(&document);
    clear_selection(&document);
}

void update_selection_origin_readout(bool redraw)
{
    const canvas* document = current_document();
    Rect shown = {};
    bool is_rect = false;
    if (picture_has_selection(document, &is_rect))
        shown = is_rect ? document->op_rect : document->mask_bounds;
    UpdateInfoForMarqueeTools({shown.top, shown.left}, {shown.bottom, shown.right}, redraw);
}

void update_layer_position_readout(bool redraw)
{
    const canvas* document = current_document();
    Rect all = {};
    bool found = false;
    if (document && document->current_layer)
        for_each_selected_layer([&](cruiser& object) {
            const Rect bounds = known_painted_bounds(*document, object);
            all = found ? united_rects(all, bounds) : bounds;
            found = true;
        });
    UpdateInfoForMoveTools({all.top, all.left}, {all.bottom, all.right}, redraw);
}

saved_selection::~saved_selection()
{
    if (!list_is_empty(&friskets))
        frisket_list_dispose(friskets);
}

std::unique_ptr<saved_selection> capture_selection(canvas* document, bool whole)
{
    auto record = std::make_unique<saved_selection>();
    record->document = document;
    record->from_paths = document->selection_from_paths;
    record->is_mask = document->selection_is_mask;
    record->is_rect = document->selection_is_rect;
    record->mask_bounds = document->mask_bounds;
    if (!list_is_empty(&document->friskets))
        frisket_list_copy(record->friskets, document->friskets);

    const Rect area = whole ? document->Whole() : inside(*document, document->mask_bounds);
    const int height = rect_height(area), width = rect_width(area);
    if (is_empty_rect(area))
        return record;
    // Where all is as selected as the first pixel no tiles are needed.
    const uint32_t first = document->pixels->GetPixel(area.top, area.left) & 0xFF000000;
    if (!new_database_ref(record->mask, document, width, height, first))
        return record;
    record->mask->SetConstValue(0xFF000000);
    record->mask->FillExtraData(width, height, 0xFF000000);
    record->area = area;
    copy_mask_rows(document->pixels, {area.top, area.left}, record->mask, {0, 0}, height, width);
    return record;
}

void restore_selection(const saved_selection& record)
{
    canvas& document = *record.document;
    document.selection_from_paths = record.from_paths;
    document.selection_is_mask = record.is_mask;
    document.selection_is_rect = record.is_rect;
    document.mask_bounds = record.mask_bounds;
    if (!list_is_empty(&document.friskets))
        frisket_list_dispose(document.friskets);
    if (!list_is_empty(&record.friskets))
        frisket_list_copy(document.friskets, record.friskets);

    const Rect area = inside(document, record.area);
    if (database_ref_is_valid(record.mask) && !is_empty_rect(area))
        copy_mask_rows(record.mask, {0, 0}, document.pixels, {area.top, area.left}, rect_height(area),
                       rect_width(area));
}

void restore_selection_shown(const saved_selection& record)
{
    restore_selection(record);
    canvas& document = *record.document;
    if (document.path_mode)
        return;
    if (document.selection_is_rect && (document.selection_from_paths || document.selection_is_mask))
        document.op_rect = document.mask_bounds;
    set_frisket_draw_mode(document, 2);
    document.path_mode = false;
}

void ensure_selection_tool()
{
    const ToolKind tool = current_tool_kind();
    if (tool != ToolKind::LayerAdjuster && tool != ToolKind::RectangularSelection && tool != ToolKind::OvalSelection &&
        tool != ToolKind::Lasso)
        new_tool(ToolKind::RectangularSelection);
}

void show_new_selection(canvas* document)
{
    document->selection_active = true;
    recompute_selection_marquee(*document, nullptr);
    document->selection_active = document->selection_is_mask;
    set_frisket_draw_mode(*document, document->selection_is_mask ? 2 : 0);
    if (document->view) {
        document->view->Invalidate();
        set_marquee_visible(document->view, document->selection_active);
    }
}

void show_path_selection(canvas* document)
{
    document->selection_active = true;
    rebuild_selection_from_friskets(document);
    if (!picture_has_selection(document))
        return;
    set_frisket_draw_mode(*document, 2);
    if (document->view)
        set_marquee_visible(document->view, true);
}

void forget_selection(canvas* document)
{
    Rect whole = document->Whole();
    clear_selection_mask_rect(document, whole, false);
    clear_picture_friskets(document);
    document->selection_is_rect = document->selection_is_mask = document->selection_from_paths = false;
    document->mask_bounds = {};
    release_marquee(document);
}
