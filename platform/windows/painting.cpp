#include "platform/windows/painting.h"

#include "platform/windows/native_window.h"

#include <algorithm>
#include <cstring>

// What waits to be painted, and where a window may draw.

namespace
{
bool is_transparent(const NativeWindow& window)
{
    return window.extended_style & WS_EX_TRANSPARENT;
}

// The area of a window in its parent's client coordinates.
NativeRegion area_in_parent(const NativeWindow& window)
{
    NativeRegion area(window.place);
    if (window.shape) {
        NativeRegion shape = *window.shape;
        shape.Offset(window.place.left, window.place.top);
        area.Intersect(shape);
    }
    return area;
}

// A transparent window covers nothing itself, but what stands in it does.
void subtract_windows(NativeRegion& region, std::span<NativeWindow* const> windows)
{
    for (const NativeWindow* window : windows) {
        if (!window->Visible() || !region.Touches(window->place))
            continue;
        if (!is_transparent(*window)) {
            region.Subtract(area_in_parent(*window));
            continue;
        }
        const int32_t x = window->place.left + window->client.left, y = window->place.top + window->client.top;
        region.Offset(-x, -y);
        subtract_windows(region, window->children);
        region.Offset(x, y);
    }
}

// What is visible of an area of the window, all in its own corner's coordinates; the result counts from the
// corner of the top-level window.
NativeRegion visible_part(const NativeWindow& window, NativeRegion region)
{
    for (const NativeWindow* w = &window; !w->TopLevel(); w = w->parent) {
        if (!w->Visible())
            return {};
        if (w->shape)
            region.Intersect(*w->shape);
        region.Offset(w->place.left, w->place.top);
        const auto& siblings = w->parent->children;
        const auto here = std::find(siblings.begin(), siblings.end(), w);
        subtract_windows(region, {siblings.begin(), here});
        region.Offset(w->parent->client.left, w->parent->client.top);
        region.Intersect(NativeRegion(w->parent->client));
    }
    return region;
}

WindowCanvas canvas_of(NativeWindow& window, const RECT& part, bool without_children)
{
    WindowCanvas canvas;
    NativeRegion region(part);
    if (without_children) {
        region.Offset(-window.client.left, -window.client.top);
        subtract_windows(region, window.children);
        region.Offset(window.client.left, window.client.top);
    }
    const NativeWindow& top = top_level_of(window);
    const POINT corner = window_corner(window);
    canvas.surface = top.screen->Pixels();
    canvas.memory = top.screen->Memory();
    canvas.origin = {corner.x - top.place.left + part.left, corner.y - top.place.top + part.top};
    canvas.clip = visible_part(window, std::move(region));
    return canvas;
}

NativeRegion whole_client(const NativeWindow& window)
{
    return NativeRegion(moved(window.client, -window.client.left, -window.client.top));
}

void validate(NativeWindow& window, const NativeRegion& region)
{
    window.invalid.Subtract(region);
    if (window.invalid.Empty())
        window.erase = false;
}

NativeWindow* find_invalid(NativeWindow& window)
{
    if (!window.Visible())
        return nullptr;
    paint_frame_if_due(window);
    if (!window.invalid.Empty())
        return &window;
    for (size_t i = window.children.size(); i-- > 0;)
        if (i < window.children.size())
            if (NativeWindow* found = find_invalid(*window.children[i]))
                return found;
    return nullptr;
}

void update_tree(NativeWindow& window)
{
    if (!window.Visible())
        return;
    paint_frame_if_due(window);
    if (!window.invalid.Empty())
        SendMessage(&window, WM_PAINT, 0, 0);
    const std::vector<NativeWindow*> children = window.children;
    for (auto child = children.rbegin(); child != children.rend(); ++child)
        if (live_window(*child))
            update_tree(**child);
}
} // namespace

WindowCanvas window_canvas(HWND window)
{
    if (!window) {
        WindowCanvas desktop;
        desktop.surface = screen_frame();
        return desktop;
    }
    return live_window(window) ? canvas_of(*window, window->client, window->style & WS_CLIPCHILDREN) : WindowCanvas{};
}

WindowCanvas window_frame_canvas(HWND window)
{
    if (!live_window(window))
        return {};
    WindowCanvas canvas = canvas_of(*window, {0, 0, window->Width(), window->Height()}, false);
    NativeRegion inside(
        moved(window->client, canvas.origin.x, canvas.origin.y)); // the client area is no part of the frame
    canvas.clip.Subtract(inside);
    return canvas;
}

WindowCanvas begin_window_paint(HWND window, bool* erase)
{
    *erase = false;
    if (!live_window(window))
        return {};
    paint_frame_if_due(*window);
    WindowCanvas canvas = window_canvas(window);
    NativeRegion part = std::move(window->invalid);
    window->invalid = {};
    part.Offset(canvas.origin.x, canvas.origin.y);
    canvas.clip.Intersect(part);
    *erase = window->erase;
    window->erase = false;
    return canvas;
}

void window_drawn(HWND window, const RECT& part)
{
    if (live_window(window))
        top_level_of(*window).screen->Changed(part);
}

void invalidate_tree(NativeWindow& window, const NativeRegion& region, bool erase, bool opaque_children)
{
    NativeRegion part = region;
    part.Intersect(whole_client(window));
    if (part.Empty() || !window.Visible())
        return;
    window.invalid.Unite(part);
    window.erase |= erase;
    for (NativeWindow* child : window.children) {
        if (!child->Visible() || !part.Touches(child->place) || (!opaque_children && !is_transparent(*child)))
            continue;
        NativeRegion inside = part;
        inside.Offset(-child->place.left, -child->place.top);
        child->frame_invalid = true;
        inside.Offset(-child->client.left, -child->client.top);
        invalidate_tree(*child, inside, erase, opaque_children);
    }
}

void invalidate_whole(NativeWindow& window)
{
    window.frame_invalid = true;
    invalidate_tree(window, whole_client(window), true);
}

void uncover(NativeWindow& window, const RECT& screen_part)
{
    if (&window == &window_system().desktop)
        return;
    const POINT corner = client_corner(window);
    invalidate_tree(window, NativeRegion(moved(screen_part, -corner.x, -corner.y)), true);
}

void paint_frame_if_due(NativeWindow& window)
{
    if (!window.frame_invalid)
        return;
    window.frame_invalid = false;
    SendMessage(&window, WM_NCPAINT, 0, 0);
}

NativeWindow* next_window_to_paint(HWND within)
{
    if (within)
        return live_window(within) && IsWindowVisible(within) ? find_invalid(*within) : nullptr;
    const std::vector<NativeWindow*> order = window_system().desktop.children;
    for (NativeWindow* window : order)
        if (live_window(window))
            if (NativeWindow* found = find_invalid(*window))
                return found;
    return nullptr;
}

bool InvalidateRgn(HWND window, HRGN region, bool erase)
{
    if (!live_window(window))
        return false;
    NativeRegion part = region ? *region : whole_client(*window);
    part.Intersect(whole_client(*window));
    // Below a transparent window the ground has to be painted anew.
    while (is_transparent(*window) && !window->TopLevel()) {
        part.Offset(window->place.left + window->client.left, window->place.top + window->client.top);
        window = window->parent;
        erase = true;
    }
    invalidate_tree(*window, part, erase, !(window->style & WS_CLIPCHILDREN));
    return true;
}

bool InvalidateRect(HWND window, const RECT* rect, bool erase)
{
    if (!rect)
        return InvalidateRgn(window, nullptr, erase);
    NativeRegion part(*rect);
    return InvalidateRgn(window, &part, erase);
}

bool ValidateRect(HWND window, const RECT* rect)
{
    if (!live_window(window))
        return false;
    validate(*window, rect ? NativeRegion(*rect) : whole_client(*window));
    return true;
}

bool GetUpdateRect(HWND window, RECT* rect, bool)
{
    if (!live_window(window) || window->invalid.Empty())
        return false;
    if (rect)
        *rect = window->invalid.Bounds();
    return true;
}

bool UpdateWindow(HWND window)
{
    if (!live_window(window))
        return false;
    if (IsWindowVisible(window))
        update_tree(*window);
    return true;
}

bool RedrawWindow(HWND window, const RECT* rect, HRGN region, UINT flags)
{
    if (!live_window(window))
        return false;
    const NativeRegion part = region ? *region : rect ? NativeRegion(*rect) : whole_client(*window);
    if (flags & RDW_FRAME)
        window->frame_invalid = true;
    if (flags & RDW_VALIDATE)
        validate(*window, part);
    if (flags & RDW_INVALIDATE) {
        if (flags & RDW_ALLCHILDREN) {
            invalidate_tree(*window, part, flags & RDW_ERASE, true);
        } else {
            NativeRegion copy = part;
            InvalidateRgn(window, &copy, flags & RDW_ERASE);
        }
    }
    if (flags & RDW_UPDATENOW)
        UpdateWindow(window);
    return true;
}

// Moves the pixels that are visible before and after; the rest is to be painted.
bool ScrollWindow(HWND window, int dx, int dy, const RECT* part, const RECT* clip)
{
    if (!live_window(window) || !IsWindowVisible(window))
        return false;
    const WindowCanvas canvas = window_canvas(window);
    RECT area = moved(window->client, -window->client.left, -window->client.top);
    if (part)
        area = intersection(area, *part);
    if (clip)
        area = intersection(area, *clip);
    const RECT on_surface = moved(area, canvas.origin.x, canvas.origin.y);

    NativeRegion source = canvas.clip;
    source.Intersect(NativeRegion(on_surface));
    NativeRegion stale = window->invalid; // scrolls along
    stale.Intersect(NativeRegion(area));
    NativeRegion stale_source = stale;
    stale_source.Offset(canvas.origin.x, canvas.origin.y);
    source.Subtract(stale_source);
    source.Offset(dx, dy);
    NativeRegion target = canvas.clip;
    target.Intersect(NativeRegion(on_surface));
    NativeRegion kept = target;
    kept.Intersect(source);

    std::vector<RECT> moves(kept.Rects().begin(), kept.Rects().end());
    std::sort(moves.begin(), moves.end(), [dx, dy](const RECT& a, const RECT& b) {
        return a.top != b.top ? (dy > 0 ? a.top > b.top : a.top < b.top) : (dx > 0 ? a.left > b.left : a.left < b.left);
    });
    for (const RECT& rect : moves) {
        const int32_t rows = rect.bottom - rect.top;
        for (int32_t i = 0; i < rows; ++i) {
            const int32_t y = dy > 0 ? rect.bottom - 1 - i : rect.top + i;
            std::memmove(canvas.surface.row(y) + rect.left, canvas.surface.row(y - dy) + rect.left - dx,
                         size_t(rect.right - rect.left) * sizeof(uint32_t));
        }
    }
    top_level_of(*window).screen->Changed(kept);
    NativeRegion open = target;
    open.Subtract(kept);
    open.Offset(-canvas.origin.x, -canvas.origin.y);
    window->invalid.Subtract(NativeRegion(area));
    return InvalidateRgn(window, &open, true);
}

bool SetWindowRgn(HWND window, HRGN region, bool redraw)
{
    std::unique_ptr<NativeRegion> shape(region);
    if (!live_window(window))
        return false;
    window->shape = std::move(shape);
    if (window->TopLevel())
        window->screen->SetShape(window->shape ? std::optional(*window->shape) : std::nullopt);
    else if (redraw && window->Visible())
        uncover(*window->parent, screen_place(*window));
    tell_layout_changed(*window);
    if (redraw)
        invalidate_whole(*window);
    return true;
}

bool SetLayeredWindowAttributes(HWND window, COLORREF, uint8_t alpha, UINT flags)
{
    if (!live_window(window) || !window->TopLevel())
        return false;
    if (flags & LWA_ALPHA)
        window->screen->SetOpacity(alpha);
    return true;
}

bool UpdateLayeredWindow(HWND window, const POINT* place, const Surface* picture, uint8_t alpha)
{
    if (!live_window(window) || !window->TopLevel())
        return false;
    RECT to = window->place;
    if (picture)
        to = {to.left, to.top, to.left + picture->width, to.top + picture->height};
    if (place)
        to = moved(to, place->x - to.left, place->y - to.top);
    if (picture || place)
        SetWindowPos(window, HWND_TOP, to.left, to.top, to.right - to.left, to.bottom - to.top,
                     SWP_NOZORDER | SWP_NOACTIVATE | SWP_NOREDRAW);
    if (!live_window(window))
        return false;
    if (picture) {
        window->screen->SetTranslucent(true);
        const Surface pixels = window->screen->Pixels();
        for (int32_t y = 0; y < std::min(pixels.height, picture->height); ++y)
            std::memcpy(pixels.row(y), picture->row(y),
                        size_t(std::min(pixels.width, picture->width)) * sizeof(uint32_t));
        window->screen->Changed(RECT{0, 0, pixels.width, pixels.height});
        window->invalid = {};
        window->frame_invalid = false;
    }
    window->screen->SetOpacity(alpha);
    return true;
}
