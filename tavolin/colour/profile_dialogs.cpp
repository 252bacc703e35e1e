#include "tavolin/colour/profile_dialogs.h"

#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/controls.h"
#include "tavolin/base/binding/preference_values.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/colour/colour_profile.h"
#include "tavolin/colour/profile_list.h"

#include <array>
#include <optional>

namespace
{

constexpr int16_t question_dialog = 1210;

std::wstring text(const wchar_t* category, const wchar_t* key, const wchar_t* placeholder = L"",
                  const std::wstring& value = {})
{
    TNxStringUTF8 filled = StringTable::Instance().Lookup(category, key);
    if (*placeholder)
        filled.Replace(placeholder, value, 0);
    return filled;
}

struct Answer {
    ProfileChoice choice;
    std::wstring text;
};
using Answers = std::array<Answer, 3>;

// One question with three answers. A list of profiles belongs to the answer `Selected`, which is the last one.
class ProfileQuestion : public CDialogHandler
{
public:
    ProfileQuestion(const std::wstring& question, const Answers& answers, ProfileChoice first,
                    const ProfileCatalogue& profiles = {}, const std::wstring& selected = {})
        : CDialogHandler({.dialog = question_dialog}), m_answers(answers)
    {
        if (!IsOpen())
            return;
        uint8_t shown[256];
        wstring_to_pstring(question, shown);
        SetItemText(kQuestion, shown);
        for (int16_t i = 0; i < int16_t(answers.size()); ++i) {
            wstring_to_pstring(answers[size_t(i)].text, shown);
            SetControlTitle(reinterpret_cast<ControlRef>(ItemHandle(int16_t(kFirstAnswer + i))), shown);
        }
        if (answers.back().choice == ProfileChoice::Selected)
            m_profiles.emplace(Dialog(), kProfiles, profiles, selected);
        else
            HideItem(kProfiles);
        Show(first);
    }

    ProfileChoice Ask() { return RunModal() ? m_choice : ProfileChoice::Cancel; }
    std::wstring Selected() const { return m_profiles ? m_profiles->Chosen() : std::wstring(); }

private:
    enum Item : int16_t { kQuestion = 3, kFirstAnswer = 4, kProfiles = 7 };

    void Show(ProfileChoice choice)
    {
        m_choice = choice;
        for (int16_t i = 0; i < int16_t(m_answers.size()); ++i)
            SetControlValue(int16_t(kFirstAnswer + i), m_answers[size_t(i)].choice == choice);
    }

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item >= kFirstAnswer && item < kProfiles)
            Show(m_answers[size_t(item - kFirstAnswer)].choice);
        else if (item == kProfiles && m_profiles && m_profiles->TrackClick())
            Show(ProfileChoice::Selected);
        return Request::GoOn;
    }

    const Answers m_answers;
    ProfileChoice m_choice = ProfileChoice::Cancel;
    std::optional<ProfileList> m_profiles;
};

// The profile chosen in the list is offered again next time.
ProfileChoice ask_with_list(const std::wstring& question, const Answers& answers, const char* remembered,
                            std::wstring& selected, const ProfileCatalogue& profiles = profile_catalogues().rgb,
                            ProfileChoice first = ProfileChoice::Default)
{
    selected.clear();
    DataBinding::read_preference(remembered, selected);
    ProfileQuestion dialog(question, answers, first, profiles, selected);
    const ProfileChoice choice = dialog.Ask();
    if (choice == ProfileChoice::Selected) {
        selected = dialog.Selected();
        DataBinding::write_preference(remembered, selected);
    }
    return choice;
}

// Names one of the profiles in another way.
std::wstring caption(ProfileCatalogue& profiles, const std::wstring& path, const wchar_t* key, const std::wstring& name)
{
    return profiles[path] = text(L"CM Convert From CMYK Dialog", key, L"{profileName}", name);
}

class InkProfilesQuestion : public CDialogHandler
{
public:
    InkProfilesQuestion(const std::wstring& document_name, const std::wstring& embedded)
        : CDialogHandler({.dialog = 1214})
    {
        if (!IsOpen())
            return;
        uint8_t shown[256];
        wstring_to_pstring(text(L"CM Convert From CMYK Dialog", L"Info", L"{documentName}", document_name), shown);
        SetItemText(kQuestion, shown);
        const std::wstring usual_inks = get_default_cmyk_profile_path(),
                           usual_document = get_default_rgb_profile_path();
        std::wstring chosen = caption(m_ink_profiles, usual_inks, L"Default Profile", m_ink_profiles[usual_inks]);
        if (!embedded.empty())
            chosen = caption(m_ink_profiles, {}, L"Embedded Profile", embedded);
        m_inks.emplace(Dialog(), kInks, m_ink_profiles, chosen);
        m_document.emplace(
            Dialog(), kDocument, m_document_profiles,
            caption(m_document_profiles, usual_document, L"Default Profile", m_document_profiles[usual_document]));
    }

    InkProfiles Chosen() const
    {
        return {find_path_by_name(m_ink_profiles, m_inks->Chosen()),
                find_path_by_name(m_document_profiles, m_document->Chosen())};
    }

private:
    enum Item : int16_t { kQuestion = 3, kInks = 4, kDocument = 5 };

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item == kInks)
            m_inks->TrackClick();
        else if (item == kDocument)
            m_document->TrackClick();
        return Request::GoOn;
    }

    ProfileCatalogue m_ink_profiles = profile_catalogues().cmyk, m_document_profiles = profile_catalogues().rgb;
    std::optional<ProfileList> m_inks, m_document;
};

} // namespace

ProfileChoice missing_profile_dialog(const std::wstring& document_name, std::wstring& selected)
{
    constexpr const wchar_t* category = L"CM Missing Profile Dialog";
    const std::wstring standard = get_working_rgb_profile().GetName();
    return ask_with_list(text(category, L"Missing Profile Info1", L"{fullname}", document_name),
                         {{{ProfileChoice::Default, text(category, L"Use Default", L"{profile}", standard)},
                           {ProfileChoice::None, text(category, L"No Profile")},
                           {ProfileChoice::Selected, text(category, L"Use Selected")}}},
                         "Dialog-MissingProfile-RGBProfiles-Selected", selected);
}

ProfileChoice profile_mismatch_dialog(const std::wstring& document_name, const std::wstring& embedded,
                                      const std::wstring& standard, std::wstring& selected)
{
    constexpr const wchar_t* category = L"CM Profile Mismatch Dialog";
    return ask_with_list(text(category, L"Profile Mismatch Info1", L"{fullname}", document_name),
                         {{{ProfileChoice::Embedded, text(category, L"Use Embedded", L"{profile}", embedded)},
                           {ProfileChoice::Default, text(category, L"Use Default", L"{profile}", standard)},
                           {ProfileChoice::Selected, text(category, L"Use Selected")}}},
                         "Dialog-ProfileMismatch-RGBProfiles-Selected", selected);
}

ProfileChoice place_profile_mismatch_dialog(const std::wstring& image, const std::wstring& document)
{
    constexpr const wchar_t* category = L"CM Place Profile Mismatch Dialog";
    const Answers answers = {{{ProfileChoice::Target, text(category, L"Use Document", L"{profile}", document)},
                              {ProfileChoice::Embedded, text(category, L"Use Image", L"{profile}", image)},
                              {ProfileChoice::None, text(category, L"No Profile")}}};
    return ProfileQuestion(text(category, L"Place Profile Mismatch Info"), answers, ProfileChoice::Target).Ask();
}

ProfileChoice assign_profile_choice(const std::wstring& document_name, const ProfileCatalogue& profiles, bool untagged,
                                    std::wstring& selected)
{
    constexpr const wchar_t* category = L"CM Assign Dialog";
    const std::wstring standard = get_working_rgb_profile().GetName();
    return ask_with_list(text(category, L"Info", L"{fullname}", document_name),
                         {{{ProfileChoice::Default, text(category, L"Use Default", L"{profile}", standard)},
                           {ProfileChoice::None, text(category, L"No Profile")},
                           {ProfileChoice::Selected, text(category, L"Use Selected")}}},
                         "Dialog-AssignProfile-RGBProfiles-Selected", selected, profiles,
                         untagged ? ProfileChoice::None : ProfileChoice::Default);
}

std::optional<InkProfiles> convert_from_cmyk_dialog(const std::wstring& document_name, const std::wstring& embedded)
{
    InkProfilesQuestion dialog(document_name, embedded);
    return dialog.IsOpen() && dialog.RunModal() ? std::optional(dialog.Chosen()) : std::nullopt;
}
