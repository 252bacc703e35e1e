#include "tavolin/base/texts/string_substitution.h"

#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/content/resource_folders.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/texts/xml_tree.h"
#include "tavolin/base/toolbox/pascal_strings.h"

#include <cstdio>
#include <cstdlib>
#include <memory>
#include <optional>

namespace
{

constexpr int16_t kFileNames = 4000; // string list
constexpr int16_t kSubstitutionFile = 3;

std::unique_ptr<CStringSubstitution>& instance()
{
    static std::unique_ptr<CStringSubstitution> substitution;
    return substitution;
}

// Makes a resource file the current one, with loading on.
class ResourceScope
{
public:
    explicit ResourceScope(int16_t file) : m_saved(CurResFile()), m_loading(ResLoad())
    {
        if (file != -1)
            UseResFile(file);
        SetResLoad(true);
    }
    ~ResourceScope()
    {
        UseResFile(m_saved);
        SetResLoad(m_loading);
    }
    ResourceScope(const ResourceScope&) = delete;

private:
    int16_t m_saved;
    bool m_loading;
};

struct Reference {
    int16_t list;
    int16_t item;
    std::string fallback; // carried by longer references
};

std::optional<Reference> read_reference(const std::string& text)
{
    constexpr size_t kPrefix = 19;
    constexpr size_t kEnd = 6;
    short list = 0;
    short item = 0;
    if (std::sscanf(text.c_str(), "<str t=%05hd i=%03hd>", &list, &item) != 2)
        return std::nullopt;
    const bool carriesMore = text.size() > kPrefix + kEnd;
    return Reference{list, item, carriesMore ? text.substr(kPrefix, text.size() - kPrefix - kEnd) : std::string()};
}

} // namespace

void CReverseLookup::Lookup(ConstPascal localized, PascalBuffer builtIn) const
{
    const auto found = m_names.find(pstring_to_string(localized));
    if (found != m_names.end())
        string_to_pstring(found->second, builtIn);
    else if (localized != builtIn)
        copy_pstring(builtIn, localized);
}

void CReverseLookup::Insert(ConstPascal localized, ConstPascal builtIn)
{
    m_names[pstring_to_string(localized)] = pstring_to_string(builtIn);
}

// The object is known before its file is opened, because the file's name is a text that may be looked for here.
CStringSubstitution& CStringSubstitution::Instance()
{
    if (!instance()) {
        instance().reset(new CStringSubstitution);
        instance()->OpenResourceFile();
    }
    return *instance();
}

void CStringSubstitution::Release()
{
    if (instance() && instance()->m_resource_file != -1)
        CloseResFile(instance()->m_resource_file);
    instance().reset();
}

bool CStringSubstitution::IsAvailable()
{
    return Instance().m_resource_file != -1;
}

void CStringSubstitution::OpenResourceFile()
{
    TNxStringUTF8 name;
    TNxStringUTF8 path;
    if (!get_ind_string_utf8(name, kFileNames, kSubstitutionFile) || !find_resource_folder(name, path))
        return;
    const int16_t saved = CurResFile();
    m_resource_file = OpenResFileW(path, kReadResources);
    UseResFile(saved);
}

bool CStringSubstitution::GetListItem(int16_t list, int16_t item, ConstPascal name, PascalBuffer out)
{
    const ResourceScope scope(m_resource_file);
    uint8_t text[256] = {};
    if (!name || name[0] == 0 || !Substitute(name, text))
        GetIndString(text, list, item);
    if (text[0] == 0)
        return false;
    copy_pstring(out, text);
    return true;
}

bool CStringSubstitution::GetListItemFor(int16_t list, int16_t item, const std::string& name, std::string& out)
{
    uint8_t pascalName[256];
    uint8_t text[256];
    string_to_pstring(name, pascalName);
    if (!GetListItem(list, item, pascalName, text))
        return false;
    out = pstring_to_string(text);
    return true;
}

bool CStringSubstitution::SubstituteString(const std::string& text, std::string& out)
{
    if (FindSubstitute(text, out))
        return true;
    out = text;
    const std::optional<Reference> reference = read_reference(text);
    if (!reference)
        return false;
    if (!GetListItemFor(reference->list, reference->item, {}, out) && !reference->fallback.empty())
        out = reference->fallback;
    return true;
}

bool CStringSubstitution::Substitute(ConstPascal text, PascalBuffer out)
{
    std::string substitute;
    const bool found = SubstituteString(pstring_to_string(text), substitute);
    string_to_pstring(substitute, out);
    return found;
}

bool CStringSubstitution::SubstituteUtf8(const TNxStringUTF8& text, PascalBuffer out)
{
    std::string substitute;
    const bool found = SubstituteString(text, substitute);
    string_to_pstring(substitute, out);
    return found;
}

bool CStringSubstitution::SubstituteAndRemember(ConstPascal text, PascalBuffer out, CReverseLookup& names)
{
    uint8_t builtIn[256];
    copy_pstring(builtIn, text);
    const bool found = Substitute(builtIn, out);
    names.Insert(out, builtIn);
    return found;
}

bool CStringSubstitution::SubstituteAndRememberWide(ConstPascal text, std::wstring& out, CReverseLookup& names)
{
    uint8_t localized[256];
    const bool found = SubstituteAndRemember(text, localized, names);
    out = pstring_to_wstring(localized);
    return found;
}

bool CStringSubstitution::FindSubstitute(const std::string& text, std::string& out) const
{
    const auto found = m_substitutes.find(text);
    if (found == m_substitutes.end())
        return false;
    out = found->second;
    return true;
}

void CStringSubstitution::SetSubstitute(const std::string& builtIn, const std::string& localized)
{
    m_substitutes[builtIn] = localized;
}

bool CStringSubstitution::MakeReference(ConstPascal text, int16_t list, PascalBuffer out)
{
    const ResourceScope scope(m_resource_file);
    const std::string wanted = pstring_to_string(text);
    out[0] = 0;
    for (int16_t item = 1; item < INT16_MAX; item++) {
        uint8_t listed[256] = {};
        GetIndString(listed, list, item);
        if (listed[0] == 0)
            return false;
        if (pstring_to_string(listed) == wanted) {
            char reference[32];
            std::snprintf(reference, sizeof reference, "<str t=%05hd i=%03hd>", list, item);
            string_to_pstring(reference, out);
            return true;
        }
    }
    return false;
}

bool CStringSubstitution::ReadFormatControl(const std::wstring& path, int32_t& table, int32_t& index)
{
    std::optional<int32_t> readTable;
    std::optional<int32_t> readIndex;
    XmlHandlers handlers;
    handlers.elementStart = [&](const std::string& name, const XmlAttributes& attributes) {
        if (name != "format-control-parameters")
            return;
        if (const auto found = attributes.find("substitution-table"); found != attributes.end())
            readTable = std::atoi(found->second.c_str());
        if (const auto found = attributes.find("substitution-index"); found != attributes.end())
            readIndex = std::atoi(found->second.c_str());
    };
    handlers.finished = [&] { return readTable && readIndex; };
    XmlTreeReader::ParseFile(path, XmlEncoding::Latin1, handlers);
    if (!readTable || !readIndex)
        return false;
    table = *readTable;
    index = *readIndex;
    return true;
}
