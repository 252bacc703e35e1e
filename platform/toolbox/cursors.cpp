#include "platform/drawing/bitmap.h"
#include "platform/screen/cursor.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/resources.h"
#include "platform/windows/input.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <memory>
#include <vector>

// Cursors come from the resource file: 'CURS' as the record Cursor, 'crsr' as a hot spot (two int16, vertical first)
// with a PNG behind it.

struct ColorCursor {
    NativeCursor* cursor;
};

namespace
{
constexpr OSType cursor_type = 0x43555253;        // 'CURS'
constexpr OSType colour_cursor_type = 0x63727372; // 'crsr'

NativeCursor native_cursor(const Cursor& cursor)
{
    NativeCursor native;
    native.width = native.height = 16;
    native.hot_spot = {std::clamp<int32_t>(cursor.hotSpot.h, 0, 15), std::clamp<int32_t>(cursor.hotSpot.v, 0, 15)};
    for (int i = 0; i < 256; ++i) {
        const auto bit = [i](const uint8_t* rows) { return rows[i >> 3] >> (7 - (i & 7)) & 1; };
        const bool black = bit(cursor.image), covered = bit(cursor.mask);
        native.pixels.push_back(black ? 0xFF000000 : covered ? 0xFFFFFFFF : 0);
    }
    return native;
}

// Equal cursors share one native cursor, wherever their records lie.
NativeCursor* known_cursor(const Cursor& cursor)
{
    static std::map<std::vector<uint8_t>, std::unique_ptr<NativeCursor>> cursors;
    const auto* bytes = reinterpret_cast<const uint8_t*>(&cursor);
    auto& native = cursors[{bytes, bytes + sizeof(Cursor)}];
    if (!native)
        native = std::make_unique<NativeCursor>(native_cursor(cursor));
    return native.get();
}
} // namespace

CursHandle MacGetCursor(int16_t id)
{
    const Handle resource = GetResource(cursor_type, id);
    return resource && GetHandleSize(resource) >= int64_t(sizeof(Cursor)) ? reinterpret_cast<CursHandle>(resource)
                                                                          : nullptr;
}

CCrsrHandle GetCCursor(int16_t id)
{
    const Handle resource = GetResource(colour_cursor_type, id);
    if (!resource || GetHandleSize(resource) <= 4)
        return nullptr;
    const auto picture = decode_bitmap({*resource + 4, size_t(GetHandleSize(resource) - 4)});
    if (!picture)
        return nullptr;
    int16_t hot_spot[2];
    std::memcpy(hot_spot, *resource, sizeof hot_spot);
    auto* cursor = new NativeCursor;
    cursor->width = picture->Width();
    cursor->height = picture->Height();
    cursor->hot_spot = {hot_spot[1], hot_spot[0]};
    cursor->pixels.assign(picture->Row(0), picture->Row(picture->Height()));
    const auto handle = reinterpret_cast<CCrsrHandle>(NewHandle(sizeof(ColorCursor)));
    (*handle)->cursor = cursor;
    return handle;
}

void MacSetCursor(const Cursor* cursor)
{
    SetCursor(known_cursor(*cursor));
}

void SetCCursor(CCrsrHandle cursor)
{
    if (cursor)
        SetCursor((*cursor)->cursor);
}

void InitCursor()
{
    MacSetCursor(&qd.arrow);
}
