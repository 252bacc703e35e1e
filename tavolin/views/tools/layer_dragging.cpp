#include "tavolin/views/tools/layer_dragging.h"

#include "platform/toolbox/events.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/window.h"
#include "tavolin/base/dialogs/mouse_waits.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/drop_frame.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/view_rendering.h"
#include "tavolin/document/document_view.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/guide_snapping.h"
#include "tavolin/document/inverting_pen.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/interface/palette_item.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_dropping.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/layers/layer_picking.h"
#include "tavolin/layers/layer_removal.h"
#include "tavolin/layers/layer_transfer.h"
#include "tavolin/materials/image_portfolio.h"
#include "tavolin/materials/portfolio_naming.h"
#include "tavolin/selection/deletion.h"
#include "tavolin/selection/selection_floating.h"
#include "tavolin/shapes/shape_transforms.h"
#include "tavolin/text/text_block.h"
#include "tavolin/transforms/transform_handles.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/undo/recorded_group.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/drawn_layers.h"
#include "tavolin/upcalls/layer_marks.h"
#include "tavolin/upcalls/position_readouts.h"
#include "tavolin/upcalls/scripted_work.h"
#include "tavolin/upcalls/selections.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <utility>

namespace
{

constexpr int16_t move_cursor = 224;
constexpr int16_t copy_cursor = 402;
constexpr int16_t out_of_sight = 16000; // where layers go while the pointer is outside their document

DocumentView* target_view = nullptr;

bool is_near(Point a, Point b)
{
    const int least_distance = std::max(5, GetSystemMetrics(SM_CXDRAG));
    return std::abs(a.h - b.h) <= least_distance && std::abs(a.v - b.v) <= least_distance;
}

// Whether a press goes on as a drag. Else the button has been released.
bool leaves_place(Point pressed)
{
    for (Point pointer = pressed; wait_click_or_drag(pointer) == MouseWait::Moved;)
        if (!is_near(pointer, pressed))
            return true;
    return false;
}

canvas* document_in(const WindowRecord* window)
{
    const std::vector<canvas*>& documents = existing_documents();
    const auto found =
        std::ranges::find_if(documents, [window](const canvas* one) { return window && one->window == window; });
    return found == documents.end() ? nullptr : *found;
}

void portfolio_drop_frame()
{
    Rect area;
    if (WindowRecord* const window = image_portfolio_window(&area))
        invert_drop_frame(window, area);
}

// How large layers of these bounds are in the window that they come from, around the pointer in the other document's.
// Drawing it twice restores.
void draw_layer_drop_outline(const canvas& source, Point pointer, const Rect& bounds)
{
    const canvas& target = *drag_target_view()->GetPicture();
    const Rect size = source.PictureToWindowRect(bounds);
    const InvertingPen pen(target, target.view_state.content_rect, &qd.gray);
    PenSize(2, 2);
    GlobalToLocal(&pointer);
    const int left = pointer.h - rect_width(size) / 2, top = pointer.v - rect_height(size) / 2;
    pen.WindowFrame(
        {to_short(top), to_short(left), to_short(top + rect_height(size)), to_short(left + rect_width(size))});
}

enum class DropPlace { Nowhere, SameDocument, Portfolio, OtherDocument };

// Shows the selected layers at the pointer, from the press to the release.
class LayerDrag
{
public:
    LayerDrag(canvas& document, Point pressed) : m_document(document), m_pressed(pressed)
    {
        const std::vector<cruiser*>& dragged = document.CollectSelectedLayers();
        m_area = dragged.empty() ? Rect{} : known_painted_bounds(document, *dragged.front());
        for (cruiser* object : dragged)
            m_area = united_rects(m_area, known_painted_bounds(document, *object));
    }
    ~LayerDrag()
    {
        EraseOutline();
        show_within_memory([this] { EnterPlace(DropPlace::Nowhere, nullptr); });
        show_within_memory([this] { ShowAt({0, 0}); });
    }
    LayerDrag(const LayerDrag&) = delete;
    LayerDrag& operator=(const LayerDrag&) = delete;

    void FollowPointer()
    {
        Point pointer = m_pressed;
        bool moved = false;
        while (wait_click_or_drag(pointer) == MouseWait::Moved) {
            moved = moved || !is_near(pointer, m_pressed);
            if (!moved)
                continue;
            FindPlace(pointer);
            ShowAt(m_place == DropPlace::SameDocument ? MoveTo(pointer) : Point{out_of_sight, out_of_sight});
        }
    }

    DropPlace Place() const { return m_place; }
    canvas* Target() const { return m_target; }
    Point Delta() const { return m_place == DropPlace::SameDocument ? m_document.view->layer_drag_offset : Point{}; }

private:
    void FindPlace(Point pointer)
    {
        LocalToGlobal(&pointer);
        EraseOutline();
        WindowPtr window = nullptr;
        MacFindWindow(pointer, &window);
        canvas* document = document_in(window);
        Rect drop_area;
        if (window && window == image_portfolio_window(&drop_area))
            EnterPlace(DropPlace::Portfolio, nullptr);
        else if (document == &m_document)
            EnterPlace(DropPlace::SameDocument, nullptr);
        else
            EnterPlace(document ? DropPlace::OtherDocument : DropPlace::Nowhere, document);
        if (m_target) {
            draw_layer_drop_outline(m_document, pointer, m_area);
            m_outlined = pointer;
        }
    }

    void EraseOutline()
    {
        if (const std::optional<Point> pointer = std::exchange(m_outlined, {}))
            draw_layer_drop_outline(m_document, *pointer, m_area);
    }

    void EnterPlace(DropPlace place, canvas* target)
    {
        if ((place == DropPlace::Portfolio) != (m_place == DropPlace::Portfolio))
            portfolio_drop_frame();
        m_place = place;
        m_target = target;
        target_view = target ? target->view : nullptr;
    }

    // How far the layers go, in picture pixels.
    Point MoveTo(Point pointer) const
    {
        const TNxPoint from = m_document.WindowToPictureFixed(m_pressed), to = m_document.WindowToPictureFixed(pointer);
        const auto whole = [](int32_t length) { return (length + 0x8000) >> 16; };
        const Point held = {to_short(whole(from.y) - m_area.top), to_short(whole(from.x) - m_area.left)};
        const Point moved = {to_short(m_area.top + held.v + whole(to.y - from.y)),
                             to_short(m_area.left + held.h + whole(to.x - from.x))};
        const Point snapped = snap_moving_bounds_to_guides(m_document, moved, m_area, held);
        return {to_short(snapped.v - held.v - m_area.top), to_short(snapped.h - held.h - m_area.left)};
    }

    void ShowAt(Point delta)
    {
        Point& shown = m_document.view->layer_drag_offset;
        if (delta.h == shown.h && delta.v == shown.v)
            return;
        const Rect before = moved_rect(m_area, shown.h, shown.v), after = moved_rect(m_area, delta.h, delta.v);
        const bool leaves = !shown.h && !shown.v;
        shown = delta;
        if (leaves)
            redraw_layer_marks(m_document); // they come back with the release
        Redraw(before);
        Redraw(after);
        UpdateInfoForMoveTools({after.top, after.left}, {after.bottom, after.right}, true);
    }

    void Redraw(Rect area) const
    {
        const int16_t margin = to_short(-4 * ((m_document.InverseZoom() + 0x8000) >> 16));
        MacInsetRect(&area, margin, margin);
        area = common_rect(area, m_document.bounds);
        if (!is_empty_rect(area))
            canvas_render_rect(&m_document, &area);
    }

    canvas& m_document;
    const Point m_pressed;
    Rect m_area;
    DropPlace m_place = DropPlace::Nowhere;
    canvas* m_target = nullptr;
    std::optional<Point> m_outlined; // the pointer on the screen, while the other document shows where the layers go
};

bool float_selection(canvas* document, bool rectangular, bool copy)
{
    cruiser* current = document->current_layer;
    picture* source = current && current->type == CruiserType::Image ? static_cast<picture*>(current) : document;
    const FloatOptions options = {.rectangular = rectangular, .keep_source = copy, .switch_tool = true};
    if (!float_selection_to_layer(document, source, options))
        return false;
    clear_selection(document);
    return true;
}

// What floats would go unseen then.
bool shows_channel(const canvas& document)
{
    const channel_item* const item = document.current_channel_item;
    return item && item->kind != ChannelKind::Composite;
}

void copy_dragged_layers(canvas* document, cruiser* picked)
{
    const BusyCursor busy;
    if (floats_on(*picked) && picked->type == CruiserType::Image)
        drop_copy(*document, *picked);
    else
        duplicate_selected_layers(*document);
}

void give_to_document(canvas* from, canvas* target)
{
    cruiser* given = from->current_layer;
    if (given && given->type != CruiserType::Image && given->type != CruiserType::WaterColor) {
        message_box_by_key("Not To Other Picture");
        return;
    }
    if (!given || !transfer_layer_to_document(target, given))
        return;
    remove_given_layer(*from, *given);
    clear_current_layer(from, true);
    from->UpdateView();
    target->UpdateView();
}

// What the press takes hold of, and selects: the selected pixels, which float then, or the layer under the pointer. No
// layer when the press has been answered.
PickedLayer take_hold(canvas* document, const EventRecord& press, Point pressed, const LayerDragOptions& options)
{
    bool rectangular = false;
    const bool in_selection =
        point_in_selection(document, document->WindowToPicturePoint(pressed), &rectangular) || options.inside_selection;
    if (in_selection && refuse_locked_layer(document->current_layer))
        return {};
    if (in_selection && !shows_channel(*document)) {
        const cruiser* const placed = document->current_layer;
        if (!commit_before_erasing(*document))
            return {};
        const bool is_over = document->current_layer != placed && !StillDown(); // the pointer answered a question since
        if (float_selection(document, rectangular, options.copy))
            return is_over ? PickedLayer{} : PickedLayer{document->current_layer};
    }

    const PickedLayer picked = options.use_current
                                   ? PickedLayer{document->current_layer}
                                   : layer_under_point(*document, document->WindowToPictureFixed(pressed));
    if (!picked.layer && !options.use_current)
        track_layer_marquee(document, press);
    if (!picked.layer || refuse_locked_layer(picked.layer))
        return {};
    choose_layer(document, picked.layer, press.modifiers & shiftKey);
    record_chosen_layers(*document);
    if (!picked.layer->selected) {
        note_layer_changed(document, picked.layer);
        return {};
    }
    if (options.copy)
        copy_dragged_layers(document, picked.layer);
    return picked;
}

// Whether they lie at another place of the document now.
bool drag_selected_layers(canvas* document, Point pressed)
{
    DropPlace place;
    canvas* target;
    Point delta;
    {
        LayerDrag drag(*document, pressed);
        drag.FollowPointer();
        place = drag.Place();
        target = drag.Target();
        delta = drag.Delta();
    }
    if (place == DropPlace::Portfolio)
        add_layer_to_portfolio(document, document->current_layer);
    if (place == DropPlace::OtherDocument)
        give_to_document(document, target);
    const bool moves = delta.h || delta.v;
    if (moves)
        move_selected_layers(*document, delta.h, delta.v);
    return moves;
}

} // namespace

DocumentView* drag_target_view()
{
    return target_view;
}

void drag_layers(canvas* document, const EventRecord& press, const LayerDragOptions& options)
{
    if (shape_handle_mouse_down(*document, press) || transform_handle_mouse_down(*document, press))
        return;
    if (!options.inside_selection)
        set_cursor(options.copy ? copy_cursor : move_cursor);
    static EventRecord last_press{};
    if (is_double_click(std::exchange(last_press, press), press)) {
        if (document->current_layer && document->current_layer->type == CruiserType::Shape)
            new_tool(ToolKind::ShapePicking);
        return;
    }

    Point pressed = press.where;
    GlobalToLocal(&pressed);
    const UndoMarker before = undo_marker(*document);
    UndoQueue undone; // can be done again if nothing is copied
    std::optional<RecordedUndoGroup> one_step;
    if (options.copy) {
        constexpr int16_t duplicate_name = 96;
        if (!leaves_place(pressed)) // a click copies nothing
            return;
        undone.swap(document->history.redo);
        one_step.emplace(*document, duplicate_name);
    }
    const PickedLayer held = take_hold(document, press, pressed, options);
    const bool stays = held.layer && !held.text_shadow && !drag_selected_layers(document, pressed);
    if (held.text_shadow)
        drag_text_shadow(static_cast<text_cruiser&>(*held.layer), press);
    if (!one_step)
        return;
    one_step.reset();
    if (stays && undo_marker(*document) > before) // the copy has left, or nobody would see it over the original
        undo_newest_step(*document, false);
    if (undo_marker(*document) == before) {
        document->history.redo.swap(undone);
        publish_undo_state();
    }
}

void context_click_in_document(canvas* document, const EventRecord& press)
{
    Point pressed = press.where;
    GlobalToLocal(&pressed);
    if (point_in_selection(document, document->WindowToPicturePoint(pressed)))
        set_frisket_outline_shown(document->view, false);
    drag_layers(document, press, {.use_current = true, .inside_selection = true});
}
