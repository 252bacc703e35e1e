#include "tavolin/colour/document_colours.h"

#include "nxcore/memory/thread_errors.h"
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

bool CMTransform::BuildDisplay(const CMProfile& from)
{
    CMProfile screen;
    if (!screen.OpenFromFile(GetICMProfileW()) || screen.GetBytes() == from.GetBytes()) {
        DeleteColorTransform(std::exchange(handle_, nullptr));
        return false;
    }
    return Build(from, screen, get_cms_intent());
}

bool CMTransform::BuildProof(const CMProfile& from)
{
    DeleteColorTransform(std::exchange(handle_, nullptr));
    CMProfile device, screen;
    if (!from.IsOpen() || !device.OpenFromFile(get_proofing_profile_path()) || !screen.OpenFromFile(GetICMProfileW()))
        return false;
    const HPROFILE profiles[] = {from.GetHandle(), device.GetHandle(), screen.GetHandle()};
    const uint32_t intents[] = {get_cms_intent(), get_proofing_intent(), get_cms_intent()};
    handle_ = CreateMultiProfileTransform(profiles, 3, intents, 3);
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

void CMDocument::SetManaged(bool managed)
{
    managed_ = managed;
    if (!managed)
        SetProofing(false);
}

void CMDocument::SetProofing(bool proofing)
{
    proofing_ = proofing;
    if (proofing)
        managed_ = true;
    RebuildTransform();
}

void CMDocument::SetUntagged(bool untagged)
{
    untagged_ = untagged;
    RebuildTransform();
}

bool CMDocument::OpenProfileFromMemory(std::span<const uint8_t> bytes)
{
    RebuildTransform();
    return profile_.OpenFromMemory(bytes);
}

bool CMDocument::OpenProfileFromFile(const std::wstring& path)
{
    RebuildTransform();
    return profile_.OpenFromFile(path);
}

const CMTransform* CMDocument::GetDisplayTransform()
{
    if (!managed_)
        return nullptr;
    if (!display_) {
        display_ = std::make_unique<CMTransform>();
        proofing_ ? display_->BuildProof(GetProfile()) : display_->BuildDisplay(GetProfile());
    }
    return *display_ ? display_.get() : nullptr;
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
        if (request.target) {
            convert_picture_to_profile(*request.target, embedded);
            colours_of(*request.target).OpenProfileFromMemory(request.profile);
        }
        OpenProfileFromMemory(request.profile);
        break;
    case ProfileChoice::Default:
        OpenProfileFromFile(get_default_rgb_profile_path());
        break;
    case ProfileChoice::None:
        if (request.target)
            colours_of(*request.target).SetUntagged(true);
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
    changed_on_open_ = choice != ProfileChoice::Embedded && choice != ProfileChoice::None;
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

void translate_for_screen(canvas& document, std::span<uint32_t> pixels)
{
    const CMTransform* const transform = colours_of(document).GetDisplayTransform();
    if (!transform)
        return;
    constexpr size_t piece = 8192;
    ThreadErrors errors;
#pragma omp parallel for if (pixels.size() > piece)
    for (size_t start = 0; start < pixels.size(); start += piece)
        errors.Try([&] { transform->Translate(pixels.subspan(start, std::min(piece, pixels.size() - start))); });
    errors.Rethrow();
}
