#pragma once

#include "tavolin/colour/profile_changes.h"

// What the painter does about the profile of the current document, with a record for scripts. It holds the profile, for
// whoever plays it without having that.
void assign_told_profile(canvas& document, const DocumentProfile& profile);
bool convert_to_told_profile(canvas& document, const std::shared_ptr<const CMProfile>& profile, uint32_t intent,
                             ConvertedLayers layers);
