#pragma once

#include "tavolin/colour/profile_catalogue.h"

#include <optional>
#include <string>

// What to do about the profile of a picture that is opened or placed.
enum class ProfileChoice {
    Embedded = 0,
    Default = 1,
    None = 2,
    Selected = 3, // by the user, from the list
    Target = 4,   // placing: that of the document
    Cancel = 5,
};

ProfileChoice missing_profile_dialog(const std::wstring& document_name, std::wstring& selected);
ProfileChoice profile_mismatch_dialog(const std::wstring& document_name, const std::wstring& embedded,
                                      const std::wstring& standard, std::wstring& selected);
ProfileChoice place_profile_mismatch_dialog(const std::wstring& image, const std::wstring& document);

// For a document that is open; `profiles` are offered. Cancel, Default, None or Selected.
ProfileChoice assign_profile_choice(const std::wstring& document_name, const ProfileCatalogue& profiles, bool untagged,
                                    std::wstring& selected);

// The files of the profiles that a picture in inks gets when it is opened. Nothing: it stays closed.
struct InkProfiles {
    std::wstring inks; // empty: those that it brings along
    std::wstring document;
};
std::optional<InkProfiles> convert_from_cmyk_dialog(const std::wstring& document_name, const std::wstring& embedded);
