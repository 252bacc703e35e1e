#pragma once

#include "ostro/store/policy_files.h"

#include <optional>
#include <string>

namespace MVXHESK
{

// What the settings, and the server's policies among them, leave of the service. They can only forbid: the painter's
// consent is asked before, elsewhere.
class CMsgPolicy
{
public:
    explicit CMsgPolicy(PolicyFiles* files) : m_files(files) {} // not owned; null reads as "nothing is set"

    std::optional<std::string> GetSetting(const std::string& name) const;
    bool SetSetting(const std::string& name, const std::string& value, bool for_machine);

    bool IsAllowed(const std::string& name) const; // unless "opt-out" or "disable"
    bool AllowsMessageTracking() const { return IsAllowed("communication_request_type_message_tracking"); }
    bool AllowsFeatureUsageTracking() const { return IsAllowed("communication_request_type_feature_usage_track"); }
    bool AllowsAutoUpdate() const { return IsAllowed("auto_update"); }
    bool IsOptedIn(); // an empty answer becomes "opt-in", from the next call on

    // The policies of a server's answer. One that would opt the painter in is left out. False when none may apply.
    bool ApplyPolicies(const std::string& answer);

private:
    PolicyFiles* m_files;
};

} // namespace MVXHESK
