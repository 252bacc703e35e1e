#pragma once

#include "tavolin/effects/mosaic/mosaic.h"
#include "tavolin/effects/mosaic/tile_grid.h"
#include "tavolin/undo/document_change.h"

#include <optional>
#include <span>
#include <vector>

struct canvas;

// Opcodes of the mosaic's script commands; they name its steps of Undo, too.
enum class MosaicCommand : int16_t {
    LayTiles = 157,
    EraseTiles = 158,
    ColorTiles = 159,
    InitMosaic = 160,
    GroutColorChange = 161,
    ResetMosaic = 222,
    RerenderMosaic = 223,
    RenderTilesIntoMask = 224,
    RespectEdge = 225,
    AllocFd = 226,
};

// Changes of one kind that belong together, such as all tiles of a stroke. They show at once; at the end they are one
// step of Undo and one record of running scripts.
class MosaicStep
{
public:
    explicit MosaicStep(canvas& document) : m_document(document) {}
    ~MosaicStep();
    MosaicStep(const MosaicStep&) = delete;
    MosaicStep& operator=(const MosaicStep&) = delete;

    void Lay(OwnedTile tile);
    void Erase(const OwnedTile& tile);
    void Colour(const OwnedTile& tile, uint32_t colour);

    canvas& Document() const { return m_document; }

    // Those that a new one has to leave free, the oldest first. Only for steps that lay tiles.
    std::vector<const MosaicTile*> TilesAround(const TNxRect& bounds);

private:
    void Begin(MosaicCommand command);

    canvas& m_document;
    MosaicCommand m_command = {};
    std::optional<DocumentChange> m_change; // from the first tile on
    std::vector<OwnedTile> m_tiles;
    std::vector<uint32_t> m_old_colours; // of those tiles
    std::optional<TileGrid> m_grid;      // from the first question on
};

// --- Commands on the whole mosaic. Each records itself.

// An undo step for a change of any pixels of the canvas.
void begin_mosaic_step(canvas& document, MosaicCommand command);

void mosaic_start_canvas(canvas& document, uint32_t grout); // paints the canvas
void reset_mosaic(canvas& document);                        // erases all tiles
void change_grout_colour(canvas& document, uint32_t colour);
void rerender_mosaic(canvas& document);
void mosaic_render_tiles_into_mask(canvas& document);

// Four tiles around the picture, so that others keep their distance from its edges. False: there are tiles already.
bool respect_edge(canvas& document, bool on);

// In running scripts
void record_lay_tiles(const Mosaic& mosaic, std::span<const OwnedTile> tiles);
void record_erase_tiles(std::span<const OwnedTile> tiles);
void record_color_tiles(std::span<const OwnedTile> tiles);
