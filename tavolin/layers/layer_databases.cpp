#include "tavolin/layers/layer_databases.h"

#include "bristlon/wet/digital_wet.h"
#include "riplib/picture_database.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/reshaped_parts.h"
#include "tavolin/layers/wet/water_color_layer.h"
#include "tavolin/undo/pixel_snapshot.h"
#include "tavolin/undo/undo_changes.h"

#include <array>
#include <memory>
#include <vector>

namespace
{

using Planes = std::array<picture_database, picture_plane_count>;

struct Channel {
    mask_channel* channel;
    picture_database database;
};
using Channels = std::vector<Channel>;

// What goes back when the databases do.
class LayerDatabasesChange : public UndoChange
{
public:
    LayerDatabasesChange(layer& object, Planes made, Channels made_channels, Point made_size, Point made_origin)
        : m_layer(object),
          m_planes(std::move(made)),
          m_channels(std::move(made_channels)),
          m_size(made_size),
          m_origin(made_origin),
          m_bounds(object.bounds),
          m_content{object.content_v, object.content_h}
    {
        if (object.digital_wet)
            m_wet = std::make_unique<DigitalWet>(*object.digital_wet);
        frisket_list_copy(m_friskets, object.friskets);
        for (const annotation& note : list_members<annotation>(object.annotations))
            m_notes.push_back(note.area);
        if (object.layer_mask)
            m_mask = duplicate_layer_mask(*object.layer_mask);
        ExchangeDatabases();
    }

    ~LayerDatabasesChange() override
    {
        frisket_list_dispose(m_friskets);
        if (m_mask)
            dispose_detached_layer_mask(m_mask);
    }

    void Swap(bool, Rect& changed) override
    {
        changed = united_rects(changed, m_layer.bounds);
        ExchangeDatabases();
        std::swap(m_layer.bounds, m_bounds);
        std::swap(m_layer.content_v, m_content.v);
        std::swap(m_layer.content_h, m_content.h);
        if (m_layer.digital_wet && m_wet)
            std::swap(*m_layer.digital_wet, *m_wet);
        ExchangeOutlines();
        if (m_mask && m_layer.layer_mask) {
            layer_mask_channel& mask = *m_layer.layer_mask;
            std::swap(mask.database, m_mask->database);
            std::swap(mask.mask_origin, m_mask->mask_origin);
            std::swap(mask.mask_area, m_mask->mask_area);
        }
        drop_masked_copy(m_layer);
        if (m_layer.type == CruiserType::WaterColor)
            static_cast<water_color_layer&>(m_layer).FindWetArea();
        changed = united_rects(changed, m_layer.bounds);
    }
    const cruiser* KeepsAllOf() const override { return &m_layer; }

private:
    void ExchangeDatabases()
    {
        for (int plane = 0; plane < picture_plane_count; ++plane)
            std::swap(picture_plane(m_layer, plane), m_planes[size_t(plane)]);
        for (Channel& kept : m_channels)
            std::swap(kept.channel->database, kept.database);
        std::swap(m_layer.height, m_size.v);
        std::swap(m_layer.width, m_size.h);
        std::swap(m_layer.origin_v, m_origin.v);
        std::swap(m_layer.origin_h, m_origin.h);
    }

    void ExchangeOutlines()
    {
        ListHead current;
        frisket_list_copy(current, m_layer.friskets);
        frisket_list_dispose(m_layer.friskets);
        frisket_list_copy(m_layer.friskets, m_friskets);
        frisket_list_dispose(m_friskets);
        frisket_list_copy(m_friskets, current);
        frisket_list_dispose(current);
        for (size_t i = 0; annotation & note : list_members<annotation>(m_layer.annotations))
            if (i < m_notes.size())
                std::swap(note.area, m_notes[i++]);
    }

    layer& m_layer;
    Planes m_planes;
    Channels m_channels;
    Point m_size, m_origin;
    Rect m_bounds;
    Point m_content;
    std::unique_ptr<DigitalWet> m_wet;
    ListHead m_friskets;
    std::vector<Rect> m_notes;
    layer_mask_channel* m_mask = nullptr;
};

Rect extent_of(const layer& object)
{
    return moved_rect(object.Whole(), object.origin_h, object.origin_v);
}

} // namespace

bool replace_layer_databases(layer& object, const LayerDatabases& wanted)
{
    if (wanted.height < 1 || wanted.width < 1 || wanted.height > INT16_MAX || wanted.width > INT16_MAX)
        return false;
    Planes planes;
    for (int plane = 0; plane < picture_plane_count; ++plane) {
        const picture_database& from = picture_plane(object, plane);
        picture_database& to = planes[size_t(plane)];
        if (database_ref_is_valid(from) && (!new_database_ref_like(to, &object, wanted.width, wanted.height, from) ||
                                            !wanted.fill_plane(plane, from, to)))
            return false;
    }
    Channels channels;
    for (mask_channel& channel : list_members<mask_channel>(object.mask_channels)) {
        picture_database& to = channels.emplace_back(Channel{&channel, {}}).database;
        const uint32_t unselected = channel.view_masked ? 0xFFFFFFFF : 0;
        if (!new_database_ref(to, &object, (wanted.width + 3) / 4, wanted.height, unselected) ||
            !wanted.fill_channel(channel.database, to))
            return false;
    }
    undo_entry_add_change(std::make_unique<LayerDatabasesChange>(object, std::move(planes), std::move(channels),
                                                                 Point{int16_t(wanted.height), int16_t(wanted.width)},
                                                                 wanted.origin));
    drop_masked_copy(object);
    return true;
}

void move_outlines(layer& object, int dh, int dv)
{
    reshape_outlines(object.friskets, quad_of_places(1, {double(dh), double(dv)}));
    for (annotation& note : list_members<annotation>(object.annotations))
        note.area = moved_rect(note.area, dh, dv);
}

bool set_layer_area(layer& object, const Rect& area)
{
    const Rect before = extent_of(object), kept = common_rect(before, area);
    const int width = std::max(rect_width(kept), 0), bottom = is_empty_rect(kept) ? kept.top : kept.bottom;
    LayerDatabases wanted = {rect_height(area), rect_width(area), {area.top, area.left}, {}, {}};
    wanted.fill_plane = [&](int, const picture_database& from, const picture_database& to) {
        std::vector<uint32_t> row(size_t(width), 0);
        for (int v = kept.top; v < bottom; ++v) {
            from->pb_get(v - before.top, kept.left - before.left, width, row.data());
            to->pb_put(v - area.top, kept.left - area.left, width, row.data());
        }
        return true;
    };
    wanted.fill_channel = [&](const picture_database& from, const picture_database& to) {
        std::vector<uint8_t> row(size_t(width), 0);
        for (int v = kept.top; v < bottom; ++v) {
            from->pb_get_mask_packed(v - before.top, kept.left - before.left, width, row.data(), false);
            to->pb_put_mask_packed(v - area.top, kept.left - area.left, width, row.data());
        }
        return true;
    };
    if (!replace_layer_databases(object, wanted))
        return false;
    const int dh = before.left - area.left, dv = before.top - area.top;
    move_outlines(object, dh, dv);
    object.bounds = area;
    object.content_h = object.content_v = 0;
    object.DatabasesGrew(dh, dv);
    include_layer_content(object);
    if (object.extendable)
        grow_layer_to_document(&object); // there is room to paint beyond its edges
    return true;
}

void exchange_pixels(layer& a, layer& b)
{
    for (picture_database PictureRecord::*const plane : {&PictureRecord::pixels, &PictureRecord::depth_plane}) {
        exchange_databases(a.*plane, b.*plane);
        for (const layer* const owner : {&a, &b})
            if (database_ref_is_valid(owner->*plane))
                rebind_database_tiles(owner->*plane);
    }
    std::swap(a.height, b.height);
    std::swap(a.width, b.width);
    std::swap(a.origin_h, b.origin_h);
    std::swap(a.origin_v, b.origin_v);
    std::swap(a.content_h, b.content_h);
    std::swap(a.content_v, b.content_v);
}
