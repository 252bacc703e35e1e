#include "tavolin/interface/picture_handle.h"

#include "platform/drawing/bitmap.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/port.h"

#include <cstdlib>
#include <cstring>
#include <istream>
#include <ostream>
#include <string>

namespace
{

constexpr int64_t head_size = sizeof(Rect), largest = 16 << 20;
constexpr char line_end = '\r', present[] = "Has Icon", absent[] = "No Icon";
constexpr int words_a_line = 10;

Rect bounds_of(Handle picture)
{
    Rect bounds;
    std::memcpy(&bounds, *picture, sizeof bounds);
    return bounds;
}

// False for blocks that are too small for what their bounds say.
bool is_sound(Handle picture)
{
    if (!picture || GetHandleSize(picture) < head_size)
        return false;
    const Rect bounds = bounds_of(picture);
    const int64_t rows = bounds.bottom - bounds.top, columns = bounds.right - bounds.left;
    return rows > 0 && columns > 0 && head_size + 4 * rows * columns <= GetHandleSize(picture);
}

std::string read_line(std::istream& in)
{
    std::string line;
    std::getline(in, line, line_end);
    return line;
}

} // namespace

Handle picture_handle_of(const NativeBitmap& picture)
{
    const Rect bounds = {0, 0, int16_t(picture.Height()), int16_t(picture.Width())};
    const size_t row_size = 4 * size_t(picture.Width());
    const Handle handle = NewHandle(head_size + int64_t(row_size) * picture.Height());
    if (!handle)
        return nullptr;
    std::memcpy(*handle, &bounds, sizeof bounds);
    for (int row = 0; row < picture.Height(); ++row)
        std::memcpy(*handle + head_size + size_t(row) * row_size, picture.Row(row), row_size);
    return handle;
}

std::shared_ptr<const NativeBitmap> bitmap_of_picture(Handle picture)
{
    if (!is_sound(picture))
        return nullptr;
    const Rect bounds = bounds_of(picture);
    auto bitmap = std::make_shared<NativeBitmap>(bounds.right - bounds.left, bounds.bottom - bounds.top);
    const size_t row_size = 4 * size_t(bitmap->Width());
    for (int row = 0; row < bitmap->Height(); ++row)
        std::memcpy(bitmap->Row(row), *picture + head_size + size_t(row) * row_size, row_size);
    return bitmap;
}

void init_pixmap_from_handle(Handle picture, PixMap& map)
{
    if (!is_sound(picture))
        return;
    const Rect bounds = bounds_of(picture);
    map = {};
    map.baseAddr = *picture + head_size;
    map.rowBytes = 4 * (bounds.right - bounds.left);
    map.bounds = {0, 0, int16_t(bounds.bottom - bounds.top), int16_t(bounds.right - bounds.left)};
    map.pixelSize = 32;
    map.cmpCount = 3;
    map.cmpSize = 8;
}

void draw_picture_handle(Handle picture, const Rect& place, Handle mask, bool dispose_mask)
{
    constexpr int16_t copy = 0;
    if (is_sound(picture)) {
        PixMap pixels, shape;
        init_pixmap_from_handle(picture, pixels);
        const PixMap* const port = *qd.thePort->portPixMap;
        if (is_sound(mask)) {
            init_pixmap_from_handle(mask, shape);
            CopyMask(&pixels, &shape, port, &pixels.bounds, &shape.bounds, &place);
        } else {
            CopyBits(&pixels, port, &pixels.bounds, &place, copy, nullptr);
        }
    }
    if (dispose_mask)
        DisposeHandle(mask);
}

void write_picture_handle_text(Handle picture, std::ostream& out)
{
    if (!picture) {
        out << absent << line_end;
        return;
    }
    const int64_t size = GetHandleSize(picture);
    const Rect bounds = size >= head_size ? bounds_of(picture) : Rect{};
    out << present << line_end << size << line_end;
    for (const int16_t value : {bounds.top, bounds.bottom, bounds.left, bounds.right})
        out << value << line_end;
    const int64_t words = (size - head_size) / 4;
    out << std::hex;
    for (int64_t i = 0; i < words; ++i) {
        uint32_t word;
        std::memcpy(&word, *picture + head_size + 4 * i, sizeof word);
        out << word << ((i + 1) % words_a_line == 0 || i + 1 == words ? line_end : ' ');
    }
    out << std::dec;
}

Handle read_picture_handle_text(std::istream& in)
{
    if (!read_line(in).starts_with(present))
        return nullptr;
    const int64_t size = std::atoll(read_line(in).c_str());
    const Handle picture = size >= head_size && size <= largest ? NewHandleClear(size) : nullptr;
    if (!picture)
        return nullptr;
    Rect bounds;
    for (int16_t* const value : {&bounds.top, &bounds.bottom, &bounds.left, &bounds.right})
        *value = int16_t(std::atoi(read_line(in).c_str()));
    std::memcpy(*picture, &bounds, sizeof bounds);
    const int64_t words = (size - head_size) / 4;
    in >> std::hex;
    for (int64_t i = 0; i < words; ++i) {
        uint32_t word = 0;
        in >> word;
        std::memcpy(*picture + head_size + 4 * i, &word, sizeof word);
    }
    in >> std::dec;
    if (words > 0)
        read_line(in); // the end of the last one
    return picture;
}
