#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/effects/mosaic/mosaic.h"

#include <algorithm>
#include <new>

namespace
{

constexpr int16_t with_numbered_settings = -2, with_settings_of_each_tile = -1;

using SettingsValue = Fixed TileSettings::*;
constexpr SettingsValue values_in_order[] = {&TileSettings::width,           &TileSettings::length,
                                             &TileSettings::pressure,        &TileSettings::grout,
                                             &TileSettings::cut_variation,   &TileSettings::length_variation,
                                             &TileSettings::width_variation, &TileSettings::grout_variation};

TileSettings read_settings(BigEndianReader& in)
{
    TileSettings settings;
    for (const SettingsValue value : values_in_order)
        settings.*value = in.Get<int32_t>();
    return settings;
}

TilePolygon read_polygon(BigEndianReader& in, int count)
{
    TilePoints points;
    points.reserve(size_t(count));
    for (int i = 0; i < count; ++i) {
        const auto x = in.Get<int32_t>();
        points.push_back({x, in.Get<int32_t>()});
    }
    return TilePolygon(std::move(points));
}

// Null: the block ends, or holds something else.
OwnedTile read_tile(BigEndianReader& in, Mosaic& mosaic, int16_t version)
{
    constexpr int least_corners = 2, most_corners = 1000;
    auto tile = std::make_shared<MosaicTile>();
    tile->colour = in.Get<uint32_t>() & 0xFFFFFF;
    tile->settings = version == with_numbered_settings ? in.Get<int16_t>() : mosaic.IdOf(read_settings(in));
    const int shape_corners = in.Get<int16_t>(), outline_corners = in.Get<int16_t>();
    if (in.ended_early() || shape_corners < least_corners || shape_corners > most_corners || outline_corners < 1 ||
        outline_corners > most_corners)
        return nullptr;
    tile->shape = read_polygon(in, shape_corners);
    tile->outline = read_polygon(in, outline_corners);
    return in.ended_early() ? nullptr : tile;
}

void add_polygon(BigEndianWriter& out, const TilePolygon& polygon)
{
    for (const TNxPoint point : polygon.Points()) {
        out.Add(point.x);
        out.Add(point.y);
    }
}

} // namespace

std::vector<uint8_t> mosaic_write_block(canvas& document)
{
    const Mosaic& mosaic = mosaic_of(document);
    if (!mosaic.TileCount())
        return {};
    BigEndianWriter out;
    out.Add(with_numbered_settings);
    out.Add(int16_t(mosaic.settings.size()));
    out.Add(int32_t(mosaic.TileCount()));
    for (const auto& [id, settings] : mosaic.settings) {
        out.Add(id);
        for (const SettingsValue value : values_in_order)
            out.Add(settings.*value);
    }
    for (const OwnedTile& tile : mosaic.Tiles()) {
        if (tile->is_edge)
            continue;
        out.Add(tile->colour);
        out.Add(tile->settings);
        out.Add(int16_t(tile->shape.Points().size()));
        out.Add(int16_t(tile->outline.Points().size()));
        add_polygon(out, tile->shape);
        add_polygon(out, tile->outline);
    }
    return out.bytes();
}

void mosaic_read_block(canvas& document, const std::vector<uint8_t>& bytes)
{
    constexpr int16_t unreadable = 558;
    BigEndianReader in(bytes);
    const auto version = in.Get<int16_t>();
    if (version != with_numbered_settings && version != with_settings_of_each_tile) {
        show_alert_message(unreadable);
        return;
    }
    Mosaic& mosaic = mosaic_of(document);
    try {
        const int numbered = version == with_numbered_settings ? in.Get<int16_t>() : 0;
        const auto tiles = in.Get<int32_t>();
        for (int i = 0; i < numbered && !in.ended_early(); ++i) {
            const auto id = in.Get<int16_t>();
            mosaic.settings.push_back({id, read_settings(in)});
        }
        for (int i = 0; i < tiles; ++i) {
            OwnedTile tile = read_tile(in, mosaic, version);
            if (!tile) { // those before it stay
                show_alert_message(unreadable);
                return;
            }
            mosaic.Add(std::move(tile));
        }
    } catch (const std::bad_alloc&) {
        show_alert_message(message_out_of_memory);
    }
}
