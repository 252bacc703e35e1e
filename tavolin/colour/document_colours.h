#pragma once

#include "tavolin/colour/colour_profile.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>

struct canvas;

// From the colours of one profile to those of another; used by one thread at a time.
class CMTransform
{
public:
    CMTransform() = default;
    ~CMTransform() { DeleteColorTransform(handle_); }
    CMTransform(const CMTransform&) = delete;
    CMTransform& operator=(const CMTransform&) = delete;

    bool Build(const CMProfile& from, const CMProfile& to, uint32_t intent);
    explicit operator bool() const { return handle_ != nullptr; }

    // Pixels 0xTTRRGGBB; the top byte stays.
    bool Translate(std::span<uint32_t> pixels) const;

    // From inks, 0xCCMMYYKK.
    bool TranslateInks(std::span<uint32_t> pixels) const;

private:
    HTRANSFORM handle_ = nullptr;
};

// Whether and how the colours of a picture that was read fit those of the program.
struct ProfileResolveRequest {
    std::span<const uint8_t> profile; // that the file carries; may be empty
    std::wstring document_name;
    canvas* target = nullptr;  // the document that the picture is placed into
    bool interactive = true;   // questions may be asked
    bool must_convert = false; // answer: the placed picture takes the colours of its target
};

// The colour management of one document.
class CMDocument
{
public:
    CMDocument();

    bool WasChangedOnOpen() const { return changed_on_open_; } // by the program; the document counts as modified
    bool IsManaged() const { return managed_; }                // shown in the colours of the screen
    void SetManaged(bool managed) { managed_ = managed; }
    bool IsUntagged() const { return untagged_; } // without a profile of its own: the working profile counts
    void SetUntagged(bool untagged) { untagged_ = untagged; }
    bool EmbedsProfile() const { return embeds_profile_; } // when it is saved
    void SetEmbedProfile(bool embed) { embeds_profile_ = embed; }

    const CMProfile& GetProfile() const;
    bool OpenProfileFromMemory(std::span<const uint8_t> bytes) { return profile_.OpenFromMemory(bytes); }
    bool OpenProfileFromFile(const std::wstring& path) { return profile_.OpenFromFile(path); }

    // False: the user does not want the document.
    bool ResolveProfileOnOpen(ProfileResolveRequest& request);

    void CopySettingsFrom(const CMDocument& other);

private:
    bool changed_on_open_ = false;
    bool managed_ = true;
    bool untagged_ = false;
    bool embeds_profile_ = true;
    CMProfile profile_;
};

// Made when it is first asked for.
CMDocument& colours_of(canvas& document);
