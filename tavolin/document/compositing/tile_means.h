#pragma once

#include "platform/toolbox/types.h"
#include "riplib/tile.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

// Where the pixels below a tile of the document lie in a picture: in a cell, or in up to four, when they lie across
// them.
struct TileCells {
    std::array<const ITileControl*, 4> cells = {}; // the first at the upper left; null: there is none
    int16_t down = 0, across = 0;                  // of the tile's corner in that one

    bool HaveChangedSince(uint64_t begin) const
    {
        return std::ranges::any_of(cells,
                                   [begin](const ITileControl* cell) { return cell && cell->HasChangedSince(begin); });
    }
    bool operator==(const TileCells&) const = default;
};

// What one layer, or a mask, has to do with the look of a tile. Equal shares of cells that have not changed give equal
// pixels.
struct TileShare {
    TileCells pixels;
    Rect area = {}; // where they count
    uint16_t opacity = 0;
    int16_t method = 0;
    size_t modes = 0;

    bool operator==(const TileShare&) const = default;
};
using TileShares = std::vector<TileShare>; // from the bottom up; the first is that of the document itself

// Means of the squares of a tile, which a view that shows its picture reduced needs again and again. They are kept from
// one redraw to the next, as long as the tile looks the same, in a limited part of memory.
class TileMeans
{
public:
    // The rows or columns of squares that a tile shows, counted from the picture's corner.
    struct Squares {
        int first, count;
        int length; // of the part of the tile that they show, in pixels

        bool operator==(const Squares&) const = default;
    };

    // How a view sees the tile.
    struct Form {
        Fixed distance;    // from one square to the next
        int rows, columns; // of the tile that belong to the picture
        Point corner;      // of the tile in the picture
        Squares across, down;

        bool operator==(const Form&) const = default;
    };

    // For any thread, while nobody changes pixels.
    static std::shared_ptr<TileMeans> Of(const TileShares& shares, const Form& form);

    // When a picture is gone. Those of others are soon made again.
    static void ForgetAll();

    TileMeans(const TileShares& shares, const Form& form);

    const Form& form() const { return m_form; }

    // A row of means, one for each square; null while there is none. Then `make(row of means)` may fill it, unless
    // another thread does so already.
    const uint32_t* Row(int row) const
    {
        return m_states[row].load(std::memory_order_acquire) == made ? MeansOf(row) : nullptr;
    }
    template <class Make>
    const uint32_t* MakeRow(int row, const Make& make)
    {
        uint8_t state = missing;
        if (!m_states[row].compare_exchange_strong(state, in_work, std::memory_order_acquire))
            return state == made ? MeansOf(row) : nullptr;
        make(MeansOf(row));
        m_states[row].store(made, std::memory_order_release);
        return MeansOf(row);
    }

    bool Holds(const TileShares& shares, const Form& form) const
    {
        return m_form == form && m_shares == shares && std::ranges::none_of(shares, [this](const TileShare& share) {
                   return share.pixels.HaveChangedSince(m_period);
               });
    }
    size_t Bytes() const { return size_t(m_form.down.count) * size_t(m_form.across.count) * sizeof(uint32_t); }

private:
    enum State : uint8_t { missing, in_work, made };

    uint32_t* MeansOf(int row) const { return &m_means[size_t(row) * size_t(m_form.across.count)]; }

    const TileShares m_shares;
    const Form m_form;
    const uint64_t m_period; // in which the means began to be made
    std::unique_ptr<std::atomic<uint8_t>[]> m_states;
    std::unique_ptr<uint32_t[]> m_means;
};
