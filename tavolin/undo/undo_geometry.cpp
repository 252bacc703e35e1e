#include "tavolin/undo/undo_recorders.h"

#include "bristlon/wet/digital_wet.h"
#include "riplib/rip.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/thumbnail_cache.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/undo/pixel_snapshot.h"
#include "tavolin/undo/undo_stack_entry.h"
#include "tavolin/upcalls/begun_lines.h"

#include <cmath>
#include <new>

namespace
{

constexpr int depth_plane = 2;
constexpr int digital_wet_plane2 = 4;

void keep(IPictureDatabase* made, const picture_database& source, picture_database& copy)
{
    if (!made || !adopt_database(copy, source.owner, made, source.flag))
        throw std::bad_alloc();
}

// A database with the same pixels.
void copy_database(const picture_database& source, picture_database& copy)
{
    const IPictureDatabase* original = database_ref_get(source);
    const int width = original->GetXTiles() * tile_size;
    const int height = original->GetYTiles() * tile_size;
    IPictureDatabase* made = RIP_instance().CreatePictureDatabase(width, height, *original);
    keep(made, source, copy);
    std::vector<uint32_t> row(size_t(width), 0);
    for (int v = 0; v < height; ++v) {
        original->pb_get(v, 0, width, row.data());
        made->pb_put(v, 0, width, row.data());
    }
}

// One for another canvas, which covers `area` of the document. All but the `kept` part of it gets the value `beyond`.
void copy_for_canvas(const picture_database& source, picture_database& copy, const Rect& area, const Rect& kept,
                     uint32_t beyond)
{
    const IPictureDatabase* original = database_ref_get(source);
    IPictureDatabase* made = RIP_instance().CreatePictureDatabase(
        rect_width(area), rect_height(area), beyond, original->GetType(), original->GetMinVal(), original->GetMaxVal());
    keep(made, source, copy);
    std::vector<uint32_t> row(size_t(std::max(rect_width(kept), 0)));
    for (int v = kept.top; v < kept.bottom; ++v) {
        original->pb_get(v, kept.left, rect_width(kept), row.data());
        made->pb_put(v - area.top, kept.left - area.left, rect_width(kept), row.data());
    }
}

void copy_channel_for_canvas(const picture_database& source, picture_database& copy, const Rect& area, const Rect& kept,
                             uint8_t beyond)
{
    const IPictureDatabase* original = database_ref_get(source);
    IPictureDatabase* made =
        RIP_instance().CreatePictureDatabase((rect_width(area) + 3) / 4, rect_height(area), beyond * 0x01010101u);
    keep(made, source, copy);
    std::vector<uint8_t> row(size_t(std::max(rect_width(kept), 0)));
    for (int v = kept.top; v < kept.bottom; ++v) {
        original->pb_get_mask_packed(v, kept.left, rect_width(kept), row.data(), false);
        made->pb_put_mask_packed(v - area.top, kept.left - area.left, rect_width(kept), row.data());
    }
}

TileLayout tiles_of(const canvas& document)
{
    return {document.wrap_kind, document.wrap_shift};
}

void lay_tiles(canvas& document, const TileLayout& tiles)
{
    document.wrap_kind = tiles.kind;
    document.wrap_shift = tiles.shift;
    for (const int16_t object : {objects::pattern_type, objects::pattern_offset, objects::pattern_width,
                                 objects::pattern_height, objects::pattern_preview})
        RedrawObjects(object, false);
}

// Everything of a document that turns, flips or grows with its canvas.
class GeometryChange : public UndoChange
{
public:
    // The document goes on with a canvas that covers `area` of it, and has the pixels of a part. Without memory for
    // that it stays as it was.
    void TakeFrom(canvas& owner, const Rect& area, const Rect& part, const std::optional<TileLayout>& tiles);
    ~GeometryChange() override { frisket_list_dispose(m_friskets); }

    void Swap(bool, Rect& changed) override;

private:
    struct Channel {
        mask_channel* channel;
        picture_database database;
    };

    void ExchangeDatabases();
    void ExchangeTiles();
    TileLayout ScaledTiles() const;
    void ForgetThumbnails() const;

    canvas* m_document = nullptr;
    int16_t m_height = 0;
    int16_t m_width = 0;
    Rect m_bounds = {};
    TileLayout m_tiles, m_other_tiles; // that belong to the document's size, and to the kept one
    std::array<picture_database, picture_plane_count> m_planes;
    std::vector<Channel> m_channels;
    std::unique_ptr<DigitalWet> m_digital_wet;
    ListHead m_friskets;
    GoldenGridParam m_divine_proportion;
    LayoutGridParam m_layout_grid;
};

void GeometryChange::TakeFrom(canvas& owner, const Rect& area, const Rect& part, const std::optional<TileLayout>& tiles)
{
    m_document = &owner;
    const Rect kept = common_rect(area, part);
    const bool same_size = area == owner.Whole(), keeps_all = same_size && kept == area;
    for (const int plane : {0, 1, depth_plane, 3}) {
        const picture_database& current = picture_plane(owner, plane);
        if (!database_ref_is_valid(current))
            continue;
        const bool is_paper = plane == 0 && !same_size;
        const uint32_t beyond = is_paper ? 0xFF000000 | owner.paper_color : current->GetConstValue();
        if (keeps_all)
            copy_database(current, m_planes[size_t(plane)]);
        else
            copy_for_canvas(current, m_planes[size_t(plane)], area, kept, beyond);
    }
    for (mask_channel& channel : list_members<mask_channel>(owner.mask_channels)) {
        m_channels.push_back({&channel, {}});
        if (keeps_all)
            copy_database(channel.database, m_channels.back().database);
        else
            copy_channel_for_canvas(channel.database, m_channels.back().database, area, kept,
                                    channel_value_beyond(owner, channel));
    }
    m_height = owner.height;
    m_width = owner.width;
    m_bounds = owner.bounds;
    if (owner.digital_wet)
        m_digital_wet = std::make_unique<DigitalWet>(*owner.digital_wet);
    frisket_list_copy(m_friskets, owner.friskets);
    m_divine_proportion = owner.divine_proportion;
    m_layout_grid = owner.layout_grid;
    m_other_tiles = tiles_of(owner);

    // The step keeps the originals.
    ExchangeDatabases();
    dispose_database_ref(picture_plane(owner, digital_wet_plane2));
    owner.height = int16_t(rect_height(area));
    owner.width = int16_t(rect_width(area));
    owner.bounds = owner.Whole();
    m_tiles = tiles.value_or(ScaledTiles());
    lay_tiles(owner, m_tiles);
    ForgetThumbnails();
}

// They stay shifted by the same part of a side.
TileLayout GeometryChange::ScaledTiles() const
{
    TileLayout tiles = tiles_of(*m_document);
    const double part = tiles.kind == WrapKind::ShiftedRows ? double(m_document->width) / m_width
                                                            : double(m_document->height) / m_height;
    tiles.shift = int16_t(std::lround(tiles.shift * part));
    return tiles;
}

// Those that the painter has chosen since stay: that is no step.
void GeometryChange::ExchangeTiles()
{
    lay_tiles(*m_document, tiles_of(*m_document) == m_tiles ? m_other_tiles : ScaledTiles());
    std::swap(m_tiles, m_other_tiles);
}

// Everything lies elsewhere in them.
void GeometryChange::ForgetThumbnails() const
{
    if (m_document->thumbnails)
        thumbnail_cache_clear_all(*m_document->thumbnails);
}

void GeometryChange::ExchangeDatabases()
{
    // One that came later, for relief or wet paint, goes with the size that it was made for.
    for (int plane = 0; plane < picture_plane_count; ++plane)
        std::swap(picture_plane(*m_document, plane), m_planes[size_t(plane)]);
    for (Channel& kept : m_channels)
        std::swap(kept.channel->database, kept.database);
}

void GeometryChange::Swap(bool, Rect& changed)
{
    forget_begun_line(*m_document);
    ExchangeDatabases();
    std::swap(m_document->height, m_height);
    std::swap(m_document->width, m_width);
    std::swap(m_document->bounds, m_bounds);
    ExchangeTiles();
    if (m_document->digital_wet && m_digital_wet)
        std::swap(*m_document->digital_wet, *m_digital_wet);
    std::swap(m_document->divine_proportion, m_divine_proportion);
    std::swap(m_document->layout_grid, m_layout_grid);

    ListHead current;
    frisket_list_copy(current, m_document->friskets);
    frisket_list_dispose(m_document->friskets);
    frisket_list_copy(m_document->friskets, m_friskets);
    frisket_list_dispose(m_friskets);
    frisket_list_copy(m_friskets, current);
    frisket_list_dispose(current);

    ForgetThumbnails();
    trace_marquee_outline(*m_document);
    update_divine_proportion_controls(false);
    update_layout_grid_controls(false);
    m_document->UpdateView();
    if (m_document->view && (m_document->height != m_height || m_document->width != m_width))
        m_document->view->PictureResized();
    changed = {0, 0, std::max(m_document->height, m_height), std::max(m_document->width, m_width)};
}

void keep_canvas(canvas& document, const Rect& area, const Rect& part, const std::optional<TileLayout>& tiles)
{
    const BusyCursor cursor;
    forget_begun_line(document);
    auto change = std::make_unique<GeometryChange>();
    change->TakeFrom(document, area, part, tiles);
    undo_entry_add_change(std::move(change));
}

} // namespace

void undo_entry_save_geometry(canvas* document)
{
    undo_entry_replace_canvas(document, document->Whole());
}

void undo_entry_replace_canvas(canvas* document, const Rect& area)
{
    keep_canvas(*document, area, document->Whole(), {});
}

void undo_entry_take_canvas(canvas* document, const Rect& area, const std::optional<TileLayout>& tiles)
{
    keep_canvas(*document, area, {}, tiles);
}
