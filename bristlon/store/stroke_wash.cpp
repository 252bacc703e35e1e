#include "bristlon/store/stroke_wash.h"

#include "bristlon/engine/state.h"
#include "bristlon/host/brush_kinds.h"
#include "riplib/rip.h"

#include <algorithm>
#include <utility>

namespace bristlon
{

StrokeWash stroke_wash;

namespace
{

void dispose(IPictureDatabase*& database)
{
    if (IPictureDatabase* const old = std::exchange(database, nullptr))
        old->dispose_database();
}

} // namespace

void StrokeWash::Begin()
{
    End();
    m_mixes = has_mixing_washes(variant());
}

void StrokeWash::End()
{
    TakePaintAsFound();
    m_mixes = false;
}

void StrokeWash::TakePaintAsFound()
{
    m_reached.clear();
    dispose(m_found);
    dispose(m_own);
}

bool StrokeWash::MakeRoom(const PictureRecord& target)
{
    if (m_found && m_own)
        return true;
    for (IPictureDatabase** const database : {&m_found, &m_own})
        if (!*database)
            *database = engine_irip->CreatePictureDatabase(target.width, target.height, 0);
    return m_found && m_own && m_found->IsValid() && m_own->IsValid();
}

StrokeWash::Tiles StrokeWash::At(const PictureRecord& target, int column, int row, const uint32_t* wet)
{
    const int columns = target.digital_wet_plane->GetXTiles(), rows = target.digital_wet_plane->GetYTiles();
    m_reached.resize(size_t(columns) * size_t(rows));
    Found& found = m_reached[size_t(row) * size_t(columns) + size_t(column)];
    const bool is_first = found == Found::NotYet;
    if (is_first)
        found = std::any_of(wet, wet + tile_words, [](uint32_t cell) { return cell != 0; }) ? Found::Wet : Found::Dry;
    if (found == Found::Dry)
        return {};
    Tiles tiles;
    if (MakeRoom(target))
        tiles = {LockedTile(*m_found, column, row, is_first), LockedTile(*m_own, column, row, true)};
    if (!tiles.found || !tiles.own) {
        found = Found::Dry; // no memory: what the next dabs lay goes straight there too, or they would replace it
        return {};
    }
    if (is_first)
        std::copy_n(wet, tile_words, tiles.found->GetData());
    return tiles;
}

} // namespace bristlon
