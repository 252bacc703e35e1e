#include "tavolin/views/edit_area.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/fixed.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/window.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/document/compositing/tile_means.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/rects.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/views/brush_creator_pad.h"
#include "tavolin/views/brush_ghost.h"
#include "tavolin/views/document_window.h"
#include "tavolin/views/guides.h"
#include "tavolin/views/ruler_input.h"
#include "tavolin/views/rulers.h"
#include "tavolin/views/tools/crop_tool.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace
{

constexpr int scroll_range_limit = 32767;

DbryEditArea*& current_area()
{
    static DbryEditArea* area = nullptr;
    return area;
}

std::map<const WindowRecord*, DbryEditArea*>& areas_by_window()
{
    static std::map<const WindowRecord*, DbryEditArea*> areas;
    return areas;
}

TNxPoint centre_of(const Rect& rect)
{
    return {int32_t(int64_t(rect.left + rect.right) * 0x8000), int32_t(int64_t(rect.top + rect.bottom) * 0x8000)};
}

// How far a 16.16 position lies beyond the nearest whole one.
int32_t beyond_whole(int64_t position)
{
    return int32_t((position + 0x8000) & 0xFFFF) - 0x8000;
}

// In upright views the picture begins with a whole pixel of the window. Between two, letters and outlines would get
// other edges than they have in files.
void place_picture(DocumentViewState& state)
{
    const auto map = [&state] {
        set_view_mapping(state.mapping, state.view_centre, state.window_centre, state.zoom, state.matrix);
    };
    map();
    const ViewMatrix& turned = state.matrix;
    if ((turned.m0 != 0 || turned.m3 != 0) && (turned.m1 != 0 || turned.m2 != 0))
        return;
    Fixed a, b, c, d;
    state.mapping.picture_to_window.Get(&a, &b, &c, &d, nullptr, nullptr, nullptr, nullptr);
    const int64_t h = state.view_centre.x, v = state.view_centre.y;
    const TNxPoint beyond = {beyond_whole(state.window_centre.x - ((h * a + v * c) >> 16)),
                             beyond_whole(state.window_centre.y - ((h * b + v * d) >> 16))};
    if (beyond.x == 0 && beyond.y == 0)
        return;
    const TNxPoint by = view_window_vector_to_picture(state.mapping, beyond);
    state.view_centre = {state.view_centre.x + by.x, state.view_centre.y + by.y};
    map();
}

// Moves a span back into 0..limit from the end, even if it then begins below 0.
void keep_before(int32_t& first, int32_t& last, int32_t limit)
{
    const int32_t excess = std::max(0, last - limit);
    first -= excess;
    last -= excess;
}

bool strictly_between(int value, int low, int high)
{
    return value > low && value < high;
}

} // namespace

int scroll_bar_width()
{
    return theme::scaled(theme::scroll_bar_width);
}

DbryEditArea::DbryEditArea(const TNxRect& rect, canvas& document, WindowRecord* window, bool is_pad)
    : DbryView(rect), m_document(document), m_window(window), m_is_pad(is_pad), m_shown(NewRgn())
{
    areas_by_window()[window] = this;
    document.view = this;
    DocumentViewState& state = document.view_state;
    state.view_centre = {document.width * 0x8000, document.height * 0x8000};
    state.zoom = 0x10000;
    state.zoom_slider = 0;
    state.rotation = 0;
    state.matrix = {};
    SetContentRect({int16_t(rect.top), int16_t(rect.left), int16_t(rect.bottom), int16_t(rect.right)});
    Recompute();
}

DbryEditArea::~DbryEditArea()
{
    if (get_current_edit_area() == this)
        set_current_edit_area(nullptr);
    areas_by_window().erase(m_window);
    TileMeans::ForgetAll();
    if (m_document.view == this)
        m_document.view = nullptr;
    DisposeRgn(m_shown);
}

void DbryEditArea::SetPadHandler(std::unique_ptr<BLEventHandler> handler)
{
    m_pad_handler = std::move(handler);
}

void DbryEditArea::SetContentRect(const Rect& content)
{
    DocumentViewState& state = m_document.view_state;
    state.content_rect = content;
    state.window_centre = centre_of(content);
    place_picture(state);
}

void DbryEditArea::Recompute()
{
    DocumentViewState& state = m_document.view_state;
    place_picture(state);
    ComputeScrollBounds();

    const int height = rect_height(state.content_rect);
    const int width = rect_width(state.content_rect);
    const TNxPoint centre = m_document.PictureToCenteredWindowPoint(state.view_centre);
    const int top = std::max(0, centre.y - height / 2);
    const int left = std::max(0, centre.x - width / 2);
    TNxRect& shown = state.scroll_rect;
    shown = {left, top, left + width, top + height};
    keep_before(shown.top, shown.bottom, state.scroll_range.bottom);
    keep_before(shown.left, shown.right, state.scroll_range.right);
    ComputeVisibleRect();
    m_document.op_rect_window = m_document.PictureRectToVisibleWindowRect(&m_document.op_rect);
    invalidate_marquee_bitmap();
}

// The picture can be scrolled until a fifth of the window still shows it.
void DbryEditArea::ComputeScrollBounds()
{
    DocumentViewState& state = m_document.view_state;
    state.horizontal_margin = 4 * rect_width(state.content_rect) / 5;
    state.vertical_margin = 4 * rect_height(state.content_rect) / 5;
    const TNxRect box = m_document.PictureRectToWindowBounds();
    const int height = box.GetHeight() + 2 * state.vertical_margin;
    const int width = box.GetWidth() + 2 * state.horizontal_margin;
    state.scroll_range = {0, 0, width, height};
    state.scroll_divisor = int16_t(std::max(height, width) / scroll_range_limit + 1);
}

void DbryEditArea::ComputeVisibleRect()
{
    DocumentViewState& state = m_document.view_state;
    TNxRect box = m_document.PictureRectToWindowBounds();
    // The picture may lie beyond the reach of the scroll bars: after turning it, or zooming out beside it.
    const TNxPoint centre = m_document.PictureToCenteredWindowPoint(state.view_centre);
    box.Offset((state.window_centre.x >> 16) - centre.x, (state.window_centre.y >> 16) - centre.y);
    const auto limited = [](int32_t value) { return std::clamp(value, -scroll_range_limit, scroll_range_limit); };
    box = {limited(box.left), limited(box.top), limited(box.right), limited(box.bottom)};
    const bool fits_h = box.left > -scroll_range_limit && box.right < scroll_range_limit;
    const bool fits_v = box.top > -scroll_range_limit && box.bottom < scroll_range_limit;

    const Rect placed = {to_short(box.top), to_short(box.left), to_short(box.bottom), to_short(box.right)};
    Rect& visible = state.visible_rect;
    SectRect(&placed, &state.content_rect, &visible);
    if (state.zoom >= 0x10000 || state.rotation != 0)
        return;

    // Reduced pictures would end one pixel too early.
    const int16_t last_h = int16_t(m_document.width - 1), last_v = int16_t(m_document.height - 1);
    const Point corner = m_document.PictureToWindowPoint({last_v, last_h});
    if (fits_h && strictly_between(corner.h, visible.left, visible.right))
        visible.right = m_document.PictureToWindowPoint({last_v, m_document.width}).h;
    if (fits_v && strictly_between(corner.v, visible.top, visible.bottom))
        visible.bottom = m_document.PictureToWindowPoint({m_document.height, last_h}).v;
}

void DbryEditArea::ScrollBy(int dx, int dy, bool clamp)
{
    DocumentViewState& state = m_document.view_state;
    if (clamp) {
        const auto limited = [](int by, int first, int last, int limit) {
            return std::max(std::min(by, limit - last), std::min(0, -first));
        };
        dx = limited(dx, state.scroll_rect.left, state.scroll_rect.right, state.scroll_range.right);
        dy = limited(dy, state.scroll_rect.top, state.scroll_rect.bottom, state.scroll_range.bottom);
    }
    if ((dx == 0 && dy == 0) || std::max(dx, dy) > 32766 || std::min(dx, dy) < -32767)
        return;
    const TNxPoint by = m_document.WindowVectorToPicture({dx * 65536, dy * 65536});
    const auto in_range = [](int32_t old, int32_t delta) {
        const int64_t moved = ((int64_t(old) + 0x8000) >> 16) + ((int64_t(delta) + 0x8000) >> 16);
        return moved >= -32767 && moved <= 32766;
    };
    if (!in_range(state.view_centre.x, by.x) || !in_range(state.view_centre.y, by.y))
        return;

    const Rect& content = state.content_rect;
    const Rect before = window_marks_need_whole_view(m_document) ? content : state.visible_rect;
    state.view_centre = {state.view_centre.x + by.x, state.view_centre.y + by.y};
    Recompute();
    if (std::abs(dy) >= rect_height(content) || std::abs(dx) >= rect_width(content)) {
        InvalidateWindowRect(content);
        return;
    }
    constexpr int guides_reach = 2; // beyond the picture
    const Rect area = widened_rect(united_rects(before, state.visible_rect), guides_reach);
    ScrollPixels(common_rect(area, content), dx, dy);
}

void DbryEditArea::ScrollPixels(const Rect& area, int dx, int dy)
{
    if (is_empty_rect(area))
        return;
    const RECT part = {area.left, area.top, area.right, area.bottom};
    ScrollWindow(m_window->native, -dx, -dy, &part, nullptr);
    if (m_document.ruler.shown)
        Invalidate();
}

void DbryEditArea::ScrollBySteps(int steps_h, int steps_v)
{
    constexpr int farthest = 32000; // that ScrollBy goes at once
    const int step = m_document.view_state.scroll_divisor;
    for (int dx = -steps_h * step, dy = -steps_v * step; dx != 0 || dy != 0;) {
        const int part_h = std::clamp(dx, -farthest, farthest), part_v = std::clamp(dy, -farthest, farthest);
        ScrollBy(part_h, part_v, true);
        dx -= part_h;
        dy -= part_v;
    }
}

Fixed DbryEditArea::NextZoomStep(bool zoom_in) const
{
    constexpr int tolerance = 8; // a zoom that was set from a rounded step does not match itself
    const Fixed zoom = m_document.view_state.zoom;
    const std::span<const Fixed> steps = zoom_steps();
    if (zoom_in) {
        const auto next = std::ranges::find_if(steps, [&](Fixed step) { return step > zoom + tolerance; });
        return std::min(next == steps.end() ? zoom : *next, largest_zoom);
    }
    Fixed smaller = zoom;
    for (const Fixed step : steps)
        if (step < zoom - tolerance)
            smaller = step;
    return std::max(smaller, smallest_zoom);
}

std::span<const Fixed> zoom_steps()
{
    static constexpr auto steps = [] {
        struct Ratio {
            int to, from;
        };
        constexpr Ratio ratios[] = {{1, 20}, {1, 10}, {1, 4}, {1, 3}, {1, 2}, {2, 3},  {3, 4},  {1, 1}, {3, 2},
                                    {2, 1},  {4, 1},  {5, 1}, {6, 1}, {8, 1}, {10, 1}, {12, 1}, {16, 1}};
        std::array<Fixed, std::size(ratios)> made{};
        for (size_t i = 0; i < made.size(); ++i)
            made[i] = Fixed((int64_t(ratios[i].to) * 0x10000 + ratios[i].from / 2) / ratios[i].from);
        return made;
    }();
    return steps;
}

// --- Drawing

bool DbryEditArea::Invalidate()
{
    const TNxRect& area = GetRect();
    const RECT part = {area.left, area.top, area.right, area.bottom};
    return InvalidateRect(m_window->native, &part, false);
}

void DbryEditArea::InvalidateWindowRect(const Rect& area)
{
    const TNxRect& whole = GetRect();
    const RECT part = {std::max<int>(area.left, whole.left), std::max<int>(area.top, whole.top),
                       std::min<int>(area.right, whole.right), std::min<int>(area.bottom, whole.bottom)};
    if (part.left < part.right && part.top < part.bottom)
        InvalidateRect(m_window->native, &part, false);
}

void DbryEditArea::ShowPixels(const Rect& area, const uint32_t* pixels)
{
    const CurrentPort port(m_window);
    PixMap map = {};
    map.baseAddr = reinterpret_cast<Ptr>(const_cast<uint32_t*>(pixels));
    map.rowBytes = rect_width(area) * 4;
    map.bounds = area;
    map.pixelSize = 32;
    CopyBits(&map, *m_window->portPixMap, &area, &area, srcCopy, nullptr);

    const RgnHandle part = NewRgn();
    RectRgn(part, &area);
    UnionRgn(part, m_shown, m_shown);
    DisposeRgn(part);
}

void DbryEditArea::DrawMarks()
{
    const CurrentPort port(m_window);
    {
        const ClipScope missing(m_shown);
        draw_guides(*this);
        draw_document_marks(*this);
        draw_clone_source_marker(m_document);
        draw_dragged_zero(*this);
        draw_rulers(*this, m_shown);
    }
    SetEmptyRgn(m_shown);
}

void DbryEditArea::PaintBackground()
{
    const CurrentPort port(m_window);
    const DocumentViewState& state = m_document.view_state;
    uint32_t colour = view_background_color();
    translate_for_screen(m_document, {&colour, 1}); // as around a turned picture, which is drawn with it
    const auto channel = [colour](int shift) { return uint16_t((colour >> shift & 0xFF) * 257); };
    const RGBColor background = {channel(16), channel(8), channel(0)};
    const RgnHandle around = NewRgn();
    const RgnHandle inside = NewRgn();
    RectRgn(around, &state.content_rect);
    RectRgn(inside, &state.visible_rect);
    DiffRgn(around, inside, around);
    PenNormal();
    RGBForeColor(&background);
    PaintRgn(around);
    constexpr RGBColor black = {0, 0, 0};
    RGBForeColor(&black);
    DisposeRgn(inside);
    DisposeRgn(around);
}

// They are inverted: what was drawn once is drawn the same until everything is drawn anew.
void DbryEditArea::RefreshLayerMarks()
{
    std::vector<LayerMark> marked = layers_to_mark(m_document);
    if (marked == m_marked_layers)
        return;
    m_marked_layers = std::move(marked);
    Invalidate();
}

void DbryEditArea::UpdateTitle()
{
    if (DbryDocWindow* const window = GetDocWindow())
        window->UpdateTitle();
}

void DbryEditArea::PictureResized()
{
    keep_crop_rect_inside(m_document);
    redraw_edit_area(*this);
    if (DbryDocWindow* const window = GetDocWindow())
        window->UpdateScrollBars();
}

Rect DbryEditArea::GetToolRect() const
{
    Rect area = m_document.view_state.content_rect;
    if (m_document.ruler.shown) {
        area.top += scroll_bar_width();
        area.left += scroll_bar_width();
    }
    return area;
}

// --- All edit areas

DbryEditArea* get_current_edit_area()
{
    return current_area();
}

bool brush_creator_pad_is_current()
{
    const DbryEditArea* const area = get_current_edit_area();
    return area && area->IsBrushCreatorPad();
}

void set_current_edit_area(DbryEditArea* area)
{
    current_area() = area;
}

DbryEditArea* find_edit_area_for_window(const WindowRecord* window)
{
    const auto found = areas_by_window().find(window);
    return found == areas_by_window().end() ? nullptr : found->second;
}

DbryEditArea* find_edit_area_at_point(Point screen_point)
{
    WindowPtr window = nullptr;
    MacFindWindow(screen_point, &window);
    return find_edit_area_for_window(window);
}

void redraw_edit_area(DbryEditArea& area)
{
    area.Recompute();
    area.Invalidate();
}

void invalidate_brush_ghost()
{
    DbryEditArea* const area = get_current_edit_area();
    if (CBrushGhost* const ghost = area ? area->GetBrushGhost() : nullptr) {
        ghost->Invalidate();
        area->StartIdleTimer(1); // who changes the brush by keys sees it without moving the pointer
    }
}

CBrushGhost* DbryEditArea::GetBrushGhost()
{
    const GhostKind wanted = wanted_brush_ghost();
    if (wanted != m_ghost_kind) {
        m_brush_ghost = new_brush_ghost(*this, wanted);
        m_ghost_kind = wanted;
    }
    return m_brush_ghost.get();
}

canvas* document_at_point(Point screen_point)
{
    const DbryEditArea* const area = find_edit_area_at_point(screen_point);
    return area ? area->GetPicture() : nullptr;
}

const Rect* current_document_place()
{
    const canvas* const document = current_document();
    return document && document->window ? &(*document->window->strucRgn)->bounds : nullptr;
}
