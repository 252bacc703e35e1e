#pragma once

#include "tavolin/io/psd/input.h"

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

// What a PSD file holds, and where its pixels lie; nothing of it is drawn yet.

// Of pictures and layers, however large the program's own may be.
inline constexpr int64_t longest_psd_side = 300000;

enum class PsdColours : uint16_t { grey = 1, rgb = 3, cmyk = 4, multichannel = 7 };

struct PsdArea {
    int32_t top = 0, left = 0, bottom = 0, right = 0;

    int64_t height() const { return int64_t(bottom) - top; }
    int64_t width() const { return int64_t(right) - left; }
    bool IsEmpty() const { return height() <= 0 || width() <= 0; }
};

namespace psd_channel_id
{
inline constexpr int16_t mask = -2, transparency = -1, first_colour = 0;
}

// One channel of a layer: how it is packed, and its rows.
struct PsdChannel {
    int16_t id = 0;
    int64_t position = 0;
    int64_t size = 0;
};

struct PsdMask {
    PsdArea area;
    uint8_t outside = 0; // its value there
    bool moves_alone = false;
    bool disabled = false;
};

enum class PsdSection : uint32_t { none = 0, open_group = 1, closed_group = 2, group_start = 3 };

// Files know fewer methods than this program, and 256 opacities. In a layer's record stands what it has here; that
// counts while it says the same as the rest of the record.
inline constexpr uint32_t psd_blending_key = 'TvBl';

struct PsdBlending {
    int16_t method = 0;
    uint16_t opacity = 0;
};

// How far a layer of this program reaches beyond its pixels.
inline constexpr uint32_t psd_extent_key = 'TvEx';

// Groups start with a record of their own and end with another, which has their name.
struct PsdLayer {
    PsdArea area;
    std::vector<PsdChannel> channels;
    uint32_t method = 0; // four characters
    uint8_t opacity = 255, fill_opacity = 255;
    bool clipped = false; // to the one below
    std::optional<PsdBlending> blending;
    PsdArea extent; // empty: that of its pixels
    bool hidden = false;
    PsdSection section = PsdSection::none;
    std::optional<PsdMask> mask;
    std::wstring name;

    const PsdChannel* Find(int16_t id) const;
    bool IsBackground() const; // when it is the lowest: it covers the whole picture
};

// How an alpha channel is shown.
struct PsdChannelLook {
    uint32_t colour = 0xFFFF0000;
    uint16_t opacity = 0x8000;
    bool shows_selected = false;
};

struct PsdGuide {
    int32_t position = 0; // in 1/32 pixels
    bool vertical = false;
};

inline constexpr uint16_t psd_selection_mark_id = 4000; // the first of those for other programs' own resources

struct PsdPath {
    std::wstring name;
    std::vector<uint8_t> records;
};

// What this program keeps behind the layers (kept_block.h): their relief, and those that other programs see as paint
// that looks the same.
inline constexpr uint32_t psd_relief_key = 'TvRl', psd_own_layers_key = 'TvLr';

struct PsdBlock {
    int64_t position = 0;
    int64_t size = 0; // 0: there is none
};

struct PsdContents {
    uint16_t channels = 0;
    uint32_t height = 0, width = 0;
    uint16_t depth = 8;
    PsdColours colours = PsdColours::rgb;

    float resolution = 72; // pixels per inch
    bool in_centimetres = false;
    std::vector<uint8_t> profile;
    std::vector<PsdPath> paths;
    std::vector<uint8_t> selection_mark; // see psd_selection_mark
    std::vector<PsdGuide> guides;
    int32_t grid_across = 0, grid_down = 0; // pixels between lines; 0: not told
    std::vector<std::wstring> channel_names;
    std::vector<PsdChannelLook> channel_looks;

    std::vector<PsdLayer> layers;                  // from the bottom up
    std::map<size_t, std::vector<PsdLayer>> parts; // that have to be read in place of the layer with that number
    bool is_see_through = false;                   // as a whole: no background lies below the layers
    bool has_transparency_channel = false;         // the first extra one, which tells where
    bool has_unknown_layers = false;
    bool has_more_than_pixels = false;                           // layers that were texts, placed files or effects
    int64_t layer_records = 0, layer_pixels = 0, layers_end = 0; // where they begin and end
    std::optional<uint32_t> layers_checksum;                     // once it was asked for
    PsdBlock relief, own_layers;

    int64_t image = 0; // where all layers stand merged into one

    int ColourChannels() const;
    bool HasKnownColours() const;
    bool HasKnownForm() const { return HasKnownColours() && depth <= 8 && height > 0 && width > 0; }
};

// Checks every length and offset against the file.
PsdContents read_psd_contents(PsdInput& file);

// Lets the layers that this program has kept take the places of what other programs see of them.
void take_own_psd_layers(PsdInput& file, PsdContents& contents);

// Of all layers, byte by byte: first their pixels, then their records.
uint32_t checksum_of_layers(PsdInput& file, PsdContents& contents);
