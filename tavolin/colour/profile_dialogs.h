#pragma once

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
