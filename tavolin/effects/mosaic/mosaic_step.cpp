#include "tavolin/effects/mosaic/mosaic_step.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/effects/mosaic/mosaic_rendering.h"
#include "tavolin/effects/mosaic/tile_laying.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/shapes/polygon_coverage.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/undo/undo_changes.h"
#include "tavolin/undo/undo_steps.h"

#include <algorithm>
#include <utility>

namespace
{

// The pixels come back by themselves.
class TilesChange : public UndoChange
{
public:
    TilesChange(canvas& document, std::vector<OwnedTile> tiles, bool present)
        : m_document(document), m_tiles(std::move(tiles)), m_present(present)
    {
    }

    void Swap(bool, Rect&) override
    {
        Mosaic& mosaic = mosaic_of(m_document);
        if (m_present)
            mosaic.Remove(m_tiles);
        else
            std::ranges::for_each(m_tiles, [&](const OwnedTile& tile) { mosaic.PutBack(tile); });
        m_present = !m_present;
    }

private:
    canvas& m_document;
    const std::vector<OwnedTile> m_tiles;
    bool m_present; // in the mosaic
};

class TileColoursChange : public UndoChange
{
public:
    TileColoursChange(std::vector<OwnedTile> tiles, std::vector<uint32_t> colours)
        : m_tiles(std::move(tiles)), m_colours(std::move(colours))
    {
    }

    // A tile may have been coloured several times.
    void Swap(bool undo, Rect&) override
    {
        for (size_t i = 0; i < m_tiles.size(); ++i) {
            const size_t at = undo ? m_tiles.size() - 1 - i : i;
            std::swap(m_tiles[at]->colour, m_colours[at]);
        }
    }

private:
    const std::vector<OwnedTile> m_tiles;
    std::vector<uint32_t> m_colours;
};

} // namespace

void begin_mosaic_step(canvas& document, MosaicCommand command)
{
    grout_colour_of(document); // which only the tiles of an opened mosaic tell
    prepare_undo_rect(&document, document.Whole(), int16_t(command));
    dry_within_step(document); // tiles and grout lie on top
}

void MosaicStep::Begin(MosaicCommand command)
{
    if (!m_change) {
        m_change.emplace(m_document);
        begin_mosaic_step(m_document, command);
    }
    m_command = command;
}

void MosaicStep::Lay(OwnedTile tile)
{
    Begin(MosaicCommand::LayTiles);
    render_tile(m_document, *tile);
    m_tiles.push_back(tile);
    mosaic_of(m_document).Add(std::move(tile));
    if (m_grid)
        m_grid->Add(*m_tiles.back());
}

std::vector<const MosaicTile*> MosaicStep::TilesAround(const TNxRect& bounds)
{
    if (!m_grid)
        m_grid.emplace(m_document);
    return m_grid->Around(bounds);
}

void MosaicStep::Erase(const OwnedTile& tile)
{
    Begin(MosaicCommand::EraseTiles);
    m_tiles.push_back(tile);
    mosaic_of(m_document).Remove(tile);
    mosaic_render_rect(m_document, pixels_around(m_tiles.back()->shape.Bounds()));
}

void MosaicStep::Colour(const OwnedTile& tile, uint32_t colour)
{
    Begin(MosaicCommand::ColorTiles);
    m_tiles.push_back(tile);
    m_old_colours.push_back(std::exchange(tile->colour, colour & 0xFFFFFF));
    mosaic_render_rect(m_document, pixels_around(tile->shape.Bounds()));
}

MosaicStep::~MosaicStep()
{
    if (m_tiles.empty())
        return;
    if (m_command == MosaicCommand::ColorTiles) {
        show_within_memory([this] { record_color_tiles(m_tiles); });
        undo_entry_add_change(std::make_unique<TileColoursChange>(std::move(m_tiles), std::move(m_old_colours)));
    } else {
        const bool laid = m_command == MosaicCommand::LayTiles;
        show_within_memory(
            [&] { laid ? record_lay_tiles(mosaic_of(m_document), m_tiles) : record_erase_tiles(m_tiles); });
        undo_entry_add_change(std::make_unique<TilesChange>(m_document, std::move(m_tiles), laid));
    }
    m_change->IsDrawn();
    m_change->Finish();
}

void mosaic_start_canvas(canvas& document, uint32_t grout)
{
    DocumentChange change(document);
    begin_mosaic_step(document, MosaicCommand::InitMosaic);
    undo_entry_remember(mosaic_of(document).grout_colour);
    mosaic_of(document).grout_colour = grout & 0xFFFFFF;
    paint_grout(document);
    change.Finish();
    record_script_header({uint16_t(MosaicCommand::InitMosaic), 0, 12});
    record_script_long(int32_t(grout & 0xFFFFFF));
}

void reset_mosaic(canvas& document)
{
    Mosaic& mosaic = mosaic_of(document);
    mosaic.RemoveEdge();
    DocumentChange change(document);
    begin_mosaic_step(document, MosaicCommand::EraseTiles);
    std::vector<OwnedTile> tiles = mosaic.Tiles();
    mosaic.Remove(tiles);
    undo_entry_add_change(std::make_unique<TilesChange>(document, std::move(tiles), false));
    paint_grout(document);
    change.Finish();
    record_script_opcode(uint16_t(MosaicCommand::ResetMosaic));
}

void change_grout_colour(canvas& document, uint32_t colour)
{
    DocumentChange change(document);
    begin_mosaic_step(document, MosaicCommand::GroutColorChange);
    undo_entry_remember(mosaic_of(document).grout_colour);
    mosaic_of(document).grout_colour = colour & 0xFFFFFF;
    render_whole_mosaic(document);
    change.Finish();
    record_script_header({uint16_t(MosaicCommand::GroutColorChange), 0, 12});
    record_script_long(int32_t(colour & 0xFFFFFF));
}

void rerender_mosaic(canvas& document)
{
    DocumentChange change(document);
    begin_mosaic_step(document, MosaicCommand::RerenderMosaic);
    render_whole_mosaic(document);
    change.Finish();
    record_script_opcode(uint16_t(MosaicCommand::RerenderMosaic));
}

void mosaic_render_tiles_into_mask(canvas& document)
{
    if (render_tiles_into_mask(document, int16_t(MosaicCommand::RenderTilesIntoMask)))
        record_script_opcode(uint16_t(MosaicCommand::RenderTilesIntoMask));
}

bool respect_edge(canvas& document, bool on)
{
    constexpr int32_t one = 65536, width = 4 * one;
    Mosaic& mosaic = mosaic_of(document);
    mosaic.RemoveEdge();
    if (on && !mosaic.Tiles().empty())
        return false;
    const int32_t right = document.width * one, bottom = document.height * one;
    const TNxRect strips[] = {{0, -width, right, 0},
                              {-width, 0, 0, bottom},
                              {0, bottom, right, bottom + width},
                              {right, 0, right + width, bottom}};
    for (const TNxRect& strip : strips) {
        if (!on)
            break;
        auto tile = std::make_shared<MosaicTile>();
        tile->is_edge = true;
        tile->shape = TilePolygon({strip.TopLeft(), strip.TopRight(), strip.BottomRight(), strip.BottomLeft()});
        tile->outline = tile_polygon_outline(tile->shape, mosaic_tool().settings.grout).value_or(tile->shape);
        mosaic.Add(std::move(tile));
    }
    record_script_header({uint16_t(MosaicCommand::RespectEdge), 0, 10});
    record_script_short(on);
    return true;
}
