#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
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

// Empty when it is not there.
std::wstring find_path_by_name(const ProfileCatalogue& catalogue, const std::wstring& name);
std::wstring find_name_by_path(const ProfileCatalogue& catalogue, const std::wstring& path);

// --- Settings
enum class RGBPolicy : int16_t { UseEmbedded = 0 }; // all others: the default profile
enum class CMYKPolicy : int16_t { UseEmbedded = 0, UseDefault = 1, Refuse = 2 };

inline constexpr wchar_t usual_rgb_profile[] = L"Default RGB profile", usual_cmyk_profile[] = L"Default CMYK profile";
std::wstring usual_profile_name(const wchar_t* which); // until the user chooses; they come with the program
std::wstring get_default_rgb_profile_path();
std::wstring get_default_cmyk_profile_path();
RGBPolicy get_rgb_policy();
CMYKPolicy get_cmyk_policy();
bool get_missing_profile_prompt();
bool get_mismatch_profile_prompt();
int16_t get_cms_intent_setting(); // 0 to 3, in the order of the settings
uint32_t get_cms_intent();        // of conversions, as CreateMultiProfileTransform takes it
std::wstring get_proofing_profile_path();
int16_t get_proofing_intent_setting();
uint32_t get_proofing_intent();
uint32_t intent_to_icm(int16_t intent); // of the settings

// The default profiles, opened. They follow the settings, and so does the intent above; while a recording plays, all
// follow what it has told.
const CMProfile& get_working_rgb_profile();
std::shared_ptr<const CMProfile> share_working_rgb_profile();
std::shared_ptr<const CMProfile> default_cmyk_profile();

struct ToldColourSettings {
    std::shared_ptr<const CMProfile> rgb, cmyk; // null: as in the settings
    std::optional<int16_t> intent;
};
ToldColourSettings& told_colour_settings();
