#include "tavolin/materials/library_icons.h"

#include "platform/drawing/bitmap.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/pictures.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/toolbox/record_fields.h"

void add_library_icon(OSType type, int16_t id, const std::string& name, int16_t side, std::span<const uint32_t> pixels)
{
    constexpr size_t bounds_size = 8;
    const size_t size = bounds_size + pixels.size_bytes();
    const Handle record = NewHandle(int64_t(size));
    if (!record)
        return;
    const std::span<uint8_t> fields(*record, size);
    put_native<uint32_t>(fields, 0, 0);
    put_native(fields, 4, side);
    put_native(fields, 6, side);
    size_t place = bounds_size;
    for (const uint32_t pixel : pixels) {
        put_native(fields, place, pixel);
        place += 4;
    }
    AddResource(record, type, id, PascalName(name).text);
}

std::unique_ptr<NativeBitmap> drawn_picture(Handle record)
{
    const auto drawing = reinterpret_cast<PicHandle>(record);
    if (!drawing || !*drawing)
        return nullptr;
    const Rect frame = (**drawing).picFrame;
    constexpr int largest = 1024;
    const int width = frame.right - frame.left, height = frame.bottom - frame.top;
    if (width <= 0 || height <= 0 || width > largest || height > largest)
        return nullptr;
    return std::make_unique<NativeBitmap>(bitmap_of_picture(drawing, int16_t(width), int16_t(height)));
}
