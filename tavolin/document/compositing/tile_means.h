#pragma once

#include "riplib/tile.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>
#include <memory>

// Where the pixels of a tile lie: in a cell, or in up to four, when it lies across them.
struct TileCells {
    std::array<const ITileControl*, 4> cells = {}; // the first at its upper left; null: there is none
    int16_t down = 0, across = 0;                  // of its corner in that one

    bool HaveChangedSince(uint64_t begin) const
    {
        return std::ranges::any_of(cells,
                                   [begin](const ITileControl* cell) { return cell && cell->HasChangedSince(begin); });
    }
    bool operator==(const TileCells&) const = default;
};

// Means of the squares of a tile, which a view that shows its picture reduced needs again and again. They are kept from
// one redraw to the next, as long as the tile does not change, in a limited part of memory.
class TileMeans
{
public:
    // How a view sees the tile.
    struct Form {
        int side, distance; // of the squares; from one to the next in eighths of a pixel
        bool ignores_transparency;
        int first_row, first_column, rows, columns; // of the tile that belong to the picture

        int SquaresAcross() const { return (columns * 8 + distance - 1) / distance; }
        int SquaresDown() const { return (rows * 8 + distance - 1) / distance; }
        bool operator==(const Form&) const = default;
    };

    // For any thread, while nobody changes pixels.
    static std::shared_ptr<TileMeans> Of(const TileCells& cells, const Form& form);

    TileMeans(const TileCells& cells, const Form& form);

    // A row of means, one for each square; null while there is none. Then `make(row of means)` may fill it, unless
    // another thread does so already.
    const uint32_t* Row(int row) const
    {
        return states_[row].load(std::memory_order_acquire) == made ? MeansOf(row) : nullptr;
    }
    template <class Make>
    const uint32_t* MakeRow(int row, const Make& make)
    {
        uint8_t state = missing;
        if (!states_[row].compare_exchange_strong(state, in_work, std::memory_order_acquire))
            return state == made ? MeansOf(row) : nullptr;
        make(MeansOf(row));
        states_[row].store(made, std::memory_order_release);
        return MeansOf(row);
    }

    bool Holds(const TileCells& cells, const Form& form) const
    {
        return form_ == form && cells_ == cells && !cells.HaveChangedSince(period_);
    }
    size_t Bytes() const { return size_t(form_.SquaresDown()) * size_t(form_.SquaresAcross()) * sizeof(uint32_t); }

private:
    enum State : uint8_t { missing, in_work, made };

    uint32_t* MeansOf(int row) const { return &means_[size_t(row) * size_t(form_.SquaresAcross())]; }

    const TileCells cells_;
    const Form form_;
    const uint64_t period_; // in which the means began to be made
    std::unique_ptr<std::atomic<uint8_t>[]> states_;
    std::unique_ptr<uint32_t[]> means_;
};
