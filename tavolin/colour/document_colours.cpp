#include "tavolin/colour/document_colours.h"

#include "nxcore/memory/thread_errors.h"
#include "platform/toolbox/regions.h"
#include "platform/toolbox/windows.h"
#include "tavolin/base/windows/monitor_manager.h"
#include "tavolin/colour/profile_catalogue.h"
#include "tavolin/colour/profile_dialogs.h"
#include "tavolin/colour/told_profiles.h"
#include "tavolin/document/canvas.h"

#include <algorithm>
#include <array>
#include <memory>
#include <string_view>
#include <utility>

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

// Scripts ask nothing: what the painter answered has changed the document in a record of its own.
ProfileChoice choose_when_placing(const ProfileResolveRequest& request, const CMProfile& embedded)
{
    const CMDocument& target = colours_of(*request.target);
    if (!embedded.IsOpen() || embedded.GetName() == target.GetProfile().GetName())
        return ProfileChoice::Target;
    if (!request.interactive)
        return target.IsUntagged() && !placed_colours_are_converted() ? ProfileChoice::None : ProfileChoice::Target;
    const ProfileChoice answer = place_profile_mismatch_dialog(embedded.GetName(), target.GetProfile().GetName());
    tell_placed_colours_are_converted(answer == ProfileChoice::Target);
    return answer;
}

} // namespace

bool CMTransform::Build(const CMProfile& from, const CMProfile& to, uint32_t intent)
{
    DeleteColorTransform(m_handle);
    const HPROFILE profiles[] = {from.GetHandle(), to.GetHandle()};
    const uint32_t intents[] = {intent, intent};
    m_handle = profiles[0] && profiles[1] ? CreateMultiProfileTransform(profiles, 2, intents, 2) : nullptr;
    return m_handle != nullptr;
}

bool CMTransform::BuildFromGreys(std::span<const uint8_t> profile, const CMProfile& to, uint32_t intent)
{
    constexpr std::string_view greys = "GRAY";
    constexpr ptrdiff_t colours_place = 16;
    DeleteColorTransform(std::exchange(m_handle, nullptr));
    const std::unique_ptr<ColorProfile, decltype(&CloseColorProfile)> from(OpenColorProfileW({{}, profile}),
                                                                           CloseColorProfile);
    std::array<uint8_t, 128> header;
    if (!from || !GetColorProfileHeader(from.get(), header.data()) ||
        !std::equal(greys.begin(), greys.end(), header.begin() + colours_place))
        return false;
    const HPROFILE profiles[] = {from.get(), to.GetHandle()};
    const uint32_t intents[] = {intent, intent};
    m_handle = CreateMultiProfileTransform(profiles, 2, intents, 2);
    return m_handle != nullptr;
}

bool CMTransform::BuildDisplay(const CMProfile& from, const CMProfile& screen)
{
    if (!screen.IsOpen() || screen.GetBytes() == from.GetBytes()) {
        DeleteColorTransform(std::exchange(m_handle, nullptr));
        return false;
    }
    return Build(from, screen, intent_to_icm(get_cms_intent_setting()));
}

bool CMTransform::BuildProof(const CMProfile& from, const CMProfile& screen)
{
    DeleteColorTransform(std::exchange(m_handle, nullptr));
    CMProfile device;
    if (!from.IsOpen() || !screen.IsOpen() || !device.OpenFromFile(get_proofing_profile_path()))
        return false;
    const HPROFILE profiles[] = {from.GetHandle(), device.GetHandle(), screen.GetHandle()};
    const uint32_t to_screen = intent_to_icm(get_cms_intent_setting());
    const uint32_t intents[] = {to_screen, get_proofing_intent(), to_screen};
    m_handle = CreateMultiProfileTransform(profiles, 3, intents, 3);
    return m_handle != nullptr;
}

bool CMTransform::Translate(std::span<uint32_t> pixels) const
{
    const auto width = int(pixels.size());
    return m_handle && TranslateBitmapBits(m_handle, pixels.data(), BM_xRGBQUADS, width, 1, width * 4, pixels.data(),
                                           BM_xRGBQUADS, width * 4);
}

bool CMTransform::TranslateInks(std::span<uint32_t> pixels) const
{
    const auto width = int(pixels.size());
    return m_handle && TranslateBitmapBits(m_handle, pixels.data(), BM_CMYKQUADS, width, 1, width * 4, pixels.data(),
                                           BM_xRGBQUADS, width * 4);
}

CMDocument::CMDocument()
{
    TakeOver(share_working_rgb_profile());
}

const CMProfile& CMDocument::GetProfile() const
{
    return m_profile.untagged ? get_working_rgb_profile() : *m_profile.own;
}

std::shared_ptr<const CMProfile> CMDocument::ShareProfile() const
{
    return IsUntagged() ? share_working_rgb_profile() : m_profile.own;
}

void CMDocument::SetManaged(bool managed)
{
    m_profile.managed = managed;
    if (!managed)
        SetProofing(false);
}

void CMDocument::SetProofing(bool proofing)
{
    m_proofing = proofing;
    if (proofing)
        m_profile.managed = true;
    RebuildTransform();
}

void CMDocument::SetUntagged(bool untagged)
{
    m_profile.untagged = untagged;
    RebuildTransform();
}

bool CMDocument::OpenProfileFromMemory(std::span<const uint8_t> bytes)
{
    const auto opened = std::make_shared<CMProfile>();
    const bool is_open = opened->OpenFromMemory(bytes);
    TakeOver(opened);
    return is_open;
}

bool CMDocument::OpenProfileFromFile(const std::wstring& path)
{
    const auto opened = std::make_shared<CMProfile>();
    const bool is_open = opened->OpenFromFile(path);
    TakeOver(opened);
    return is_open;
}

void CMDocument::TakeOver(std::shared_ptr<const CMProfile> opened)
{
    m_profile.own = std::move(opened);
    RebuildTransform();
}

void CMDocument::SetProfile(DocumentProfile profile)
{
    m_profile = std::move(profile);
    if (!m_profile.managed)
        m_proofing = false;
    RebuildTransform();
}

const CMTransform* CMDocument::GetDisplayTransform(const std::wstring& screen)
{
    if (!IsManaged())
        return nullptr;
    if (!m_display || screen != m_screen) {
        m_display = std::make_unique<CMTransform>();
        m_screen = screen;
        CMProfile shown;
        shown.OpenFromFile(screen);
        m_proofing ? m_display->BuildProof(GetProfile(), shown) : m_display->BuildDisplay(GetProfile(), shown);
    }
    return *m_display ? m_display.get() : nullptr;
}

bool CMDocument::WasShownOnAnotherScreen(const std::wstring& screen) const
{
    return IsManaged() && m_display && screen != m_screen;
}

bool CMDocument::ResolveProfileOnOpen(ProfileResolveRequest& request)
{
    request.must_convert = false;
    const auto opened = std::make_shared<CMProfile>();
    CMProfile& embedded = *opened;
    if (!embedded.OpenFromMemory(request.profile) || !embedded.IsRGB())
        embedded.Close();

    std::wstring selected;
    SetUntagged(false); // the file may have said so; now it is decided anew
    ProfileChoice choice = ProfileChoice::Target;
    if (!request.target)
        choice = choose_when_opening(request, embedded, get_working_rgb_profile().GetName(), selected);
    else
        choice = choose_when_placing(request, embedded);

    switch (choice) {
    case ProfileChoice::Embedded:
        TakeOver(opened);
        break;
    case ProfileChoice::Default:
        TakeOver(share_working_rgb_profile());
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
            TakeOver(opened);
        request.must_convert = request.target && !colours_of(*request.target).GetProfile().GetName().empty() &&
                               colours_of(*request.target).GetProfile().GetBytes() != GetProfile().GetBytes();
        break;
    case ProfileChoice::Cancel:
        return false;
    }
    m_target_follows = request.target && (choice == ProfileChoice::Embedded || choice == ProfileChoice::None);
    SetManaged(choice != ProfileChoice::None);
    m_changed_on_open = choice != ProfileChoice::Embedded && choice != ProfileChoice::None;
    return true;
}

void CMDocument::AdaptTarget(canvas& target) const
{
    if (!m_target_follows)
        return;
    const DocumentProfile present = colours_of(target).Profile();
    if (!IsUntagged())
        convert_to_told_profile(target, m_profile.own, get_cms_intent(), ConvertedLayers::Kept);
    else if (!present.untagged)
        assign_told_profile(target, {present.own, present.managed, true});
}

void CMDocument::CopySettingsFrom(const CMDocument& other)
{
    m_embeds_profile = other.m_embeds_profile;
    SetProfile(other.m_profile);
}

CMDocument& colours_of(canvas& document)
{
    if (!document.color_document)
        document.color_document = std::make_shared<CMDocument>();
    return *document.color_document;
}

std::wstring screen_profile_of(const canvas& document)
{
    static const std::wstring unknown_screen = GetICMProfileW();
    const MonitorManager& monitors = MonitorManager::Instance();
    const int monitor = document.window ? monitors.MonitorIndexForRect((*document.window->strucRgn)->bounds) : 0;
    const std::wstring known = monitors.ProfileName(monitor);
    return known.empty() ? unknown_screen : known;
}

void translate_for_screen(canvas& document, std::span<uint32_t> pixels)
{
    const CMTransform* const transform = colours_of(document).GetDisplayTransform(screen_profile_of(document));
    if (!transform)
        return;
    constexpr size_t piece = 8192;
    ThreadErrors errors;
#pragma omp parallel for if (pixels.size() > piece)
    for (size_t start = 0; start < pixels.size(); start += piece)
        errors.Try([&] { transform->Translate(pixels.subspan(start, std::min(piece, pixels.size() - start))); });
    errors.Rethrow();
}
