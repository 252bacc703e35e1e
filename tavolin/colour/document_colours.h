#pragma once

#include "tavolin/colour/colour_profile.h"
#include "tavolin/colour/profile_catalogue.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>

struct canvas;

// From the colours of one profile to those of another. Several threads may use it at a time.
class CMTransform
{
public:
    CMTransform() = default;
    ~CMTransform() { DeleteColorTransform(m_handle); }
    CMTransform(const CMTransform&) = delete;
    CMTransform& operator=(const CMTransform&) = delete;

    bool Build(const CMProfile& from, const CMProfile& to, uint32_t intent);

    // From greys, which stand in all channels. False, too, when the profile is for colours.
    bool BuildFromGreys(std::span<const uint8_t> profile, const CMProfile& to, uint32_t intent);

    // To a screen as it is, or as it shows what the proofed device would make of the colours. False, too, when the
    // screen has the same colours anyway.
    bool BuildDisplay(const CMProfile& from, const CMProfile& screen);
    bool BuildProof(const CMProfile& from, const CMProfile& screen);

    explicit operator bool() const { return m_handle != nullptr; }

    // Pixels 0xTTRRGGBB; the top byte stays.
    bool Translate(std::span<uint32_t> pixels) const;

    // From inks, 0xCCMMYYKK.
    bool TranslateInks(std::span<uint32_t> pixels) const;

private:
    HTRANSFORM m_handle = nullptr;
};

// Whether and how the colours of a picture that was read fit those of the program.
struct ProfileResolveRequest {
    std::span<const uint8_t> profile; // that the file carries; may be empty
    std::wstring document_name;
    canvas* target = nullptr;  // the document that the picture is placed into
    bool interactive = true;   // questions may be asked
    bool must_convert = false; // answer: the placed picture takes the colours of its target
};

// What the numbers of a document's colours mean.
struct DocumentProfile {
    std::shared_ptr<const CMProfile> own;
    bool managed = true;   // shown in the colours of the screen
    bool untagged = false; // without a profile of its own: the working profile counts
};

// The colour management of one document.
class CMDocument
{
public:
    CMDocument();

    bool WasChangedOnOpen() const { return m_changed_on_open; } // by the program; the document counts as modified
    bool IsManaged() const { return m_profile.managed; }
    void SetManaged(bool managed);
    bool IsProofing() const { return m_proofing; } // shown as it would be printed
    void SetProofing(bool proofing);               // makes it managed
    bool IsUntagged() const { return m_profile.untagged; }
    void SetUntagged(bool untagged);
    bool EmbedsProfile() const { return m_embeds_profile; } // when it is saved
    void SetEmbedProfile(bool embed) { m_embeds_profile = embed; }

    const CMProfile& GetProfile() const;
    std::shared_ptr<const CMProfile> ShareProfile() const; // with other documents
    bool OpenProfileFromMemory(std::span<const uint8_t> bytes);
    bool OpenProfileFromFile(const std::wstring& path);

    // For undo steps, and for documents that take it over.
    const DocumentProfile& Profile() const { return m_profile; }
    void SetProfile(DocumentProfile profile);

    // From the document's colours to those of a screen, told by the file of its profile; null when the pixels are shown
    // as they stand.
    const CMTransform* GetDisplayTransform(const std::wstring& screen);
    bool WasShownOnAnotherScreen(const std::wstring& screen) const; // when it was drawn last
    void RebuildTransform() { m_display.reset(); }                  // after the settings changed

    // False: the user does not want the document.
    bool ResolveProfileOnOpen(ProfileResolveRequest& request);

    // The document that this one is placed into gets its profile, or loses its own, when the user has answered so.
    void AdaptTarget(canvas& target) const;

    bool WasInInks() const { return m_was_in_inks; } // in its file
    void NoteInks() { m_was_in_inks = true; }

    void CopySettingsFrom(const CMDocument& other);

private:
    void TakeOver(std::shared_ptr<const CMProfile> opened);

    bool m_changed_on_open = false;
    bool m_target_follows = false;
    bool m_was_in_inks = false;
    bool m_proofing = false;
    bool m_embeds_profile = true;
    DocumentProfile m_profile;
    std::unique_ptr<CMTransform> m_display; // made when it is needed
    std::wstring m_screen;                  // for which it was made
};

// Made when it is first asked for.
CMDocument& colours_of(canvas& document);

// The file of the profile of the monitor that shows the document.
std::wstring screen_profile_of(const canvas& document);

// Pixels of a document's view become those of its screen.
void translate_for_screen(canvas& document, std::span<uint32_t> pixels);
