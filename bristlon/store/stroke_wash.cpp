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
    mixes_ = has_mixing_washes(variant());
}

void StrokeWash::End()
{
    TakePaintAsFound();
    mixes_ = false;
}

void StrokeWash::TakePaintAsFound()
{
    reached_.clear();
    dispose(found_);
    dispose(own_);
}

bool StrokeWash::MakeRoom(const picture_record& target)
{
    if (found_ && own_)
        return true;
    for (IPictureDatabase** const database : {&found_, &own_})
        if (!*database)
            *database = engine_irip->CreatePictureDatabase(target.width, target.height, 0);
    return found_ && own_ && found_->IsValid() && own_->IsValid();
}

StrokeWash::Tiles StrokeWash::At(const picture_record& target, int column, int row, const uint32_t* wet)
{
    const int columns = target.digital_wet_plane->GetXTiles(), rows = target.digital_wet_plane->GetYTiles();
    reached_.resize(size_t(columns) * size_t(rows));
    Found& found = reached_[size_t(row) * size_t(columns) + size_t(column)];
    const bool is_first = found == Found::NotYet;
    if (is_first)
        found = std::any_of(wet, wet + tile_words, [](uint32_t cell) { return cell != 0; }) ? Found::Wet : Found::Dry;
    if (found == Found::Dry)
        return {};
    Tiles tiles;
    if (MakeRoom(target))
        tiles = {LockedTile(*found_, column, row, is_first), LockedTile(*own_, column, row, true)};
    if (!tiles.found || !tiles.own) {
        found = Found::Dry; // no memory: what the next dabs lay goes straight there too, or they would replace it
        return {};
    }
    if (is_first)
        std::copy_n(wet, tile_words, tiles.found->GetData());
    return tiles;
}

} // namespace bristlon
