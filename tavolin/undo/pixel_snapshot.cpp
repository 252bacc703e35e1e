#include "tavolin/undo/pixel_snapshot.h"

#include "bristlon/host/channel.h"
#include "riplib/rip.h"
#include "riplib/tile_manager.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/picture.h"
#include "tavolin/document/thumbnail_cache.h"

#include <new>

namespace
{

constexpr Rect nothing = {32767, 32767, -32767, -32767};

bool is_empty(const Rect& area)
{
    return area.top >= area.bottom || area.left >= area.right;
}

void add_rect(Rect& sum, const Rect& part)
{
    if (is_empty(part))
        return;
    if (is_empty(sum))
        sum = part;
    else
        MacUnionRect(&sum, &part, &sum);
}

} // namespace

picture_database& picture_plane(PictureRecord& owner, int plane)
{
    static constexpr picture_database PictureRecord::*planes[picture_plane_count] = {
        &PictureRecord::pixels,
        &PictureRecord::wet_plane,
        &PictureRecord::depth_plane,
        &PictureRecord::digital_wet_plane,
        &PictureRecord::digital_wet_plane2,
    };
    return owner.*planes[plane];
}

PlaneSet valid_planes(const PictureRecord& owner)
{
    PlaneSet planes;
    for (int plane = 0; plane < picture_plane_count; ++plane)
        planes[size_t(plane)] = database_ref_is_valid(picture_plane(const_cast<PictureRecord&>(owner), plane));
    return planes;
}

PixelSnapshot::Extent PixelSnapshot::ExtentOf(const picture& owner)
{
    return {owner.height, owner.width, owner.origin_h, owner.origin_v, owner.content_h, owner.content_v, owner.bounds};
}

void PixelSnapshot::SetExtent(picture& owner, const Extent& extent)
{
    owner.height = extent.height;
    owner.width = extent.width;
    owner.origin_h = extent.origin_h;
    owner.origin_v = extent.origin_v;
    owner.content_h = extent.content_h;
    owner.content_v = extent.content_v;
    owner.bounds = extent.bounds;
}

PixelSnapshot::PixelSnapshot(picture& picture_to_keep, const channel_item* mask_to_keep)
    : m_target(picture_to_keep),
      m_extent(ExtentOf(picture_to_keep)),
      m_aliasing(ITileManager::instance().GetTempFileOpen())
{
    if (mask_to_keep) {
        m_mask = mask_to_keep->channel;
        m_is_layer_mask = mask_to_keep->kind == ChannelKind::LayerMask;
    }
    if (m_is_layer_mask)
        m_mask_area = mask_channel_get_bounds(static_cast<const layer_mask_channel&>(*m_mask));
}

Point PixelSnapshot::Origin() const
{
    if (!m_is_layer_mask)
        return {m_target.origin_v, m_target.origin_h};
    const Rect bounds = mask_channel_get_bounds(static_cast<const layer_mask_channel&>(*m_mask));
    return {bounds.top, bounds.left};
}

PixelSnapshot::~PixelSnapshot()
{
    Release();
}

picture_database& PixelSnapshot::Current(int plane) const
{
    return m_mask ? m_mask->database : picture_plane(m_target, plane);
}

std::unique_ptr<PixelSnapshot> PixelSnapshot::Make(picture& target, const PlaneSet& planes, const channel_item* mask)
{
    std::unique_ptr<PixelSnapshot> snapshot(new PixelSnapshot(target, mask));
    for (int plane = 0; plane < picture_plane_count; ++plane) {
        if (mask ? plane != 0 : !planes[size_t(plane)])
            continue;
        const IPictureDatabase* model = database_ref_get(snapshot->Current(plane));
        if (!model || !model->IsValid())
            continue;
        IPictureDatabase* twin = RIP_instance().CreatePictureDatabase(model->GetXTiles() * tile_size,
                                                                      model->GetYTiles() * tile_size, *model);
        if (!twin || !adopt_database(snapshot->m_twins[size_t(plane)], &target, twin, 1))
            throw std::bad_alloc();
    }
    return snapshot;
}

void PixelSnapshot::Alias(const Rect& area)
{
    const int tile_width = m_mask ? tile_mask_width : tile_size;
    const Point origin = Origin();
    const int dv = m_target.origin_v - origin.v;
    const int dh = m_target.origin_h - origin.h;
    const int first_row = std::max(area.top + dv, 0);
    const int first_column = std::max(area.left + dh, 0);
    const int last_row = area.bottom + dv - 1;
    const int last_column = area.right + dh - 1;
    if (first_row > last_row || first_column > last_column)
        return;
    ITileManager& tiles = ITileManager::instance();
    const uint32_t failures = tiles.GetFailures();
    const bool had_lost_pixels = tiles.GetPixelsLost();
    for (int plane = 0; plane < picture_plane_count; ++plane) {
        IPictureDatabase* twin = database_ref_get(m_twins[size_t(plane)]);
        if (!twin)
            continue;
        const int bottom = std::min(last_row / tile_size, twin->GetYTiles() - 1);
        const int right = std::min(last_column / tile_width, twin->GetXTiles() - 1);
        if (first_row / tile_size <= bottom && first_column / tile_width <= right)
            Current(plane)->alias_db(m_aliasing, twin, first_row / tile_size, first_column / tile_width, bottom, right);
    }
    if (tiles.GetFailures() == failures)
        return;
    tiles.SetPixelsLost(had_lost_pixels); // the copy lacks some, the picture none
    throw std::bad_alloc();
}

int32_t PixelSnapshot::Release()
{
    int32_t failures = 0;
    if (std::exchange(m_aliasing, false)) {
        for (const picture_database& twin : m_twins) {
            if (IPictureDatabase* database = database_ref_get(twin))
                failures += database->cleanup_aliased_pdb();
        }
    }
    return failures;
}

bool PixelSnapshot::IsAsItWas() const
{
    for (int plane = 0; plane < picture_plane_count; ++plane) {
        const IPictureDatabase* const twin = database_ref_get(m_twins[size_t(plane)]);
        const IPictureDatabase* const current = database_ref_get(Current(plane));
        const bool has_clear_pixels = plane == 0 && !m_mask && !m_target.is_canvas;
        if (twin && !(current && current->IsValid() && current->IsAsSavedIn(*twin, has_clear_pixels)))
            return false;
    }
    return HasSizeOfPicture();
}

void PixelSnapshot::ExchangeDatabases()
{
    for (int plane = 0; plane < picture_plane_count; ++plane) {
        picture_database& twin = m_twins[size_t(plane)];
        if (!database_ref_is_valid(twin))
            continue;
        std::swap(Current(plane), twin);
        Current(plane)->database_new_picture();
        twin->database_new_picture();
    }
}

// Masks grow when their layers move, and stay so when these come back: the tiles would lie elsewhere. Without room for
// that the mask stays as it is, until the way back.
bool PixelSnapshot::CoverKeptArea()
{
    if (!m_is_layer_mask)
        return true;
    if (std::exchange(m_is_behind, false))
        return false;
    m_is_behind = !set_layer_mask_area(static_cast<layer_mask_channel&>(*m_mask), m_mask_area);
    return !m_is_behind;
}

void PixelSnapshot::Swap(Rect& changed)
{
    if (!CoverKeptArea())
        return;
    // Layers that were moved, or had their canvas changed, came back with other tiles around them.
    if (auto* const object = dynamic_cast<layer*>(&m_target); object && !m_is_layer_mask)
        give_databases_place(*object, {m_extent.origin_v, m_extent.origin_h}, m_extent.height, m_extent.width);
    forget_thumbnails(m_mask ? static_cast<const void*>(m_mask) : &m_target);
    const Extent now = ExtentOf(m_target);
    const bool same_size = now.height == m_extent.height && now.width == m_extent.width;
    if (tiles_only || same_size || m_mask) {
        Rect exchanged = nothing;
        for (int plane = 0; plane < picture_plane_count; ++plane) {
            IPictureDatabase* twin = database_ref_get(m_twins[size_t(plane)]);
            IPictureDatabase* current = database_ref_get(Current(plane));
            if (twin && current && current->IsValid())
                current->SwapTileArrays(twin, m_mask != nullptr, exchanged);
        }
        const Point origin = Origin();
        if (!is_empty(exchanged))
            MacOffsetRect(&exchanged, origin.h, origin.v);
        add_rect(changed, exchanged);
    } else {
        ExchangeDatabases();
        add_rect(changed, now.bounds);
        add_rect(changed, m_extent.bounds);
    }
    if (m_mask)
        return;
    if (tiles_only) {
        std::swap(m_target.bounds, m_extent.bounds);
    } else {
        SetExtent(m_target, m_extent);
        m_extent = now;
    }
}

bool PixelSnapshot::HasSizeOfPicture() const
{
    return m_extent.height == m_target.height && m_extent.width == m_target.width;
}

bool PixelSnapshot::KeepsAllOf(const picture& owner) const
{
    const PlaneSet planes = valid_planes(owner);
    for (size_t plane = 0; plane < planes.size(); ++plane)
        if (planes[plane] && !database_ref_is_valid(m_twins[plane]))
            return false;
    return !m_mask && HasSizeOfPicture();
}

UndoTwins PixelSnapshot::Twins() const
{
    return {database_ref_get(m_twins[0]), database_ref_get(m_twins[1]), database_ref_get(m_twins[2]),
            database_ref_get(m_twins[3]), database_ref_get(m_twins[4])};
}
