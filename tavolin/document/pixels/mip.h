#pragma once

#include "bristlon/host/picture.h"
#include "nxcore/geometry/rect.h"

#include <array>
#include <vector>

struct layer;
struct picture;

// The reduced copies of a pattern, one cell, or of a nozzle, a grid of cells.
//
// All copies stand in one picture: levels below each other, cells side by side, each with a column and a row more
// that continue it.
class Mip : public IMip
{
public:
    Mip() = default;
    Mip(const Mip&) = delete;
    Mip& operator=(const Mip&) = delete;
    ~Mip() override;

    // `weighted` averages by opacity, as nozzles need it. False when the cells do not fit the picture.
    bool Init(picture* source, bool weighted, int cells_across, int cells_down);
    void BuildCell(const Rect* clip, int cell); // the part of the source that changed; null: all
    void BuildAllCells(const Rect* clip);

    uint32_t Sample(Fixed x, Fixed y, Fixed level, int32_t cell) const override;
    bool HasLevels() const override { return m_levels != nullptr; }

    int level_count() const { return m_level_count; }
    const layer* levels() const { return m_levels; }

private:
    static constexpr int max_levels = 13;

    struct Level {
        int top = 0; // in the picture of copies
        int width = 0;
        int height = 0;
        Fixed exact_width = 0;
        Fixed exact_height = 0;
    };

    Point CellOrigin(int cell) const;
    void BuildLevel(int level, int cell);

    picture* m_source = nullptr;
    layer* m_levels = nullptr; // owned
    std::array<Level, max_levels> m_level{};
    int m_level_count = 0;
    int m_cells_across = 0;
    int m_cells_down = 0;
    bool m_weighted = false;
};

// Lets a picture of so many cells be painted smoothly at smaller sizes.
void attach_reduced_copies(picture& target, bool weighted, int across, int down);
