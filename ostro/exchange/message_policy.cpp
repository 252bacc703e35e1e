#include "ostro/exchange/message_policy.h"

#include "ostro/store/xml_files.h"
#include "ostro/util/utilities.h"

namespace MVXHESK
{

namespace
{

constexpr size_t kMostPolicies = 100; // of one answer; there are a few that mean anything

} // namespace

std::optional<std::string> CMsgPolicy::GetSetting(const std::string& name) const
{
    return m_files ? m_files->GetSetting(name) : std::nullopt;
}

bool CMsgPolicy::SetSetting(const std::string& name, const std::string& value, bool for_machine)
{
    using enum PolicyFiles::Scope;
    return m_files && m_files->SetSetting(name, value, "", for_machine ? machine : user);
}

bool CMsgPolicy::IsAllowed(const std::string& name) const
{
    const std::string value = GetSetting(name).value_or("");
    return !same_word(value, "opt-out") && !same_word(value, "disable");
}

bool CMsgPolicy::IsOptedIn()
{
    const std::optional<std::string> value =
        m_files ? std::optional(GetSetting("communication_option").value_or("")) : std::nullopt;
    if (value && value->empty()) {
        SetSetting("communication_option", "opt-in", false);
        return false;
    }
    return !value || !same_word(*value, "opt-out");
}

bool CMsgPolicy::ApplyPolicies(const std::string& answer)
{
    pugi::xml_document document;
    if (!LoadXmlText(document, answer))
        return false;
    const pugi::xml_node response = select_first(document, "/multipart/response[@type='message_policy']").node();
    if (!same_word(GetAttributeText(response, "status"), "ok"))
        return false;
    std::vector<PolicyFiles::Setting> settings;
    for (const pugi::xml_node policies : response.children("messagepolicies"))
        for (const pugi::xml_node policy : policies.children("policy")) {
            const std::string type = GetAttributeText(policy, "type"), value = GetAttributeText(policy, "value");
            if (settings.size() < kMostPolicies && (type != "communication_option" || !same_word(value, "opt-in")))
                settings.push_back({type, value});
        }
    if (m_files && !settings.empty())
        m_files->SetSettings(settings, "", PolicyFiles::Scope::machine);
    return true;
}

} // namespace MVXHESK
