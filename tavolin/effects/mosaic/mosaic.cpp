#include "tavolin/effects/mosaic/mosaic.h"

#include "tavolin/document/canvas.h"
#include "tavolin/undo/undo_changes.h"

#include <algorithm>
#include <ranges>
#include <utility>

namespace
{

class MosaicReshaping : public UndoChange
{
public:
    explicit MosaicReshaping(canvas& document) : m_document(document), m_settings(mosaic_of(document).settings)
    {
        for (const OwnedTile& tile : mosaic_of(document).Tiles())
            m_tiles.push_back({tile, tile->shape, tile->outline});
    }

    void Swap(bool, Rect&) override
    {
        std::swap(m_settings, mosaic_of(m_document).settings);
        for (auto& [tile, shape, outline] : m_tiles) {
            std::swap(tile->shape, shape);
            std::swap(tile->outline, outline);
        }
    }

private:
    struct Shapes {
        OwnedTile tile;
        TilePolygon shape, outline;
    };

    canvas& m_document;
    std::vector<Mosaic::NumberedSettings> m_settings;
    std::vector<Shapes> m_tiles;
};

uint32_t number_of(const OwnedTile& tile)
{
    return tile->number;
}

} // namespace

int Mosaic::TileCount() const
{
    return int(std::ranges::count_if(m_tiles, [](const OwnedTile& tile) { return !tile->is_edge; }));
}

OwnedTile Mosaic::TileAt(TNxPoint place) const
{
    const TNxRect point = {place.x, place.y, place.x, place.y};
    const auto found = std::ranges::find_if(m_tiles, [&](const OwnedTile& tile) {
        return !tile->is_edge && bounds_meet(tile->shape.Bounds(), point) && tile->shape.Contains(place);
    });
    return found == m_tiles.end() ? nullptr : *found;
}

void Mosaic::Add(OwnedTile tile)
{
    tile->number = m_next_number++;
    m_tiles.push_back(std::move(tile));
}

void Mosaic::PutBack(OwnedTile tile)
{
    m_tiles.insert(std::ranges::upper_bound(m_tiles, tile->number, {}, number_of), std::move(tile));
}

void Mosaic::Remove(const OwnedTile& tile)
{
    const auto place = std::ranges::lower_bound(m_tiles, tile->number, {}, number_of);
    if (place != m_tiles.end() && *place == tile)
        m_tiles.erase(place);
}

// The newest first: those that follow a tile move up.
void Mosaic::Remove(std::span<const OwnedTile> tiles)
{
    for (const OwnedTile& tile : std::views::reverse(tiles))
        Remove(tile);
}

void Mosaic::RemoveEdge()
{
    std::erase_if(m_tiles, [](const OwnedTile& tile) { return tile->is_edge; });
}

int16_t Mosaic::IdOf(const TileSettings& wanted)
{
    const auto known = std::ranges::find(settings, wanted, &NumberedSettings::settings);
    if (known != settings.end())
        return known->id;
    int16_t id = 0;
    for (const NumberedSettings& other : settings)
        id = std::max(id, other.id);
    settings.push_back({int16_t(id + 1), wanted});
    return settings.back().id;
}

const TileSettings* Mosaic::SettingsOf(const MosaicTile& tile) const
{
    const auto found = std::ranges::find(settings, tile.settings, &NumberedSettings::id);
    return found == settings.end() ? nullptr : &found->settings;
}

Mosaic& mosaic_of(const canvas& document)
{
    if (!document.mosaic)
        document.mosaic = std::make_shared<Mosaic>();
    return *document.mosaic;
}

void reshape_mosaic(canvas& document, const std::function<TNxPoint(TNxPoint place)>& moved, double scale)
{
    Mosaic& mosaic = mosaic_of(document);
    if (mosaic.Tiles().empty())
        return;
    auto before = std::make_unique<MosaicReshaping>(document);
    for (const OwnedTile& tile : mosaic.Tiles())
        for (TilePolygon* const polygon : {&tile->shape, &tile->outline}) {
            TilePoints points = polygon->Points();
            std::ranges::transform(points, points.begin(), moved);
            *polygon = TilePolygon(std::move(points));
        }
    for (Mosaic::NumberedSettings& numbered : mosaic.settings)
        for (Fixed* const length : {&numbered.settings.width, &numbered.settings.length, &numbered.settings.grout})
            *length = Fixed(std::clamp(*length * scale, 0.0, 2147483647.0));
    undo_entry_add_change(std::move(before));
}
