#pragma once

#include "nxcore/geometry/plane_point.h"
#include "tavolin/effects/mosaic/mosaic_step.h"

struct canvas;
struct picture;

// How tiles are laid. The painter sets it in the dialog; all documents share it.
struct MosaicTool {
    TileSettings settings;
    bool begins_with_triangle = false; // each stroke
};
MosaicTool& mosaic_tool();

// A document as it looks; beside it, its edge.
uint32_t clone_source_colour_at(picture& source, TNxPoint place);

// The colour of the next tile around a place: that of the clone source there, if the brush clones, else the main one.
// Nothing: there is no clone source.
std::optional<uint32_t> tile_colour_at(TNxPoint place);

// Lays tiles along a way, each across it, with grout between them. Places are 16.16 pixels.
class TileStroke
{
public:
    TileStroke(MosaicStep& step, TNxPoint start);
    void To(TNxPoint place, Fixed pressure);

private:
    struct End { // one side of a tile, across the way
        PlanePoint place, normal;
        double width;
    };

    End EndAt(PlanePoint place, PlanePoint along, Fixed pressure) const;
    void Lay(const End& start, const End& end);

    MosaicStep& m_step;
    const MosaicTool& m_tool = mosaic_tool();
    PlanePoint m_place;
    double m_to_next; // length of the way to the next side of a tile
    std::optional<End> m_start;
    bool m_is_first = true;
};

// Cuts a new tile where others lie, colours and lays it. A tile of which too little is left is not laid.
void lay_cut_tile(MosaicStep& step, TilePolygon shape, uint32_t colour);

// --- Along the selection of a document
void mosaic_tiles_along_selection(canvas& document);
void mosaic_fill_selection_rows(canvas& document); // row within row

// Outlines that no longer suit their tiles.
void mosaic_repair_outlines(canvas& document);
