#include "tavolin/base/texts/language.h"

#include "nxcore/strings/wide_string.h"
#include "platform/settings/registry.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/messages/messaging.h"
#include "tavolin/base/texts/xml_tree.h"

#include <cctype>
#include <cstdlib>
#include <optional>

namespace
{

constexpr wchar_t kSettings[] = L"SOFTWARE\\Mivex\\Tavolin\\1.0";
constexpr char kUsualLanguage[] = "EN";

// The numbers by which "LanguageMap.xml" names languages.
struct LanguageNumber {
    std::string_view locale;
    uint16_t primary;
    uint16_t sub = 1;
};

constexpr LanguageNumber kLanguages[] = {
    {"zh_TW", 0x04, 1}, {"zh", 0x04, 2}, {"cs", 0x05},       {"da", 0x06}, {"de_CH", 0x07, 2}, {"de_AT", 0x07, 3},
    {"de", 0x07},       {"el", 0x08},    {"en_GB", 0x09, 2}, {"en", 0x09}, {"es", 0x0A},       {"fi", 0x0B},
    {"fr_CA", 0x0C, 3}, {"fr", 0x0C},    {"he", 0x0D},       {"hu", 0x0E}, {"it", 0x10},       {"ja", 0x11},
    {"ko", 0x12},       {"nl", 0x13},    {"nb", 0x14},       {"pl", 0x15}, {"pt_BR", 0x16, 1}, {"pt", 0x16, 2},
    {"ru", 0x19},       {"sv", 0x1D},    {"tr", 0x1F},       {"uk", 0x22},
};

LanguageNumber desktop_language()
{
    for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
        const char* value = std::getenv(variable);
        if (!value || !*value)
            continue;
        for (const LanguageNumber& language : kLanguages)
            if (std::string_view(value).starts_with(language.locale) && !std::isalpha(value[language.locale.size()]))
                return language; // "fi_FI", not "fil_PH"
        break;
    }
    return {"en", 0x09};
}

uint16_t hexadecimal(const std::string& text)
{
    return uint16_t(std::strtoul(text.c_str(), nullptr, 16));
}

std::optional<std::string> chosen_language()
{
    for (const HKEY root : {HKEY_CURRENT_USER, HKEY_LOCAL_MACHINE}) {
        const auto settings = SettingsKey::Open(root, kSettings);
        if (const auto text = settings ? settings->ReadText(L"UILanguage") : std::nullopt)
            return w_to_mb(*text);
    }
    return std::nullopt;
}

std::optional<std::string> mapped_language()
{
    XmlTreeReader map;
    if (!map.Load(find_shipped_file(L"LanguageMap.xml")))
        return std::nullopt;
    const LanguageNumber wanted = desktop_language();
    for (const XmlElement* language : map.Root()->ChildrenNamed("language")) {
        const std::string& primary = language->Attribute("primary-id");
        const std::string& sub = language->Attribute("sub-id");
        if (!primary.empty() && hexadecimal(primary) == wanted.primary &&
            (sub.empty() || hexadecimal(sub) == wanted.sub))
            return language->Attribute("folder");
    }
    return std::nullopt;
}

bool has_folder(const std::string& language)
{
    const std::wstring name = mb_to_w(language);
    return is_plain_name(name) && TNxStringUTF8(find_shipped_file(name)).IsDirectory();
}

} // namespace

std::string get_ui_language()
{
    static const std::string decided = [] {
        const std::optional<std::string> chosen = chosen_language();
        return chosen ? *chosen : mapped_language().value_or(kUsualLanguage);
    }();
    return decided == kUsualLanguage || has_folder(decided) ? decided : kUsualLanguage;
}

TNxStringUTF8 ui_language_utf8()
{
    return get_ui_language();
}

void add_language_query(TNxStringUTF8& address)
{
    if (address.Find(L"lang=") == TNxStringUTF8::kNotFound)
        address += (address.FindCharPos('?') == TNxStringUTF8::kNotFound ? L"?lang=" : L"&lang=") + ui_language_utf8();
}

void expand_url_tokens(TNxStringUTF8& address)
{
    address.Replace(L"<LangCode>", ui_language_utf8(), 0);
    Mivex::Ostro::IBridge* const bridge = messaging_bridge();
    if (!bridge)
        return;
    const std::wstring text = address;
    std::wstring buffer = text;
    buffer.resize(10 * text.size() + 1);
    auto size = int32_t(buffer.size());
    if (bridge->ExpandTokens(buffer.data(), size))
        address = buffer.c_str();
}
