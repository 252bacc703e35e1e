#include "tavolin/views/tools/view_drags.h"

#include "platform/toolbox/windows.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/inverting_pen.h"
#include "tavolin/document/rects.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/view_rotation.h"
#include "tavolin/views/view_zoom.h"

#include <algorithm>
#include <cmath>

namespace Tools
{

namespace
{

constexpr int click_distance = 3; // of pushes, which may be short: the picture would jump back
constexpr uint32_t click_ticks = 30;

enum DragCursor : int16_t { kMarqueeCursor = 2, kRotateCursor = 140, kPanCursor = 205 };

class Pan : public ViewDrag
{
public:
    explicit Pan(const DocMouseEvent& start) : ViewDrag(start), m_last(start.windowPoint)
    {
        set_cursor(kPanCursor, true);
    }

    void Move(const DocMouseEvent& event) override
    {
        const TNxPoint to = event.windowPoint;
        if (to == m_last)
            return;
        scroll_view(*m_start.editArea, m_last.x - to.x, m_last.y - to.y);
        m_last = to;
    }

    void End(const DocMouseEvent& event) override
    {
        if (IsClick(event))
            center_view_on_picture(*m_start.editArea);
    }

private:
    TNxPoint m_last;
};

class Rotate : public ViewDrag
{
public:
    explicit Rotate(const DocMouseEvent& start)
        : ViewDrag(start), m_rotation(start.picture->view_state.rotation / 65536.0), m_angle(AngleOf(start))
    {
        set_cursor(kRotateCursor, true);
    }

    void Move(const DocMouseEvent& event) override
    {
        const double angle = m_rotation - (AngleOf(event) - m_angle);
        set_view_rotation(*m_start.editArea, settled_rotation(angle, event.modifiers & shiftKey));
    }

    void End(const DocMouseEvent& event) override
    {
        if (IsClick(event))
            set_view_rotation(*m_start.editArea, 0);
    }

private:
    // Of the pointer around the middle of the window.
    double AngleOf(const DocMouseEvent& event) const
    {
        const TNxPoint centre = event.picture->view_state.window_centre;
        return std::atan2(event.windowPoint.y - centre.y / 65536.0, event.windowPoint.x - centre.x / 65536.0);
    }

    const double m_rotation;
    const double m_angle;
};

class Magnify : public ViewDrag
{
public:
    Magnify(const DocMouseEvent& start, bool zoom_in)
        : ViewDrag(start), m_zoom_in(zoom_in), m_pointer(start.WindowPoint())
    {
        running() = this;
        SetTimer(start.window->native, timer, first_delay, [](HWND, UINT, uintptr_t, uint32_t) {
            if (running())
                running()->ZoomOn();
        });
    }

    ~Magnify() override
    {
        KillTimer(m_start.window->native, timer);
        running() = nullptr;
    }

    void Move(const DocMouseEvent& event) override
    {
        const Point to = event.WindowPoint();
        const Point from = m_start.WindowPoint();
        m_pointer = to;
        if (!m_marquee && !m_has_zoomed && !still_clicks(to.h - from.h, to.v - from.v)) {
            m_marquee = true;
            set_cursor(kMarqueeCursor, true);
        } else if (m_marquee)
            InvertMarquee();
        if (!m_marquee)
            return;
        Pt2Rect(from, to, &m_area);
        InvertMarquee();
    }

    void End(const DocMouseEvent& event) override
    {
        DbryEditArea& area = *m_start.editArea;
        if (m_marquee) {
            InvertMarquee();
            ZoomToMarquee();
        } else if (!m_has_zoomed)
            zoom_view_about(area, event.WindowPoint(), NextZoom());
    }

    void Cancel() override { Draw(); }

    void Draw() const override
    {
        if (m_marquee)
            InvertMarquee();
    }

private:
    static constexpr uintptr_t timer = 2;
    static constexpr UINT first_delay = 333, next_delay = 120;
    static constexpr int smallest_marquee = 15;

    static Magnify*& running()
    {
        static Magnify* drag = nullptr;
        return drag;
    }

    Fixed NextZoom() const
    {
        constexpr Fixed largest_of_pad = 8 << 16, smallest_of_pad = 0x4000;
        const Fixed next = m_start.editArea->NextZoomStep(m_zoom_in);
        return m_start.editArea->IsBrushCreatorPad() ? std::clamp(next, smallest_of_pad, largest_of_pad) : next;
    }

    void ZoomOn()
    {
        if (m_marquee)
            return;
        m_has_zoomed = true;
        SetTimer(m_start.window->native, timer, next_delay, [](HWND, UINT, uintptr_t, uint32_t) {
            if (running())
                running()->ZoomOn();
        });
        if (const Fixed next = NextZoom(); next != m_start.picture->view_state.zoom)
            zoom_view_about(*m_start.editArea, m_pointer, next);
    }

    void InvertMarquee() const { InvertingPen(*m_start.picture, m_start.editArea->GetToolRect()).WindowFrame(m_area); }

    void ZoomToMarquee() const
    {
        const int width = rect_width(m_area), height = rect_height(m_area);
        if (width < smallest_marquee && height < smallest_marquee)
            return;
        const Rect& content = m_start.picture->view_state.content_rect;
        const Rect chosen = m_start.picture->WindowToPictureRect(m_area);
        const double scale = std::min(double(rect_height(content)) / std::max(rect_height(chosen), 1),
                                      double(rect_width(content)) / std::max(rect_width(chosen), 1));
        const Point centre = {int16_t((chosen.top + chosen.bottom) / 2), int16_t((chosen.left + chosen.right) / 2)};
        set_view_scale(Fixed(std::min(scale, 16.0) * 65536), *m_start.editArea, ZoomJump::ToLastStep, &centre);
    }

    const bool m_zoom_in;
    bool m_marquee = false;
    bool m_has_zoomed = false;
    Point m_pointer;
    Rect m_area = {};
};

} // namespace

bool ViewDrag::IsClick(const DocMouseEvent& now) const
{
    return std::abs(now.windowPoint.x - m_start.windowPoint.x) < click_distance &&
           std::abs(now.windowPoint.y - m_start.windowPoint.y) < click_distance &&
           now.when - m_start.when < click_ticks;
}

std::unique_ptr<ViewDrag> begin_pan(const DocMouseEvent& event)
{
    return std::make_unique<Pan>(event);
}

std::unique_ptr<ViewDrag> begin_rotate(const DocMouseEvent& event)
{
    return std::make_unique<Rotate>(event);
}

std::unique_ptr<ViewDrag> begin_magnify(const DocMouseEvent& event, bool zoom_in)
{
    return std::make_unique<Magnify>(event, zoom_in);
}

} // namespace Tools
