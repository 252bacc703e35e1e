#include "platform/drawing/graphics.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/font_letters.h"
#include "platform/toolbox/text.h"

#include <algorithm>
#include <cmath>
#include <vector>

// Text of ports. Every character has a width of whole pixels, so the width of a text is the sum of its characters'.

namespace
{
constexpr int16_t first_named_font = 128; // GetFNum hands out numbers from here on

std::vector<std::wstring>& named_fonts()
{
    static std::vector<std::wstring> names;
    return names;
}

struct StandardFont {
    int16_t number;
    const wchar_t* name;
    const wchar_t* family; // null: the interface's
};

constexpr StandardFont standard_fonts[] = {
    {systemFont, L"System", nullptr},
    {applFont, L"Application", nullptr},
    {geneva, L"Geneva", nullptr},
    {monaco, L"Monaco", L"DejaVu Sans Mono"},
    {times, L"Times", L"DejaVu Serif"},
    {helvetica, L"Helvetica", L"DejaVu Sans"},
    {symbolFont, L"Symbol", L"DejaVu Sans"},
};

} // namespace

NativeFont port_font(const GrafPort& port)
{
    NativeFont font;
    const int size = port.textSize > 0 ? port.textSize : theme::text_size;
    font.size = float(port.textScale > 0 ? size * port.textScale / 100 : size);
    font.weight = port.textFace & boldText ? 700 : 400;
    font.italic = port.textFace & italicText;
    for (const StandardFont& standard : standard_fonts)
        if (standard.number == port.textFont && standard.family)
            font.family = standard.family;
    const size_t named = size_t(port.textFont - first_named_font);
    if (port.textFont >= first_named_font && named < named_fonts().size())
        font.family = named_fonts()[named];
    return font;
}

namespace
{
int text_width(const GrafPort& port, const std::wstring& text)
{
    FontLetters& letters = port_letters(port);
    int width = 0;
    for (const wchar_t character : text)
        width += letters[character].width;
    return width;
}

std::wstring wide_text(const void* text, int32_t first, int32_t count)
{
    return bytes_to_wide({static_cast<const char*>(text) + first, size_t(std::max(count, 0))});
}

// What a text covers. It stands beside the port until it is complete: top bytes and small depths stay right, and
// an inverting text meets no pixel twice.
NativeBitmap text_mask(FontLetters& letters, const std::wstring& text, int width, bool underline)
{
    NativeBitmap mask(width + 2 * letters.Room(), letters.Height());
    int left = 0;
    for (const wchar_t character : text) {
        const Letter& letter = letters[character];
        for (int y = 0; y < mask.Height(); ++y) {
            const uint32_t* from = letter.mask.Row(y);
            uint32_t* to = mask.Row(y) + left;
            for (int x = 0; x < letter.mask.Width(); ++x)
                to[x] = std::max(to[x], from[x]);
        }
        left += letter.width;
    }
    if (underline && letters.Ascent() + 1 < mask.Height())
        std::fill_n(mask.Row(letters.Ascent() + 1) + letters.Room(), width, 0xFFFFFFFF);
    return mask;
}

uint32_t mixed(uint32_t old, uint32_t colour, uint32_t weight)
{
    uint32_t result = old & 0xFF000000;
    for (const int shift : {0, 8, 16})
        result |= ((old >> shift & 0xFF) * (255 - weight) + (colour >> shift & 0xFF) * weight + 127) / 255 << shift;
    return result;
}

void paint_letters(GrafPort& port, const NativeBitmap& mask, int32_t left, int32_t top)
{
    NativeRegion region = port_clip(port);
    region.Intersect(NativeRegion({left, top, left + mask.Width(), top + mask.Height()}));
    if (region.Empty())
        return;
    const PixMap& map = **port.portPixMap;
    const uint32_t colour = rgb_word(port.textMode == srcBic ? port.backColor : port.foreColor);
    for (const RECT& part : region.Rects())
        for (int32_t v = part.top; v < part.bottom; ++v)
            for (int32_t h = part.left; h < part.right; ++h) {
                const uint32_t weight = mask.Row(v - top)[h - left] >> 24;
                if (weight == 0)
                    continue;
                const uint32_t old = read_pixel(map, h, v);
                if (port.textMode != srcXor)
                    write_pixel(map, h, v, map_value(map, mixed(map_colour(map, old), colour, weight)));
                else if (weight >= 128)
                    write_pixel(map, h, v, old ^ (map.pixelSize == 32 ? 0xFFFFFF : 0xFF));
            }
    report_drawing(port, region.Bounds());
}

void draw_letters(const uint8_t* bytes, int32_t count)
{
    GrafPort& port = current_port();
    const std::wstring text = wide_text(bytes, 0, count);
    const int width = text_width(port, text);
    const Point place = port.penPlace;
    port.penPlace.h = int16_t(place.h + width);
    if (port.recorder) {
        port.penPlace = place;
        port.recorder->RecordText(port, {bytes, size_t(std::max(count, 0))});
        port.penPlace.h = int16_t(place.h + width);
        return;
    }
    if (text.empty())
        return;
    FontLetters& letters = port_letters(port);
    const int32_t top = place.v - letters.Ascent();
    if (port.textMode == srcCopy)
        fill_region(port, NativeRegion({place.h, top, place.h + width, top + letters.Height()}), patCopy, qd.white);
    paint_letters(port, text_mask(letters, text, width, port.textFace & underlineText), place.h - letters.Room(), top);
}
} // namespace

void TextFont(int16_t font)
{
    current_port().textFont = font;
}

void TextSize(int16_t size)
{
    current_port().textSize = size;
}

void TextFace(int16_t style)
{
    current_port().textFace = style;
}

void TextMode(int16_t mode)
{
    current_port().textMode = mode;
}

void DrawString(ConstPascal text)
{
    draw_letters(text + 1, text[0]);
}

void DrawChar(int16_t character)
{
    const auto byte = uint8_t(character);
    draw_letters(&byte, 1);
}

void DrawText(const void* text, int16_t first, int16_t count)
{
    draw_letters(static_cast<const uint8_t*>(text) + first, count);
}

int16_t StringWidth(ConstPascal text)
{
    return TextWidth(text, 1, text[0]);
}

int16_t CharWidth(uint8_t character)
{
    return TextWidth(&character, 0, 1);
}

int16_t TextWidth(const void* text, int16_t first, int16_t count)
{
    return int16_t(std::min(text_width(current_port(), wide_text(text, first, count)), 32767));
}

void GetFNum(ConstPascal name, int16_t* font)
{
    *font = 0;
    const std::wstring wanted = pascal_to_wide(name);
    if (wanted.empty())
        return;
    for (const StandardFont& standard : standard_fonts)
        if (wanted == standard.name) {
            *font = standard.number;
            return;
        }
    const FontFace face = find_font(wanted);
    if (face.family_name != wanted && face.full_name != wanted)
        return;
    auto& names = named_fonts();
    const auto known = std::find(names.begin(), names.end(), wanted);
    *font = int16_t(first_named_font + (known - names.begin()));
    if (known == names.end())
        names.push_back(wanted);
}

void GetFontInfo(FontInfo* info)
{
    const FontMetrics metrics = text_metrics(port_font(current_port()));
    *info = {int16_t(metrics.ascent), int16_t(metrics.descent), int16_t(std::ceil(metrics.widest)),
             int16_t(std::ceil(metrics.leading))};
}
