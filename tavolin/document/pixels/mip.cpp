#include "tavolin/document/pixels/mip.h"

#include "bristlon/host/functions.h"
#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/pixels/picture_sampling.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <utility>

namespace
{

bool masking_is_inverted(const picture& source)
{
    return source.is_canvas ? static_cast<const canvas&>(source).masking_inverted
                            : static_cast<const layer&>(source).masking_inverted;
}

uint32_t plain_mean(const uint32_t (&pixels)[4])
{
    uint32_t quarters = 0, rests = 0;
    for (const uint32_t pixel : pixels) {
        quarters += pixel >> 2 & 0x3F3F3F3F;
        rests += pixel & 0x03030303;
    }
    return quarters + (rests >> 2 & 0x07070707);
}

// Clear pixels give no colour. `inverted` takes the top byte as opacity.
uint32_t weighted_mean(const uint32_t (&pixels)[4], bool inverted)
{
    uint32_t total = 0, red = 0, green = 0, blue = 0;
    for (const uint32_t pixel : pixels) {
        const uint32_t weight = inverted ? pixel >> 24 : 255 - (pixel >> 24);
        total += weight;
        red += weight * (pixel >> 16 & 0xFF);
        green += weight * (pixel >> 8 & 0xFF);
        blue += weight * (pixel & 0xFF);
    }
    if (total == 0)
        return inverted ? 0 : 0xFF000000;
    return (inverted ? total >> 2 : 255 - (total >> 2)) << 24 | red / total << 16 | green / total << 8 | blue / total;
}

// Between 2 x 2 pixels, each of which counts by its part and its opacity.
uint32_t sample_by_opacity(const PictureRecord& source, Fixed x, Fixed y, bool inverted)
{
    constexpr uint64_t one = 0x8000;
    const PixelQuad quad = gather_quad_fixed(source, kPixelDatabase, x, y);
    const uint32_t between = lerp_pixel_quad(quad.row0, quad.row1, quad.fx, quad.fy);
    const uint64_t right = uint64_t(quad.fx), below = uint64_t(quad.fy);
    const std::pair<uint32_t, uint64_t> parts[] = {{quad.row0[0], (one - below) * (one - right)},
                                                   {quad.row0[1], (one - below) * right},
                                                   {quad.row1[0], below * (one - right)},
                                                   {quad.row1[1], below * right}};
    uint64_t total = 0, red = 0, green = 0, blue = 0;
    for (const auto& [pixel, part] : parts) {
        const uint64_t weight = part * (inverted ? pixel >> 24 : 255 - (pixel >> 24));
        total += weight;
        red += weight * (pixel >> 16 & 0xFF);
        green += weight * (pixel >> 8 & 0xFF);
        blue += weight * (pixel & 0xFF);
    }
    if (total == 0)
        return between & 0xFF000000;
    const auto mean = [total](uint64_t sum) { return uint32_t((sum + total / 2) / total); };
    return (between & 0xFF000000) | mean(red) << 16 | mean(green) << 8 | mean(blue);
}

} // namespace

Mip::~Mip()
{
    release_cruiser(m_levels);
}

bool Mip::Init(picture* source, bool weighted, int cells_across, int cells_down)
{
    release_cruiser(m_levels);
    m_levels = nullptr;
    m_level_count = 0;
    m_source = source;
    m_weighted = weighted;
    if (cells_across < 1 || cells_down < 1 || source->width < cells_across || source->height < cells_down)
        return false;
    m_cells_across = cells_across;
    m_cells_down = cells_down;

    int width = source->width / cells_across, height = source->height / cells_down, top = 0;
    const Fixed full_width = width << 16, full_height = height << 16;
    for (; m_level_count < max_levels; ++m_level_count) {
        const int margin = m_level_count > 0;
        m_level[m_level_count] = {top, width + margin, height + margin, full_width >> m_level_count,
                                  full_height >> m_level_count};
        if (margin)
            top += height + margin;
        if (width == 1 && height == 1) {
            ++m_level_count;
            break;
        }
        width = (width + 1) >> 1;
        height = (height + 1) >> 1;
    }
    if (m_level_count == 1)
        return true;

    const int64_t total_width = int64_t(m_level[1].width) * cells_across * cells_down;
    if (total_width > INT16_MAX || top > INT16_MAX)
        return false;
    m_levels = new_layer(top, int(total_width), 0xFF000000);
    if (!m_levels)
        return false;
    m_levels->wrap_on = source->wrap_on;
    m_levels->wrap_kind = source->wrap_kind;
    m_levels->wrap_shift = source->wrap_shift;
    m_levels->wrap_value3 = source->wrap_value3;
    m_levels->wrap_value4 = source->wrap_value4;
    return true;
}

Point Mip::CellOrigin(int cell) const
{
    return {int16_t(cell / m_cells_across * (m_source->height / m_cells_down)),
            int16_t(cell % m_cells_across * (m_source->width / m_cells_across))};
}

void Mip::BuildCell(const Rect* clip, int cell)
{
    if (!m_levels)
        return;
    const Point origin = CellOrigin(cell);
    const Rect area = moved_rect({0, 0, int16_t(m_level[0].height), int16_t(m_level[0].width)}, origin.h, origin.v);
    if (clip && is_empty_rect(common_rect(area, *clip)))
        return;
    for (int level = 1; level < m_level_count; ++level)
        BuildLevel(level, cell);
}

void Mip::BuildAllCells(const Rect* clip)
{
    for (int cell = 0; cell < m_cells_across * m_cells_down; ++cell)
        BuildCell(clip, cell);
}

void Mip::BuildLevel(int level, int cell)
{
    const Level& from = m_level[level - 1];
    const Level& to = m_level[level];
    const picture& source = level == 1 ? *m_source : *m_levels;
    const Point origin = level == 1 ? CellOrigin(cell) : Point{int16_t(from.top), int16_t(cell * from.width)};
    const TNxPoint corner = {origin.h << 16, origin.v << 16};
    // The margin of a level is no part of what its successor reads.
    const auto whole = [](Fixed exact) { return std::max(0x10000, (exact + 0xFFFF) & ~0xFFFF); };
    const TNxRect area(corner.x, corner.y, corner.x + whole(from.exact_width), corner.y + whole(from.exact_height));
    const Fixed shift = m_source->wrap_shift * 65536 >> (level - 1);
    const bool inverted = masking_is_inverted(*m_source);

    std::vector<uint32_t> row(to.width);
    for (int v = 0; v < to.height; ++v) {
        for (int h = 0; h < to.width; ++h) {
            const PixelQuad quad = gather_quad_fixed(source, kPixelDatabase, corner.x + 2 * h * 65536 + 0x8000,
                                                     corner.y + 2 * v * 65536 + 0x8000, &area, shift);
            const uint32_t pixels[4] = {quad.row0[0], quad.row0[1], quad.row1[0], quad.row1[1]};
            row[h] = m_weighted ? weighted_mean(pixels, inverted) : plain_mean(pixels);
        }
        m_levels->pixels->pb_put(to.top + v, cell * to.width, to.width, row.data());
    }
}

uint32_t Mip::Sample(Fixed x, Fixed y, Fixed level, int32_t cell) const
{
    const int index = std::clamp((level + 0x8000) >> 16, 0, std::max(m_level_count - 1, 0));
    cell = std::clamp(cell, 0, m_cells_across * m_cells_down - 1);
    wrap_or_clamp_point_in_rect(*m_source, x, y, nullptr, m_source->wrap_shift * 65536);
    const auto sample = [this](const picture* from, Fixed h, Fixed v) {
        return m_weighted ? sample_by_opacity(*from, h, v, masking_is_inverted(*m_source))
                          : sample_picture_bilinear(from, h, v);
    };
    if (index == 0 || !m_levels) {
        const Point origin = CellOrigin(cell);
        return sample(m_source, x + 0x8000 + origin.h * 65536, y + 0x8000 + origin.v * 65536);
    }
    return sample(m_levels, (x >> index) + 0x8000 + cell * m_level[index].width * 65536,
                  (y >> index) + 0x8000 + m_level[index].top * 65536);
}

void attach_reduced_copies(picture& target, bool weighted, int across, int down)
{
    auto copies = std::make_unique<Mip>();
    if (!copies->Init(&target, weighted, across, down))
        return;
    copies->BuildAllCells(nullptr);
    delete target.attachment;
    target.attachment = copies.release();
}
