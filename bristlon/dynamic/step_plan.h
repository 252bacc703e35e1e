#pragma once

#include "bristlon/dynamic/brush.h"
#include "bristlon/dynamic/step_tiles.h"
#include "bristlon/engine/wrapped_copies.h"
#include "nxcore/memory/thread_errors.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

namespace bristlon
{

// What a step of a brush puts down, with the tiles under it. Every pixel gets it in the order in which it was added,
// however many threads take part: they share out the picture and not the items.
template <class Item>
class StepPlan
{
public:
    // A team of threads helps from so many pixels on: on a busy machine waiting for it takes long.
    static constexpr int64_t usual_team_work = 300'000;

    StepPlan(const CBrush& brush, TileOp op, int64_t team_work = usual_team_work)
        : m_tiles(brush, op),
          m_team_work(team_work),
          m_picture(0, 0, brush.target->width, brush.target->height),
          m_copies(brush.source),
          m_room(std::exchange(KeptRoom(), {}))
    {
    }
    ~StepPlan()
    {
        m_room.items.clear();
        for (size_t part = 0; part < std::min(m_room.placed.size(), size_t(CountParts())); ++part)
            m_room.placed[part].clear();
        KeptRoom() = std::move(m_room);
    }
    StepPlan(const StepPlan&) = delete;
    StepPlan& operator=(const StepPlan&) = delete;

    const StepTiles& tiles() const { return m_tiles; }
    const WrappedCopies& copies() const { return m_copies; }
    const TNxRect& painted() const { return m_painted; } // invalid while there is nothing

    bool IsForTeam() const { return m_pixels >= m_team_work; }

    void Expect(size_t items) { m_room.items.reserve(items); }

    // `bounds` holds all that painting the item can touch.
    void Add(TNxRect bounds, const Item& item)
    {
        if (bounds.Empty())
            return;
        if (IsInLastTile(bounds)) {
            Place(m_last_tile, bounds, m_room.items.size());
        } else {
            if (!bounds.Intersect(m_picture, true))
                return;
            m_tiles.Cover(bounds);
            if (m_room.placed.size() < size_t(CountParts()))
                m_room.placed.resize(size_t(CountParts()));
            m_tiles.ForTilesUnder(bounds, [&](size_t tile) { Place(m_last_tile = tile, bounds, m_room.items.size()); });
        }
        m_painted.Union(bounds);
        m_pixels += int64_t(bounds.GetWidth()) * bounds.GetHeight();
        m_room.items.push_back(item);
    }

    // Calls `paint(tile, window, item)`; it paints what lies in the window.
    template <class Paint>
    void PaintAll(const Paint& paint) const
    {
        const int parts = CountParts();
        ThreadErrors errors;
#pragma omp parallel for schedule(dynamic) if (IsForTeam())
        for (int part = 0; part < parts; ++part)
            errors.Try([&] { PaintPart(part, paint); });
        errors.Rethrow();
    }

    // The same on this thread alone, for paint that asks the application for colours.
    template <class Paint>
    void PaintAlone(const Paint& paint) const
    {
        for (int part = 0; part < CountParts(); ++part)
            PaintPart(part, paint);
    }

    // Items that paint themselves.
    void PaintItems(BrushSource colours) const
    {
        const auto paint = [](const PaintedTile& tile, const TNxRect& window, const Item& item) {
            item.Paint(tile, window);
        };
        if (colours == BrushSource::Color)
            PaintAll(paint);
        else
            PaintAlone(paint);
    }

private:
    static constexpr int strip_rows = 16, strips = tile_size / strip_rows;

    struct Placed {
        int16_t left, top, right, bottom; // the part of a strip that the item may touch
        uint32_t item;
    };

    // A large brush puts down thousands of items at each step: the room for them goes on to the next one.
    struct Room {
        std::vector<Item> items;
        std::vector<std::vector<Placed>> placed; // by strip of a tile; there may be more than this step has
    };
    static Room& KeptRoom()
    {
        thread_local Room room;
        return room;
    }

    int CountParts() const
    {
        return int(m_tiles.tiles().size()) * strips;
    }

    // Where the next of many small items mostly lies, too.
    bool IsInLastTile(const TNxRect& bounds) const
    {
        if (m_last_tile >= m_tiles.tiles().size())
            return false;
        const TNxRect& area = m_tiles.tiles()[m_last_tile].area();
        return bounds.left >= area.left && bounds.right <= area.right && bounds.top >= area.top &&
               bounds.bottom <= area.bottom;
    }

    void Place(size_t tile, const TNxRect& bounds, size_t item)
    {
        const TNxRect& area = m_tiles.tiles()[tile].area();
        const TNxRect under = {std::max(area.left, bounds.left), std::max(area.top, bounds.top),
                               std::min(area.right, bounds.right), std::min(area.bottom, bounds.bottom)};
        if (under.left >= under.right)
            return;
        for (int top = under.top, end; top < under.bottom; top = end) {
            const int strip = (top - area.top) / strip_rows;
            end = std::min(area.top + (strip + 1) * strip_rows, under.bottom);
            m_room.placed[tile * strips + size_t(strip)].push_back(
                {int16_t(under.left), int16_t(top), int16_t(under.right), int16_t(end), uint32_t(item)});
        }
    }

    template <class Paint>
    void PaintPart(int part, const Paint& paint) const
    {
        const PaintedTile& tile = m_tiles.tiles()[size_t(part / strips)];
        for (const Placed& placed : m_room.placed[size_t(part)])
            paint(tile, TNxRect(placed.left, placed.top, placed.right, placed.bottom), m_room.items[placed.item]);
    }

    StepTiles m_tiles;
    const int64_t m_team_work;
    const TNxRect m_picture;
    const WrappedCopies m_copies;
    Room m_room;
    TNxRect m_painted = TNxRect::kInvalid;
    int64_t m_pixels = 0;
    size_t m_last_tile = SIZE_MAX;
};

// The pixels from one position to another, as far as any picture goes.
inline TNxRect pixels_around(float left, float top, float right, float bottom)
{
    static constexpr float farthest = 1e6f;
    const auto low = [](float value) {
        value = std::clamp(value, -farthest, farthest);
        return int32_t(value) - (float(int32_t(value)) > value);
    };
    const auto high = [](float value) {
        value = std::clamp(value, -farthest, farthest);
        return int32_t(value) + (float(int32_t(value)) < value);
    };
    if (!(left <= right && top <= bottom)) // also when one is no number
        return TNxRect::kEmpty;
    return {low(left), low(top), high(right), high(bottom)};
}

} // namespace bristlon
