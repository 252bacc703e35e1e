#pragma once

#include "bristlon/host/picture.h"
#include "nxcore/lists/list_link.h"
#include "nxcore/strings/wide_string.h"

#include <cstdint>

struct cruiser_group;
struct layer_mask_channel;
struct text_block;

// Bits of `cruiser::flags` that all kinds share.
namespace cruiser_flag
{
inline constexpr uint32_t hidden = 0x40;
inline constexpr uint32_t prints_as_pixels = 0x100; // on shapes also: the rendered copy is current
inline constexpr uint32_t has_link = 0x400;
inline constexpr uint32_t link_rectangle = 0x800; // on the document: the default link of its image map
inline constexpr uint32_t link_circle = 0x1000;
inline constexpr uint32_t link_polygon = 0x2000;
inline constexpr uint32_t clone_source = 0x4000;
inline constexpr uint32_t locked = 0x40000; // refuses paint
} // namespace cruiser_flag

// Whatever can stand in a document's stack: the document itself, layers, groups, shapes and texts.
//
// A cruiser is a member of one list at most, whose owner ends it with `Release`. `put_layer` and `take_layer_out` of
// layers.h are what changes that.
struct cruiser : ListLink, virtual PicturePlace {
    cruiser();
    cruiser(const cruiser&) = delete;
    cruiser& operator=(const cruiser&) = delete;

    // Gives up one use; the last one destroys the object.
    virtual void Release();

    bool IsHidden() const { return flags & cruiser_flag::hidden; }

    cruiser_group* holder = nullptr; // the group, layer or document whose member it is; null outside
    int16_t depth = 0;               // nesting level below the document, written by the walks that descend
    bool selected = false;
    bool open = false; // a group shows its members
    uint32_t flags = 0;
    TNxStringUTF8 name;
    const TNxStringUTF8 key; // names the object to data sources
    uint64_t number;         // higher than that of all made before; what takes the place of another one gets its number
    bool belongs_to_frame = false; // of a movie, and is merged into it before another one comes
    TNxStringUTF8 link_url;
    uint32_t carried_value = 0; // kept by copies

    layer_mask_channel* layer_mask = nullptr; // owned

    // Which channels compositing shows instead of the picture, or over it; derived from their eyes.
    bool channels_shown = false;
    bool composite_hidden = false;
    bool channels_overlay = false;

    cruiser* masked_copy = nullptr; // the object with its mask applied; owned, shares the mask
    bool masked_copy_stale = false;

protected:
    virtual ~cruiser();
};

struct cruiser_group : cruiser {
    ListHead members; // from the bottom of the stack to the top; owned

protected:
    ~cruiser_group() override;
};

struct text_cruiser : cruiser {
    text_cruiser() { type = CruiserType::Text; }

    text_block* text = nullptr; // owned

protected:
    ~text_cruiser() override;
};

// Null is allowed.
void release_cruiser(cruiser* object);

// An empty group, or null when memory runs out.
cruiser_group* new_cruiser_group();

// Marks the masked copy as stale or good and refreshes the object's row in the Layers panel.
void set_layer_panel_flag(cruiser& object, bool stale);
