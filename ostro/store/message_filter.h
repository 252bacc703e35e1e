#pragma once

#include "ostro/store/conditions.h"

#include <cstdint>
#include <optional>
#include <pugixml.hpp>
#include <string>

namespace MVXHESK
{

// Tells whether a message is meant for this computer, and for now. Its conditions are XPaths joined by " OR ", " | "
// and " AND ", in that order of binding; each holds when it selects anything in the description of the product, in
// that of the system, or among the settings.
class CMsgFilter
{
public:
    bool IsValid(pugi::xml_node message, std::optional<int64_t> time = {}) const; // seconds since 1970; else now
    bool IsVisible(pugi::xml_node message) const;
    // Both, for one of many messages, whose conditions share their steps.
    bool IsForNow(pugi::xml_node message, ConditionSteps& steps) const;

    bool SetProductManifest(const std::string& xml);
    bool SetSystemInfo(const std::string& xml);
    bool IsOnline() const; // by the system's description

    bool EvaluateCondition(const std::string& condition) const; // an empty one holds

private:
    bool EvaluateCondition(const std::string& condition, ConditionSteps& shared) const;
    bool Selects(const std::string& path, ConditionSteps& steps) const;

    pugi::xml_document m_manifest, m_system;
};

} // namespace MVXHESK
