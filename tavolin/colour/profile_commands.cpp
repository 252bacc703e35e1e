#include "tavolin/colour/profile_commands.h"

#include "tavolin/base/binding/preference_values.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/colour/profile_dialogs.h"
#include "tavolin/colour/profile_list.h"
#include "tavolin/colour/told_profiles.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/thumbnails.h"
#include "tavolin/upcalls/document_windows.h"

namespace
{

using DataBinding::read_preference;
using DataBinding::write_preference;

constexpr int16_t convert_dialog = 1212, proofing_dialog = 1213, intent_menu = 1210;

// Stands for the document's own profile in the list, when that is not installed.
constexpr wchar_t own_profile[] = L"Assign*{BAAAE542-E7F4-49b3-89EC-4CEC5D2E8357}";

std::shared_ptr<const CMProfile> open_profile(const std::wstring& path, const std::wstring& name)
{
    const auto opened = std::make_shared<CMProfile>();
    if (opened->OpenFromFile(path))
        return opened;
    message_box_text(StringTable::Instance().Lookup(L"CM Convert Dialog", L"Not Read"), name);
    return nullptr;
}

class ConvertDialog : public CDialogHandler
{
public:
    explicit ConvertDialog(const std::wstring& present) : CDialogHandler({.dialog = convert_dialog})
    {
        uint8_t shown[256];
        wstring_to_pstring(present.empty() ? StringTable::Instance().Lookup(L"CM Convert Dialog", L"Unknown Profile")
                                           : present,
                           shown);
        SetItemText(kPresent, shown);
        SetControlValue(kFlatten, Stored(flatten_setting, true));
    }

    std::wstring Profile() const { return m_profiles.Chosen(); }
    uint32_t Intent() const { return intent_to_icm(int16_t(m_intent - 1)); }
    ConvertedLayers Layers() const { return m_flattens ? ConvertedLayers::Dropped : ConvertedLayers::Kept; }

private:
    enum Item : int16_t { kPresent = 3, kProfile = 4, kIntent = 5, kFlatten = 6 };
    static constexpr char profile_setting[] = "Dialog-CMConvertToProfile-RGBProfiles-Selected";
    static constexpr char intent_setting[] = "Dialog-CMConvertToProfile-Intent";
    static constexpr char flatten_setting[] = "Dialog-CMConvertToProfile-Flatten";

    template <class T>
    static T Stored(const char* setting, T value)
    {
        read_preference(setting, value);
        return value;
    }

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item == kProfile)
            m_profiles.TrackClick();
        else if (item == kIntent)
            m_intents.TrackClick();
        else if (item == kFlatten)
            SetControlValue(item, !GetControlValue(item));
        return Request::GoOn;
    }

    bool Accept() override
    {
        m_flattens = GetControlValue(kFlatten) != 0;
        write_preference(profile_setting, m_profiles.Chosen());
        write_preference(intent_setting, int16_t(m_intent - 1));
        write_preference(flatten_setting, m_flattens);
        return true;
    }

    bool m_flattens = false;
    int16_t m_intent = int16_t(std::clamp<int16_t>(Stored<int16_t>(intent_setting, 0), 0, 3) + 1);
    ProfileList m_profiles{Dialog(), kProfile, profile_catalogues().rgb, Stored(profile_setting, std::wstring())};
    PopupControl m_intents{Dialog(), kIntent, intent_menu, m_intent};
};

class ProofingDialog : public CDialogHandler
{
public:
    explicit ProofingDialog(canvas* document) : CDialogHandler({.dialog = proofing_dialog}), m_document(document)
    {
        SetControlValue(kTurnOn, document && colours_of(*document).IsProofing());
        EnableControl(kTurnOn, document != nullptr);
    }

private:
    enum Item : int16_t { kProfile = 3, kIntent = 4, kTurnOn = 5 };

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item == kProfile)
            m_profiles.TrackClick();
        else if (item == kIntent)
            m_intents.TrackClick();
        else if (item == kTurnOn && m_document)
            SetControlValue(item, !GetControlValue(item));
        return Request::GoOn;
    }

    bool Accept() override
    {
        write_preference("Dialog-CMProofing-Profiles-Selected", m_profiles.Chosen());
        write_preference("Dialog-CMProofing-RenderingIntent", int16_t(m_intent - 1));
        if (m_document)
            colours_of(*m_document).SetProofing(GetControlValue(kTurnOn) != 0);
        return true;
    }

    canvas* const m_document;
    int16_t m_intent = int16_t(get_proofing_intent_setting() + 1);
    ProfileList m_profiles{Dialog(), kProfile, profile_catalogues().devices,
                           find_name_by_path(profile_catalogues().devices, get_proofing_profile_path())};
    PopupControl m_intents{Dialog(), kIntent, intent_menu, m_intent};
};

bool is_same(const CMProfile& a, const CMProfile& b)
{
    return &a == &b || a.GetBytes() == b.GetBytes();
}

// What the document has already is no step of Undo.
void assign_chosen_profile(canvas& document, const DocumentProfile& chosen)
{
    const DocumentProfile& present = colours_of(document).Profile();
    if (chosen.managed != present.managed || chosen.untagged != present.untagged || !is_same(*chosen.own, *present.own))
        assign_told_profile(document, chosen);
}

} // namespace

void assign_profile_dialog()
{
    canvas* const document = current_document();
    if (!document)
        return;
    const DocumentProfile present = colours_of(*document).Profile();
    ProfileCatalogue profiles = profile_catalogues().rgb;
    if (find_path_by_name(profiles, present.own->GetName()).empty())
        profiles[own_profile] = present.own->GetName();

    std::wstring selected;
    const ProfileChoice choice = assign_profile_choice(document->file_name, profiles, present.untagged, selected);
    if (choice == ProfileChoice::Cancel)
        return;
    if (choice == ProfileChoice::None)
        return assign_chosen_profile(*document, {present.own, present.managed, true});
    const std::wstring path =
        choice == ProfileChoice::Default ? get_default_rgb_profile_path() : find_path_by_name(profiles, selected);
    if (path == own_profile) // another document has no such entry
        write_preference("Dialog-AssignProfile-RGBProfiles-Selected", get_working_rgb_profile().GetName());
    if (const auto profile = path == own_profile ? present.own : open_profile(path, selected))
        assign_chosen_profile(*document, {.own = profile});
}

void convert_to_profile_dialog()
{
    canvas* const document = current_document();
    if (!document)
        return;
    ConvertDialog dialog(colours_of(*document).GetProfile().GetName());
    if (!dialog.IsOpen() || !dialog.RunModal())
        return;
    const std::wstring path = find_path_by_name(profile_catalogues().rgb, dialog.Profile());
    const auto profile = open_profile(path, dialog.Profile());
    if (!profile)
        return;
    const CMDocument& colours = colours_of(*document);
    const bool keeps_layers = dialog.Layers() == ConvertedLayers::Kept || list_is_empty(&document->members);
    if (colours.IsManaged() && !colours.IsUntagged() && keeps_layers && is_same(*profile, colours.GetProfile()))
        message_box_by_key("Nothing Changed");
    else
        convert_to_told_profile(*document, profile, dialog.Intent(), dialog.Layers());
}

void color_proofing_dialog()
{
    ProofingDialog dialog(current_document());
    if (dialog.IsOpen() && dialog.RunModal())
        refresh_all_document_windows();
}

void toggle_color_proofing()
{
    canvas* const document = current_document();
    if (!document)
        return;
    CMDocument& colours = colours_of(*document);
    colours.SetProofing(!colours.IsProofing());
    remake_thumbnails(*document);
    if (document->view)
        document->view->Invalidate();
}
