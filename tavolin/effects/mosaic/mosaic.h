#pragma once

#include "tavolin/effects/mosaic/tile_polygon.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <vector>

struct canvas;

// Coloured tiles over a document whose canvas is painted as grout. The tiles are what counts: the pixels follow from
// them, see mosaic_rendering.h.

// What tiles were laid with. All values are 16.16.
struct TileSettings {
    Fixed width = 0xA0000; // pixels, as the next
    Fixed length = 0x80000;
    Fixed pressure = 0x8000;      // the part of the width that is left without pressure
    Fixed grout = 0x20000;        // pixels
    Fixed cut_variation = 0x4000; // of the ends' angle, in radians; the others are parts of what they vary
    Fixed length_variation = 0x1000;
    Fixed width_variation = 0x1000;
    Fixed grout_variation = 0x5000;

    friend bool operator==(const TileSettings&, const TileSettings&) = default;
};

struct MosaicTile {
    TilePolygon shape;
    TilePolygon outline; // with the grout around it, which later tiles leave free
    uint32_t colour = 0; // 0x00RRGGBB
    int16_t settings = 0;
    bool selected = false;
    bool is_edge = false; // stands around the picture, and is neither seen nor kept
    uint32_t number = 0;  // in the order of laying
};
using OwnedTile = std::shared_ptr<MosaicTile>; // steps of Undo keep tiles, too

class Mosaic
{
public:
    const std::vector<OwnedTile>& Tiles() const { return m_tiles; } // the oldest first
    int TileCount() const;                                          // without those around the picture
    OwnedTile TileAt(TNxPoint place) const;                         // 16.16; null: there is grout, or the edge

    void Add(OwnedTile tile);     // above the others
    void PutBack(OwnedTile tile); // where it was
    void Remove(const OwnedTile& tile);
    void Remove(std::span<const OwnedTile> tiles);
    void RemoveEdge();

    struct NumberedSettings {
        int16_t id;
        TileSettings settings;
    };
    int16_t IdOf(const TileSettings& settings);                   // known from now on
    const TileSettings* SettingsOf(const MosaicTile& tile) const; // null: unknown
    std::vector<NumberedSettings> settings;

    std::optional<uint32_t> grout_colour; // 0x00RRGGBB; files do not tell it

private:
    std::vector<OwnedTile> m_tiles;
    uint32_t m_next_number = 0;
};

// Every document has one, though hardly any has tiles.
Mosaic& mosaic_of(const canvas& document);

// Within the newest step of Undo, when the document changes its size or is turned. Places are 16.16; lengths of tiles
// that are still to be laid change by `scale`.
void reshape_mosaic(canvas& document, const std::function<TNxPoint(TNxPoint place)>& moved, double scale = 1);

// As native files keep it; empty without tiles.
std::vector<uint8_t> mosaic_write_block(canvas& document);
void mosaic_read_block(canvas& document, const std::vector<uint8_t>& bytes);
