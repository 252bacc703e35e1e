#include "ostro/store/policy_files.h"

#include "ostro/store/conditions.h"
#include "ostro/store/xml_files.h"
#include "ostro/util/utilities.h"

#include <algorithm>
#include <ctime>
#include <vector>

namespace
{

pugi::xml_node find_policy(const pugi::xml_document& document, const std::string& name)
{
    for (const pugi::xml_node policy : document.child("policylist").children("policy"))
        if (GetAttributeText(policy, "type") == name)
            return policy;
    return {};
}

pugi::xml_node find_or_add_policy(pugi::xml_document& document, const std::string& name)
{
    if (const pugi::xml_node policy = find_policy(document, name))
        return policy;
    pugi::xml_node list = document.child("policylist");
    if (!list) {
        document.reset(); // its root is another: no list of settings
        list = document.append_child("policylist");
        list.append_attribute("version") = "1";
    }
    pugi::xml_node policy = list.append_child("policy");
    policy.append_attribute("type") = name.c_str();
    return policy;
}

void set_attribute(pugi::xml_node node, const char* name, const std::string& value)
{
    pugi::xml_attribute attribute = node.attribute(name);
    (attribute ? attribute : node.append_attribute(name)) = value.c_str();
}

} // namespace

void PolicyFiles::SetFolder(size_t file, const std::wstring& folder)
{
    m_files[file].path = folder.empty() ? std::wstring() : JoinText(folder, L"Message.policy");
}

bool PolicyFiles::Load()
{
    for (File& file : m_files)
        if (file.path.empty() || !LoadXmlFile(file.document, file.path))
            file.document.reset();
    return m_loaded = true;
}

std::optional<std::string> PolicyFiles::GetSetting(const std::string& name) const
{
    if (!m_loaded)
        return {};
    std::vector<pugi::xml_node> policies{find_policy(m_files[2].document, name),
                                         find_policy(m_files[1].document, name)};
    std::ranges::stable_sort(policies, std::ranges::greater(),
                             [](pugi::xml_node policy) { return policy.attribute("timestamp").as_llong(); });
    policies.push_back(find_policy(m_files[0].document, name));
    for (const pugi::xml_node policy : policies)
        if (policy.attribute("value") && Holds(policy))
            return GetAttributeText(policy, "value");
    return {};
}

bool PolicyFiles::SetSetting(const std::string& name, const std::string& value, const std::string& condition,
                             Scope scope)
{
    const Setting one{name, value};
    return !name.empty() && SetSettings({&one, 1}, condition, scope);
}

bool PolicyFiles::SetSettings(std::span<const Setting> settings, const std::string& condition, Scope scope)
{
    if (!m_loaded || settings.empty() || scope == Scope::none)
        return false;
    File& file = m_files[scope == Scope::machine ? 1 : 2];
    const size_t folder = file.path.rfind(L'/');
    if (folder == std::wstring::npos || !CreateFolderPath(file.path.substr(0, folder)))
        return false;
    for (const auto& [name, value] : settings) {
        if (name.empty())
            continue;
        pugi::xml_node policy = find_or_add_policy(file.document, name);
        const bool same = policy.attribute("value") && policy.attribute("timestamp") &&
                          GetAttributeText(policy, "when") == condition && GetAttributeText(policy, "value") == value;
        if (!same || scope != Scope::machine)
            set_attribute(policy, "timestamp", std::to_string(std::time(nullptr)));
        set_attribute(policy, "when", condition);
        set_attribute(policy, "value", value);
    }
    return bool(SaveXmlFile(file.document, file.path));
}

void PolicyFiles::LoadConditionData(const std::string& product_manifest)
{
    if (!LoadXmlText(m_conditions, product_manifest))
        m_conditions.reset();
}

bool PolicyFiles::Holds(pugi::xml_node policy) const
{
    const std::string condition = GetAttributeText(policy, "when");
    ConditionSteps steps;
    return condition.empty() || selects_anything(m_conditions, condition, steps);
}
