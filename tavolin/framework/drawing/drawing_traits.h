#pragma once

#include "tavolin/framework/drawing/drawing_client.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>

// The colours of the interface's elements. An element has some of its own and takes the others from what it stands in;
// at the top stand the defaults that ship with the program.
namespace Utility
{

// Crosses interfaces as 0xAARRGGBB, or with transparency (255 - alpha) in the top byte: then six digits are opaque.
struct Color {
    uint8_t alpha = 0, red = 0, green = 0, blue = 0;

    static constexpr Color FromArgb(uint32_t value)
    {
        return {uint8_t(value >> 24), uint8_t(value >> 16), uint8_t(value >> 8), uint8_t(value)};
    }
    static constexpr Color FromTransparency(uint32_t value) { return FromArgb(value ^ 0xFF000000); }
    static constexpr Color FromColorref(uint32_t value) // 0x00BBGGRR
    {
        return {255, uint8_t(value), uint8_t(value >> 8), uint8_t(value >> 16)};
    }
    static Color FromText(const std::wstring& text); // hexadecimal 0xAARRGGBB; other texts are clear
    static Color FromText(const std::string& text);

    constexpr uint32_t ToArgb() const
    {
        return uint32_t(alpha) << 24 | uint32_t(red) << 16 | uint32_t(green) << 8 | blue;
    }
    constexpr uint32_t ToColorref() const { return uint32_t(blue) << 16 | uint32_t(green) << 8 | red; }
    constexpr uint32_t ToOpaque() const { return ToArgb() | 0xFF000000; }

    friend constexpr bool operator==(const Color&, const Color&) = default;
};

Color system_color(int index); // such as COLOR_BTNFACE, opaque

enum class ColorKey {
    Background = 0,
    Foreground = 1,
    HotTrack = 2,
    Selected = 3,
    Disabled = 4,
    ThinBorder = 5,
    ThickBorder = 6,
    GradientOne = 7,
    GradientTwo = 8,
    Frame = 9,
};

class IDrawingTraits
{
public:
    virtual ~IDrawingTraits() = default;
    virtual Color GetColor(ColorKey key, Color otherwise) = 0;
    virtual bool HasColor(ColorKey key) = 0; // here or above; shipped defaults don't count
};

class DrawingTraits : public IDrawingTraits
{
public:
    explicit DrawingTraits(IDrawingClient* parent) : m_parent(parent) {} // null: nothing above

    Color GetColor(ColorKey key, Color otherwise) override;
    bool HasColor(ColorKey key) override;
    void SetColor(ColorKey key, Color color);
    void SetFromText(const std::wstring& text); // "background: FF000000; foreground: FFFFFFFF;"

private:
    IDrawingTraits* Above() const { return m_parent ? m_parent->GetDrawingTraits() : nullptr; }

    IDrawingClient* m_parent;
    std::array<std::optional<Color>, 10> m_colors;
};

// The same for an element that may have no traits at all.
Color color_of(IDrawingTraits* traits, ColorKey key, Color otherwise);

} // namespace Utility
