#include "tavolin/framework/drawing/drawing_traits.h"

#include "nxcore/strings/wide_string.h"
#include "platform/drawing/context.h"
#include "tavolin/base/content/app_services.h"
#include "tavolin/framework/core/unit_value.h"

#include <cstdlib>

namespace Utility
{

namespace
{

struct KeyNames {
    const char* application_default;
    const wchar_t* label;
};
constexpr KeyNames names[] = {
    {"background-color", L"background:"},     {"foreground-color", L"foreground:"},
    {"hot-track-color", L"hot-track:"},       {"selected-color", L"selected:"},
    {"disabled-color", L"disabled:"},         {"thin-border-color", L"thin-border:"},
    {"thick-border-color", L"thick-border:"}, {"gradient-color-one", L"gradient-one:"},
    {"gradient-color-two", L"gradient-two:"}, {"frame-color", L"frame:"},
};

Color shipped_color(ColorKey key, Color otherwise)
{
    const std::string text = AppServices::Instance().GetApplicationDefault(names[size_t(key)].application_default);
    return text.empty() ? otherwise : Color::FromText(text);
}

} // namespace

Color Color::FromText(const std::string& text)
{
    return FromArgb(uint32_t(std::strtoull(text.c_str(), nullptr, 16)));
}

Color Color::FromText(const std::wstring& text)
{
    return FromText(w_to_utf8(text));
}

Color system_color(int index)
{
    return Color::FromColorref(GetSysColor(index));
}

Color DrawingTraits::GetColor(ColorKey key, Color otherwise)
{
    if (const std::optional<Color>& own = m_colors[size_t(key)])
        return *own;
    if (IDrawingTraits* const above = Above())
        return above->GetColor(key, otherwise);
    return shipped_color(key, otherwise);
}

bool DrawingTraits::HasColor(ColorKey key)
{
    IDrawingTraits* const above = Above();
    return m_colors[size_t(key)] || (above && above->HasColor(key));
}

void DrawingTraits::SetColor(ColorKey key, Color color)
{
    m_colors[size_t(key)] = color;
}

void DrawingTraits::SetFromText(const std::wstring& text)
{
    for (size_t key = 0; key < m_colors.size(); ++key)
        if (const std::wstring value = field_text(text, names[key].label); !value.empty())
            m_colors[key] = Color::FromText(value);
}

Color color_of(IDrawingTraits* traits, ColorKey key, Color otherwise)
{
    return traits ? traits->GetColor(key, otherwise) : shipped_color(key, otherwise);
}

} // namespace Utility
