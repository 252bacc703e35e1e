#include "tavolin/views/tools/path_drag.h"

#include "platform/toolbox/windows.h"
#include "platform/windows/window.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/inverting_pen.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/materials/path_library.h"
#include "tavolin/materials/selections_palette.h"
#include "tavolin/selection/selection_moves.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/position_readouts.h"
#include "tavolin/upcalls/selections.h"
#include "tavolin/views/edit_area.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace Tools
{

namespace
{

enum PathCursor : int16_t { kMove = 216, kRotate = 217, kSkewAcross = 122, kSkewDown = 123, kCopy = 405 };
constexpr int16_t scale_cursors[frisket_handle_count] = {117, 118, 120, 119, 121, 118, 116, 119};

constexpr double pixel = 65536;

bool is_corner(int handle)
{
    return handle % 2 == 0;
}

bool is_at_side(int handle) // left or right
{
    return handle == 1 || handle == 5;
}

TNxPoint snapped_place(const DocMouseEvent& event)
{
    return snap_point_to_guides(event.picture, event.WindowPoint());
}

Point screen_point(const DocMouseEvent& event)
{
    return {int16_t(event.globalPoint.y), int16_t(event.globalPoint.x)};
}

TNxRect rect_between(TNxPoint a, TNxPoint b)
{
    return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
}

TNxRect fixed_rect(const Rect& area)
{
    return {area.left * 65536, area.top * 65536, area.right * 65536, area.bottom * 65536};
}

int32_t whole_pixels(int32_t value)
{
    return int32_t((int64_t(value) + 0x8000) & ~int64_t(0xFFFF));
}

std::optional<FrisketHandleHit> handle_under_pointer(const DocMouseEvent& event)
{
    const canvas& document = *event.picture;
    return picture_has_selection(&document)
               ? hit_frisket_handle(document, document.WindowToPictureFixed(event.WindowPoint()),
                                    document.InverseZoom())
               : std::nullopt;
}

} // namespace

void set_path_cursor(const DocMouseEvent& event, bool with_handles)
{
    const std::optional<FrisketHandleHit> hit = with_handles ? handle_under_pointer(event) : std::nullopt;
    if (!hit)
        set_cursor(event.modifiers & optionKey ? kCopy : kMove, true);
    else if (!(event.modifiers & cmdKey))
        set_cursor(scale_cursors[hit->handle], true);
    else
        set_cursor(is_corner(hit->handle) ? kRotate : is_at_side(hit->handle) ? kSkewDown : kSkewAcross, true);
}

// --- Transforms

TNxPoint PathDrag::Transform::Apply(TNxPoint point) const
{
    const double x = point.x / pixel - anchor_x, y = point.y / pixel - anchor_y;
    const auto fixed = [](double value) { return int32_t(std::lround(std::clamp(value, -32000.0, 32000.0) * pixel)); };
    return {fixed(anchor_x + x * xx + y * xy + dx), fixed(anchor_y + x * yx + y * yy + dy)};
}

bool PathDrag::Transform::IsIdentity() const
{
    return xx == 1 && xy == 0 && yx == 0 && yy == 1 && dx == 0 && dy == 0;
}

PathDrag::Transform PathDrag::Moved(TNxPoint to) const
{
    TNxPoint by = {to.x - m_start.x, to.y - m_start.y};
    if (m_whole_pixels)
        by = {whole_pixels(by.x), whole_pixels(by.y)};
    Transform moved;
    moved.dx = by.x / pixel;
    moved.dy = by.y / pixel;
    return moved;
}

// About the opposite corner or side.
PathDrag::Transform PathDrag::Stretched(TNxPoint to, bool equally) const
{
    const TNxPoint anchor = frisket_handle(m_frame, (m_handle + 4) % frisket_handle_count);
    Transform stretched;
    stretched.anchor_x = anchor.x / pixel;
    stretched.anchor_y = anchor.y / pixel;
    const auto factor = [](int32_t from, int32_t start, int32_t end) {
        return start == from ? 1 : (double(end) - from) / (double(start) - from);
    };
    if (is_corner(m_handle) || is_at_side(m_handle))
        stretched.xx = factor(anchor.x, m_start.x, to.x);
    if (is_corner(m_handle) || !is_at_side(m_handle))
        stretched.yy = factor(anchor.y, m_start.y, to.y);
    if (equally && is_corner(m_handle)) {
        if (m_frame.GetHeight() < m_frame.GetWidth())
            stretched.yy = std::copysign(stretched.xx, stretched.yy);
        else
            stretched.xx = std::copysign(stretched.yy, stretched.xx);
    }
    return stretched;
}

PathDrag::Transform PathDrag::Turned(TNxPoint to) const
{
    Transform turned;
    turned.anchor_x = (double(m_frame.left) + m_frame.right) / 2 / pixel;
    turned.anchor_y = (double(m_frame.top) + m_frame.bottom) / 2 / pixel;
    const auto angle = [&](TNxPoint point) {
        return std::atan2(point.y / pixel - turned.anchor_y, point.x / pixel - turned.anchor_x);
    };
    const double by = angle(to) - angle(m_start), cosine = std::cos(by), sine = std::sin(by);
    turned.xx = turned.yy = cosine;
    turned.xy = -sine;
    turned.yx = sine;
    return turned;
}

// The opposite side stays.
PathDrag::Transform PathDrag::Skewed(TNxPoint to) const
{
    const TNxPoint anchor = frisket_handle(m_frame, (m_handle + 4) % frisket_handle_count);
    Transform skewed;
    skewed.anchor_x = anchor.x / pixel;
    skewed.anchor_y = anchor.y / pixel;
    const double reach = is_at_side(m_handle) ? double(m_start.x) - anchor.x : double(m_start.y) - anchor.y;
    if (reach == 0)
        return skewed;
    const double across = (double(to.x) - m_start.x) / reach, down = (double(to.y) - m_start.y) / reach;
    (is_at_side(m_handle) ? skewed.xx : skewed.xy) += across;
    (is_at_side(m_handle) ? skewed.yx : skewed.yy) += down;
    return skewed;
}

PointChange PathDrag::Change() const
{
    const bool rounds = m_whole_pixels && m_kind == Kind::Scale;
    return [transform = m_transform, rounds](TNxPoint& point) {
        point = transform.Apply(point);
        if (rounds)
            point = {whole_pixels(point.x), whole_pixels(point.y)};
    };
}

// --- The drag

void PathDrag::Start(const DocMouseEvent& event, Kind kind, const TNxRect& frame)
{
    m_area = event.editArea;
    m_kind = kind;
    m_press = {event.WindowPoint()};
    m_start = snapped_place(event);
    m_held.reset();
    m_frame = frame;
    m_transform = {};
    m_copies = kind == Kind::Paths && event.modifiers & optionKey;
    m_whole_pixels = event.picture->selection_is_rect;
    Draw(*m_area);
}

void PathDrag::BeginHandle(const DocMouseEvent& event, const FrisketHandleHit& hit)
{
    m_handle = hit.handle;
    const Kind kind = !(event.modifiers & cmdKey) ? Kind::Scale : is_corner(m_handle) ? Kind::Rotate : Kind::Skew;
    Start(event, kind, picked_bounds(*event.picture));
    if (kind == Kind::Scale) {
        m_start = hit.place;
        m_held.emplace(*event.picture, hit.place, event.WindowPoint());
    }
}

// False: nothing is there, or it was only picked.
bool PathDrag::PickUnderPointer(const DocMouseEvent& event, TNxPoint place)
{
    canvas& document = *event.picture;
    frisket* const found = frisket_under_point(document, place, 2 * document.InverseZoom());
    const bool toggles = event.modifiers & shiftKey;
    if (!toggles && !(found && found->flags & frisket_flag::picked))
        unpick_all_friskets(document);
    if (found)
        found->flags = toggles ? found->flags ^ frisket_flag::picked : found->flags | frisket_flag::picked;
    update_last_effect_items();
    show_picked_feather();
    event.editArea->RefreshLayerMarks();
    return found && !toggles;
}

bool PathDrag::Begin(const DocMouseEvent& event, bool with_handles)
{
    canvas& document = *event.picture;
    if (!picture_has_selection(&document))
        return false;
    if (!any_selection_path_marked(&document)) {
        if (!point_in_selection(&document, event.PicturePoint()))
            return false;
        Start(event, Kind::Mask, fixed_rect(document.mask_bounds));
        m_whole_pixels = true;
        return true;
    }
    if (const std::optional<FrisketHandleHit> hit = with_handles ? handle_under_pointer(event) : std::nullopt) {
        BeginHandle(event, *hit);
        return true;
    }
    const TNxPoint place = snapped_place(event);
    if (PickUnderPointer(event, place))
        Start(event, Kind::Paths, picked_bounds(document));
    else if (with_handles && !frisket_under_point(document, place, 2 * document.InverseZoom()))
        Start(event, Kind::Picking, rect_between(place, place));
    return IsActive();
}

// The list shows that it would take the paths, in place of their outline.
void PathDrag::EnterLibrary(bool enters)
{
    if (enters == m_over_library)
        return;
    if (enters)
        Draw(*m_area);
    m_over_library = enters;
    draw_list_drop_frame();
    if (!enters)
        Draw(*m_area);
}

void PathDrag::Move(const DocMouseEvent& event)
{
    if (event.editArea != m_area)
        return;
    const Point now = event.WindowPoint();
    if (!m_press.Moves(now) && (m_kind == Kind::Paths || m_kind == Kind::Mask))
        return;
    EnterLibrary(m_kind == Kind::Paths && selections_palette_contains(screen_point(event)));
    const TNxPoint to = m_held ? m_held->PlaceAt(now) : snapped_place(event);
    Draw(*m_area);
    switch (m_kind) {
    case Kind::Paths:
    case Kind::Mask:
        m_transform = Moved(to);
        break;
    case Kind::Scale:
        m_transform = Stretched(to, event.modifiers & shiftKey);
        break;
    case Kind::Rotate:
        m_transform = Turned(to);
        break;
    case Kind::Skew:
        m_transform = Skewed(to);
        break;
    case Kind::Picking:
        m_frame = rect_between(m_start, to);
        break;
    }
    Draw(*m_area);
    ShowPlace();
}

void PathDrag::End(const DocMouseEvent& event)
{
    if (!IsActive())
        return;
    EnterLibrary(false);
    Draw(*m_area);
    DbryEditArea& area = *std::exchange(m_area, nullptr);
    canvas* const document = area.GetPicture();
    if (m_kind == Kind::Paths && selections_palette_contains(screen_point(event))) {
        save_paths_to_library();
    } else if (m_kind == Kind::Picking) {
        const Fixed least = (GetSystemMetrics(SM_CXDRAG) + 1) * document->InverseZoom();
        if (m_frame.GetWidth() >= least || m_frame.GetHeight() >= least)
            pick_friskets_in_rect(document->friskets, m_frame, true); // without Shift the press let all go
        update_last_effect_items();
        show_picked_feather();
        area.RefreshLayerMarks();
    } else if (!m_transform.IsIdentity()) {
        const BusyCursor busy;
        constexpr PathStep steps[] = {PathStep::Moved, PathStep::Moved, PathStep::Scaled, PathStep::Rotated,
                                      PathStep::Skewed};
        if (m_kind == Kind::Mask)
            translate_selection(document, int(m_transform.dx), int(m_transform.dy));
        else if (m_copies)
            copy_picked_paths(document, Change());
        else
            reshape_picked_paths(document, Change(), steps[int(m_kind)]);
        area.RefreshLayerMarks();
    }
    update_selection_origin_readout(true);
}

void PathDrag::Cancel()
{
    if (IsActive()) {
        EnterLibrary(false);
        Draw(*m_area);
    }
    m_area = nullptr;
}

void PathDrag::ShowPlace() const
{
    const TNxPoint first = m_transform.Apply(m_frame.TopLeft()), last = m_transform.Apply(m_frame.BottomRight());
    const auto rounded = [](TNxPoint point) {
        return Point{to_short((int64_t(point.y) + 0x8000) >> 16), to_short((int64_t(point.x) + 0x8000) >> 16)};
    };
    UpdateInfoForMarqueeTools(rounded(first), rounded(last), true);
}

void PathDrag::Draw(const DbryEditArea& area) const
{
    if (&area != m_area || m_over_library)
        return;
    static constexpr Pattern grey = {{0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55}};
    TNxPoint corners[] = {m_frame.TopLeft(), m_frame.TopRight(), m_frame.BottomRight(), m_frame.BottomLeft(),
                          m_frame.TopLeft()};
    for (TNxPoint& corner : corners)
        corner = m_transform.Apply(corner);
    InvertingPen(*area.GetPicture(), area.GetToolRect(), m_kind == Kind::Picking ? nullptr : &grey).Lines(corners);
}

} // namespace Tools
