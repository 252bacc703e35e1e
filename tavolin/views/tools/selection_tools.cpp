#include "tavolin/views/tools/selection_tools.h"

#include "platform/toolbox/windows.h"
#include "tavolin/colour/colour_pick.h"
#include "tavolin/interface/cursors.h"
#include "tavolin/selection/colour_fill.h"
#include "tavolin/selection/layer_dragging.h"
#include "tavolin/selection/selection.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/port_scope.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace Tools
{

namespace
{

constexpr uint32_t layer_keys[] = {cmdKey, cmdKey | optionKey, cmdKey | shiftKey};

enum SelectionCursor : int16_t { kPick = 204, kReplace = 212, kAdd = 220, kSubtract = 221, kMove = 216 };

bool moves_layers(const DocMouseEvent& event)
{
    return std::ranges::find(layer_keys, event.ToolModifiers()) != std::end(layer_keys) &&
           !event.editArea->IsBrushCreatorPad();
}

SelectionMode mode_of(const DocMouseEvent& event)
{
    switch (event.ToolModifiers()) {
    case shiftKey:
        return SelectionMode::Add;
    case optionKey:
        return SelectionMode::Subtract;
    default:
        return usual_selection_mode();
    }
}

bool moves_selection(const DocMouseEvent& event)
{
    return mode_of(event) == SelectionMode::Replace && point_in_selection(event.picture, event.PicturePoint());
}

void set_mode_cursor(SelectionMode mode)
{
    set_cursor(mode == SelectionMode::Add ? kAdd : mode == SelectionMode::Subtract ? kSubtract : kReplace, true);
}

} // namespace

bool CSelectingTool::TakeOtherPress(const DocMouseEvent& event)
{
    if (moves_layers(event)) {
        layerClickPending = true;
        LayerClick(event);
        return true;
    }
    if (event.ToolModifiers() == (optionKey | shiftKey)) {
        pick_color_at_click(event, false);
        return painted = true;
    }
    if (!moves_selection(event))
        return false;
    layer_drag_options options;
    options.inside_selection = true;
    drag_layers(event.picture, event.ToEventRecord(false), options);
    return true;
}

void CSelectingTool::AdjustCursor(const DocMouseEvent& event)
{
    if (moves_layers(event)) {
        layerClickPending = true;
        SetLayerCursor(event);
    } else if (event.ToolModifiers() == (optionKey | shiftKey))
        set_cursor(kPick, true);
    else if (moves_selection(event))
        set_cursor(kMove, true);
    else
        set_mode_cursor(mode_of(event));
}

void CMagicWandTool::MouseDown(const DocMouseEvent& event)
{
    CTool::MouseDown(event);
    if (TakeOtherPress(event))
        return;
    const busy_cursor busy;
    select_like_colour(event.picture, event.PicturePoint(), mode_of(event));
}

void COutlineTool::MouseDown(const DocMouseEvent& event)
{
    CTool::MouseDown(event);
    const TNxPoint fixed = event.picture->WindowToPictureFixed(event.WindowPoint());
    const Place place = {float(fixed.x) / 65536, float(fixed.y) / 65536};
    if (IsDrawing()) {
        if (event.editArea != m_area)
            return;
        InvertOutline();
        const bool ends = EndsWithPress(place, event.when);
        InvertOutline();
        if (ends)
            Finish(true);
        return;
    }
    if (!TakeOtherPress(event)) {
        m_area = event.editArea;
        m_mode = mode_of(event);
        Begin(place);
        InvertOutline();
        painted = EndsWithRelease();
    }
}

void COutlineTool::MouseMove(const DocMouseEvent& event)
{
    if (!IsDrawing() || event.editArea != m_area)
        return;
    const TNxPoint fixed = event.picture->WindowToPictureFixed(event.WindowPoint());
    InvertOutline();
    Drag({float(fixed.x) / 65536, float(fixed.y) / 65536}, event.modifiers);
    InvertOutline();
}

void COutlineTool::MouseUp(const DocMouseEvent& event)
{
    if (IsDrawing() && EndsWithRelease())
        Finish(true);
    painted = false;
    CTool::MouseUp(event);
}

// Inverting twice leaves the picture as it was.
void COutlineTool::InvertOutline() const
{
    const std::vector<Place> places = Drawn();
    if (places.size() < 2)
        return;
    const PortScope port(m_area->GetWindow());
    const ClipScope clip(m_area->GetToolRect());
    const canvas& document = *m_area->GetPicture();
    PenNormal();
    PenMode(patXor);
    const auto in_window = [&](Place place) {
        return document.PictureFixedToWindowPoint({Fixed(place.x * 65536), Fixed(place.y * 65536)});
    };
    const Point first = in_window(places.front());
    MoveTo(first.h, first.v);
    for (const Place place : places) {
        const Point to = in_window(place);
        MacLineTo(to.h, to.v);
    }
    PenNormal();
}

void COutlineTool::DrawFeedback(DbryEditArea& area)
{
    if (&area == m_area)
        InvertOutline();
}

void COutlineTool::Finish(bool select)
{
    InvertOutline();
    canvas* const document = std::exchange(m_area, nullptr)->GetPicture();
    if (select)
        select_shape(document, Outline(), m_mode);
}

void COutlineTool::Deactivate(ToolKind)
{
    if (IsDrawing())
        Finish(false);
}

void COutlineTool::DocumentSwitched()
{
    if (IsDrawing())
        Finish(false);
}

bool COutlineTool::EnterKey()
{
    if (!IsDrawing())
        return false;
    Finish(true);
    return true;
}

bool COutlineTool::EscapeKey()
{
    if (!IsDrawing())
        return false;
    Finish(false);
    return true;
}

void COutlineTool::AdjustCursor(const DocMouseEvent& event)
{
    if (IsDrawing())
        set_mode_cursor(m_mode);
    else
        CSelectingTool::AdjustCursor(event);
}

// --- Rectangle and oval

void CSelectionTool::Begin(Place place)
{
    m_first = m_last = place;
}

void CSelectionTool::Drag(Place place, uint32_t modifiers)
{
    m_last = place;
    if (!(modifiers & shiftKey))
        return;
    const float side = std::max(std::abs(place.x - m_first.x), std::abs(place.y - m_first.y));
    m_last = {m_first.x + std::copysign(side, place.x - m_first.x),
              m_first.y + std::copysign(side, place.y - m_first.y)};
}

// Whole pixels, so that straight edges are sharp.
FRect CSelectionTool::Box() const
{
    const float left = std::round(std::min(m_first.x, m_last.x)), right = std::round(std::max(m_first.x, m_last.x));
    const float top = std::round(std::min(m_first.y, m_last.y)), bottom = std::round(std::max(m_first.y, m_last.y));
    return {left, top, right - left, bottom - top};
}

Path CSelectionTool::Outline() const
{
    return Kind() == ToolKind::OvalSelection ? Path().Ellipse(Box()) : Path().Rectangle(Box());
}

std::vector<COutlineTool::Place> CSelectionTool::Drawn() const
{
    const FRect box = Box();
    if (Kind() != ToolKind::OvalSelection)
        return {{box.x, box.y},
                {box.x + box.width, box.y},
                {box.x + box.width, box.y + box.height},
                {box.x, box.y + box.height},
                {box.x, box.y}};
    constexpr int corners = 64;
    std::vector<Place> places;
    for (int i = 0; i <= corners; ++i) {
        const float angle = float(i) * 2 * 3.14159265f / corners;
        places.push_back(
            {box.x + box.width / 2 * (1 + std::cos(angle)), box.y + box.height / 2 * (1 + std::sin(angle))});
    }
    return places;
}

// --- Lasso and polygon

void CLassoTool::Begin(Place place)
{
    m_points = {place};
}

void CLassoTool::Drag(Place place, uint32_t)
{
    m_points.push_back(place);
}

Path CLassoTool::Outline() const
{
    Path outline;
    for (const Place place : m_points)
        outline.LineTo(place.x, place.y);
    return outline.Close();
}

// The last point follows the pointer until it is clicked down.
void CPolygonSelectionTool::Begin(Place place)
{
    m_points = {place, place};
    m_last_press = TickCount();
}

void CPolygonSelectionTool::Drag(Place place, uint32_t)
{
    m_points.back() = place;
}

bool CPolygonSelectionTool::EndsWithPress(Place place, uint32_t when)
{
    constexpr float near = 4;
    const auto is_near = [place](Place other) { return std::hypot(place.x - other.x, place.y - other.y) < near; };
    const bool double_click = when - std::exchange(m_last_press, when) < GetDblTime();
    m_points.back() = place;
    if (m_points.size() > 3 && is_near(m_points.front()))
        return true;
    if (double_click && m_points.size() > 2 && is_near(m_points[m_points.size() - 2]))
        return true;
    m_points.push_back(place);
    return false;
}

} // namespace Tools
