#include "tavolin/views/tools/crop_tool.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/windows.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/colour/colour_pick.h"
#include "tavolin/document/canvas_grid.h"
#include "tavolin/document/guide_snapping.h"
#include "tavolin/document/inverting_pen.h"
#include "tavolin/document/picture_queries.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/transforms/canvas_size.h"
#include "tavolin/undo/chosen_layers.h"
#include "tavolin/upcalls/position_readouts.h"
#include "tavolin/upcalls/scripted_work.h"
#include "tavolin/views/edit_area.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace
{

constexpr int16_t not_for_movies = 586; // message
constexpr int handle_reach = 4;
constexpr uint32_t ticks_between_steps = 4;

enum CropCursor : int16_t { kDraw = 2, kPick = 204 };

// The outline marches by its pattern.
int march = 0;
uint32_t last_step = 0;

Pattern stripes()
{
    Pattern pattern;
    for (int row = 0; row < 8; ++row)
        pattern.rows[row] = uint8_t(0xF0F0 >> ((row + march) & 7));
    return pattern;
}

void invert_outline(const DbryEditArea& area)
{
    const canvas& document = *area.GetPicture();
    const Rect& crop = document.crop_rect;
    if (is_empty_rect(crop))
        return;
    const Fixed left = crop.left * 65536, top = crop.top * 65536;
    const Fixed right = crop.right * 65536, bottom = crop.bottom * 65536;
    const TNxPoint corners[] = {{left, top}, {right, top}, {right, bottom}, {left, bottom}, {left, top}};
    const Pattern pattern = stripes();
    InvertingPen(document, area.GetToolRect(), &pattern).Lines(corners);
}

void show_crop_rect(const canvas* document)
{
    const Rect crop = document ? document->crop_rect : Rect{};
    SetObjectsShortValue(objects::crop_top, crop.top, true);
    SetObjectsShortValue(objects::crop_left, crop.left, true);
    SetObjectsShortValue(objects::crop_bottom, crop.bottom, true);
    SetObjectsShortValue(objects::crop_right, crop.right, true);
    SetObjectsShortValue(objects::crop_height, int16_t(rect_height(crop)), true);
    SetObjectsShortValue(objects::crop_width, int16_t(rect_width(crop)), true);
    UpdateInfoForMarqueeTools({crop.top, crop.left}, {crop.bottom, crop.right}, true);
}

// The outline goes, and what is drawn next shows the new one.
void change_crop_rect(canvas& document, const Rect& rect)
{
    const DbryEditArea* const area =
        current_tool_kind() == ToolKind::Crop ? dynamic_cast<DbryEditArea*>(document.view) : nullptr;
    if (area)
        invert_outline(*area);
    document.crop_rect = rect;
    if (area)
        invert_outline(*area);
    show_crop_rect(&document);
}

void redraw_cropped_documents()
{
    for (canvas* document : existing_documents())
        if (!is_empty_rect(document->crop_rect))
            document->UpdateView();
}

// Crop rectangles are for the whole document.
bool leave_selection(canvas& document)
{
    if (document.frame_of) {
        show_alert_message(not_for_movies);
        return false;
    }
    clear_selection(&document);
    return true;
}

// Lines of the grid come before the guides.
AreaCorner snapped_corner(const DocMouseEvent& event)
{
    TNxPoint place = event.picture->WindowToPictureFixed(event.WindowPoint());
    if (!snap_point_to_grid(place))
        return snapped_area_corner(*event.picture, event.WindowPoint());
    const auto whole = [](Fixed position) { return to_short((position + 0x8000) >> 16); };
    const GridKind lines = current_grid().lines.kind;
    return {{whole(place.y), whole(place.x)}, lines != GridKind::Horizontal, lines != GridKind::Vertical};
}

int16_t cursor_over(RectPart part)
{
    constexpr uint32_t ticks_of_each = 30;
    switch (part) {
    case RectPart::Outside:
        return kDraw;
    case RectPart::TopLeft:
        return 117;
    case RectPart::Top:
    case RectPart::Bottom:
        return 119;
    case RectPart::TopRight:
        return 116;
    case RectPart::Right:
    case RectPart::Left:
        return 118;
    case RectPart::BottomRight:
        return 121;
    case RectPart::BottomLeft:
        return 120;
    case RectPart::Inside: // scissors that open and close
        return TickCount() / ticks_of_each % 2 ? 146 : 145;
    }
    return kDraw;
}

} // namespace

CropRatio& crop_ratio()
{
    static CropRatio ratio;
    return ratio;
}

void clear_crop_rect(canvas& document)
{
    if (leave_selection(document))
        change_crop_rect(document, {});
}

void crop_to_rect(canvas& document)
{
    if (!leave_selection(document))
        return;
    if (document.crop_rect == document.Whole()) {
        change_crop_rect(document, {});
        return;
    }
    const ChosenLayers chosen(document);
    clear_current_layer(&document, true);                 // a "crop" that is played cuts the chosen layer alone
    if (set_canvas_area(&document, document.crop_rect)) { // which tells who has no rectangle
        let_undo_return_to(document, chosen);
        change_crop_rect(document, {});
    }
    return_to_layers(document, chosen);
}

void keep_crop_rect_inside(canvas& document)
{
    const Rect crop = common_rect(document.crop_rect, document.Whole());
    document.crop_rect = is_empty_rect(crop) ? Rect{} : crop;
    if (&document == current_document() && current_tool_kind() == ToolKind::Crop)
        show_crop_rect(&document);
}

namespace Tools
{

void CCropTool::PrepareForUse()
{
    canvas* const document = current_document();
    if (document)
        clear_selection(document);
    show_crop_rect(document);
}

void CCropTool::BeginInDocument(canvas& document)
{
    show_crop_rect(&document);
}

void CCropTool::Activate(ToolKind)
{
    redraw_cropped_documents();
}

void CCropTool::Deactivate(ToolKind)
{
    m_dragged = nullptr;
    redraw_cropped_documents();
}

void CCropTool::MouseDown(const DocMouseEvent& event)
{
    CTool::MouseDown(event);
    if (event.PicksLayer()) {
        layerClickPending = true;
        LayerClick(event);
        return;
    }
    if (event.ToolModifiers() == optionKey) {
        pick_color_at_click(event, false);
        painted = true;
        return;
    }
    if (!leave_selection(*event.picture))
        return;
    const RectPart part =
        rect_handle_hit(*event.picture, event.WindowPoint(), event.picture->crop_rect, theme::scaled(handle_reach));
    if (part == RectPart::Inside)
        crop_to_rect(*event.picture);
    else
        BeginDrag(event, part);
}

void CCropTool::BeginDrag(const DocMouseEvent& event, RectPart part)
{
    canvas& document = *event.picture;
    const Rect& crop = document.crop_rect;
    const bool from_right = part == RectPart::TopLeft || part == RectPart::BottomLeft || part == RectPart::Left;
    const bool from_bottom = part == RectPart::TopLeft || part == RectPart::TopRight || part == RectPart::Top;
    const int step = view_zoom_out_factor(document.view); // as much as Dragged adds
    m_anchor = {
        {int16_t(from_bottom ? crop.bottom - step : crop.top), int16_t(from_right ? crop.right - step : crop.left)}};
    m_locked_width = part == RectPart::Top || part == RectPart::Bottom ? rect_width(crop) : 0;
    m_locked_height = part == RectPart::Left || part == RectPart::Right ? rect_height(crop) : 0;
    m_moved = part != RectPart::Outside;
    if (!m_moved) {
        m_anchor = snapped_corner(event);
        change_crop_rect(document, {});
    }
    m_dragged = &document;
    painted = true;
}

Rect CCropTool::Dragged(canvas& document, AreaCorner moved, bool square) const
{
    const int step = view_zoom_out_factor(document.view); // pixels below one of the window
    AreaCorner fixed = m_anchor;
    end_area_at_lines(fixed, moved, step);
    Point anchor = fixed.place, point = moved.place;
    clamp_square_origin(document, anchor, step);
    clamp_square_origin(document, point, step);
    const Rect whole = document.Whole();
    Rect rect;
    if (square || crop_ratio().locked) {
        const double aspect = square ? 1 : crop_ratio().Aspect();
        rect = constrain_drag_rect(anchor, point, {whole, {int16_t(step), int16_t(step)}, aspect, false});
    } else {
        if (m_locked_width)
            point.h = int16_t(anchor.h + m_locked_width - step);
        if (m_locked_height)
            point.v = int16_t(anchor.v + m_locked_height - step);
        rect = {std::min(anchor.v, point.v), std::min(anchor.h, point.h), std::max(anchor.v, point.v),
                std::max(anchor.h, point.h)};
    }
    rect.bottom = int16_t(rect.bottom + step);
    rect.right = int16_t(rect.right + step);
    return common_rect(rect, whole);
}

void CCropTool::Drag(const DocMouseEvent& event)
{
    const AreaCorner corner = snapped_corner(event);
    const Point from = m_anchor.place, to = corner.place;
    const int tap = theme::scaled(handle_reach) * m_dragged->InverseZoom() / 0x10000; // in which pens slip a little
    m_moved = m_moved || std::abs(to.h - from.h) > tap || std::abs(to.v - from.v) > tap;
    if (m_moved)
        change_crop_rect(*m_dragged, Dragged(*m_dragged, corner, event.modifiers & shiftKey));
}

void CCropTool::MouseMove(const DocMouseEvent& event)
{
    if (event.picture == m_dragged)
        Drag(event);
}

void CCropTool::MouseUp(const DocMouseEvent& event)
{
    if (event.picture == m_dragged)
        Drag(event);
    m_dragged = nullptr;
    painted = false;
    CTool::MouseUp(event);
}

void CCropTool::CancelStroke()
{
    m_dragged = nullptr;
    painted = false;
}

bool CCropTool::EnterKey()
{
    canvas* const document = current_document();
    const bool can_crop = document && !m_dragged && !is_empty_rect(document->crop_rect);
    if (can_crop)
        crop_to_rect(*document);
    return can_crop;
}

bool CCropTool::EscapeKey()
{
    canvas* const document = current_document();
    const bool has_rectangle = document && !m_dragged && !is_empty_rect(document->crop_rect);
    if (has_rectangle)
        clear_crop_rect(*document);
    return has_rectangle;
}

bool CCropTool::DeleteKey()
{
    const bool was_drawing = m_dragged;
    CancelStroke();
    return EscapeKey() || was_drawing;
}

void CCropTool::AdjustCursor(const DocMouseEvent& event)
{
    if (event.PicksLayer()) {
        layerClickPending = true;
        SetLayerCursor(event);
    } else if (event.ToolModifiers() == optionKey) {
        set_cursor(kPick, true);
    } else {
        const Rect& crop = event.picture->crop_rect;
        set_cursor(cursor_over(rect_handle_hit(*event.picture, event.WindowPoint(), crop, theme::scaled(handle_reach))),
                   true);
    }
}

void CCropTool::DrawFeedback(DbryEditArea& area)
{
    invert_outline(area);
}

bool CCropTool::Animate(DbryEditArea& area)
{
    if (is_empty_rect(area.GetPicture()->crop_rect))
        return false;
    if (TickCount() - last_step < ticks_between_steps)
        return true;
    // All rectangles march together, or those of other documents would not erase.
    std::vector<const DbryEditArea*> shown;
    for (const canvas* document : existing_documents())
        if (const auto* const view = dynamic_cast<const DbryEditArea*>(document->view))
            shown.push_back(view);
    for (const DbryEditArea* view : shown)
        invert_outline(*view);
    march = (march + 1) & 7;
    last_step = TickCount();
    for (const DbryEditArea* view : shown)
        invert_outline(*view);
    return true;
}

} // namespace Tools
