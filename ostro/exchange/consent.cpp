#include "ostro/exchange/consent.h"

#include "ostro/util/utilities.h"
#include "platform/settings/settings_lock.h"

#include <algorithm>
#include <curl/curl.h>
#include <memory>
#include <strings.h>

namespace
{

constexpr const wchar_t* kAnswersKey = L"\\ZRB\\Consent";

class Address
{
public:
    explicit Address(const std::string& text) : m_url(curl_url(), curl_url_cleanup)
    {
        m_good = m_url && curl_url_set(m_url.get(), CURLUPART_URL, text.c_str(), CURLU_NON_SUPPORT_SCHEME) == CURLUE_OK;
    }

    explicit operator bool() const { return m_good; }

    std::string Part(CURLUPart part) const
    {
        char* text = nullptr;
        if (curl_url_get(m_url.get(), part, &text, 0) != CURLUE_OK)
            return {};
        const std::string copy = text;
        curl_free(text);
        return copy;
    }

    void Set(CURLUPart part, const char* text) { curl_url_set(m_url.get(), part, text, 0); }

private:
    std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> m_url;
    bool m_good = false;
};

bool agreed(Purpose why, const Choices& choices)
{
    switch (why) {
    case Purpose::messages:
        return choices.messages;
    case Purpose::updates:
        return choices.updates;
    case Purpose::clicked_update:
    case Purpose::clicked_page:
        return true;
    }
    return false;
}

} // namespace

Choices read_choices(const std::wstring& product_key)
{
    return previous_choices(product_key).value_or(Choices());
}

std::optional<Choices> previous_choices(const std::wstring& product_key)
{
    const std::wstring key = product_key + kAnswersKey;
    const auto messages = ReadDword(HKEY_CURRENT_USER, key, L"Messages");
    const auto updates = ReadDword(HKEY_CURRENT_USER, key, L"Updates");
    if (!messages && !updates)
        return {};
    return Choices{messages == 1u, updates == 1u};
}

bool write_choices(const std::wstring& product_key, const Choices& choices)
{
    const SettingsLock lock;
    const std::wstring key = product_key + kAnswersKey;
    WriteDword(HKEY_CURRENT_USER, key, L"Messages", choices.messages);
    WriteDword(HKEY_CURRENT_USER, key, L"Updates", choices.updates);
    return lock.Save();
}

std::optional<Permit> may_contact(Purpose why, const Choices& choices, const std::string& address)
{
    const std::string safe = safe_address(address);
    if (safe.empty() || !agreed(why, choices))
        return {};
    return Permit(why, safe);
}

std::string safe_address(const std::string& text)
{
    Address address(text);
    if (!address)
        return {};
    const std::string scheme = address.Part(CURLUPART_SCHEME);
    if (scheme == "http" && address.Part(CURLUPART_HOST) != "127.0.0.1") {
        address.Set(CURLUPART_SCHEME, "https");
        if (address.Part(CURLUPART_PORT) == "80")
            address.Set(CURLUPART_PORT, nullptr);
    } else if (scheme != "http" && scheme != "https") {
        return {};
    }
    return address.Part(CURLUPART_URL);
}

bool is_same_server(const std::string& text, const std::string& other_text)
{
    const Address address(safe_address(text)), other(safe_address(other_text));
    constexpr CURLUPart parts[] = {CURLUPART_SCHEME, CURLUPART_HOST, CURLUPART_PORT};
    return address && other && std::ranges::all_of(parts, [&](CURLUPart part) {
               return strcasecmp(address.Part(part).c_str(), other.Part(part).c_str()) == 0;
           });
}
