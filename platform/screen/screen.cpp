#include "platform/screen/screen.h"

#include "platform/drawing/theme.h"
#include "platform/screen/back_end.h"
#include "platform/screen/clock.h"
#include "platform/screen/compose.h"
#include "platform/screen/placement.h"

#include <algorithm>
#include <cstring>

namespace
{
constexpr uint32_t desktop_colour = 0x3A3A3C;
constexpr int32_t damage_step = 32; // changed parts are widened to this raster, so that their number stays small
constexpr uint64_t frame_time = 8;  // milliseconds

int32_t lower_step(int32_t value)
{
    return value & ~(damage_step - 1);
}

int32_t upper_step(int32_t value)
{
    return lower_step(value + damage_step - 1);
}
} // namespace

// The stack and what has changed in it since the last frame.
class Compositor
{
public:
    static Compositor& Instance()
    {
        static Compositor compositor;
        return compositor;
    }

    void Damage(const RECT& part)
    {
        if (!is_empty(part))
            m_damage.Unite(NativeRegion(
                RECT{lower_step(part.left), lower_step(part.top), upper_step(part.right), upper_step(part.bottom)}));
    }

    void Present()
    {
        m_last_frame = clock_milliseconds();
        if (m_damage.Empty())
            return;
        const Surface frame = screen_back_end().Frame();
        if (!frame.pixels)
            return; // there is no memory for it now; the next one shows all
        NativeRegion part = m_damage;
        part.Intersect(NativeRegion(RECT{0, 0, frame.width, frame.height}));
        if (!part.Empty()) {
            Compose(frame, part);
            screen_back_end().Present(part.Rects());
        }
        m_damage = {};
    }

    bool FrameIsDue() const { return !m_damage.Empty() && clock_milliseconds() - m_last_frame >= frame_time; }

    std::vector<ScreenWindow*> stack; // from top to bottom

private:
    struct Layer {
        const ScreenWindow* window;
        NativeRegion part;
        bool shadow = false;
    };

    static void AddShadow(const ScreenWindow& window, const NativeRegion& open, std::vector<Layer>& layers)
    {
        NativeRegion around(window.WithShadow());
        around.Subtract(NativeRegion(window.m_place));
        around.Intersect(open);
        if (!around.Empty())
            layers.push_back({&window, std::move(around), true});
    }

    // Goes down until everything is covered, then paints upwards.
    void Compose(const Surface& frame, NativeRegion open) const
    {
        std::vector<Layer> layers;
        for (const ScreenWindow* window : stack) {
            if (open.Empty())
                break;
            if (!window->m_visible || window->m_opacity == 0)
                continue;
            NativeRegion part(window->m_place);
            if (window->m_shape) {
                NativeRegion shape = *window->m_shape;
                shape.Offset(window->m_place.left, window->m_place.top);
                part.Intersect(shape);
            }
            part.Intersect(open);
            if (!part.Empty()) {
                if (window->m_opacity == 255 && !window->m_translucent)
                    open.Subtract(part);
                layers.push_back({window, std::move(part)});
            }
            if (window->m_shadow > 0)
                AddShadow(*window, open, layers);
        }
        for (const RECT& rect : open.Rects())
            fill_part(frame, rect, desktop_colour);
        for (auto layer = layers.rbegin(); layer != layers.rend(); ++layer)
            Paint(frame, *layer);
    }

    static void Paint(const Surface& frame, const Layer& layer)
    {
        const ScreenWindow& window = *layer.window;
        const Surface pixels = window.Pixels();
        for (const RECT& rect : layer.part.Rects()) {
            if (layer.shadow) {
                shade_part(frame, rect, window.m_place, window.m_shadow);
                continue;
            }
            const ComposeStep step{frame, pixels, window.m_place.left, window.m_place.top, rect};
            if (window.m_translucent)
                blend_part(step, window.m_opacity);
            else if (window.m_opacity < 255)
                fade_part(step, window.m_opacity);
            else
                copy_part(step);
        }
    }

    NativeRegion m_damage;
    uint64_t m_last_frame = 0;
};

ScreenWindow::ScreenWindow()
{
    auto& stack = Compositor::Instance().stack;
    stack.insert(stack.begin(), this);
}

ScreenWindow::~ScreenWindow()
{
    ChangedOnScreen();
    std::erase(Compositor::Instance().stack, this);
}

void ScreenWindow::Place(const RECT& new_place)
{
    const int32_t width = std::max(new_place.right - new_place.left, 0);
    const int32_t height = std::max(new_place.bottom - new_place.top, 0);
    const Surface before = Pixels();
    ChangedOnScreen();
    if (width != before.width || height != before.height) {
        const size_t count = size_t(width) * size_t(height);
        std::shared_ptr<uint32_t[]> pixels(new uint32_t[count]);
        std::fill_n(pixels.get(), count, m_translucent ? 0 : theme::face & 0xFFFFFF);
        for (int32_t y = 0; y < std::min(height, before.height); ++y)
            std::memcpy(&pixels[size_t(y) * width], before.row(y), size_t(std::min(width, before.width)) * 4);
        m_memory = std::move(pixels);
    }
    m_place = {new_place.left, new_place.top, new_place.left + width, new_place.top + height};
    ChangedOnScreen();
}

Surface ScreenWindow::Pixels() const
{
    const int32_t width = m_place.right - m_place.left;
    return {width, m_place.bottom - m_place.top, width, m_memory.get()};
}

void ScreenWindow::Changed(const RECT& part)
{
    if (m_visible)
        Compositor::Instance().Damage(intersection(moved(part, m_place.left, m_place.top), m_place));
}

void ScreenWindow::Changed(const NativeRegion& part)
{
    for (const RECT& rect : part.Rects())
        Changed(rect);
}

void ScreenWindow::ChangedOnScreen()
{
    if (m_visible)
        Compositor::Instance().Damage(WithShadow());
}

RECT ScreenWindow::WithShadow() const
{
    return {m_place.left - m_shadow, m_place.top - m_shadow, m_place.right + m_shadow, m_place.bottom + 2 * m_shadow};
}

void ScreenWindow::SetShadow(int size)
{
    ChangedOnScreen();
    m_shadow = size;
    ChangedOnScreen();
}

void ScreenWindow::Show(bool show)
{
    if (show == m_visible)
        return;
    m_visible = true;
    ChangedOnScreen();
    m_visible = show;
}

void ScreenWindow::SetShape(std::optional<NativeRegion> new_shape)
{
    m_shape = std::move(new_shape);
    ChangedOnScreen();
}

void ScreenWindow::SetOpacity(uint8_t new_opacity)
{
    if (m_opacity == new_opacity)
        return;
    m_opacity = new_opacity;
    ChangedOnScreen();
}

void ScreenWindow::SetTranslucent(bool new_translucent)
{
    if (m_translucent == new_translucent)
        return;
    m_translucent = new_translucent;
    if (m_translucent)
        std::fill_n(m_memory.get(), size_t(Pixels().width) * size_t(Pixels().height), 0);
    ChangedOnScreen();
}

void ScreenWindow::SetClickThrough(bool through)
{
    m_click_through = through;
}

bool ScreenWindow::Hit(POINT point) const
{
    if (!m_visible || m_click_through || !contains(m_place, point))
        return false;
    const POINT inside{point.x - m_place.left, point.y - m_place.top};
    if (m_shape && !m_shape->Contains(inside))
        return false;
    return !m_translucent || Pixels().row(inside.y)[inside.x] >> 24 != 0;
}

void ScreenWindow::MoveBelow(const ScreenWindow* other)
{
    if (other == this)
        return;
    auto& stack = Compositor::Instance().stack;
    const auto now = std::find(stack.begin(), stack.end(), this);
    const auto above = std::find(stack.begin(), stack.end(), other);
    const auto target = above == stack.end() ? stack.begin() : above + 1;
    if (now == target)
        return;
    if (now < target)
        std::rotate(now, now + 1, target);
    else
        std::rotate(target, now, now + 1);
    ChangedOnScreen();
}

void ScreenWindow::MoveToBottom()
{
    const auto& stack = Compositor::Instance().stack;
    if (stack.back() != this)
        MoveBelow(stack.back());
}

void present_screen()
{
    Compositor::Instance().Present();
}

void present_screen_now_and_then()
{
    if (Compositor::Instance().FrameIsDue())
        present_screen();
}

void redraw_screen(const RECT& part)
{
    Compositor::Instance().Damage(part);
}

RECT place_on_monitors()
{
    return screen_back_end().PlaceOnMonitors();
}

bool set_place_on_monitors(const RECT& place)
{
    return screen_back_end().SetPlaceOnMonitors(place);
}

void leave_clipboard()
{
    screen_back_end().HandClipboardOver();
}

void show_splash(const Surface& picture)
{
    screen_back_end().ShowSplash(&picture);
}

void hide_splash()
{
    screen_back_end().ShowSplash(nullptr);
}

void show_progress_on_panel(double fraction)
{
    screen_back_end().SetProgress(int(std::clamp(fraction, 0.0, 1.0) * 100));
}

SIZE screen_size()
{
    return screen_back_end().Size();
}

SIZE display_size()
{
    return screen_back_end().DisplaySize();
}

void keep_frame_off_screen()
{
    screen_back_end().SetFramed(false);
}

void ask_for_screen_size(SIZE size)
{
    screen_back_end().SetMaximized(false);
    screen_back_end().SetSize(size.cx, size.cy);
}

std::vector<MonitorInfo> screen_monitors()
{
    return screen_back_end().Monitors();
}

double screen_pixels_per_inch()
{
    return screen_back_end().PixelsPerInch();
}

Surface screen_frame()
{
    present_screen();
    return screen_back_end().Frame();
}
