#include "tavolin/colour/document_colours.h"

#include "tavolin/colour/profile_catalogue.h"
#include "tavolin/colour/profile_dialogs.h"
#include "tavolin/document/canvas.h"

#include <algorithm>

namespace
{

ProfileChoice choose_when_opening(const ProfileResolveRequest& request, const CMProfile& embedded,
                                  const std::wstring& standard, std::wstring& selected)
{
    if (!request.interactive)
        return embedded.IsOpen() ? ProfileChoice::Embedded : ProfileChoice::Default;
    if (!embedded.IsOpen() && get_missing_profile_prompt())
        return missing_profile_dialog(request.document_name, selected);
    if (embedded.IsOpen() && get_mismatch_profile_prompt() && embedded.GetName() != standard)
        return profile_mismatch_dialog(request.document_name, embedded.GetName(), standard, selected);
    if (embedded.IsOpen() && get_rgb_policy() == RGBPolicy::UseEmbedded)
        return ProfileChoice::Embedded;
    return request.profile.empty() ? ProfileChoice::None : ProfileChoice::Default;
}

} // namespace

bool CMTransform::Build(const CMProfile& from, const CMProfile& to, uint32_t intent)
{
    DeleteColorTransform(handle_);
    const HPROFILE profiles[] = {from.GetHandle(), to.GetHandle()};
    const uint32_t intents[] = {intent, intent};
    handle_ = profiles[0] && profiles[1] ? CreateMultiProfileTransform(profiles, 2, intents, 2) : nullptr;
    return handle_ != nullptr;
}

bool CMTransform::Translate(std::span<uint32_t> pixels) const
{
    const auto width = int(pixels.size());
    return handle_ && TranslateBitmapBits(handle_, pixels.data(), BM_xRGBQUADS, width, 1, width * 4, pixels.data(),
                                          BM_xRGBQUADS, width * 4);
}

bool CMTransform::TranslateInks(std::span<uint32_t> pixels) const
{
    const auto width = int(pixels.size());
    return handle_ && TranslateBitmapBits(handle_, pixels.data(), BM_CMYKQUADS, width, 1, width * 4, pixels.data(),
                                          BM_xRGBQUADS, width * 4);
}

CMDocument::CMDocument()
{
    profile_.OpenFromFile(get_default_rgb_profile_path());
}

const CMProfile& CMDocument::GetProfile() const
{
    return untagged_ ? get_working_rgb_profile() : profile_;
}

bool CMDocument::ResolveProfileOnOpen(ProfileResolveRequest& request)
{
    request.must_convert = false;
    CMProfile embedded;
    if (!embedded.OpenFromMemory(request.profile) || !embedded.IsRGB())
        embedded.Close();
    CMProfile standard;
    standard.OpenFromFile(get_default_rgb_profile_path());

    std::wstring selected;
    ProfileChoice choice = ProfileChoice::Target;
    if (!request.target)
        choice = choose_when_opening(request, embedded, standard.GetName(), selected);
    else if (const std::wstring& target = colours_of(*request.target).GetProfile().GetName();
             embedded.IsOpen() && embedded.GetName() != target)
        choice = place_profile_mismatch_dialog(embedded.GetName(), target);

    switch (choice) {
    case ProfileChoice::Embedded:
        OpenProfileFromMemory(request.profile);
        break;
    case ProfileChoice::Default:
        OpenProfileFromFile(get_default_rgb_profile_path());
        break;
    case ProfileChoice::None:
        SetUntagged(true);
        break;
    case ProfileChoice::Selected:
        if (!selected.empty())
            OpenProfileFromFile(find_path_by_name(profile_catalogues().rgb, selected));
        break;
    case ProfileChoice::Target:
        if (embedded.IsOpen())
            OpenProfileFromMemory(request.profile);
        request.must_convert = request.target && !colours_of(*request.target).GetProfile().GetName().empty();
        break;
    case ProfileChoice::Cancel:
        return false;
    }
    SetManaged(choice != ProfileChoice::None);
    changed_on_open_ = choice == ProfileChoice::Default || choice == ProfileChoice::Selected;
    return true;
}

void CMDocument::CopySettingsFrom(const CMDocument& other)
{
    managed_ = other.managed_;
    untagged_ = other.untagged_;
    embeds_profile_ = other.embeds_profile_;
    if (other.profile_.GetPath().empty())
        OpenProfileFromMemory(other.profile_.GetBytes());
    else
        OpenProfileFromFile(other.profile_.GetPath());
}

CMDocument& colours_of(canvas& document)
{
    if (!document.color_document)
        document.color_document = std::make_shared<CMDocument>();
    return *document.color_document;
}
