#include "tavolin/io/movies/frame_layers.h"

#include "riplib/picture_database.h"
#include "riplib/tile.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/rects.h"
#include "tavolin/io/movies/frame_stack.h"

#include <algorithm>
#include <utility>

namespace
{

constexpr uint32_t selection = 0xFF000000;
constexpr uint32_t as_frame = 0xFF000000; // where paint changes nothing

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

// From the first to behind the last pixel that differs.
std::pair<size_t, size_t> changed_run(const std::vector<uint32_t>& one, const std::vector<uint32_t>& other)
{
    size_t first = 0, last = one.size();
    while (first < last && !differ(one[first], other[first]))
        ++first;
    while (first < last && !differ(one[last - 1], other[last - 1]))
        --last;
    return {first, last};
}

// Paint makes a layer larger at most, by whole tiles.
bool was_moved(const cruiser& item, const PaintOverFrame& kept)
{
    return common_rect(kept.place, item.bounds) != kept.place || (item.origin_h - kept.corner.h) % tile_size != 0 ||
           (item.origin_v - kept.corner.v) % tile_size != 0;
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

std::map<uint64_t, PaintOverFrame> paint_over_frame(canvas& document)
{
    std::map<uint64_t, PaintOverFrame> paint;
    for_each_layer_in(document, [&](const cruiser& item) {
        if (is_painted_layer(item) && !item.IsHidden())
            paint[item.number] = {item.bounds, {item.origin_v, item.origin_h}, {}};
    });
    std::vector<uint32_t> frame(size_t(document.width)), row = frame;
    for (auto& [number, kept] : paint) {
        const LayersLeftOut others(document, [&](const cruiser& item) { return item.number != number; });
        kept.look.reset(new_layer(document.height, document.width, as_frame));
        reset_impasto_row_cache();
        for (int v = 0; kept.look && v < document.height; ++v) {
            document.pixels->pb_get(v, 0, document.width, frame.data());
            read_frame_row(document, v, row);
            const auto [first, last] = changed_run(frame, row);
            for (size_t h = first; h < last; ++h)
                row[h] &= ~selection;
            kept.look->pixels->pb_put(v, int(first), int(last - first), row.data() + first);
        }
    }
    return paint;
}

void FrameRows::Unchanged::Add(const FrameAsRead& read, uint64_t number)
{
    all.insert(number);
    if (!has(read.layers.looks, number, read.looks.at(number)))
        foreign.insert(number);
}

FrameRows::FrameRows(canvas& document, const FrameAsRead& read, FrameStack& frames)
    : m_document(document),
      m_read(read),
      m_frames(frames),
      m_looks(looks_of_layers(document)),
      m_row(size_t(document.width))
{
    for (const auto& [number, look] : m_looks)
        if (read.pixels && number <= read.layers.newest && has(read.looks, number, look))
            m_unchanged.Add(read, number);
    m_unpainted = m_unchanged;
    for_each_layer_in(document, [&](const cruiser& item) {
        const auto found = read.paint.find(item.number);
        if (found == read.paint.end() || item.IsHidden() || item.number > read.layers.newest ||
            m_unchanged.all.contains(item.number) || !found->second.look || was_moved(item, found->second))
            return;
        m_unpainted.Add(read, item.number);
        m_painted.push_back(item.number);
    });
    m_before = m_own = m_own_before = m_in_frame = m_stored = m_row;
    reset_impasto_row_cache();
}

void FrameRows::ReadNow(int v, std::vector<uint32_t>& row) const
{
    reset_impasto_row_cache();
    read_frame_row(m_document, v, row);
}

void FrameRows::ReadAsItCame(int v, std::vector<uint32_t>& row,
                             const std::function<bool(const cruiser&)>& is_left_out) const
{
    const LayersLeftOut left_out(m_document, is_left_out);
    exchange_paint(m_document, *m_read.pixels);
    ReadNow(v, row);
    exchange_paint(m_document, *m_read.pixels);
}

// The frame changes where its look was changed, and nowhere else. Foreign layers are no part of it, except where it
// looks the same with and without them: there it has them, and they cover what was painted below.
void FrameRows::Read(int v, const Unchanged& unchanged, std::vector<uint32_t>& row)
{
    const auto is_changed = [&](const cruiser& item) { return !unchanged.all.contains(item.number); };
    const auto is_foreign = [&](const cruiser& item) { return unchanged.foreign.contains(item.number); };
    ReadNow(v, row);
    if (unchanged.all.empty())
        return;
    ReadAsItCame(v, m_before, is_changed);
    if (!unchanged.foreign.empty()) {
        const LayersLeftOut foreign(m_document, is_foreign);
        ReadNow(v, m_own);
        ReadAsItCame(v, m_own_before, is_changed);
        m_frames.PutRow(v, m_before.data());
        m_frames.GetRow(v, m_in_frame.data()); // which may have fewer colours
    }
    m_read.pixels->pixels->pb_get(v, 0, m_document.width, m_stored.data());
    for (size_t h = 0; h < row.size(); ++h) {
        const bool is_own = !unchanged.foreign.empty() && differ(m_in_frame[h], m_stored[h]);
        const uint32_t now = is_own ? m_own[h] : row[h], before = is_own ? m_own_before[h] : m_before[h];
        row[h] = (row[h] & selection) | ((differ(now, before) ? now : m_stored[h]) & ~selection);
    }
}

std::span<const uint32_t> FrameRows::Row(int v)
{
    const std::vector<size_t> painted = PaintedPixels(v);
    std::vector<uint32_t> with_paint;
    if (!painted.empty()) {
        with_paint.resize(m_row.size());
        Read(v, m_unchanged, with_paint);
    }
    Read(v, m_unpainted, m_row);
    for (const size_t h : painted)
        m_row[h] = with_paint[h];
    return m_row;
}

// What a layer makes of the frame alone tells whether it was painted there: others may cover it.
std::vector<size_t> FrameRows::PaintedPixels(int v)
{
    std::vector<size_t> painted;
    for (const uint64_t number : m_painted) {
        ReadAsItCame(v, m_own, [&](const cruiser& item) { return item.number != number; });
        m_read.pixels->pixels->pb_get(v, 0, m_document.width, m_stored.data());
        m_read.paint.at(number).look->pixels->pb_get(v, 0, m_document.width, m_before.data());
        for (size_t h = 0; h < m_row.size(); ++h)
            if (differ(m_own[h], (m_before[h] & as_frame ? m_stored : m_before)[h]))
                painted.push_back(h);
    }
    return painted;
}

FrameLayers FrameRows::Layers() const
{
    FrameLayers layers = {newest_layer(m_document), m_read.layers.looks};
    for (const auto& [number, look] : m_looks)
        if (!m_unpainted.foreign.contains(number))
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
