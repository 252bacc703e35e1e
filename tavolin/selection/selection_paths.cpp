#include "tavolin/selection/selection_paths.h"

#include "riplib/picture_database.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/pixels/box_blur.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/selection/path_records.h"
#include "tavolin/selection/selection_commands.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/selection/vanishing_selection.h"
#include "tavolin/shapes/frisket_picking.h"
#include "tavolin/shapes/frisket_rendering.h"
#include "tavolin/shapes/mask_tracing.h"
#include "tavolin/shapes/polygon_coverage.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/recorded_group.h"
#include "tavolin/undo/undo_steps.h"

#include <algorithm>
#include <optional>
#include <string>

namespace
{

constexpr BareScriptCommand convert_record = {"transform_selection", 285, ScriptNeeds::Picture};

bool select_common_part(canvas* document, const frisket& path)
{
    ByteArea inside(common_rect(frisket_pixels(path), document->Whole()), 0);
    cover_pixels(path, inside.bounds, [&](int row, int left, std::span<const uint16_t> samples) {
        std::ranges::transform(samples, inside.Row(row) + (left - inside.bounds.left),
                               [](uint16_t covered) { return uint8_t(std::min(covered * 16, 255)); });
    });
    const auto read = [&](int row, int column, int count, uint8_t* coverage) {
        std::fill_n(coverage, count, uint8_t(0));
        if (row >= inside.bounds.top && row < inside.bounds.bottom)
            std::copy_n(inside.Row(row), rect_width(inside.bounds), coverage + (inside.bounds.left - column));
    };
    return select_covered(document, document->Whole(), read, SelectionMode::Intersect);
}

// A mask stays one: the path leaves its trace in it.
void add_to_mask(canvas& document, const frisket& path)
{
    render_frisket(document, path);
    recompute_selection_marquee(document, nullptr);
    document.UpdateView();
}

TNxStringUTF8 next_path_name()
{
    constexpr int16_t messages = 1, path_name = 289;
    static int count = 0;
    std::wstring name;
    get_ind_string_w(name, messages, path_name);
    return name + std::to_wstring(++count);
}

void play_convert()
{
    convert_selection_to_path(current_document());
}

bool convert_command(const ScriptCall& call)
{
    return run_bare_script_command(call, convert_record, convert_command, play_convert);
}

const ScriptCommands commands = {convert_command};

// Lines and points enclose no pixel.
bool selects_a_pixel(const canvas& document)
{
    constexpr uint32_t unselected = 0xFF;
    const Rect area = common_rect(document.mask_bounds, document.Whole());
    std::vector<uint32_t> row(size_t(std::max(rect_width(area), 0)));
    for (int v = area.top; v < area.bottom; ++v) {
        document.pixels->pb_get(v, area.left, rect_width(area), row.data());
        if (std::ranges::any_of(row, [](uint32_t pixel) { return pixel >> 24 != unselected; }))
            return true;
    }
    return false;
}

void render_changed_paths(canvas* document)
{
    for (frisket& path : list_members<frisket>(document->friskets))
        frisket_compute_bounds(path);
    rebuild_selection_from_friskets(document);
}

void complete_path_change(DocumentChange& change, canvas* document, int16_t step)
{
    change.IsDrawn();
    change.Finish();
    const RecordedAsOneStep named(step);
    record_current_frisket_selection(*document, true);
}

} // namespace

bool select_path(canvas* document, OwnedFrisket path, SelectionMode mode, PathStep step)
{
    const bool had_selection = picture_has_selection(document);
    frisket_compute_bounds(*path);
    if (is_empty_rect(common_rect(frisket_pixels(*path), document->Whole())) ||
        (mode == SelectionMode::Subtract && !had_selection)) {
        if (mode == SelectionMode::Replace)
            select_nothing(document);
        return false;
    }
    if (mode == SelectionMode::Intersect && had_selection)
        return select_common_part(document, *path);

    const SmallChange small(*document, UnsavedWork::Selection);
    DocumentChange change(*document);
    std::optional<VanishingSelection> before;
    if (mode == SelectionMode::Subtract)
        before.emplace(*document);
    prepare_undo_selection(document, int16_t(step));
    if (mode == SelectionMode::Replace || !had_selection)
        forget_selection(document);
    path->flags |= frisket_flag::active | frisket_flag::picked;
    if (path->name.Length() == 0)
        path->name = next_path_name();
    if (mode == SelectionMode::Subtract)
        path->flags |= frisket_flag::inverted;
    document->selection_is_rect = false;
    if (document->selection_is_mask) {
        add_to_mask(*document, *path);
    } else {
        list_append(&document->friskets, path.release());
        show_path_selection(document);
    }
    if (step == PathStep::Rectangle && mode == SelectionMode::Replace) {
        document->selection_is_rect = true;
        document->op_rect = document->mask_bounds;
    }
    if (!selects_a_pixel(*document)) {
        const ScriptRecordingPause pause; // whoever plays the path ends it, too
        clear_selection(document);
    }
    if (before)
        before->Finish();
    change.IsDrawn();
    change.Finish();
    return true;
}

bool convert_selection_to_path(canvas* document)
{
    if (!picture_has_selection(document))
        return false;
    if (!document->selection_is_mask || any_selection_path_marked(document))
        return true;
    frisket* const traced = trace_selection_to_friskets(*document);
    if (!traced)
        return false;
    DocumentChange change(*document);
    prepare_undo_selection(document, int16_t(convert_record.opcode));
    clear_picture_friskets(document);
    list_append(&document->friskets, traced);
    frisket_list_set_flag(document->friskets, frisket_flag::active | frisket_flag::picked, true);
    rebuild_selection_from_friskets(document);
    change.IsDrawn();
    change.Finish();
    record_script_opcode(convert_record.opcode);
    return true;
}

void reshape_picked_paths(canvas* document, const PointChange& moved, PathStep step)
{
    if (!any_selection_path_on(document))
        return;
    DocumentChange change(*document);
    prepare_undo_selection(document, int16_t(step));
    for_each_picked_frisket(document->friskets, [&](frisket& path) {
        frisket_apply_points(path, moved);
        if (step == PathStep::Skewed)
            frisket_set_winding(path, false); // it may have turned over
    });
    if (step == PathStep::Rotated || step == PathStep::Skewed)
        document->selection_is_rect = false;
    finish_path_change(change, document, int16_t(step));
}

void copy_picked_paths(canvas* document, const PointChange& moved)
{
    if (!any_selection_path_on(document))
        return;
    DocumentChange change(*document);
    prepare_undo_selection(document, int16_t(PathStep::Moved));
    duplicate_picked_friskets(document->friskets);
    for_each_picked_frisket(document->friskets, [&](frisket& path) { frisket_apply_points(path, moved); });
    document->selection_is_rect = false;
    finish_path_change(change, document, int16_t(PathStep::Moved));
}

void delete_picked_friskets(canvas* document)
{
    if (!any_selection_path_on(document))
        return;
    DocumentChange change(*document);
    prepare_undo_selection(document, int16_t(PathStep::Deleted));
    remove_picked_friskets(document->friskets);
    finish_path_change(change, document, int16_t(PathStep::Deleted));
}

void finish_path_change(DocumentChange& change, canvas* document, int16_t step)
{
    render_changed_paths(document);
    complete_path_change(change, document, step);
}

bool finish_path_change_that_selects(DocumentChange& change, canvas* document, int16_t step)
{
    render_changed_paths(document);
    if (!selects_a_pixel(*document))
        return false;
    complete_path_change(change, document, step);
    return true;
}
