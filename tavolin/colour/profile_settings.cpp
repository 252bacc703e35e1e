#include "tavolin/colour/profile_settings.h"

#include "tavolin/base/binding/preference_values.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/colour/profile_list.h"
#include "tavolin/colour/told_profiles.h"
#include "tavolin/upcalls/document_windows.h"

namespace
{

constexpr int16_t settings_dialog = 1211;
constexpr int16_t intent_menu = 1210, policy_menu = 1211, ink_policy_menu = 1212;

class ProfileSettings : public CDialogHandler
{
public:
    ProfileSettings() : CDialogHandler({.dialog = settings_dialog})
    {
        SetControlValue(kAskAboutMissing, get_missing_profile_prompt());
        SetControlValue(kAskAboutOthers, get_mismatch_profile_prompt());
    }

private:
    enum Item : int16_t {
        kRGB = 3,
        kCMYK = 4,
        kIntent = 5,
        kPolicy = 6,
        kAskAboutMissing = 7,
        kAskAboutOthers = 8,
        kInkPolicy = 9,
    };

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        switch (item) {
        case kRGB:
            m_rgb.TrackClick();
            break;
        case kCMYK:
            m_cmyk.TrackClick();
            break;
        case kIntent:
            m_intents.TrackClick();
            break;
        case kPolicy:
            m_policies.TrackClick();
            break;
        case kInkPolicy:
            m_ink_policies.TrackClick();
            break;
        case kAskAboutMissing:
        case kAskAboutOthers:
            SetControlValue(item, !GetControlValue(item));
            break;
        }
        return Request::GoOn;
    }

    bool Accept() override
    {
        using DataBinding::write_preference;
        write_preference("Dialog-CMSettings-DefaultRGB-Selected", m_rgb.Chosen());
        write_preference("Dialog-CMSettings-DefaultCMYK-Selected", m_cmyk.Chosen());
        write_preference("Dialog-CMSettings-Intent", int16_t(m_intent - 1));
        write_preference("Dialog-CMSettings-RGBPolicy", int16_t(m_policy - 1));
        write_preference("Dialog-CMSettings-CMYKPolicy", int16_t(m_ink_policy - 1));
        write_preference("Dialog-CMSettings-MissingProfile", GetControlValue(kAskAboutMissing) != 0);
        write_preference("Dialog-CMSettings-MismatchProfile", GetControlValue(kAskAboutOthers) != 0);
        return true;
    }

    int16_t m_intent = int16_t(get_cms_intent_setting() + 1);
    int16_t m_policy = get_rgb_policy() == RGBPolicy::UseEmbedded ? 1 : 2;
    int16_t m_ink_policy = int16_t(int16_t(get_cmyk_policy()) + 1);
    ProfileList m_rgb{Dialog(), kRGB, profile_catalogues().rgb,
                      find_name_by_path(profile_catalogues().rgb, get_default_rgb_profile_path())};
    ProfileList m_cmyk{Dialog(), kCMYK, profile_catalogues().cmyk,
                       find_name_by_path(profile_catalogues().cmyk, get_default_cmyk_profile_path())};
    PopupControl m_intents{Dialog(), kIntent, intent_menu, m_intent};
    PopupControl m_policies{Dialog(), kPolicy, policy_menu, m_policy};
    PopupControl m_ink_policies{Dialog(), kInkPolicy, ink_policy_menu, m_ink_policy};
};

} // namespace

void color_management_settings_dialog()
{
    ProfileSettings dialog;
    if (!dialog.IsOpen() || !dialog.RunModal())
        return;
    tell_colour_settings();
    refresh_all_document_windows();
}
