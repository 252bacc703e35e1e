#include "tavolin/painting/stroke_feedback.h"

#include "platform/toolbox/events.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "riplib/picture_database.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/user_abort.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/document_view.h"
#include "tavolin/document/hidden_layers.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/engine/stroke_state.h"
#include "tavolin/painting/painting_run.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/upcalls/selections.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace
{

constexpr int16_t kOutsideSelection = 29;
constexpr int tolerance = 10; // pixels
constexpr int key_is_down = 0x8000;

// Also where the selection lies around the stroke.
bool is_beside_selection(const Rect& stroke, const canvas& document)
{
    const Rect near = common_rect(widened_rect(stroke, tolerance), document.Whole());
    if (is_empty_rect(common_rect(near, document.mask_bounds)))
        return true;
    if (document.selection_is_rect)
        return false;
    std::vector<uint32_t> row(size_t(rect_width(near)));
    for (int v = near.top; v < near.bottom; ++v) {
        document.pixels->pb_get(v, near.left, rect_width(near), row.data());
        if (std::ranges::any_of(row, [](uint32_t pixel) { return pixel >> 24 < 255; }))
            return false;
    }
    return true;
}

bool paints_masks(PaintMethod method)
{
    return method >= PaintMethod::Frisket && method <= PaintMethod::Linoleum;
}

// What closed a menu has been taken, and may still be down.
bool key_press_waits()
{
    MSG message;
    return PeekMessage(&message, nullptr, WM_KEYDOWN, WM_KEYDOWN, PM_NOREMOVE);
}

} // namespace

bool option_key_is_down()
{
    return current_modifiers() & optionKey;
}

bool stroke_abort_pressed()
{
    if (PaintingRun::Current())
        return user_abort_pressed(); // also a short press between two questions
    const auto is_down = [](int key) { return (GetAsyncKeyState(key) & key_is_down) != 0; };
    const bool pressed = is_down(VK_ESCAPE) || (is_down(VK_CONTROL) && is_down(VK_OEM_PERIOD));
    return pressed && (!is_script_playing() || key_press_waits()); // then the press stops the script, too
}

void draw_stroke_trace(canvas* document, Point pixel)
{
    DocumentView* const view = document->GetView();
    if (view && !is_script_playing()) {
        const uint32_t black = 0;
        view->ShowPixels({pixel.v, pixel.h, int16_t(pixel.v + 1), int16_t(pixel.h + 1)}, &black);
    }
}

void erase_stroke_trace(canvas* document, const Rect& area)
{
    if (DocumentView* const view = document->GetView())
        view->InvalidateWindowRect(area);
}

void warn_of_stroke_outside_selection()
{
    const StrokeState& stroke = stroke_state();
    const canvas* const document = stroke.stroke_document; // its selection holds for layers, too
    const bool has_selection = document->selection_from_paths || document->selection_is_mask;
    const bool paints_inside = document->path_mode && document->path_mode_alt;
    if (is_script_playing() || stroke.stroke_rect.empty || !has_selection || !paints_inside ||
        paints_masks(current_variant().pen_type))
        return;
    const Rect painted = moved_rect(stroke.stroke_rect.rect, paint_target_origin_h(stroke.paint_picture),
                                    paint_target_origin_v(stroke.paint_picture));
    const bool is_empty = !document->selection_is_mask && !any_selection_path_marked(document);
    if (is_empty || is_beside_selection(painted, *document))
        caution_alert(kOutsideSelection);
}

void warn_of_stroke_beyond_layer()
{
    if (std::exchange(stroke_state().misses_layer, false) && !is_script_playing())
        message_box_by_key("Layer Too Far Away");
}

void warn_of_stroke_on_hidden_layer()
{
    const StrokeState& stroke = stroke_state();
    if (!stroke.stroke_rect.empty && !stroke.PaintsChannel())
        remind_of_hidden_layer(*stroke.paint_picture);
}

void warn_of_stroke_on_empty_layer()
{
    static const picture* seen = nullptr;
    const StrokeState& stroke = stroke_state();
    if (is_script_playing() || !engine_state().preserve_transparency || stroke.stroke_rect.empty ||
        stroke.PaintsChannel()) {
        seen = nullptr;
        return;
    }
    const auto* const target = dynamic_cast<const layer*>(stroke.paint_picture);
    if (std::exchange(seen, stroke.paint_picture) != stroke.paint_picture && target &&
        target->type == CruiserType::Image && !target->is_canvas && !content_area(*target))
        message_box_by_key("Empty Layer Stays Empty");
}
