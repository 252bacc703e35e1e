#include "tavolin/colour/profile_catalogue.h"

#include "platform/toolbox/paths.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/colour/colour_profile.h"

#include <algorithm>
#include <filesystem>

namespace
{

// The value that a settings dialog is about to change, else the stored one.
template <class T>
T read_setting(const std::string& name, T value)
{
    if (const auto* source = DataBinding::find_source<T>(name))
        return source->GetValue();
    DataBinding::read_preference(name, value);
    return value;
}

// Of two profiles with one name the newer one stays.
void add_profile(ProfileCatalogue& catalogue, const CMProfile& profile)
{
    const std::wstring known = find_path_by_name(catalogue, profile.GetName());
    if (!known.empty()) {
        CMProfile other;
        if (other.OpenFromFile(known) && profile.GetCreationDateTime() < other.GetCreationDateTime())
            return;
        catalogue.erase(known);
    }
    catalogue[profile.GetPath()] = profile.GetName();
}

void scan_folder(const std::wstring& folder, ProfileCatalogues& found)
{
    namespace fs = std::filesystem;
    std::vector<fs::path> files;
    std::error_code error;
    constexpr auto options = fs::directory_options::skip_permission_denied;
    for (fs::recursive_directory_iterator entry(to_path(folder), options, error), end; !error && entry != end;
         entry.increment(error))
        if (entry->is_regular_file(error))
            files.push_back(entry->path());
    std::ranges::sort(files);
    for (const fs::path& file : files) {
        CMProfile profile;
        if (!profile.OpenFromFile(to_wide(file)))
            continue;
        add_profile(profile.IsRGB() ? found.rgb : found.cmyk, profile);
        if (profile.IsDeviceClass())
            add_profile(found.devices, profile);
    }
}

// The first profile stands for one that is gone.
std::wstring path_of_choice(const ProfileCatalogue& catalogue, const std::wstring& name)
{
    const std::wstring path = find_path_by_name(catalogue, name);
    return path.empty() && !catalogue.empty() ? catalogue.begin()->first : path;
}

int16_t known_intent(int16_t intent)
{
    return intent >= 0 && intent < 4 ? intent : int16_t(0);
}

// Never null.
std::shared_ptr<const CMProfile> follow_path(std::shared_ptr<const CMProfile>& opened, const std::wstring& path)
{
    if (!opened || opened->GetPath() != path) {
        const auto other = std::make_shared<CMProfile>();
        other->OpenFromFile(path);
        opened = other;
    }
    return opened;
}

} // namespace

uint32_t intent_to_icm(int16_t intent)
{
    constexpr uint32_t intents[] = {INTENT_PERCEPTUAL, INTENT_SATURATION, INTENT_RELATIVE_COLORIMETRIC,
                                    INTENT_ABSOLUTE_COLORIMETRIC};
    return intents[known_intent(intent)];
}

const ProfileCatalogues& profile_catalogues()
{
    static const ProfileCatalogues catalogues = [] {
        ProfileCatalogues found;
        for (const std::wstring& folder : GetColorDirectoriesW())
            scan_folder(folder, found);
        return found;
    }();
    return catalogues;
}

std::wstring find_path_by_name(const ProfileCatalogue& catalogue, const std::wstring& name)
{
    const auto found = std::ranges::find(catalogue, name, &ProfileCatalogue::value_type::second);
    return found == catalogue.end() ? std::wstring() : found->first;
}

std::wstring find_name_by_path(const ProfileCatalogue& catalogue, const std::wstring& path)
{
    const auto found = catalogue.find(path);
    return found == catalogue.end() ? std::wstring() : found->second;
}

std::wstring usual_profile_name(const wchar_t* which)
{
    return StringTable::Instance().Lookup(L"Color Management", which);
}

std::wstring get_default_rgb_profile_path()
{
    return path_of_choice(profile_catalogues().rgb,
                          read_setting("Dialog-CMSettings-DefaultRGB-Selected", usual_profile_name(usual_rgb_profile)));
}

std::wstring get_default_cmyk_profile_path()
{
    return path_of_choice(profile_catalogues().cmyk, read_setting("Dialog-CMSettings-DefaultCMYK-Selected",
                                                                  usual_profile_name(usual_cmyk_profile)));
}

RGBPolicy get_rgb_policy()
{
    return RGBPolicy(read_setting<int16_t>("Dialog-CMSettings-RGBPolicy", 0));
}

CMYKPolicy get_cmyk_policy()
{
    const auto policy = CMYKPolicy(read_setting<int16_t>("Dialog-CMSettings-CMYKPolicy", 0));
    return policy == CMYKPolicy::UseEmbedded || policy == CMYKPolicy::UseDefault ? policy : CMYKPolicy::Refuse;
}

bool get_missing_profile_prompt()
{
    return read_setting("Dialog-CMSettings-MissingProfile", false);
}

bool get_mismatch_profile_prompt()
{
    return read_setting("Dialog-CMSettings-MismatchProfile", false);
}

int16_t get_cms_intent_setting()
{
    return known_intent(read_setting<int16_t>("Dialog-CMSettings-Intent", 0));
}

uint32_t get_cms_intent()
{
    return intent_to_icm(told_colour_settings().intent.value_or(get_cms_intent_setting()));
}

std::wstring get_proofing_profile_path()
{
    return path_of_choice(profile_catalogues().devices,
                          read_setting("Dialog-CMProofing-Profiles-Selected", usual_profile_name(usual_cmyk_profile)));
}

int16_t get_proofing_intent_setting()
{
    return known_intent(read_setting<int16_t>("Dialog-CMProofing-RenderingIntent", 2));
}

uint32_t get_proofing_intent()
{
    return intent_to_icm(get_proofing_intent_setting());
}

ToldColourSettings& told_colour_settings()
{
    static ToldColourSettings told;
    return told;
}

const CMProfile& get_working_rgb_profile()
{
    return *share_working_rgb_profile();
}

std::shared_ptr<const CMProfile> share_working_rgb_profile()
{
    static std::shared_ptr<const CMProfile> opened;
    return told_colour_settings().rgb ? told_colour_settings().rgb
                                      : follow_path(opened, get_default_rgb_profile_path());
}

std::shared_ptr<const CMProfile> default_cmyk_profile()
{
    static std::shared_ptr<const CMProfile> opened;
    return told_colour_settings().cmyk ? told_colour_settings().cmyk
                                       : follow_path(opened, get_default_cmyk_profile_path());
}
