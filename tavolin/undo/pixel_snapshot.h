#pragma once

#include "bristlon/host/functions.h"
#include "bristlon/host/picture_database.h"
#include "platform/toolbox/types.h"

#include <array>
#include <cstdint>
#include <memory>

struct channel_item;
struct mask_channel;
struct picture;
struct PictureRecord;

// The databases of a picture: pixels, wet plane, depth plane, and the two planes of digital wet paint.
inline constexpr int picture_plane_count = 5;
picture_database& picture_plane(PictureRecord& owner, int plane);

using PlaneSet = std::array<bool, picture_plane_count>;
PlaneSet valid_planes(const PictureRecord& owner);

// What the tiles of a picture held before they were changed. Each plane has a twin of the same size that takes
// the old tiles; the others stay empty and cost nothing.
class PixelSnapshot
{
public:
    // Throws std::bad_alloc without room for it. With `mask`, only that channel or layer mask is kept.
    static std::unique_ptr<PixelSnapshot> Make(picture& target, const PlaneSet& planes, const channel_item* mask);
    ~PixelSnapshot();

    // Keeps all tiles below a rectangle of the picture now. While the paging file is open that copies nothing. Throws
    // std::bad_alloc without room for all of them: what could be taken back only in part must not begin.
    void Alias(const Rect& area);

    // The change is complete: tiles that it did not touch go back. Returns how many could not.
    int32_t Release();

    bool IsAsItWas() const; // every pixel, whatever was written

    // Exchanges the kept tiles with those of the picture, and their databases when the picture has another size by
    // now. Adds what changed, in document coordinates.
    void Swap(Rect& changed);

    bool IsMask() const { return m_mask != nullptr; }
    bool HasSizeOfPicture() const;
    bool KeepsAllOf(const picture& owner) const; // as it is now, with the planes that it has
    UndoTwins Twins() const;
    const picture_database& Pixels() const { return m_twins[0]; }

    bool tiles_only = false; // the picture keeps its size and place

private:
    struct Extent {
        int16_t height, width, origin_h, origin_v, content_h, content_v;
        Rect bounds;

        friend bool operator==(const Extent&, const Extent&) = default;
    };
    static Extent ExtentOf(const picture& owner);
    static void SetExtent(picture& owner, const Extent& extent);

    PixelSnapshot(picture& picture_to_keep, const channel_item* mask_to_keep);
    picture_database& Current(int plane) const;
    Point Origin() const; // of the kept databases in the document
    bool CoverKeptArea();
    void ExchangeDatabases();

    picture& m_target;
    mask_channel* m_mask = nullptr;
    bool m_is_layer_mask = false;
    Rect m_mask_area = {}; // of the layer mask in the document
    bool m_is_behind = false;
    std::array<picture_database, picture_plane_count> m_twins;
    Extent m_extent;
    bool m_aliasing; // the paging file was open from the start
};
