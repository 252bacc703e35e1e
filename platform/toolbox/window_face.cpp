#include "platform/toolbox/window_face.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/port_painter.h"
#include "platform/toolbox/regions.h"
#include "platform/windows/native_window.h"
#include "platform/windows/painting.h"

#include <algorithm>

// Ports of windows: where their pixels lie, what of them is seen, what waits to be drawn.

namespace
{

constexpr const char* kFaceProperty = "toolbox window";

uint32_t s_background = theme::face & 0xFFFFFF;

void set_region(RgnHandle region, NativeRegion pixels)
{
    (*region)->bounds = toolbox_rect(pixels.Bounds());
    *(*region)->pixels = std::move(pixels);
}

POINT client_to_local(const WindowRecord& window)
{
    return {window.portRect.left, window.portRect.top};
}

// Points the port at the window's pixels as they lie now.
void refresh_face(WindowRecord& window, WindowDetails& details)
{
    const HWND native = window.native;
    if (!top_level_of(*native).screen) // about to get another parent
        return;
    const WindowCanvas canvas = window_canvas(native);
    const POINT corner = window_corner(top_level_of(*native));
    const RECT client = moved(native->client, -native->client.left, -native->client.top);
    const POINT local = client_to_local(window);
    details.memory = canvas.memory;
    details.pixels_to_client = canvas.origin;

    PixMap& map = **window.ownPixMap;
    map.baseAddr = reinterpret_cast<Ptr>(canvas.surface.pixels);
    map.rowBytes = canvas.surface.stride * 4;
    map.bounds = toolbox_rect(moved({0, 0, canvas.surface.width, canvas.surface.height}, local.x - canvas.origin.x,
                                    local.y - canvas.origin.y));
    window.pixelsOnScreen = {int16_t(corner.y), int16_t(corner.x)};
    window.portRect = toolbox_rect(moved(client, local.x, local.y));

    NativeRegion visible = canvas.clip;
    visible.Offset(-canvas.origin.x, -canvas.origin.y);
    if (details.updating)
        visible.Intersect(details.part);
    visible.Offset(local.x, local.y);
    set_region(window.visRgn, std::move(visible));

    const POINT on_screen = client_corner(*native);
    window.visible = native->Visible();
    set_region(window.strucRgn, window.visible ? NativeRegion(screen_place(*native)) : NativeRegion());
    set_region(window.contRgn, window.visible ? NativeRegion(moved(client, on_screen.x, on_screen.y)) : NativeRegion());
    NativeRegion waiting = details.waiting;
    waiting.Offset(on_screen.x, on_screen.y);
    set_region(window.updateRgn, std::move(waiting));
}

// Documents and docked windows stand at most two levels inside the main window.
void append_windows(const NativeWindow& family, int levels, std::vector<WindowPtr>& order)
{
    for (NativeWindow* native : family.children) {
        if (const WindowPtr window = toolbox_window(native))
            order.push_back(window);
        else if (levels > 0)
            append_windows(*native, levels - 1, order);
    }
}

void erase_part(WindowRecord& window, const NativeRegion& part)
{
    GrafPort* const before = std::exchange(qd.thePort, &window);
    const RGBColor colour = std::exchange(window.backColor, rgb_colour(s_background));
    for (const RECT& rect : part.Rects()) {
        const POINT local = client_to_local(window);
        const Rect area = toolbox_rect(moved(rect, local.x, local.y));
        EraseRect(&area);
    }
    window.backColor = colour;
    qd.thePort = before;
}

} // namespace

std::unordered_map<WindowPtr, WindowDetails>& toolbox_windows()
{
    static std::unordered_map<WindowPtr, WindowDetails> s_windows;
    return s_windows;
}

WindowDetails* details_of(WindowPtr window)
{
    const auto found = toolbox_windows().find(window);
    return found == toolbox_windows().end() || !live_window(window->native) ? nullptr : &found->second;
}

std::vector<WindowPtr> window_order()
{
    std::vector<WindowPtr> order;
    for (NativeWindow* native : window_system().desktop.children) {
        if (const WindowPtr window = toolbox_window(native))
            order.push_back(window);
        else if (native == window_system().main_frame)
            append_windows(*native, 1, order);
    }
    return order;
}

void link_windows()
{
    WindowPtr after = nullptr;
    const std::vector<WindowPtr> order = window_order();
    for (auto window = order.rbegin(); window != order.rend(); ++window)
        (*window)->next = std::exchange(after, *window);
}

void refresh_window_faces()
{
    link_windows();
    for (auto& [window, details] : toolbox_windows())
        if (live_window(window->native))
            refresh_face(*window, details);
}

void follow_layout(NativeWindow& changed)
{
    // Only windows inside the same top-level window share its pixels and cover each other there.
    const NativeWindow& top = top_level_of(changed);
    for (auto& [window, details] : toolbox_windows())
        if (live_window(window->native) && &top_level_of(*window->native) == &top)
            refresh_face(*window, details);
    if (toolbox_window(&changed))
        link_windows();
}

void set_toolbox_window(HWND native, WindowPtr window)
{
    if (live_window(native))
        SetProp(native, kFaceProperty, window);
}

WindowPtr toolbox_window(HWND native)
{
    return live_window(native) ? static_cast<WindowPtr>(GetProp(native, kFaceProperty)) : nullptr;
}

WindowPtr toolbox_window_around(HWND native)
{
    for (NativeWindow* window = live_window(native); window; window = window->parent)
        if (const WindowPtr found = toolbox_window(window))
            return found;
    return nullptr;
}

void set_window_background(uint32_t colour)
{
    s_background = colour;
}

void port_was_drawn(GrafPort* port, const Rect* changed)
{
    auto& window = static_cast<WindowRecord&>(*port);
    const WindowDetails* details = details_of(&window);
    if (!details)
        return;
    const POINT local = client_to_local(window);
    window_drawn(window.native, moved(native_rect(*changed), details->pixels_to_client.x - local.x,
                                      details->pixels_to_client.y - local.y));
}

void collect_invalid_part(WindowPtr window)
{
    WindowDetails& details = *details_of(window);
    NativeWindow& native = *window->native;
    details.erase |= native.erase;
    details.waiting.Unite(native.invalid);
    native.invalid = {};
    native.erase = false;
    refresh_face(*window, details);
}

WindowPtr window_to_update()
{
    if (std::ranges::none_of(toolbox_windows(), [](const auto& entry) { return !entry.second.waiting.Empty(); }))
        return nullptr;
    const std::vector<WindowPtr> order = window_order();
    const auto found = std::ranges::find_if(order, [](WindowPtr window) {
        return IsWindowVisible(window->native) && !details_of(window)->waiting.Empty();
    });
    return found == order.end() ? nullptr : *found;
}

void forget_waiting_part(WindowPtr window, const RECT& part)
{
    if (WindowDetails* details = details_of(window))
        details->waiting.Subtract(NativeRegion(part));
}

void BeginUpdate(WindowPtr window)
{
    WindowDetails* details = details_of(window);
    if (!details)
        return;
    collect_invalid_part(window);
    details->part = std::exchange(details->waiting, {});
    details->updating = true;
    refresh_face(*window, *details);
    if (std::exchange(details->erase, false))
        erase_part(*window, details->part);
}

void EndUpdate(WindowPtr window)
{
    WindowDetails* details = details_of(window);
    if (!details)
        return;
    details->updating = false;
    details->part = {};
    refresh_face(*window, *details);
}
