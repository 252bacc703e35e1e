#include "tavolin/base/dialogs/dialog_fonts.h"

#include "platform/toolbox/quickdraw.h"
#include "tavolin/base/texts/string_lists.h"

#include <cstdlib>
#include <string>
#include <string_view>

namespace
{

constexpr int16_t font_texts = 16031; // string list

struct FontName {
    std::wstring_view name;
    int16_t number;
};
constexpr FontName known_fonts[] = {{L"applFont", applFont}, {L"systemFont", systemFont}, {L"geneva", geneva},
                                    {L"monaco", monaco},     {L"times", times},           {L"helvetica", helvetica},
                                    {L"symbol", symbolFont}};

struct DialogFont {
    int16_t number;
    int16_t size;
};

std::wstring font_text(int16_t item)
{
    std::wstring text;
    get_ind_string_w(text, font_texts, item);
    return text;
}

int16_t font_size(int16_t item, int16_t otherwise)
{
    const auto size = int16_t(std::wcstol(font_text(item).c_str(), nullptr, 10));
    return size > 0 ? size : otherwise;
}

int16_t font_number(int16_t item, int16_t otherwise)
{
    const std::wstring name = font_text(item);
    for (const FontName& font : known_fonts)
        if (font.name == name)
            return font.number;
    return otherwise;
}

void use(const DialogFont& font)
{
    TextFont(font.number);
    TextSize(font.size);
}

} // namespace

void use_ui_font()
{
    static const DialogFont font = {font_number(20, geneva), font_size(18, 10)};
    use(font);
}

void use_small_ui_font()
{
    static const DialogFont font = {font_number(10, monaco), font_size(11, 9)};
    use(font);
}

void use_slider_font()
{
    static const DialogFont font = {font_number(20, geneva), font_size(16, 11)};
    use(font);
}
