#include "tavolin/palettes/palette_resources.h"

#include "platform/toolbox/resources.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/resource_records.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

namespace
{

constexpr OSType picture_type = 'P3PC';
constexpr uint8_t longs[] = {0, 4, 18, 26, 30, 36, 40, 46, 50, 58, 62},
                  shorts[] = {8, 16, 34, 44, 54, 56, 132, 134, 136, 144};

std::string message_of(Err error, OSType type, int16_t id)
{
    std::string kind;
    for (int shift = 24; shift >= 0; shift -= 8)
        kind += char(type >> shift);
    return "AddResource error " + std::to_string(error) + "\n type '" + kind + "', id " + std::to_string(id);
}

} // namespace

void add_resource_reporting(Handle record, OSType type, int16_t id, ConstPascal name)
{
    AddResource(record, type, id, name);
    if (ResError())
        AddResource(record, type, id, nullptr);
    if (const Err error = ResError())
        stop_alert_text(message_of(error, type, id).c_str());
}

int16_t write_p3pc_resource(Handle picture, int16_t id, ConstPascal name)
{
    if (!picture)
        return -1;
    if (id == next_palette_picture) {
        static int16_t next = 0;
        next = std::max(next, Unique1ID(picture_type));
        id = next++;
    } else {
        const bool loads = ResLoad();
        SetResLoad(false);
        const Handle old = Get1Resource(picture_type, id);
        SetResLoad(loads);
        delete_resource(old);
    }
    add_resource_reporting(picture, picture_type, id, name);
    SetResAttrs(picture, int16_t(GetResAttrs(picture) | kResourcePurgeable));
    WriteResource(picture);
    DetachResource(picture);
    return id;
}

void swap_palette_resource(std::span<uint8_t, palette_header_size> header)
{
    for (const uint8_t at : longs)
        std::ranges::reverse(header.subspan(at, 4));
    for (const uint8_t at : shorts)
        std::ranges::reverse(header.subspan(at, 2));
}

palette_obj* set_palette_slot(size_t index, palette_obj* palette)
{
    static std::vector<palette_obj*> slots;
    if (index >= slots.size())
        slots.resize(index + 1);
    return std::exchange(slots[index], palette);
}
