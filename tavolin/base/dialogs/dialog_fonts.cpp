#include "tavolin/base/dialogs/dialog_fonts.h"

#include "nxcore/strings/byte_string.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/pascal_strings.h"

#include <cstdlib>
#include <string>
#include <string_view>

namespace
{

constexpr int16_t font_texts = 16031, small_font_texts = 31; // string lists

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

std::wstring font_text(int16_t list, int16_t item)
{
    std::wstring text;
    return get_ind_string_w(text, list, item) ? text : std::wstring();
}

int16_t font_size(int16_t list, int16_t item, int16_t otherwise)
{
    const auto size = int16_t(std::wcstol(font_text(list, item).c_str(), nullptr, 10));
    return size > 0 ? size : otherwise;
}

int16_t font_number(const std::wstring& name, int16_t otherwise)
{
    for (const FontName& font : known_fonts)
        if (font.name == name)
            return font.number;
    return otherwise;
}

// Japanese has fonts and sizes of its own.
DialogFont ui_font()
{
    const bool japanese = NxIsJapanSystem();
    const std::wstring name = font_text(font_texts, japanese ? 21 : 20);
    return {name.empty() && japanese ? int16_t(applFont) : font_number(name, geneva),
            font_size(font_texts, japanese ? 19 : 18, 10)};
}

// May be any that is installed.
DialogFont small_ui_font()
{
    const int16_t list = font_text(font_texts, 10).empty() ? small_font_texts : font_texts;
    const std::wstring name = font_text(list, 10);
    int16_t number = 0;
    GetFNum(PascalName(wide_to_utf8(name)).text, &number);
    return {number ? number : font_number(name, monaco), font_size(list, 11, 9)};
}

void use(const DialogFont& font)
{
    TextFont(font.number);
    TextSize(font.size);
}

} // namespace

void use_ui_font()
{
    static const DialogFont font = ui_font();
    use(font);
}

void use_small_ui_font()
{
    static const DialogFont font = small_ui_font();
    use(font);
}

void use_slider_font()
{
    static const DialogFont font = {ui_font().number, font_size(font_texts, 16, 11)};
    use(font);
}
