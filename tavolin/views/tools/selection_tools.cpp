#include "tavolin/views/tools/selection_tools.h"

#include "platform/toolbox/windows.h"
#include "platform/windows/window.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/colour/colour_pick.h"
#include "tavolin/document/guide_snapping.h"
#include "tavolin/document/inverting_pen.h"
#include "tavolin/document/picture_queries.h"
#include "tavolin/document/selection.h"
#include "tavolin/layers/layer_dropping.h"
#include "tavolin/selection/magic_wand.h"
#include "tavolin/selection/selection_commands.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/tools/drag_trail.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>
#include <utility>

namespace Tools
{

namespace
{

constexpr int16_t pick_cursor = 204;

void set_mode_cursor(ToolKind tool, SelectionMode mode)
{
    // By mode: new, add, subtract, intersect, which looks like a new one.
    constexpr int16_t shapes[] = {2, 156, 157, 2}, lassos[] = {212, 220, 221, 212}, wands[] = {139, 158, 159, 139};
    const bool is_lasso = tool == ToolKind::Lasso || tool == ToolKind::PolygonSelection;
    set_cursor((tool == ToolKind::MagicWand ? wands : is_lasso ? lassos : shapes)[int(mode)], true);
}

// No more than a hand shakes during a click.
bool is_click(const canvas& document, float width, float height)
{
    const int zoom = view_zoom_in_factor(document.view);
    const float least = float(std::max(zoom, GetSystemMetrics(SM_CXDRAG))) * float(document.InverseZoom()) / 65536;
    return width <= least && height <= least;
}

} // namespace

SelectionMode CSelectingTool::ModeOf(const DocMouseEvent& event) const
{
    switch (event.ToolModifiers()) {
    case shiftKey:
        return SelectionMode::Add;
    case optionKey:
        return SelectionMode::Subtract;
    default:
        return Kind() == ToolKind::MagicWand ? usual_wand_selection_mode() : usual_selection_mode();
    }
}

bool CSelectingTool::MovesLayers(const DocMouseEvent& event) const
{
    const bool adds_to_wand = Kind() == ToolKind::MagicWand && event.ToolModifiers() == (cmdKey | shiftKey);
    return event.PicksLayer() && !adds_to_wand && !event.editArea->IsBrushCreatorPad();
}

bool CSelectingTool::MovesSelection(const DocMouseEvent& event) const
{
    return ModeOf(event) == SelectionMode::Replace && point_in_selection(event.picture, event.PicturePoint());
}

bool CSelectingTool::TakeOtherPress(const DocMouseEvent& event)
{
    if (MovesLayers(event)) {
        layerClickPending = true;
        LayerClick(event);
        return true;
    }
    if (event.ToolModifiers() == (optionKey | shiftKey)) {
        pick_color_at_click(event, false);
        return painted = true;
    }
    if (!MovesSelection(event))
        return false;
    m_selection_drag.Begin(event, false);
    return painted = true;
}

void CSelectingTool::MouseMove(const DocMouseEvent& event)
{
    if (m_selection_drag.IsActive())
        m_selection_drag.Move(event);
}

void CSelectingTool::MouseUp(const DocMouseEvent& event)
{
    m_selection_drag.End(event);
    painted = false;
    CTool::MouseUp(event);
}

bool CSelectingTool::EndSelectionDrag()
{
    const bool was_active = m_selection_drag.IsActive();
    m_selection_drag.Cancel();
    return was_active;
}

void CSelectingTool::CancelStroke()
{
    m_selection_drag.Cancel();
    CTool::CancelStroke();
}

void CSelectingTool::Deactivate(ToolKind)
{
    m_selection_drag.Cancel();
}

void CSelectingTool::AdjustCursor(const DocMouseEvent& event)
{
    if (MovesLayers(event)) {
        layerClickPending = true;
        SetLayerCursor(event);
    } else if (event.ToolModifiers() == (optionKey | shiftKey))
        set_cursor(pick_cursor, true);
    else if (MovesSelection(event))
        set_path_cursor(event, false);
    else
        set_mode_cursor(Kind(), ModeOf(event));
}

void CMagicWandTool::PrepareForUse()
{
    reset_magic_wand();
}

void CMagicWandTool::BeginInDocument(canvas&)
{
    reset_magic_wand();
}

// Option and Shift draw the rectangle in which the wand looks from now on.
void CMagicWandTool::MouseDown(const DocMouseEvent& event)
{
    CTool::MouseDown(event);
    m_first = event.PicturePoint();
    if (event.ToolModifiers() == (optionKey | shiftKey)) {
        m_limit.Begin(*event.editArea);
        painted = true;
        return;
    }
    m_mode = ModeOf(event);
    m_connected = event.ToolModifiers() == (cmdKey | shiftKey);
    if (TakeOtherPress(event))
        return;
    painted = true;
    begin_trail(event);
    BeginSelecting(event);
}

void CMagicWandTool::BeginSelecting(const DocMouseEvent& event)
{
    m_area = event.editArea;
    drop_current_floater(*event.picture);
    magic_wand_begin(event.picture, m_first);
}

void CMagicWandTool::MouseMove(const DocMouseEvent& event)
{
    CSelectingTool::MouseMove(event);
    const Point point = event.PicturePoint();
    if (m_area && event.editArea == m_area) {
        for (const TNxPoint place : trail_until(event)) {
            const TNxPoint fixed = event.picture->WindowFixedToPictureFixed(place);
            magic_wand_add(event.picture, {int16_t(fixed.y >> 16), int16_t(fixed.x >> 16)});
        }
    } else if (m_limit.Area() && event.editArea == m_limit.Area())
        m_limit.Move({std::min(m_first.v, point.v), std::min(m_first.h, point.h), std::max(m_first.v, point.v),
                      std::max(m_first.h, point.h)});
}

void CMagicWandTool::MouseUp(const DocMouseEvent& event)
{
    painted = false;
    const BusyCursor busy;
    const Point last = event.PicturePoint();
    if (is_click(*event.picture, float(std::abs(last.h - m_first.h)), float(std::abs(last.v - m_first.v))) &&
        EndSelectionDrag())
        BeginSelecting(event); // a click inside the selection wants another one
    if (DbryEditArea* const area = std::exchange(m_area, nullptr)) {
        magic_wand_select(area->GetPicture(), m_mode, m_connected);
    } else if (DbryEditArea* const limited = m_limit.Area()) {
        magic_wand_limit(limited->GetPicture(), m_limit.End());
        magic_wand_select(limited->GetPicture(), SelectionMode::Replace);
    }
    CSelectingTool::MouseUp(event);
}

void CMagicWandTool::DrawFeedback(DbryEditArea& area)
{
    m_limit.Draw(area);
    CSelectingTool::DrawFeedback(area);
}

void CMagicWandTool::CancelStroke()
{
    CSelectingTool::CancelStroke();
    m_area = nullptr;
    if (m_limit.Area())
        m_limit.End();
}

FloatPoint COutlineTool::PlaceUnder(const DocMouseEvent& event) const
{
    const TNxPoint fixed = SnapsToGuides() ? snap_point_to_guides(event.picture, event.WindowPoint())
                                           : event.picture->WindowToPictureFixed(event.WindowPoint());
    return {float(fixed.x) / 65536, float(fixed.y) / 65536};
}

std::vector<FloatPoint> COutlineTool::PlacesUntil(const DocMouseEvent& event) const
{
    if (!IsFreehand())
        return {PlaceUnder(event)};
    std::vector<FloatPoint> places;
    for (const TNxPoint place : trail_until(event)) {
        const TNxPoint fixed = event.picture->WindowFixedToPictureFixed(place);
        places.push_back({float(fixed.x) / 65536, float(fixed.y) / 65536});
    }
    return places;
}

void COutlineTool::MouseDown(const DocMouseEvent& event)
{
    CTool::MouseDown(event);
    const FloatPoint place = PlaceUnder(event);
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
        drop_current_floater(*event.picture);
        m_area = event.editArea;
        m_mode = ModeOf(event);
        m_mode_keys = event.modifiers & (picture_has_selection(event.picture) ? optionKey | shiftKey : optionKey);
        Begin(place);
        if (IsFreehand())
            begin_trail(event);
        InvertOutline();
        painted = EndsWithRelease();
    }
}

void COutlineTool::MouseMove(const DocMouseEvent& event)
{
    CSelectingTool::MouseMove(event);
    if (!IsDrawing() || event.editArea != m_area)
        return;
    m_mode_keys &= event.modifiers;
    InvertOutline();
    for (const FloatPoint place : PlacesUntil(event))
        Drag(place, event.modifiers & ~m_mode_keys);
    InvertOutline();
}

void COutlineTool::MouseUp(const DocMouseEvent& event)
{
    if (IsDrawing() && EndsWithRelease())
        Finish(true);
    CSelectingTool::MouseUp(event);
}

void COutlineTool::InvertOutline() const
{
    std::vector<TNxPoint> places;
    for (const FloatPoint place : Outline())
        places.push_back({Fixed(place.x * 65536), Fixed(place.y * 65536)});
    InvertingPen(*m_area->GetPicture(), m_area->GetToolRect()).Lines(places);
}

float COutlineTool::WindowPixel() const
{
    return float(m_area->GetPicture()->InverseZoom()) / 65536;
}

void COutlineTool::DrawFeedback(DbryEditArea& area)
{
    if (&area == m_area)
        InvertOutline();
    CSelectingTool::DrawFeedback(area);
}

void COutlineTool::Finish(bool select)
{
    InvertOutline();
    canvas* const document = std::exchange(m_area, nullptr)->GetPicture();
    if (select)
        Select(*document, m_mode);
}

void COutlineTool::Select(canvas& document, SelectionMode mode) const
{
    const std::vector<FloatPoint> places = Outline();
    const auto [left, right] = std::ranges::minmax(places, {}, &FloatPoint::x);
    const auto [top, bottom] = std::ranges::minmax(places, {}, &FloatPoint::y);
    if (is_click(document, right.x - left.x, bottom.y - top.y)) {
        if (mode == SelectionMode::Replace)
            select_nothing(&document);
        return;
    }
    std::vector<TNxPoint> corners;
    for (const FloatPoint place : places)
        corners.push_back({Fixed(place.x * 65536), Fixed(place.y * 65536)});
    select_outline(&document, corners, mode,
                   Kind() == ToolKind::PolygonSelection ? PathStep::Polygon : PathStep::Lasso);
}

void COutlineTool::Deactivate(ToolKind next)
{
    if (IsDrawing())
        Finish(false);
    CSelectingTool::Deactivate(next);
}

void COutlineTool::DocumentSwitched()
{
    if (IsDrawing())
        Finish(false);
}

void COutlineTool::CancelStroke()
{
    if (IsDrawing())
        Finish(false);
    CSelectingTool::CancelStroke();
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
        set_mode_cursor(Kind(), m_mode);
    else
        CSelectingTool::AdjustCursor(event);
}

// --- Rectangle and oval

void CSelectionTool::Begin(FloatPoint place)
{
    m_pressed = m_first = m_last = place;
}

void CSelectionTool::Drag(FloatPoint place, uint32_t modifiers)
{
    float across = place.x - m_pressed.x, down = place.y - m_pressed.y;
    if (modifiers & shiftKey) {
        const float side = std::max(std::abs(across), std::abs(down));
        across = std::copysign(side, across);
        down = std::copysign(side, down);
    }
    m_last = {m_pressed.x + across, m_pressed.y + down};
    m_first = modifiers & optionKey ? FloatPoint{m_pressed.x - across, m_pressed.y - down} : m_pressed;
}

// Whole pixels, so that straight edges are sharp.
FRect CSelectionTool::Box() const
{
    const float left = std::round(std::min(m_first.x, m_last.x)), right = std::round(std::max(m_first.x, m_last.x));
    const float top = std::round(std::min(m_first.y, m_last.y)), bottom = std::round(std::max(m_first.y, m_last.y));
    return {left, top, right - left, bottom - top};
}

std::vector<FloatPoint> CSelectionTool::Outline() const
{
    const FRect box = Box();
    if (Kind() != ToolKind::OvalSelection)
        return {{box.x, box.y},
                {box.x + box.width, box.y},
                {box.x + box.width, box.y + box.height},
                {box.x, box.y + box.height},
                {box.x, box.y}};
    // So many corners that none of their lines strays by a twentieth of a pixel.
    const float radius = std::max({box.width, box.height, 2.0f}) / 2;
    const int corners = std::max(32, int(std::ceil(std::numbers::pi_v<float> / std::acos(1 - 0.05f / radius))));
    std::vector<FloatPoint> places;
    for (int i = 0; i <= corners; ++i) {
        const float angle = float(i) * 2 * std::numbers::pi_v<float> / float(corners);
        places.push_back(
            {box.x + box.width / 2 * (1 + std::cos(angle)), box.y + box.height / 2 * (1 + std::sin(angle))});
    }
    return places;
}

void CSelectionTool::Select(canvas& document, SelectionMode mode) const
{
    const FRect box = Box();
    if (is_click(document, box.width, box.height)) {
        if (mode == SelectionMode::Replace)
            select_nothing(&document);
    } else {
        const Rect area = {int16_t(box.y), int16_t(box.x), int16_t(box.y + box.height), int16_t(box.x + box.width)};
        (Kind() == ToolKind::OvalSelection ? make_oval_selection : make_rectangle_selection)(&document, area, mode);
    }
}

// --- Lasso and polygon

void CLassoTool::Begin(FloatPoint place)
{
    m_points = {place};
    m_straight = Kind() == ToolKind::PolygonSelection;
    m_option_was_up = false;
    m_last_press = TickCount();
    if (m_straight)
        m_points.push_back(place);
}

void CLassoTool::Drag(FloatPoint place, uint32_t)
{
    if (m_straight)
        m_points.back() = place;
    else
        m_points.push_back(place);
}

void CLassoTool::FollowOption(const DocMouseEvent& event)
{
    if (!IsDrawing() || Kind() == ToolKind::PolygonSelection)
        return;
    const bool held = event.modifiers & optionKey;
    if (m_straight && !held) {
        Finish(true);
    } else if (!m_straight && held && m_option_was_up) {
        InvertOutline();
        m_straight = true;
        m_points.push_back(m_points.back());
        InvertOutline();
    }
    m_option_was_up = m_option_was_up || !held;
}

void CLassoTool::MouseMove(const DocMouseEvent& event)
{
    FollowOption(event);
    COutlineTool::MouseMove(event);
}

void CLassoTool::AdjustCursor(const DocMouseEvent& event)
{
    FollowOption(event);
    COutlineTool::AdjustCursor(event);
}

void CLassoTool::TakeBackCorner()
{
    InvertOutline();
    if (m_points.size() > 2) // the first one stays, or a held key would go on with the layer
        m_points.erase(m_points.end() - 2);
    InvertOutline();
}

bool CLassoTool::DeleteKey()
{
    const bool draws = DrawsCorners();
    if (draws)
        TakeBackCorner();
    return draws;
}

bool CLassoTool::EndsWithPress(FloatPoint place, uint32_t when)
{
    const float near = float(GetSystemMetrics(SM_CXDOUBLECLK)) * WindowPixel();
    const auto is_near = [place, near](FloatPoint other) { return (place - other).Length() < near; };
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
