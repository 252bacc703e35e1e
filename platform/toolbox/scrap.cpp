#include "platform/toolbox/scrap.h"
#include "platform/drawing/bitmap_size.h"
#include "platform/screen/back_end.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/pictures.h"
#include "platform/toolbox/port_painter.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/text.h"
#include "platform/toolbox/utf16.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <vector>

namespace
{
constexpr OSType wide_text_type = 0x75747874; // 'utxt'
constexpr OSType text_type = 0x54455854;      // 'TEXT'
constexpr OSType picture_type = 0x50494354;   // 'PICT'
constexpr int32_t no_such_type = -102;
constexpr int64_t most_picture_pixels = 64'000'000; // of another program; callers take no more either

using Bytes = std::vector<uint8_t>;

struct Scrap {
    std::map<OSType, Bytes> data;
    uint32_t changes = UINT32_MAX; // of the shared clipboard, when this was put there; before, others have filled it
};

Scrap& scrap()
{
    static Scrap contents;
    return contents;
}

std::wstring with_line_ends(std::wstring text, wchar_t from, wchar_t to)
{
    std::replace(text.begin(), text.end(), from, to);
    return text;
}

// What other programs get to see.

std::wstring shared_text()
{
    const auto& data = scrap().data;
    if (const auto wide = data.find(wide_text_type); wide != data.end())
        return utf16_to_wide({reinterpret_cast<const char16_t*>(wide->second.data()), wide->second.size() / 2});
    if (const auto narrow = data.find(text_type); narrow != data.end())
        return bytes_to_wide({reinterpret_cast<const char*>(narrow->second.data()), narrow->second.size()});
    return {};
}

// A picture as it looks on white.
Bytes picture_as_png(const Bytes& picture)
{
    const Handle handle = NewHandle(0);
    PtrAndHand(picture.data(), handle, int64_t(picture.size()));
    const auto drawing = reinterpret_cast<PicHandle>(handle);
    Bytes png;
    GWorldPtr world = nullptr;
    const Rect frame = picture.size() >= sizeof(Picture) ? (*drawing)->picFrame : Rect{};
    if (NewGWorld(&world, 32, &frame, nullptr, nullptr, 0) == 0) {
        const CurrentPort current(world);
        DrawPicture(drawing, &frame);
        const PixMap& map = **world->portPixMap;
        NativeBitmap bitmap(frame.right - frame.left, frame.bottom - frame.top);
        for (int32_t y = 0; y < bitmap.Height(); ++y)
            for (int32_t x = 0; x < bitmap.Width(); ++x)
                bitmap.Row(y)[x] = 0xFF000000 | read_pixel(map, frame.left + x, frame.top + y);
        png = encode_png(bitmap);
    }
    DisposeGWorld(world);
    DisposeHandle(handle);
    return png;
}

void offer()
{
    ClipboardContents contents;
    contents.text = with_line_ends(shared_text(), L'\r', L'\n');
    const auto picture = scrap().data.find(picture_type);
    if (picture != scrap().data.end())
        contents.png = picture_as_png(picture->second);
    screen_back_end().OfferClipboard(std::move(contents));
    scrap().changes = screen_back_end().ClipboardChanges();
}

// What other programs have put there, in the type that is asked for.

Bytes bytes_of(const void* data, size_t size)
{
    const auto* start = static_cast<const uint8_t*>(data);
    return {start, start + size};
}

// Pictures of the toolbox have no transparency.
void lay_on_white(NativeBitmap& bitmap)
{
    for (int32_t y = 0; y < bitmap.Height(); ++y)
        for (int32_t x = 0; x < bitmap.Width(); ++x) {
            uint32_t& pixel = bitmap.Row(y)[x]; // premultiplied: the white that shines through is added
            pixel = 0xFF000000 | ((pixel & 0xFFFFFF) + (255 - (pixel >> 24)) * 0x010101);
        }
}

Bytes foreign_data(OSType type)
{
    const bool picture = type == picture_type;
    if (!picture && type != wide_text_type && type != text_type)
        return {};
    const ClipboardContents contents = screen_back_end().ReadClipboard(!picture, picture);
    if (picture) {
        const auto bitmap = decode_bitmap(contents.png, most_picture_pixels);
        if (bitmap)
            lay_on_white(*bitmap);
        const PicHandle drawing = bitmap ? picture_from_bitmap(*bitmap) : nullptr;
        if (!drawing)
            return {};
        const Handle handle = plain_handle(drawing);
        Bytes data = bytes_of(*handle, size_t(GetHandleSize(handle)));
        KillPicture(drawing);
        return data;
    }
    if (contents.text.empty())
        return {};
    std::wstring text = contents.text;
    for (size_t at = text.find(L"\r\n"); at != std::wstring::npos; at = text.find(L"\r\n", at))
        text.erase(at, 1);
    text = with_line_ends(std::move(text), L'\n', L'\r');
    if (type == wide_text_type) {
        const std::u16string units = wide_to_utf16(text);
        return bytes_of(units.c_str(), units.size() * 2 + 2);
    }
    const std::string narrow = wide_to_utf8(text);
    return bytes_of(narrow.data(), narrow.size());
}
} // namespace

int32_t ZeroScrap()
{
    scrap().data.clear();
    offer();
    return 0;
}

int32_t PromiseScrapPicture()
{
    scrap().data.clear();
    screen_back_end().OfferClipboard({.text = {}, .png = {}, .png_follows = true});
    scrap().changes = screen_back_end().ClipboardChanges();
    return 0;
}

bool ScrapPictureIsWanted()
{
    return screen_back_end().ClipboardIsWanted();
}

int32_t PutScrap(int32_t size, OSType type, const void* data)
{
    if (size < 0)
        return no_such_type;
    scrap().data[type] = bytes_of(data, size_t(size));
    offer();
    return 0;
}

int32_t GetScrap(Handle to, OSType type, int32_t* offset)
{
    if (offset)
        *offset = 0;
    const bool own = scrap().changes == screen_back_end().ClipboardChanges();
    const auto kept = scrap().data.find(type);
    const Bytes data = !own ? foreign_data(type) : kept != scrap().data.end() ? kept->second : Bytes();
    if (data.empty())
        return no_such_type;
    if (to) {
        SetHandleSize(to, int64_t(data.size()));
        if (const Err error = MemError())
            return error;
        std::memcpy(*to, data.data(), data.size());
        if (type == picture_type && data.size() > sizeof(Picture) && data[sizeof(Picture)] == 40)
            HSetCBit(to);
    }
    return int32_t(data.size());
}

ScrapRecord* InfoScrap()
{
    static ScrapRecord record;
    record.scrapCount = int16_t(screen_back_end().ClipboardChanges());
    record.scrapState = 1;
    return &record;
}

int32_t LoadScrap()
{
    return 0;
}

int32_t UnloadScrap()
{
    return 0;
}
