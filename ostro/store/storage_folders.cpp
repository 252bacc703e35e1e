#include "ostro/store/storage_folders.h"

#include "ostro/util/utilities.h"

#include <algorithm>

namespace
{

constexpr const wchar_t* kCacheNumber = L"CacheNumber";

// Identifiers are parts of a path, and come from elsewhere.
std::wstring as_folder_name(std::wstring text)
{
    std::ranges::replace_if(
        text, [](wchar_t c) { return c == L'/' || c == L'\\' || c < L' '; }, L'_');
    return text.find_first_not_of(L'.') == std::wstring::npos ? std::wstring() : text;
}

} // namespace

CMessageStorageInfo& CMessageStorageInfo::operator=(const CMessageStorageInfo& other)
{
    Assign(other);
    return *this;
}

void CMessageStorageInfo::Assign(const CMessageStorageInfo& other)
{
    if (this == &other)
        return;
    m_license = other.m_license;
    m_source = other.m_source;
    m_language = other.m_language;
    m_key = other.m_key;
    std::ranges::copy(other.m_cache_folders, m_cache_folders);
    m_preload_folder = other.m_preload_folder;
    m_cache_number = other.m_cache_number;
    SetNext(nullptr);
}

std::optional<std::wstring> CMessageStorageInfo::GetTokenValue(const std::wstring& name)
{
    if (NameIs(name, L"License"))
        return m_license;
    if (NameIs(name, L"SourceID") && !m_source.empty())
        return m_source;
    if (NameIs(name, L"LangCode"))
        return m_language;
    return AskNext(name);
}

bool CMessageStorageInfo::Init(const std::wstring& key, const WTokenReplacer& tokens)
{
    m_license = as_folder_name(tokens.ReplaceTokens(L"<License>"));
    m_source = as_folder_name(tokens.ReplaceTokens(L"<SourceID>"));
    m_language = as_folder_name(tokens.ReplaceTokens(L"<LangCode>"));
    m_key = key;
    if (!m_license.empty() && !m_source.empty() && !m_language.empty()) {
        LoadCacheNumber();
        ComputeFolders();
    }
    return true;
}

void CMessageStorageInfo::LoadCacheNumber()
{
    for (const HKEY root : {HKEY_CURRENT_USER, HKEY_LOCAL_MACHINE})
        if (const std::optional<uint32_t> number = ReadDword(root, m_key, kCacheNumber)) {
            m_cache_number = int(*number);
            return;
        }
    WriteDword(HKEY_CURRENT_USER, m_key, kCacheNumber, uint32_t(m_cache_number));
}

bool CMessageStorageInfo::ComputeFolders()
{
    // The tokens alone are expanded: a home folder may have such a name.
    const std::wstring folder = ExpandText(L"/Mivex/Messages/<License>_<SourceID>/<LangCode>/MessageCache");
    const std::wstring user = GetUserAppDataFolder(), common = GetCommonAppDataFolder();
    for (int number : {1, 2})
        m_cache_folders[number - 1] = user.empty() ? L"" : user + folder + std::to_wstring(number);
    m_preload_folder = common.empty() ? L"" : common + folder + L"1";
    return true;
}

int CMessageStorageInfo::CacheNumber(bool current) const
{
    if (current)
        return m_cache_number;
    return m_cache_number == 1 ? 2 : 1;
}

bool CMessageStorageInfo::CommitCacheNumber(bool current) const
{
    return WriteDword(HKEY_CURRENT_USER, m_key, kCacheNumber, uint32_t(CacheNumber(current)));
}

std::wstring CMessageStorageInfo::CacheFolder(bool current) const
{
    const int number = CacheNumber(current);
    return number == 1 || number == 2 ? m_cache_folders[number - 1] : std::wstring();
}

std::wstring CMessageStorageInfo::CachePath(bool current, const std::wstring& relative) const
{
    return path_below(CacheFolder(current), relative);
}

std::wstring CMessageStorageInfo::PreloadPath(const std::wstring& relative) const
{
    return path_below(m_preload_folder, relative);
}

std::wstring CMessageStorageInfo::Path(bool preload, bool current, const std::wstring& relative) const
{
    return preload ? PreloadPath(relative) : CachePath(current, relative);
}

std::wstring CMessageStorageInfo::WorkflowFolder() const
{
    const std::wstring folder = CachePath(true, L"Workflow");
    return FolderExists(folder) ? folder : PreloadPath(L"Workflow");
}
