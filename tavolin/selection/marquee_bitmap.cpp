#include "tavolin/selection/marquee_bitmap.h"

#include "platform/toolbox/events.h"
#include "platform/toolbox/windows.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/rects.h"
#include "tavolin/selection/marquee.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

namespace
{

constexpr uint32_t ticks_between_steps = 4;
constexpr int band_rows = 40;
constexpr int ruler_width = 15;
constexpr uint8_t stripes[8] = {0xF0, 0xE1, 0xC3, 0x87, 0x0F, 0x1E, 0x3C, 0x78};

// The bitmap follows whichever view was drawn last.
struct MarqueeAnimation {
    std::optional<OutlineBits> outline;
    const canvas* document = nullptr;
    uint32_t last_step = 0;
    int phase = 0;
};

MarqueeAnimation& animation()
{
    static MarqueeAnimation state;
    return state;
}

Rect drawing_area(const canvas& document)
{
    Rect area = document.view_state.content_rect;
    if (document.ruler.shown) {
        area.top += ruler_width;
        area.left += ruler_width;
    }
    return area;
}

OutlineBits outline_in_window(const canvas& document, const Rect& area)
{
    OutlineBits bits(area);
    for (const marquee_segment& segment : document.marquee->outline)
        bits.Line(document.PictureFixedToWindowPoint(segment.start), document.PictureFixedToWindowPoint(segment.end));
    return bits;
}

// Paints the outline white, and inverts where a stripe crosses it.
void draw_striped(OutlineBits& outline, GrafPort& window, int phase)
{
    const Rect& area = outline.Area();
    const PixMap lines = outline.Map();
    CopyBits(&lines, *window.portPixMap, &area, &area, srcBic, nullptr);
    for (int top = area.top; top < area.bottom; top += band_rows) {
        OutlineBits band({int16_t(top), area.left, int16_t(std::min<int>(top + band_rows, area.bottom)), area.right});
        for (int v = top; v < band.Area().bottom; ++v)
            std::transform(outline.Row(v), outline.Row(v) + outline.RowBytes(), band.Row(v),
                           [stripe = stripes[(v + phase) & 7]](uint8_t bits) { return uint8_t(bits & stripe); });
        const PixMap striped = band.Map();
        CopyBits(&striped, *window.portPixMap, &band.Area(), &band.Area(), srcXor, nullptr);
    }
}

class PortInUse
{
public:
    explicit PortInUse(GrafPort* port)
    {
        GetPort(&before_);
        MacSetPort(port);
    }
    ~PortInUse() { MacSetPort(before_); }
    PortInUse(const PortInUse&) = delete;
    PortInUse& operator=(const PortInUse&) = delete;

private:
    GrafPort* before_ = nullptr;
};

} // namespace

OutlineBits::OutlineBits(const Rect& area)
    : area_(area), row_bytes_((rect_width(area) + 31) / 32 * 4), bits_(size_t(row_bytes_) * rect_height(area))
{
}

PixMap OutlineBits::Map()
{
    return {bits_.data(), row_bytes_, area_, 0, 1, 1, 1, nullptr};
}

void OutlineBits::Set(int h, int v)
{
    if (h >= area_.left && h < area_.right && v >= area_.top && v < area_.bottom)
        Row(v)[(h - area_.left) / 8] |= 0x80 >> (h - area_.left) % 8;
}

void OutlineBits::Line(Point from, Point to)
{
    const int across = to.h - from.h, down = to.v - from.v;
    const int steps = std::max(std::abs(across), std::abs(down));
    for (int i = 0; i <= steps; ++i)
        Set(from.h + (steps ? (across * i * 2 + steps) / (2 * steps) : 0),
            from.v + (steps ? (down * i * 2 + steps) / (2 * steps) : 0));
}

void draw_selection_marquee(DocumentView* view, bool advance)
{
    MarqueeAnimation& state = animation();
    const uint32_t now = TickCount();
    if (now - state.last_step < ticks_between_steps)
        return;
    state.last_step = now;
    const canvas& document = *view->GetPicture();
    const Rect area = drawing_area(document);
    if (!document.selection_active || !document.marquee_shown || !document.window || is_empty_rect(area))
        return;

    if (!state.outline || state.document != &document || state.outline->Area() != area) {
        state.outline = outline_in_window(document, area);
        state.document = &document;
        advance = false;
    }
    const PortInUse window(document.window);
    draw_striped(*state.outline, *document.window, state.phase);
    if (advance)
        state.phase = (state.phase + 1) % 8;
}

void invalidate_marquee_bitmap()
{
    animation().outline.reset();
}
