#include "tavolin/io/movies/frame_layers.h"

#include "platform/renderer/depth.h"
#include "riplib/picture_database.h"
#include "riplib/tile.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/impasto_runs.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/rects.h"
#include "tavolin/io/movies/frame_stack.h"
#include "tavolin/layers/wet/impasto.h"

#include <algorithm>
#include <utility>

namespace
{

constexpr uint32_t selection = 0xFF000000;
constexpr uint32_t clear = 0xFFFFFFFF;

bool differ(uint32_t one, uint32_t other)
{
    return ((one ^ other) & ~selection) != 0;
}

uint64_t mixed(uint64_t place, uint32_t pixel)
{
    constexpr uint64_t spread = 0x9E3779B97F4A7C15;
    const uint64_t value = (place << 32 | pixel) * spread;
    return (value ^ value >> 32) * spread;
}

// Colours that tell heights apart; 0 where paint is flat.
void read_heights(const cruiser& item, const DocumentRun& run, std::vector<uint32_t>& heights)
{
    std::ranges::fill(heights, flat_composed_depth);
    add_relief(static_cast<const layer&>(item), run, heights.data());
    for (uint32_t& height : heights)
        height = uint32_t(mixed(0, height ^ flat_composed_depth)) & ~selection;
}

// Adds one layer, or a part of what was one, to a look.
void add_look(canvas& document, cruiser& item, LayerLook& look)
{
    look.place = item.bounds;
    look.corner = {item.origin_v, item.origin_h};
    if (const layer* const blended = as_blended_layer(&item)) {
        look.method = uint32_t(blended->composite_method) << 16 | blended->opacity;
        look.effects = blended->effects;
    }
    look.sum += mixed(0, look.method);
    const Rect area = common_rect(document.Whole(), known_painted_bounds(document, item));
    std::vector<uint32_t> row(size_t(std::max(0, rect_width(area)))), heights(row.size());
    for (int v = area.top; v < area.bottom; ++v) {
        std::ranges::fill(row, clear);
        composite_item_row(&document, item, v, area.left, int(row.size()), row.data(),
                           {.keep_transparency = true, .members = false});
        if (is_thick(item))
            read_heights(item, {v, area.left, int(row.size())}, heights);
        const uint64_t place = uint64_t(v) * uint64_t(document.width) + uint64_t(area.left);
        size_t first = row.size(), last = 0;
        for (size_t h = 0; h < row.size(); ++h) {
            if (row[h] >> 24 == 0xFF && !heights[h])
                continue;
            row[h] ^= heights[h];
            look.sum += mixed(place + h, row[h]);
            first = std::min(first, h);
            last = h + 1;
        }
        if (look.pixels && first < last)
            look.pixels->pixels->pb_put(v, area.left + int(first), int(last - first), row.data() + first);
    }
}

LayerLook look_of(canvas& document, const std::vector<cruiser*>& parts, OwnedCruiser<layer> pixels)
{
    LayerLook look;
    look.pixels = std::move(pixels);
    for (cruiser* const part : parts)
        add_look(document, *part, look);
    return look;
}

// Its own pixels count also while the painter has hidden them.
void read_frame_row(canvas& document, int v, std::vector<uint32_t>& row)
{
    struct Shown {
        canvas& document;
        const uint32_t hidden = document.flags & cruiser_flag::hidden;
        ~Shown() { document.flags |= hidden; }
    };
    const Shown shown{document};
    document.flags &= ~cruiser_flag::hidden;
    composite_row(&document, v, 0, document.width, row.data());
}

// Paint makes a layer larger at most, by whole tiles.
bool was_only_painted(const LayerLook& before, const LayerLook& now)
{
    return before.pixels && now.pixels && before.method == now.method &&
           common_rect(before.place, now.place) == before.place && (now.corner.h - before.corner.h) % tile_size == 0 &&
           (now.corner.v - before.corner.v) % tile_size == 0;
}

// Light and water change what lies beside the paint.
bool has_relief_or_wet_paint(const canvas& document)
{
    constexpr uint32_t all = 0xFFFFFFFF;
    Rect raised = document.Whole();
    return document.digital_wet || shrink_to_content(document.depth_plane, raised, all) ||
           database_ref_is_valid(document.digital_wet_plane) || database_ref_is_valid(document.digital_wet_plane2);
}

} // namespace

const LayerLooks& KnownLooks::Of(canvas& document)
{
    if (m_change == document.last_change)
        return m_looks;
    std::map<uint64_t, std::vector<cruiser*>> layers; // the parts of what was one layer have the same number
    for_each_layer_in(document, [&](cruiser& item) {
        if (!item.IsHidden())
            layers[item.number].push_back(&item);
    });
    LayerLooks looks;
    for (const auto& [number, parts] : layers) {
        LayerLook look = look_of(document, parts, {});
        const auto known = m_looks.find(number);
        if (known != m_looks.end() && known->second->sum == look.sum) {
            looks.insert(*known);
            continue;
        }
        if (is_painted_layer(*parts.front()))
            look = look_of(document, parts, OwnedCruiser<layer>(new_layer(document.height, document.width, clear)));
        looks[number] = std::make_shared<LayerLook>(std::move(look));
    }
    m_looks = std::move(looks);
    m_change = document.last_change;
    return m_looks;
}

void FrameRows::Unchanged::Add(uint64_t number, bool is_foreign)
{
    all.insert(number);
    if (is_foreign)
        foreign.insert(number);
}

FrameRows::FrameRows(canvas& document, const FrameAsRead& read, const LayerLooks& looks, FrameStack& frames)
    : m_document(document), m_read(read), m_looks(looks), m_frames(frames), m_row(size_t(document.width))
{
    for (const auto& [number, look] : looks) {
        const auto came = read.looks.find(number);
        if (!read.pixels || number > read.layers.newest || came == read.looks.end())
            continue;
        const LayerLook& before = *came->second;
        const bool is_unchanged = before.sum == look->sum;
        if (!is_unchanged && !was_only_painted(before, *look))
            continue;
        const auto has = read.layers.sums.find(number);
        const bool is_foreign = has == read.layers.sums.end() || has->second != before.sum;
        if (is_foreign && !is_unchanged && before.effects != look->effects)
            continue; // in pieces it would be torn
        m_unpainted.Add(number, is_foreign);
        if (is_unchanged)
            m_unchanged.Add(number, is_foreign);
        else
            m_painted.push_back({before, *look});
    }
    m_may_rest = read.pixels && m_unpainted.all.size() == looks.size() && !has_relief_or_wet_paint(document);
    if (read.pixels && database_ref_is_valid(document.depth_plane))
        ensure_impasto_depth_database(read.pixels.get()); // light fell on the layers above it, too
    m_before = m_own = m_own_before = m_in_frame = m_stored = m_row;
    reset_impasto_row_cache();
}

void FrameRows::ReadNow(int v, std::vector<uint32_t>& row) const
{
    reset_impasto_row_cache();
    read_frame_row(m_document, v, row);
}

void FrameRows::ReadAsItCame(int v, const Unchanged& unchanged, std::vector<uint32_t>& row) const
{
    const LayersLeftOut changed(m_document, [&](const cruiser& item) { return !unchanged.all.contains(item.number); });
    const ExchangedPaint as_it_came(m_document, *m_read.pixels);
    ReadNow(v, row);
}

// The frame changes where its look was changed, and nowhere else. Foreign layers are no part of it, except where it
// looks the same with and without them: there it has them, and they cover what was painted below.
void FrameRows::Read(int v, const Unchanged& unchanged, std::vector<uint32_t>& row)
{
    ReadNow(v, row);
    if (unchanged.all.empty())
        return;
    ReadAsItCame(v, unchanged, m_before);
    if (!unchanged.foreign.empty()) {
        const LayersLeftOut foreign(m_document,
                                    [&](const cruiser& item) { return unchanged.foreign.contains(item.number); });
        ReadNow(v, m_own);
        ReadAsItCame(v, unchanged, m_own_before);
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
    if (painted.empty() && m_may_rest && IsAsItCame(v))
        return m_stored;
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

// What is erased from a layer takes nothing from the frame, and what is left of it there adds nothing.
std::vector<size_t> FrameRows::PaintedPixels(int v)
{
    std::vector<size_t> painted;
    for (const auto& [before, now] : m_painted) {
        before.pixels->pixels->pb_get(v, 0, m_document.width, m_before.data());
        now.pixels->pixels->pb_get(v, 0, m_document.width, m_row.data());
        for (size_t h = 0; h < m_row.size(); ++h)
            if (m_row[h] != m_before[h] && m_row[h] >> 24 <= m_before[h] >> 24)
                painted.push_back(h);
    }
    if (shows_relief(m_document)) { // light on their slopes also changes the next pixels to the right and below
        const std::vector<size_t> above = std::exchange(m_painted_above, painted);
        for (const size_t h : m_painted_above)
            if (h + 1 < m_row.size())
                painted.push_back(h + 1);
        painted.insert(painted.end(), above.begin(), above.end());
    }
    return painted;
}

bool FrameRows::IsAsItCame(int v)
{
    m_document.pixels->pb_get(v, 0, m_document.width, m_row.data());
    m_read.pixels->pixels->pb_get(v, 0, m_document.width, m_stored.data());
    return m_row == m_stored;
}

FrameLayers FrameRows::Layers() const
{
    FrameLayers layers = {newest_layer(m_document), m_read.layers.sums};
    for (const auto& [number, look] : m_looks)
        if (!m_unpainted.foreign.contains(number))
            layers.sums[number] = look->sum;
    return layers;
}

bool is_thick(const cruiser& item)
{
    const auto* const painted = dynamic_cast<const layer*>(&item);
    return painted && has_own_relief(*painted);
}

LayersLeftOut::LayersLeftOut(canvas& document, const std::function<bool(const cruiser&)>& is_left_out)
{
    for_each_layer_in(document, [&](cruiser& item) {
        if (!item.IsHidden() && is_left_out(item))
            m_hidden.push_back(&item);
    });
    for (cruiser* const item : m_hidden) // not before: without memory for the list all would stay hidden
        item->flags |= cruiser_flag::hidden;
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
