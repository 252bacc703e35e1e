#include "ostro/util/tokens.h"

#include "ostro/util/utilities.h"
#include "platform/settings/settings_file.h"
#include "platform/toolbox/text.h"

#include <algorithm>
#include <cstring>
#include <dlfcn.h>

namespace
{

// A value that holds its own name would go on for ever.
constexpr int kMostReplacements = 1000;
constexpr size_t kLongestResult = 1 << 16;

constexpr int kPlugInRoom = 260;

} // namespace

std::optional<std::wstring> WTokenValueProvider::AskNext(const std::wstring& name)
{
    return m_next ? m_next->GetTokenValue(name) : std::nullopt;
}

bool WTokenValueProvider::NameIs(const std::wstring& name, const std::wstring& text)
{
    return same_name(name, text);
}

std::wstring WTokenReplacer::ReplaceTokens(const std::wstring& original) const
{
    WStringEx text = original;
    ReplaceDelimited(text, L'<', L'>');
    return std::wstring(text);
}

void WTokenReplacer::ReplaceDelimited(WStringEx& text, wchar_t opening, wchar_t closing) const
{
    int replaced = 0;
    for (int start = text.Find(opening); start >= 0;) {
        const int end = text.Find(closing, start);
        if (end < 0)
            break;
        const WStringEx token = text.Mid(start, end - start + 1);
        const std::wstring name(text.Mid(start + 1, end - start - 1));
        const std::optional<std::wstring> value = m_first ? m_first->GetTokenValue(name) : std::nullopt;
        if (value && token.Compare(value->c_str()) != 0) {
            if (++replaced > kMostReplacements || text.GetLength() > int(kLongestResult))
                break;
            text.Replace(token, value->c_str());
            start = text.Find(opening, start);
        } else {
            start = text.Find(opening, end + 1);
        }
    }
}

bool WTokenReplacer::ExpandInBuffer(wchar_t* buffer, int32_t& size) const
{
    const std::wstring text = ReplaceTokens(buffer ? buffer : L"");
    if (buffer && int32_t(text.size()) < size) {
        buffer[text.copy(buffer, text.size())] = 0;
        return true;
    }
    size = int32_t(text.size());
    return !buffer;
}

void CHeskPlugIn::SetUp(const std::wstring& product_key, const std::wstring& folder, const std::wstring& context)
{
    m_key = product_key + L"\\TokenPlugIns";
    m_folder = folder;
    m_context = context;
}

void CHeskPlugIn::Load()
{
    m_loaded = true;
    const std::optional<SettingsKey> key = SettingsKey::Open(HKEY_LOCAL_MACHINE, m_key);
    if (!key)
        return;
    for (const std::wstring& name : key->ValueNames()) {
        if (!NameIs(name.substr(0, 7), L"DllName"))
            continue;
        const std::wstring path = path_below(m_folder, key->ReadText(name).value_or(L""));
        if (path.empty())
            continue;
        if (void* library = dlopen(wide_to_utf8(path).c_str(), RTLD_NOW | RTLD_LOCAL))
            m_libraries.emplace_back(library, dlclose);
    }
}

std::optional<std::wstring> CHeskPlugIn::GetTokenValue(const std::wstring& name)
{
    if (!m_loaded)
        Load();
    const std::string context = wide_to_utf8(m_context), token = wide_to_utf8(name);
    for (const auto& library : m_libraries) {
        const auto function = reinterpret_cast<Function>(dlsym(library.get(), "GetTokenValue"));
        if (!function)
            continue;
        char value[kPlugInRoom + 1]{};
        int size = kPlugInRoom;
        if (function(context.c_str(), token.c_str(), value, &size) > 0) {
            const size_t length = std::min<size_t>(std::clamp(size, 0, kPlugInRoom - 1), strnlen(value, kPlugInRoom));
            return utf8_to_wide(std::string_view(value, length));
        }
    }
    return std::wstring();
}
