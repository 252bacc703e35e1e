#pragma once

#include "tavolin/fills/fill_target.h"

#include <array>
#include <functional>
#include <vector>

class FillPaint;

// Which pixels a fill takes in, beginning with the one that was clicked.
struct FillRange {
    int tolerance = 0; // how far a colour may differ from the clicked one
    int feather = 0;   // and how much further with less and less paint
    bool smooth_edges = false;

    // In place of all that: what is protected by more than the threshold, or as transparent. The paint darkens towards
    // the lines that end it.
    bool between_lines = false;
    int line_threshold = 0; // 0 to 255
};

// The pixels of a target that a fill reaches from a point, and how much paint each of them takes. Places are the
// target's own; rows are read when they are needed.
class FillArea
{
public:
    FillArea(FillTarget& target, const Rect& limit, const FillRange& range);

    void FindFrom(Point seed);                      // Escape stops it; what was found counts
    const Rect& Bounds() const { return m_bounds; } // of what Paint will change
    bool Reaches(Point place) const;

    void Paint(FillPaint& paint);

private:
    // Filling goes up and down a little at a time, so that few rows have to be at hand.
    struct Row {
        int y = -1;
        std::vector<uint32_t> pixels;
    };
    static constexpr size_t rows_at_hand = 64;

    const std::vector<uint32_t>& PixelsOf(int y);
    std::vector<uint8_t>& MarksOf(int y);
    bool Inside(int x, int y);
    void Mark(int x1, int x2, int y);
    void TellExtent(FillPaint& paint);
    int DistanceOf(uint32_t pixel);
    int Compare(uint32_t pixel) const;
    std::vector<uint8_t> GrownRow(int y);
    bool IsBeyondTolerance(uint32_t pixel, bool to_darker);
    Rect Around(int x, int y) const; // the pixel and what touches it
    bool GoesOnFrom(Point place, bool to_darker);
    int LineBeside(int x, int y);
    int Coverage(uint32_t pixel, bool at_edge, int line); // 0 to 256
    uint32_t TransparencyUnder(uint32_t transparency, int coverage) const;
    uint32_t Painted(uint32_t pixel, uint32_t paint, int coverage) const;

    FillTarget& m_target;
    const Rect m_place;
    const int m_width;
    const Rect m_limit;
    const FillRange m_range;
    std::array<Row, rows_at_hand> m_rows;
    std::vector<std::vector<uint8_t>> m_marks;
    uint32_t m_seed = 0;
    uint32_t m_compared = 0; // last with the seed; even areas ask again and again
    int m_distance = 0;
    Rect m_bounds = {};
};
