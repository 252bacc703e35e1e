#include "tavolin/io/movies/frame_layers.h"

#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <utility>

namespace
{

constexpr uint32_t selection = 0xFF000000;

bool differ(uint32_t one, uint32_t other)
{
    return ((one ^ other) & ~selection) != 0;
}

bool has(const LayerLooks& looks, uint64_t number, uint64_t look)
{
    const auto found = looks.find(number);
    return found != looks.end() && found->second == look;
}

uint64_t mixed(uint64_t place, uint32_t pixel)
{
    constexpr uint64_t spread = 0x9E3779B97F4A7C15;
    const uint64_t value = (place << 32 | pixel) * spread;
    return (value ^ value >> 32) * spread;
}

// What the layer makes of columns of two colours: no paint looks like both, and methods and opacity tell, too.
uint64_t look_of(canvas& document, const cruiser& item)
{
    const Rect area = common_rect(item.bounds, document.Whole());
    if (is_empty_rect(area))
        return 0;
    std::vector<uint32_t> columns(size_t(rect_width(area)));
    for (size_t h = 0; h < columns.size(); ++h)
        columns[h] = (area.left + h) % 2 == 0 ? 0x555555 : 0xAAAAAA;
    uint64_t look = 0;
    std::vector<uint32_t> row;
    for (int v = area.top; v < area.bottom; ++v) {
        row = columns;
        composite_item_row(&document, item, v, area.left, int(row.size()), row.data(), {.members = false});
        const uint64_t place = uint64_t(v) * uint64_t(document.width) + uint64_t(area.left);
        for (size_t h = 0; h < row.size(); ++h)
            if (differ(row[h], columns[h]))
                look += mixed(place + h, row[h] & ~selection);
    }
    return look;
}

// Its own pixels count also while the painter has hidden them.
void read_frame_row(canvas& document, int v, std::vector<uint32_t>& row)
{
    const auto flags = std::exchange(document.flags, document.flags & ~cruiser_flag::hidden);
    composite_row(&document, v, 0, document.width, row.data());
    document.flags = flags;
}

} // namespace

LayerLooks looks_of_layers(canvas& document)
{
    LayerLooks looks;
    for_each_layer_in(document, [&](const cruiser& item) {
        if (!item.IsHidden())
            looks[item.number] += look_of(document, item); // the parts of what was one layer have the same number
    });
    return looks;
}

FrameRows::FrameRows(canvas& document, const FrameAsRead& read)
    : m_document(document), m_read(read), m_looks(looks_of_layers(document)), m_row(size_t(document.width))
{
    for (const auto& [number, look] : m_looks) {
        if (!read.pixels || number > read.layers.newest || !has(read.looks, number, look))
            continue;
        m_unchanged.insert(number);
        if (!has(read.layers.looks, number, look))
            m_foreign.insert(number);
    }
    m_before = m_own = m_own_before = m_stored = m_row;
    reset_impasto_row_cache();
}

void FrameRows::ReadNow(int v, std::vector<uint32_t>& row) const
{
    reset_impasto_row_cache();
    read_frame_row(m_document, v, row);
}

void FrameRows::ReadAsItCame(int v, std::vector<uint32_t>& row) const
{
    const LayersLeftOut changed(m_document, [&](const cruiser& item) { return !m_unchanged.contains(item.number); });
    exchange_paint(m_document, *m_read.pixels);
    ReadNow(v, row);
    exchange_paint(m_document, *m_read.pixels);
}

// The frame changes where its look was changed, and nowhere else. Foreign layers are no part of it, except where it
// looks the same with and without them: there it has them, and they cover what was painted below.
std::span<const uint32_t> FrameRows::Row(int v)
{
    if (m_unchanged.empty()) {
        read_frame_row(m_document, v, m_row);
        return m_row;
    }
    ReadNow(v, m_row);
    ReadAsItCame(v, m_before);
    if (!m_foreign.empty()) {
        const LayersLeftOut foreign(m_document, [&](const cruiser& item) { return m_foreign.contains(item.number); });
        ReadNow(v, m_own);
        ReadAsItCame(v, m_own_before);
    }
    m_read.pixels->pixels->pb_get(v, 0, m_document.width, m_stored.data());
    for (size_t h = 0; h < m_row.size(); ++h) {
        const bool is_own = !m_foreign.empty() && differ(m_before[h], m_stored[h]);
        const uint32_t now = is_own ? m_own[h] : m_row[h], before = is_own ? m_own_before[h] : m_before[h];
        m_row[h] = (m_row[h] & selection) | ((differ(now, before) ? now : m_stored[h]) & ~selection);
    }
    return m_row;
}

FrameLayers FrameRows::Layers() const
{
    FrameLayers layers = {newest_layer(m_document), m_read.layers.looks};
    for (const auto& [number, look] : m_looks)
        if (!m_foreign.contains(number))
            layers.looks[number] = look;
    return layers;
}

LayersLeftOut::LayersLeftOut(canvas& document, const std::function<bool(const cruiser&)>& is_left_out)
{
    for_each_layer_in(document, [&](cruiser& item) {
        if (item.IsHidden() || !is_left_out(item))
            return;
        item.flags |= cruiser_flag::hidden;
        m_hidden.push_back(&item);
    });
}

LayersLeftOut::~LayersLeftOut()
{
    for (cruiser* const item : m_hidden)
        item->flags &= ~cruiser_flag::hidden;
}

void exchange_paint(picture& one, picture& other)
{
    exchange_databases(one.pixels, other.pixels);
    exchange_databases(one.depth_plane, other.depth_plane);
    exchange_databases(one.digital_wet_plane, other.digital_wet_plane);
    exchange_databases(one.digital_wet_plane2, other.digital_wet_plane2);
    std::swap(one.digital_wet, other.digital_wet);
}
