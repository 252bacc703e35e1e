#include "tavolin/document/marquee_bitmap.h"

#include "platform/toolbox/events.h"
#include "platform/toolbox/windows.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/rects.h"
#include "tavolin/upcalls/document_windows.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <optional>

namespace
{

constexpr uint32_t ticks_between_steps = 4;
constexpr int cell_side = 32; // the outline is drawn in those cells of the window that it meets

constexpr uint8_t stripes[8] = {0xF0, 0xE1, 0xC3, 0x87, 0x0F, 0x1E, 0x3C, 0x78};

// The bitmap follows whichever view was drawn last.
struct MarqueeAnimation {
    std::optional<OutlineBits> outline;
    std::vector<Rect> parts; // of the window, around the outline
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
        area.top += scroll_bar_width();
        area.left += scroll_bar_width();
    }
    return area;
}

// Enlarged edges reach farther than window points do, so they are cut off around the window. All run right or down.
void draw_segment(OutlineBits& bits, const canvas& document, const Rect& around, const MarqueeSegment& segment)
{
    constexpr int32_t half_pixel = 0x8000;
    const TNxPoint start = {std::max(segment.start.h * half_pixel, around.left * 65536),
                            std::max(segment.start.v * half_pixel, around.top * 65536)};
    const TNxPoint end = {std::min(segment.end.h * half_pixel, around.right * 65536),
                          std::min(segment.end.v * half_pixel, around.bottom * 65536)};
    if (start.x <= end.x && start.y <= end.y)
        bits.Line(document.PictureFixedToWindowPoint(start), document.PictureFixedToWindowPoint(end));
}

// Threads share large outlines out, each with bits of its own.
OutlineBits outline_in_window(const canvas& document, const Rect& area)
{
    constexpr size_t parts_worth_a_thread = 10, most_threads = 16;
    const auto& outline = document.marquee->outline;
    const Rect around = widened_rect(document.WindowToPictureRect(area), 1);
    const size_t count = std::clamp<size_t>(outline.size() / parts_worth_a_thread, 1, most_threads);
    std::vector<OutlineBits> bits(count, OutlineBits(area));
#pragma omp parallel for schedule(dynamic) if (count > 1)
    for (size_t i = 0; i < count; ++i)
        for (size_t part = i; part < outline.size(); part += count)
            for (const MarqueeSegment& segment : outline[part])
                draw_segment(bits[i], document, around, segment);
    for (size_t i = 1; i < count; ++i)
        bits.front().Add(bits[i]);
    return std::move(bits.front());
}

// What the outline meets, cell by cell; neighbours of one height joined.
std::vector<Rect> parts_with_outline(OutlineBits& outline)
{
    std::vector<Rect> parts;
    const Rect& area = outline.Area();
    for (int top = area.top; top < area.bottom; top += cell_side)
        for (int left = area.left; left < area.right; left += cell_side) {
            const Rect part = outline.BoundsInCell(left, top, std::min<int>(top + cell_side, area.bottom));
            if (is_empty_rect(part))
                continue;
            if (!parts.empty() && parts.back().top == part.top && parts.back().bottom == part.bottom &&
                parts.back().right == part.left)
                parts.back().right = part.right;
            else
                parts.push_back(part);
        }
    return parts;
}

// Paints the outline white, and inverts where a stripe crosses it.
void draw_striped(OutlineBits& outline, const std::vector<Rect>& parts, GrafPort& window, int phase)
{
    const PixMap lines = outline.Map();
    for (const Rect& part : parts) {
        CopyBits(&lines, *window.portPixMap, &part, &part, srcBic, nullptr);
        OutlineBits crossed(part);
        const int first_byte = (part.left - outline.Area().left) / 8;
        for (int v = part.top; v < part.bottom; ++v) {
            const uint8_t* const row = outline.Row(v) + first_byte;
            std::transform(row, row + (rect_width(part) + 7) / 8, crossed.Row(v),
                           [stripe = stripes[(v + phase) & 7]](uint8_t bits) { return uint8_t(bits & stripe); });
        }
        const PixMap striped = crossed.Map();
        CopyBits(&striped, *window.portPixMap, &part, &part, srcXor, nullptr);
    }
}

class PortInUse
{
public:
    explicit PortInUse(GrafPort* port)
    {
        GetPort(&m_before);
        MacSetPort(port);
    }
    ~PortInUse() { MacSetPort(m_before); }
    PortInUse(const PortInUse&) = delete;
    PortInUse& operator=(const PortInUse&) = delete;

private:
    GrafPort* m_before = nullptr;
};

} // namespace

OutlineBits::OutlineBits(const Rect& area)
    : m_area(area), m_row_bytes((rect_width(area) + 31) / 32 * 4), m_bits(size_t(m_row_bytes) * rect_height(area))
{
}

PixMap OutlineBits::Map()
{
    return {m_bits.data(), m_row_bytes, m_area, 0, 1, 1, 1, nullptr};
}

void OutlineBits::Set(int h, int v)
{
    if (h >= m_area.left && h < m_area.right && v >= m_area.top && v < m_area.bottom)
        Row(v)[(h - m_area.left) / 8] |= 0x80 >> (h - m_area.left) % 8;
}

Rect OutlineBits::BoundsInCell(int left, int top, int bottom)
{
    const int first = (left - m_area.left) / 8;
    Rect bounds = {int16_t(bottom), int16_t(left + cell_side), int16_t(top), int16_t(left)};
    for (int v = top; v < bottom; ++v)
        for (int byte = 0; byte < cell_side / 8; ++byte) {
            if (Row(v)[first + byte] == 0)
                continue;
            bounds.top = std::min(bounds.top, int16_t(v));
            bounds.bottom = int16_t(v + 1);
            bounds.left = std::min(bounds.left, int16_t(left + byte * 8));
            bounds.right = std::max(bounds.right, int16_t(left + byte * 8 + 8));
        }
    bounds.right = std::min(bounds.right, m_area.right);
    return bounds;
}

void OutlineBits::Add(const OutlineBits& other)
{
    std::ranges::transform(m_bits, other.m_bits, m_bits.begin(), std::bit_or());
}

void OutlineBits::Line(Point from, Point to)
{
    if (from == to)
        return Set(from.h, from.v);
    const int across = to.h - from.h, down = to.v - from.v;
    const int steps = std::max({std::abs(across), std::abs(down), 1});
    const auto part = [steps](int length, int i) { return int(std::lround(double(length) * i / steps)); };
    for (int i = 0; i <= steps; ++i)
        Set(from.h + part(across, i), from.v + part(down, i));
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
        state.parts = parts_with_outline(*state.outline);
        state.document = &document;
        advance = false;
    }
    const PortInUse window(document.window);
    draw_striped(*state.outline, state.parts, *document.window, state.phase);
    if (advance)
        state.phase = (state.phase + 1) % 8;
}

void invalidate_marquee_bitmap()
{
    animation().outline.reset();
}
