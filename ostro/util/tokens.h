#pragma once

#include "ostro/util/string_ex.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

// Names between "<" and ">" in addresses and in names of folders, such as "<LangCode>", give way to their values. A
// chain of providers is asked in turn. Names ignore case.

class WTokenValueProvider
{
public:
    virtual ~WTokenValueProvider() = default;
    virtual std::optional<std::wstring> GetTokenValue(const std::wstring& name) = 0;
    void SetNext(WTokenValueProvider* next) { m_next = next; } // not owned

protected:
    std::optional<std::wstring> AskNext(const std::wstring& name);
    static bool NameIs(const std::wstring& name, const std::wstring& text);

private:
    WTokenValueProvider* m_next = nullptr;
};

class WTokenReplacer
{
public:
    void SetProvider(WTokenValueProvider* first) { m_first = first; } // not owned

    // A value may hold further names. One that nobody knows stays as it is.
    std::wstring ReplaceTokens(const std::wstring& text) const;
    void ReplaceDelimited(WStringEx& text, wchar_t opening, wchar_t closing) const; // other signs than "<" and ">"

    // In place, when the result has room with its terminator; otherwise false, and `size` is the length it needs.
    bool ExpandInBuffer(wchar_t* buffer, int32_t& size) const;

private:
    WTokenValueProvider* m_first = nullptr;
};

// Asks libraries that a distributor installed in the program's folder: settings of the machine, in "TokenPlugIns" below
// the product's key, name them in values that begin with "DllName". The end of a chain: it always answers.
class CHeskPlugIn : public WTokenValueProvider
{
public:
    // int GetTokenValue(const char* context, const char* name, char* value, int* size): above 0 when it knows the name.
    // `value` has room for 260 characters and a terminator; texts are UTF-8.
    using Function = int (*)(const char*, const char*, char*, int*);

    void SetUp(const std::wstring& product_key, const std::wstring& folder, const std::wstring& context);
    std::optional<std::wstring> GetTokenValue(const std::wstring& name) override;

private:
    void Load();

    std::wstring m_key, m_folder, m_context;
    std::vector<std::unique_ptr<void, int (*)(void*)>> m_libraries;
    bool m_loaded = false;
};
