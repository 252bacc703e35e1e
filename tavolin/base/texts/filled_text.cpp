#include "tavolin/base/texts/filled_text.h"

std::wstring filled_text(const std::wstring& text, std::initializer_list<std::wstring> values)
{
    std::wstring filled;
    for (size_t i = 0; i < text.size(); ++i) {
        const size_t value =
            text[i] == L'{' && i + 2 < text.size() && text[i + 2] == L'}' ? size_t(text[i + 1]) - L'0' : values.size();
        if (value < values.size()) {
            filled += values.begin()[value];
            i += 2;
        } else {
            filled += text[i];
        }
    }
    return filled;
}
