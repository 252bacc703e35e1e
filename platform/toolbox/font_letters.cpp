#include "platform/toolbox/font_letters.h"

#include <tuple>

FontLetters::FontLetters(const NativeFont& font) : m_font(font), m_metrics(text_metrics(font)) {}

const Letter& FontLetters::operator[](wchar_t character)
{
    const auto known = m_letters.find(character);
    if (known != m_letters.end())
        return known->second;
    const std::wstring text(1, character);
    Letter letter;
    letter.width = measure_text(text, m_font).cx;
    letter.mask = NativeBitmap(letter.width + 2 * Room(), Height());
    Graphics graphics(letter.mask);
    graphics.SetFont(m_font);
    graphics.DrawString(text, float(Room()), float(Ascent()), 0xFFFFFFFF);
    m_pixels += int64_t(letter.mask.Width()) * letter.mask.Height();
    return m_letters.emplace(character, std::move(letter)).first->second;
}

FontLetters& port_letters(const GrafPort& port)
{
    static std::map<std::tuple<int16_t, int32_t, int16_t>, FontLetters> fonts;
    const auto style = int16_t(port.textFace & (boldText | italicText));
    const auto key = std::tuple(port.textFont, port.textSize << 16 | port.textScale, style);
    if (const auto known = fonts.find(key); known != fonts.end())
        return known->second;
    constexpr int64_t most_pixels = 1 << 24; // a picture may use every size there is
    int64_t kept = 0;
    for (const auto& [font, letters] : fonts)
        kept += letters.Pixels();
    if (kept > most_pixels)
        fonts.clear();
    return fonts.try_emplace(key, port_font(port)).first->second;
}
