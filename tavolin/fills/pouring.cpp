#include "tavolin/fills/pouring.h"

#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/rects.h"
#include "tavolin/fills/fill_target.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr int full = 0x10000;

Point middle_of(const Rect& area)
{
    return {int16_t((area.top + area.bottom) / 2), int16_t((area.left + area.right) / 2)};
}

} // namespace

Pouring::Pouring(canvas& document, const FillTarget& target, const Rect& area, FilledPart part, double opacity)
    : m_document(document),
      m_target(target),
      m_place(target.Place()),
      m_area(common_rect(common_rect(area, m_place), document.Whole())),
      m_part(part),
      m_opacity(int(std::lround(std::clamp(opacity, 0.0, 1.0) * full)))
{
}

bool Pouring::Prepare(FillSource source, const std::optional<Point>& centre)
{
    m_paint = FillPaint::Prepare(source, centre.value_or(middle_of(m_area)));
    if (m_paint && source == FillSource::Gradation)
        TellExtent();
    return m_paint.has_value();
}

void Pouring::ReadWeights(int row, int column, int count)
{
    m_weights.assign(size_t(count), 255);
    if (m_part == FilledPart::Everything)
        return;
    if (m_document.selection_is_rect) {
        const Rect& selected = m_document.op_rect;
        for (int i = 0; i < count; ++i) {
            const bool inside = row >= selected.top && row < selected.bottom && column + i >= selected.left &&
                                column + i < selected.right;
            m_weights[size_t(i)] = inside == (m_part == FilledPart::Selected) ? 255 : 0;
        }
        return;
    }
    m_selection.resize(size_t(count));
    m_document.pixels->pb_get_extended(row, column, count, m_selection.data());
    std::ranges::transform(m_selection, m_weights.begin(), [this](uint32_t pixel) {
        return uint8_t(m_part == FilledPart::Selected ? 255 - (pixel >> 24) : pixel >> 24);
    });
}

// A gradient runs over what it fills, not over the rectangle around it.
void Pouring::TellExtent()
{
    if (m_part == FilledPart::Everything) {
        m_paint->Include(m_area);
        return;
    }
    const auto filled = [](uint8_t weight) { return weight > 0; };
    for (int row = m_area.top; row < m_area.bottom; ++row) {
        ReadWeights(row, m_area.left, rect_width(m_area));
        const auto first = std::ranges::find_if(m_weights, filled);
        const auto last = std::find_if(m_weights.rbegin(), m_weights.rend(), filled);
        if (first != m_weights.end())
            m_paint->Include(row, m_area.left + int(first - m_weights.begin()),
                             m_area.left + int(m_weights.rend() - last));
    }
}

void Pouring::Cover(int row, int column, int count, uint32_t* pixels)
{
    const int v = row + m_place.top;
    const int left = std::max(column + m_place.left, int(m_area.left));
    const int right = std::min(column + m_place.left + count, int(m_area.right));
    if (v < m_area.top || v >= m_area.bottom || left >= right)
        return;
    pixels += left - m_place.left - column;
    m_colours.resize(size_t(right - left));
    m_paint->GetRun(v, left, right - left, m_colours.data());
    ReadWeights(v, left, right - left);
    for (size_t i = 0; i < m_colours.size(); ++i)
        pixels[i] = pixel_under_paint(m_target, pixels[i], m_colours[i], (m_opacity * m_weights[i] + 127) / 255);
}

void Pouring::CoverAll(FillTarget& target, int16_t name_id)
{
    if (m_area.top >= m_area.bottom || m_area.left >= m_area.right)
        return;
    target.Begin(m_area, name_id);
    const int column = m_area.left - m_place.left, width = rect_width(m_area);
    std::vector<uint32_t> pixels(static_cast<size_t>(width));
    for (int row = m_area.top - m_place.top; row < m_area.bottom - m_place.top; ++row) {
        target.Read(row, column, width, pixels.data());
        Cover(row, column, width, pixels.data());
        target.Write(row, column, width, pixels.data());
    }
    target.Finish(m_area);
}
