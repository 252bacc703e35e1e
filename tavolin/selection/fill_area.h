#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <functional>
#include <vector>

struct canvas;

struct FillRange {
    int tolerance = 0;
    int feather = 0;
    bool smooth_edges = false;
};

// What is filled: colours of a picture, 0xTTRRGGBB, or the values of a mask as greys.
class FillTarget
{
public:
    virtual ~FillTarget() = default;
    virtual Rect Place() const = 0; // in the document
    virtual bool HasTransparency() const { return false; }
    virtual void Read(int row, int column, int count, uint32_t* pixels) const = 0; // places of its own
    virtual void Write(int row, int column, int count, const uint32_t* pixels) const = 0;
};

// The pixels of a target that a fill reaches from a point, and how much paint each of them takes. Places are
// the target's own; rows are read when they are needed.
class FillArea
{
public:
    FillArea(const canvas& document, const FillTarget& target, const Rect& limit, const FillRange& range);

    void FindFrom(Point seed);
    const Rect& Bounds() const { return m_bounds; } // of what Paint will change

    // Gives the paint for a run of pixels, 0x00RRGGBB.
    using Source = std::function<void(int row, int column, int count, uint32_t* pixels)>;
    void Paint(const Source& source);

private:
    struct Row {
        std::vector<uint32_t> pixels;
        std::vector<uint32_t> mask; // of the selection, if there is one
        std::vector<uint8_t> marked;
    };

    Row& RowAt(int y);
    bool Inside(int x, int y);
    void Mark(int x1, int x2, int y);
    int DistanceOf(uint32_t pixel) const;
    std::vector<uint8_t> GrownRow(int y);
    int Coverage(uint32_t pixel, bool at_edge) const; // 0 to 256
    uint32_t Painted(uint32_t pixel, uint32_t paint, int coverage) const;

    const canvas& m_document;
    const FillTarget& m_target;
    const Rect m_place;
    const int m_width;
    const bool m_selected;
    const Rect m_limit;
    const FillRange m_range;
    std::vector<Row> m_rows;
    uint32_t m_seed = 0;
    Rect m_bounds = {};
};
