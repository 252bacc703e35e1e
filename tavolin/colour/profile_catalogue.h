#pragma once

#include <cstdint>
#include <map>
#include <string>

class CMProfile;

// The profiles that are installed, and what the user chose among them.

using ProfileCatalogue = std::map<std::wstring, std::wstring>; // names by path

struct ProfileCatalogues {
    ProfileCatalogue rgb;
    ProfileCatalogue cmyk;
    ProfileCatalogue devices; // screens and printers, of both kinds
};
const ProfileCatalogues& profile_catalogues(); // the folders are searched once

// Empty when no profile has the name.
std::wstring find_path_by_name(const ProfileCatalogue& catalogue, const std::wstring& name);

// --- Settings
enum class RGBPolicy : int16_t { UseEmbedded = 0 }; // all others: the default profile

std::wstring get_default_rgb_profile_path();
std::wstring get_default_cmyk_profile_path();
RGBPolicy get_rgb_policy();
bool get_missing_profile_prompt();
bool get_mismatch_profile_prompt();
int16_t get_cms_intent_setting(); // 0 to 3, in the order of the settings
uint32_t get_cms_intent();        // as CreateMultiProfileTransform takes it
std::wstring get_proofing_profile_path();
uint32_t get_proofing_intent();

// The default RGB profile, opened; it follows the setting.
const CMProfile& get_working_rgb_profile();
