#include "tavolin/layers/layer_dragging.h"

#include "platform/toolbox/events.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/windows.h"
#include "tavolin/base/dialogs/mouse_waits.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/drop_frame.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/view_rendering.h"
#include "tavolin/document/document_view.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/guide_snapping.h"
#include "tavolin/document/inverting_pen.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/interface/objects.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_dropping.h"
#include "tavolin/layers/layer_locks.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/layers/layer_picking.h"
#include "tavolin/layers/layer_script.h"
#include "tavolin/layers/layer_transfer.h"
#include "tavolin/materials/image_portfolio.h"
#include "tavolin/shapes/shape_transforms.h"
#include "tavolin/text/text_block.h"
#include "tavolin/transforms/transform_handles.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/layer_marks.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

namespace
{

constexpr int16_t move_cursor = 224;
constexpr int16_t copy_cursor = 402;
constexpr int double_click_distance = 4;
constexpr int least_distance = 5;       // a press that moves less is a click
constexpr int16_t out_of_sight = 16000; // where layers go while the pointer is outside their document

DocumentView* target_view = nullptr;

bool is_near(Point a, Point b, int distance)
{
    return std::abs(a.h - b.h) <= distance && std::abs(a.v - b.v) <= distance;
}

bool is_double_click(const EventRecord& press)
{
    static uint32_t last_time = 0;
    static Point last_place = {};
    const bool is_second =
        press.when - last_time <= GetDblTime() && is_near(press.where, last_place, double_click_distance);
    last_time = press.when;
    last_place = press.where;
    return is_second;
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
    LayerDrag(canvas& document, Point pressed) : document_(document), pressed_(pressed)
    {
        const std::vector<cruiser*>& dragged = document.CollectSelectedLayers();
        area_ = dragged.empty() ? Rect{} : known_painted_bounds(document, *dragged.front());
        for (cruiser* object : dragged)
            area_ = united_rects(area_, known_painted_bounds(document, *object));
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
        Point pointer = pressed_;
        bool moved = false;
        while (wait_click_or_drag(pointer) == MouseWait::Moved) {
            moved = moved || !is_near(pointer, pressed_, least_distance);
            if (!moved)
                continue;
            FindPlace(pointer);
            ShowAt(place_ == DropPlace::SameDocument ? MoveTo(pointer) : Point{out_of_sight, out_of_sight});
        }
    }

    DropPlace Place() const { return place_; }
    canvas* Target() const { return target_; }
    Point Delta() const { return place_ == DropPlace::SameDocument ? document_.view->layer_drag_offset : Point{}; }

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
        else if (document == &document_)
            EnterPlace(DropPlace::SameDocument, nullptr);
        else
            EnterPlace(document ? DropPlace::OtherDocument : DropPlace::Nowhere, document);
        if (target_) {
            draw_layer_drop_outline(document_, pointer, area_);
            outlined_ = pointer;
        }
    }

    void EraseOutline()
    {
        if (const std::optional<Point> pointer = std::exchange(outlined_, {}))
            draw_layer_drop_outline(document_, *pointer, area_);
    }

    void EnterPlace(DropPlace place, canvas* target)
    {
        if ((place == DropPlace::Portfolio) != (place_ == DropPlace::Portfolio))
            portfolio_drop_frame();
        place_ = place;
        target_ = target;
        target_view = target ? target->view : nullptr;
    }

    // How far the layers go, in picture pixels.
    Point MoveTo(Point pointer) const
    {
        const TNxPoint from = document_.WindowToPictureFixed(pressed_), to = document_.WindowToPictureFixed(pointer);
        const auto whole = [](int32_t length) { return (length + 0x8000) >> 16; };
        const Point held = {to_short(whole(from.y) - area_.top), to_short(whole(from.x) - area_.left)};
        const Point moved = {to_short(area_.top + held.v + whole(to.y - from.y)),
                             to_short(area_.left + held.h + whole(to.x - from.x))};
        const Point snapped = snap_moving_bounds_to_guides(document_, moved, area_, held);
        return {to_short(snapped.v - held.v - area_.top), to_short(snapped.h - held.h - area_.left)};
    }

    void ShowAt(Point delta)
    {
        Point& shown = document_.view->layer_drag_offset;
        if (delta.h == shown.h && delta.v == shown.v)
            return;
        const Rect before = moved_rect(area_, shown.h, shown.v), after = moved_rect(area_, delta.h, delta.v);
        const bool leaves = !shown.h && !shown.v;
        shown = delta;
        if (leaves)
            redraw_layer_marks(document_); // they come back with the release
        Redraw(before);
        Redraw(after);
        UpdateInfoForMoveTools({after.top, after.left}, {after.bottom, after.right}, true);
    }

    void Redraw(Rect area) const
    {
        const int16_t margin = to_short(-4 * ((document_.InverseZoom() + 0x8000) >> 16));
        MacInsetRect(&area, margin, margin);
        area = common_rect(area, document_.bounds);
        if (!is_empty_rect(area))
            canvas_render_rect(&document_, &area);
    }

    canvas& document_;
    const Point pressed_;
    Rect area_;
    DropPlace place_ = DropPlace::Nowhere;
    canvas* target_ = nullptr;
    std::optional<Point> outlined_; // the pointer on the screen, while the other document shows where the layers go
};

bool float_selection(canvas* document, bool rectangular, bool copy)
{
    cruiser* current = document->current_layer;
    picture* source = current && current->type == CruiserType::Image ? static_cast<picture*>(current) : document;
    const float_options options = {.rectangular = rectangular, .keep_source = copy, .switch_tool = true};
    if (!float_selection_to_layer(document, source, options))
        return false;
    clear_selection(document);
    return true;
}

void copy_dragged_layers(canvas* document, cruiser* picked)
{
    const busy_cursor busy;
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

} // namespace

DocumentView* drag_target_view()
{
    return target_view;
}

void drag_layers(canvas* document, const EventRecord& press, const layer_drag_options& options)
{
    if (shape_handle_mouse_down(*document, press) || transform_handle_mouse_down(*document, press))
        return;
    if (!options.inside_selection)
        set_cursor(options.copy ? copy_cursor : move_cursor);
    if (is_double_click(press)) {
        if (document->current_layer && document->current_layer->type == CruiserType::Shape)
            new_tool(ToolKind::ShapePicking);
        return;
    }

    Point pressed = press.where;
    GlobalToLocal(&pressed);
    bool rectangular = false;
    const bool in_selection =
        point_in_selection(document, document->WindowToPicturePoint(pressed), &rectangular) || options.inside_selection;
    if (in_selection && refuse_locked_layer(document->current_layer))
        return;
    const bool floated = in_selection && float_selection(document, rectangular, options.copy);

    const picked_layer picked = options.use_current || floated
                                    ? picked_layer{document->current_layer}
                                    : layer_under_point(*document, document->WindowToPictureFixed(pressed));
    if (!picked.layer && !options.use_current)
        return track_layer_marquee(document, press);
    if (!picked.layer || refuse_locked_layer(picked.layer))
        return;
    if (!floated)
        choose_layer(document, picked.layer, press.modifiers & shiftKey);
    if (!floated)
        record_chosen_layers(*document);
    if (!picked.layer->selected)
        return note_layer_changed(document, picked.layer);
    if (options.copy && !floated)
        copy_dragged_layers(document, picked.layer);
    if (picked.text_shadow)
        return drag_text_shadow(static_cast<text_cruiser&>(*picked.layer), press);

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
    else if (place == DropPlace::OtherDocument)
        give_to_document(document, target);
    else if (delta.h || delta.v)
        move_selected_layers(*document, delta.h, delta.v);
}

void context_click_in_document(canvas* document, const EventRecord& press)
{
    Point pressed = press.where;
    GlobalToLocal(&pressed);
    if (point_in_selection(document, document->WindowToPicturePoint(pressed)))
        set_frisket_outline_shown(document->view, false);
    drag_layers(document, press, {.use_current = true, .inside_selection = true});
}
