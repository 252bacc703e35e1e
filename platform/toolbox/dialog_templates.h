#pragma once

#include "platform/toolbox/types.h"

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <vector>

// Records of dialogs in the resource file, written by the build. All numbers are little-endian and
// stand without gaps; texts are UTF-8, a title with a length byte.
//
//   'DLOG'  Rect bounds, int16 definition, int16 visible, int16 close box, int16 item list, title
//   'ALRT'  Rect bounds, int16 item list
//   'DITL'  int16 count, then for each item: Rect, uint8 kind, uint8 0, int16 length, the data, a 0 when odd
//   'CNTL'  Rect bounds, int16 value, int16 visible, int16 maximum, int16 minimum, int16 definition, int32 ref, title
//
// The data of an item are its text; of kinds 7 (control), 32 and 64 (icon, picture) the int16 number of a resource.

struct DialogTemplate {
    Rect bounds{};
    int16_t definition = 1;
    bool visible = false;
    bool close_box = false;
    int16_t items = 0;
    std::string title;
};

struct DialogItemTemplate {
    Rect rect{};
    uint8_t kind = 0;
    std::string text;
    int16_t resource = 0;
};

// Nothing when the record is damaged.
std::optional<DialogTemplate> read_dialog_template(std::span<const uint8_t> record);
std::optional<std::vector<DialogItemTemplate>> read_item_list(std::span<const uint8_t> record);
