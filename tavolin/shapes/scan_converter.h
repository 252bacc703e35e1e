#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

enum class FillRule { EvenOdd, NonZero };

// Turns the straight edges of outlines into the area that they cover of every pixel, row by row. Edges come in any
// order, in pixels with y growing downwards.
class CScanConverter
{
public:
    // The coverage of some neighbouring pixels of a row, 65536 for all of a pixel; rounding may lead a little beyond
    // 0 and 65536. It must not start another scan.
    using SpanProc = std::function<void(int row, int left, std::span<const int32_t> coverage)>;

    bool BeginScan(FillRule rule, int width, int height); // false without any pixels: there is nothing to scan

    // False when an edge lies above or below all rows; it is not needed.
    bool AddEdge(float x0, float y0, float x1, float y1);
    bool AddFixedEdge(Fixed x0, Fixed y0, Fixed x1, Fixed y1);

    // Rows come from the top down; empty ones are left out. False with fewer than two edges. Ends the scan.
    bool RenderSpans(const SpanProc& use);

private:
    // The part of an edge that has covered pixels on one of its sides.
    struct Border {
        int32_t top, bottom;
        int32_t sign; // 1: they are on its right, -1: on its left, 0: there is none
    };
    // Coordinates have 15 bits of fraction.
    struct Edge {
        int32_t top_x, top_y, bottom_x, bottom_y;
        double slope;
        int32_t next; // that starts in the same row
        bool downward;
        Border border; // in the current row, as far as its strips are filled

        int32_t XAt(int32_t y) const;
    };
    // Of an edge, between two heights of the current row.
    struct Piece {
        int32_t upper_x, lower_x;
        int32_t edge;
        bool downward;

        int64_t Middle() const { return int64_t(upper_x) + lower_x; }
    };

    void DivideRow(int row);
    void FillStrip(int32_t top, int32_t bottom);
    int32_t CrossingIn(int32_t top, int32_t bottom) const;
    void LengthenBorder(const Piece& piece, const Border& by);
    void AddAreaBeside(Edge& edge);
    void HandOut(int row, const SpanProc& use);
    void EndScan();

    static constexpr int32_t no_edge = -1;

    FillRule m_rule = FillRule::NonZero;
    int m_width = 0;
    int m_height = 0;
    int m_first_row = 0;
    int m_end_row = 0;
    std::vector<Edge> m_edges;
    std::vector<int32_t> m_row_edges; // the first edge that starts in each row
    std::vector<int32_t> m_active;    // from left to right, as they were when last looked at
    std::vector<int32_t> m_heights;   // where edges begin and end in the current row
    std::vector<Piece> m_pieces;

    // How the coverage changes from one pixel to the next; one more than there are pixels.
    std::vector<int32_t> m_changes;
    int m_first_change = 0;
    int m_last_change = 0;
};

// For one scan at a time, on the user interface's thread.
CScanConverter& shared_scan_converter();
