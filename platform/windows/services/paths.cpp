#include "platform/toolbox/text.h"
#include "platform/windows/services.h"

#include <string_view>

namespace
{
// `*` stands for any run of characters, `?` for one.
bool matches(std::wstring_view text, std::wstring_view pattern)
{
    size_t t = 0, p = 0;
    size_t star = std::wstring_view::npos, resume = 0; // the last star, and what it has swallowed up to
    while (t < text.size()) {
        if (p < pattern.size() && pattern[p] == L'*') {
            star = p++;
            resume = t;
        } else if (p < pattern.size() && (pattern[p] == L'?' || lower_case(pattern[p]) == lower_case(text[t]))) {
            ++p;
            ++t;
        } else if (star != std::wstring_view::npos) {
            p = star + 1;
            t = ++resume;
        } else {
            return false;
        }
    }
    while (p < pattern.size() && pattern[p] == L'*')
        ++p;
    return p == pattern.size();
}
} // namespace

bool PathMatchSpecW(const std::wstring& path, const std::wstring& patterns)
{
    std::wstring_view rest = patterns;
    while (!rest.empty()) {
        const size_t end = std::min(rest.find(L';'), rest.size());
        std::wstring_view pattern = rest.substr(0, end);
        rest.remove_prefix(std::min(end + 1, rest.size()));
        pattern.remove_prefix(std::min(pattern.find_first_not_of(L' '), pattern.size()));
        if (pattern == L"*.*" || (!pattern.empty() && matches(path, pattern))) // also names without a dot
            return true;
    }
    return false;
}

bool PathIsURL(const std::wstring& text)
{
    const size_t colon = text.find(L':');
    if (colon == std::wstring::npos || colon < 2) // one letter is a drive
        return false;
    for (size_t i = 0; i < colon; ++i) {
        const wchar_t c = lower_case(text[i]);
        const bool letter = c >= L'a' && c <= L'z';
        const bool other = (c >= L'0' && c <= L'9') || c == L'+' || c == L'-' || c == L'.';
        if (!letter && (i == 0 || !other))
            return false;
    }
    return true;
}
