#include "tavolin/io/print/postscript.h"

#include "tavolin/base/toolbox/code_page.h"

#include <algorithm>

namespace
{

struct ColourRow {
    int bytes;
    const char* space;
    const char* decode;
};

// The inks of a file stand in another order than those of the device.
constexpr ColourRow colour_table[] = {
    {1, "/DeviceGray", "0 1"},
    {1, "/DeviceGray", "1 0"},
    {3, "/DeviceRGB", "0 1 0 1 0 1"},
    {4, "[/DeviceN [/Black /Yellow /Magenta /Cyan] /DeviceCMYK {4 1 roll 3 1 roll exch}]", "0 1 0 1 0 1 0 1"},
};

} // namespace

std::string ps_comment_text(const TNxStringUTF8& text)
{
    std::string plain = utf8_to_code_page(w_to_utf8(text));
    std::ranges::replace_if(
        plain, [](char letter) { return uint8_t(letter) < ' ' || uint8_t(letter) == 0x7F; }, ' ');
    return plain;
}

std::string ps_string(const TNxStringUTF8& text)
{
    std::string result = "(";
    for (const char letter : ps_comment_text(text)) {
        if (letter == '(' || letter == ')' || letter == '\\')
            result += '\\';
        result += letter;
    }
    return result + ')';
}

void append_hex_rows(std::string& out, std::span<const uint8_t> bytes)
{
    constexpr size_t bytes_per_line = 32;
    for (size_t i = 0; i < bytes.size(); i++) {
        out += "0123456789ABCDEF"[bytes[i] >> 4];
        out += "0123456789ABCDEF"[bytes[i] & 15];
        if ((i + 1) % bytes_per_line == 0 || i + 1 == bytes.size())
            out += "\r\n";
    }
}

int ps_bytes_per_pixel(const PsImage& image)
{
    return colour_table[image.colours].bytes;
}

std::string ps_image_head(const PsImage& image)
{
    const ColourRow& colours = colour_table[image.colours];
    const std::string width = std::to_string(image.width), height = std::to_string(image.height);
    return "/row " + std::to_string(image.width * colours.bytes) + " string def\n" + colours.space +
           " setcolorspace\n<< /ImageType 1 /Width " + width + " /Height " + height + " /BitsPerComponent 8 /Decode [" +
           colours.decode + "]\n/ImageMatrix [" + width + " 0 0 -" + height + " 0 " + height +
           "] /DataSource { currentfile row " + (image.hexadecimal ? "readhexstring" : "readstring") +
           " pop } >>\nimage\n";
}
