#pragma once

#include "bristlon/host/picture_database.h"
#include "nxcore/lists/list_link.h"
#include "nxcore/strings/wide_string.h"

#include <cstdint>

struct cruiser;

// An alpha channel: a named 8-bit mask as large as its picture, packed four values to a word.
struct mask_channel : ListLink {
    bool view_masked = false; // stored values are those of the selection (0 selected), not their inverse
    bool shown = false;       // the eye in the Channels list
    uint16_t opacity = 0x8000;
    TNxStringUTF8 name;
    uint32_t color = 0xFFFF0000; // of the overlay
    picture_database database;
};

enum class ChannelKind : int32_t {
    Composite = 0,
    LayerTransparency = 1,
    DocumentChannel = 2,
    LayerChannel = 3,
    LayerMask = 4,
};

// A row of the Channels list. The selected one is what painting and effects act on.
struct channel_item : ListLink {
    ChannelKind kind = ChannelKind::Composite;
    bool selected = false;
    TNxStringUTF8 name;
    cruiser* layer = nullptr;        // of a layer's transparency, channel or mask
    mask_channel* channel = nullptr; // owned by its picture; none for composite and transparency
};
