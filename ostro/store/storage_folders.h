#pragma once

#include "ostro/util/tokens.h"

// Where the messages of one product lie. Two folders take turns, so that a new set is complete before anybody reads it;
// a third holds what a distributor delivered with the program. Each has "Messages" and "Workflow" below it. Without a
// licence, a source and a language there are no folders, and every path is empty.
class CMessageStorageInfo : public WTokenValueProvider
{
public:
    CMessageStorageInfo() { m_replacer.SetProvider(this); }
    CMessageStorageInfo(const CMessageStorageInfo& other) : CMessageStorageInfo() { Assign(other); }
    CMessageStorageInfo& operator=(const CMessageStorageInfo& other);

    std::optional<std::wstring> GetTokenValue(const std::wstring& name) override;
    void Assign(const CMessageStorageInfo& other);
    std::wstring ExpandText(const std::wstring& text) const { return m_replacer.ReplaceTokens(text); }

    bool Init(const std::wstring& key, const WTokenReplacer& tokens);
    void LoadCacheNumber();
    bool ComputeFolders();

    // `current`: the one that is read; else the one that stands by.
    int CacheNumber(bool current) const;
    void SetCacheNumber(bool current) { m_cache_number = CacheNumber(current); }
    bool CommitCacheNumber(bool current) const; // from the next start on
    std::wstring CacheFolder(bool current) const;

    std::wstring CachePath(bool current, const std::wstring& relative) const;
    std::wstring PreloadPath(const std::wstring& relative) const;
    std::wstring Path(bool preload, bool current, const std::wstring& relative) const;
    std::wstring MessagesPath(bool current) const { return CachePath(current, L"Messages"); }
    std::wstring PreloadMessagesPath() const { return PreloadPath(L"Messages"); }
    std::wstring WorkflowFolder() const;

private:
    std::wstring m_license, m_source, m_language;
    std::wstring m_key;
    std::wstring m_cache_folders[2], m_preload_folder;
    int m_cache_number = 2;
    WTokenReplacer m_replacer;
};
