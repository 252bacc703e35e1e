#include "nxcore/fonts/font.h"
#include "platform/toolbox/memory.h"
#include "tavolin/base/toolbox/code_page.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/text/text_fonts.h"
#include "tavolin/text/text_object.h"

#include <cmath>

// The record of a text in documents. All of its numbers stand with the high byte first:
//   version, size, lengths of text and font name; sizes and effects; places; small settings; text; font name;
//   two colours; the curve; what later versions added.

namespace
{

constexpr int16_t current_version = 4;
constexpr size_t longest_text = 1023;
constexpr size_t size_without_text = 112;

std::string cut_to(std::string text, size_t most)
{
    text.resize(std::min(text.size(), most));
    return text;
}

int16_t whole(double place)
{
    return int16_t(std::clamp(std::trunc(place), -32768.0, 32767.0));
}

int16_t rounded(float place)
{
    return int16_t(std::clamp(std::round(place), -32768.0f, 32767.0f));
}

void add_bytes(BigEndianWriter& record, std::string_view bytes)
{
    for (const char byte : bytes)
        record.Add(uint8_t(byte));
}

void add_colour(BigEndianWriter& record, uint32_t colour)
{
    record.Add(uint8_t(0)); // a plain one
    record.Add(colour);
}

std::string get_bytes(BigEndianReader& record, size_t count)
{
    std::string bytes;
    for (size_t i = 0; i < count && !record.ended_early(); ++i)
        bytes += char(record.Get<uint8_t>());
    return bytes;
}

// Of a pattern only its room is known here; the text keeps its colour.
void get_colour(BigEndianReader& record, uint32_t& colour)
{
    if (record.Get<uint8_t>() == 0) {
        colour = record.Get<uint32_t>() & 0xFFFFFF;
        return;
    }
    const int top = record.Get<int16_t>(), left = record.Get<int16_t>();
    const int bottom = record.Get<int16_t>(), right = record.Get<int16_t>();
    const int64_t pixels = int64_t(std::max(bottom - top, 0)) * std::max(right - left, 0);
    for (int64_t i = 0; i < pixels && !record.ended_early(); ++i)
        record.Get<uint32_t>();
}

// Version 1 packs these into bits, later ones have bytes for them.
void get_small_settings(BigEndianReader& record, int16_t version, text_block& kept, LetterStyle& style)
{
    const uint8_t flags = record.Get<uint8_t>(), packed = record.Get<uint8_t>();
    record.Get<uint16_t>();
    kept.setting_a = packed & 7;
    kept.setting_b = packed >> 3 & 7;
    style.justification = packed >> 6;
    if (version == 1) {
        kept.flag_j = flags >> 5 & 1;
        kept.flag_k = flags >> 4 & 1;
        style.fill.blur_method = flags >> 7 & 1;
        style.shadow.blur_method = flags >> 6 & 1;
        style.shadow_method = TextShadow(flags >> 3 & 1);
        return;
    }
    record.Get<uint8_t>();
    kept.flag_k = record.Get<uint8_t>();
    style.shadow_method = TextShadow(record.Get<uint8_t>());
    style.fill.blur_method = record.Get<uint8_t>();
    style.shadow.blur_method = record.Get<uint8_t>();
    kept.flag_j = record.Get<uint8_t>();
    style.justification = record.Get<uint8_t>();
    record.Get<uint8_t>();
}

} // namespace

Handle write_text_record(const text_block& text)
{
    const LetterStyle& style = text.style;
    const std::string letters = cut_to(utf8_to_code_page(text_get_string(text).GetUTF8()), longest_text);
    const std::string font = stored_font_name(style.font ? style.font->fullName.GetUTF8() : "");
    const size_t size = size_without_text + letters.size() + font.size() + text.curve.CurveRecordSize() - 12;

    BigEndianWriter record;
    record.Add(current_version);
    record.Add(uint16_t(size));
    record.Add(uint16_t(letters.size()));
    record.Add(uint16_t(font.size()));
    for (const float value : {style.point_size, style.ratio, style.angle, style.slant, style.tracking, style.leading,
                              style.fill.opacity, style.fill.blur, style.fill.motion_direction})
        record.Add(value);
    record.Add(whole(text.curve.Origin().y));
    record.Add(whole(text.curve.Origin().x));
    for (const float value : {style.shadow.opacity, style.shadow.blur, style.shadow.motion_direction})
        record.Add(value);
    record.Add(rounded(style.shadow_y));
    record.Add(rounded(style.shadow_x));
    for (const int value : {0, style.justification << 6 | text.setting_b << 3 | text.setting_a, 0, 0, 0,
                            int(text.flag_k), int(style.shadow_method), style.fill.blur_method,
                            style.shadow.blur_method, int(text.flag_j), style.justification, 0})
        record.Add(uint8_t(value));
    add_bytes(record, letters);
    add_bytes(record, font);
    add_colour(record, style.fill.colour);
    add_colour(record, style.shadow.colour);
    record.Add(int16_t(style.curve_mode));
    text.curve.WriteCurveRecord(record);
    record.Add(style.fill.composite_method);
    record.Add(style.shadow.composite_method);
    record.Add(style.shadow_x);
    record.Add(style.shadow_y);

    const Handle stored = NewHandle(int64_t(record.bytes().size()));
    if (stored)
        std::ranges::copy(record.bytes(), *stored);
    return stored;
}

bool read_text_record(text_block& text, Handle stored)
{
    if (!stored)
        return true;
    BigEndianReader record({*stored, size_t(GetHandleSize(stored))});
    int16_t version = record.Get<int16_t>();
    if (version < 2 || version > 10)
        version = 1;
    record.Get<uint16_t>(); // the size, as far as it fits
    const size_t text_length = record.Get<uint16_t>(), name_length = record.Get<uint16_t>();
    if (text_length > longest_text || name_length > longest_stored_font)
        return false;

    LetterStyle style = text.style;
    text_block kept;
    const float size = record.GetFloat();
    style.point_size = version < 3 ? float(size / pixels_per_point(text)) : size;
    for (float* const value : {&style.ratio, &style.angle, &style.slant, &style.tracking, &style.leading,
                               &style.fill.opacity, &style.fill.blur, &style.fill.motion_direction})
        *value = record.GetFloat();
    const double origin_v = record.Get<int16_t>(), origin_h = record.Get<int16_t>();
    for (float* const value : {&style.shadow.opacity, &style.shadow.blur, &style.shadow.motion_direction})
        *value = record.GetFloat();
    style.shadow_y = record.Get<int16_t>();
    style.shadow_x = record.Get<int16_t>();
    get_small_settings(record, version, kept, style);
    const std::string letters = get_bytes(record, text_length);
    const std::string font_name = get_bytes(record, name_length);
    TNxFont* const font = find_stored_font(font_name);
    style.font = font ? font : stand_in_for_stored_font(font_name);
    get_colour(record, style.fill.colour);
    get_colour(record, style.shadow.colour);
    if (record.ended_early() || !style.font)
        return false;

    DTCurveTransformation curve;
    if (version >= 2) {
        style.curve_mode = CurveMode(record.Get<int16_t>());
        if (!curve.ReadCurveRecord(record))
            return false;
        style.centering = curve.Centering();
    }
    if (version >= 4) {
        style.fill.composite_method = record.Get<int16_t>();
        style.shadow.composite_method = record.Get<int16_t>();
        const float x = record.GetFloat(), y = record.GetFloat();
        if (std::abs(x - style.shadow_x) <= 0.5f && std::abs(y - style.shadow_y) <= 0.5f) {
            style.shadow_x = x; // the same place more exactly
            style.shadow_y = y;
        }
    }
    if (record.ended_early())
        return false;

    curve.TranslateCurve(PlanePoint{origin_h, origin_v} - curve.Origin());
    text.curve = curve;
    text.setting_a = kept.setting_a;
    text.setting_b = kept.setting_b;
    text.flag_j = kept.flag_j;
    text.flag_k = kept.flag_k;
    set_text_style(text, style);
    text_set_string(text, code_page_to_utf8(letters));
    lay_text_out(text);
    return true;
}
