#include "tavolin/app/recovery/recovery.h"

#include "nxcore/strings/wide_string.h"
#include "platform/screen/screen.h"
#include "platform/settings/folders.h"
#include "platform/toolbox/paths.h"
#include "platform/windows/input.h"
#include "tavolin/app/recovery/recovery_folder.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/document/canvas.h"
#include "tavolin/io/document_opening.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/sketchbook/sketchbook.h"
#include "tavolin/upcalls/document_windows.h"

#include <algorithm>
#include <chrono>
#include <fstream>
#include <map>
#include <memory>
#include <optional>

namespace fs = std::filesystem;

namespace
{

using Clock = std::chrono::steady_clock;

struct RecoveryCopy {
    uint64_t change = 0; // the document's last one that the copy holds
    fs::path file;
};

struct Recovery {
    std::unique_ptr<RecoveryFolder> folder;
    std::map<const canvas*, RecoveryCopy> copies;
    int last_number = 0;
    Clock::time_point next_copy = {};
    std::optional<Clock::time_point> missing_since; // a change that no copy holds
};

struct UserGoesOn {
};

Recovery& recovery()
{
    static Recovery state;
    return state;
}

fs::path copies_folder()
{
    return to_path(user_folder(FolderId::local_data)) / "tavolin" / "Recovery";
}

fs::path recovered_documents_folder()
{
    constexpr wchar_t place[] = L"{AppName}";
    const StringTable& texts = StringTable::Instance();
    std::wstring name = texts.Lookup(L"Folder Names", L"RecoveredFilesFolder");
    if (const size_t at = name.find(place); at != std::wstring::npos)
        name.replace(at, std::size(place) - 1, texts.Lookup(L"Branding", L"AppName"));
    return to_path(user_folder(FolderId::documents)) / to_path(name);
}

bool is_copied(const canvas& document)
{
    const auto copy = recovery().copies.find(&document);
    return copy != recovery().copies.end() && copy->second.change == document.last_change;
}

// Documents that were saved or closed need none any more.
void drop_needless_copies()
{
    std::erase_if(recovery().copies, [](const auto& entry) {
        const bool needed =
            std::ranges::find(open_documents(), entry.first) != open_documents().end() && entry.first->modified;
        std::error_code error;
        if (!needed)
            fs::remove(entry.second.file, error);
        return !needed;
    });
}

constexpr int keys_that_go_on[] = {VK_LBUTTON, VK_RBUTTON, VK_CONTROL, VK_SPACE};

void forget_key_presses()
{
    for (const int key : keys_that_go_on)
        GetAsyncKeyState(key);
}

// Copying must not keep the user waiting. The keys are only looked at: their events would change the document
// meanwhile.
void give_way_to_user()
{
    constexpr auto pause = std::chrono::milliseconds(10);
    static Clock::time_point next = {};
    if (Clock::now() < next)
        return;
    next = Clock::now() + pause;
    if (std::ranges::any_of(keys_that_go_on, [](int key) { return GetAsyncKeyState(key) != 0; }))
        throw UserGoesOn{};
}

// In the program's own type, whatever the document's file is: it alone keeps layers and everything else.
bool write_document(canvas& document, const fs::path& file, void (*at_each_step)())
{
    const AlertSilence silence;
    const ProgressSilence no_progress(at_each_step);
    std::ofstream stream(file, std::ios::binary | std::ios::trunc);
    return write_riff_document(stream, document, {.keep_alpha = true}) == 0 && stream.flush().good();
}

// Pages of a sketchbook are kept there.
bool keep_page(const canvas& document, void (*at_each_step)())
{
    const AlertSilence silence;
    const ProgressSilence no_progress(at_each_step);
    return Drafton::is_sketchbook_page(&document) && Drafton::get_sketchbook().Save(true);
}

// The copy before stays until the new one is whole.
bool copy_document(canvas& document, void (*at_each_step)() = nullptr)
{
    if (keep_page(document, at_each_step))
        return true;
    Recovery& state = recovery();
    const fs::path& folder = state.folder->Path();
    const fs::path unfinished = folder / "unfinished";
    const uint64_t change = document.last_change;
    if (folder.empty() || !write_document(document, unfinished, at_each_step))
        return false;
    const fs::path file = folder / copy_name(++state.last_number, w_to_utf8(document.file_name));
    std::error_code error;
    fs::rename(unfinished, file, error);
    if (error)
        return false;
    RecoveryCopy& copy = state.copies[&document];
    if (!copy.file.empty())
        fs::remove(copy.file, error);
    copy = {change, file};
    return true;
}

std::wstring names_of(const std::vector<fs::path>& files)
{
    constexpr size_t most = 12;
    std::wstring names;
    for (size_t i = 0; i < std::min(files.size(), most); ++i)
        names += L"\n" + to_wide(files[i].stem());
    return files.size() > most ? names + L"\n…" : names;
}

} // namespace

void register_documents_recovery()
{
    if (!feature_enabled("DocumentsRecovery"))
        return;
    recovery().folder = std::make_unique<RecoveryFolder>(copies_folder());
    when_display_is_lost(save_recovered_documents);
}

bool write_recovery_copy()
{
    // A copy takes at most this part of the time.
    constexpr int share = 40;
    constexpr auto least_pause = std::chrono::seconds(20);
    Recovery& state = recovery();
    const auto now = Clock::now();
    if (!state.folder || now < state.next_copy)
        return false;
    drop_needless_copies();
    const auto& documents = open_documents();
    const auto changed = std::ranges::find_if(
        documents, [](const canvas* document) { return document->modified && !is_copied(*document); });
    if (changed == documents.end()) {
        state.missing_since.reset();
        return false;
    }
    // A painter who never rests long enough gets a copy all the same, at last.
    constexpr auto patience = std::chrono::minutes(3);
    state.missing_since = state.missing_since.value_or(now);
    forget_key_presses();
    try {
        copy_document(**changed, now - *state.missing_since < patience ? give_way_to_user : nullptr);
    } catch (const UserGoesOn&) {
        return true;
    }
    state.missing_since.reset();
    const auto end = Clock::now();
    state.next_copy = end + std::max<Clock::duration>(least_pause, (end - now) * share);
    return true;
}

void save_recovered_documents()
{
    if (!recovery().folder)
        return;
    for (canvas* const document : open_documents())
        if (document->modified && !is_copied(*document))
            copy_document(*document);
}

bool open_recovered_documents()
{
    if (!recovery().folder)
        return false;
    const std::vector<fs::path> files = collect_lost_copies(copies_folder(), recovered_documents_folder());
    if (files.empty())
        return false;
    constexpr int yes = 1;
    const std::wstring question = StringTable::Instance().Lookup(L"Message Boxes", L"Open Recovered Documents");
    if (show_message_box(question + L"\n" + names_of(files), MessageBoxType::YesNo) != yes)
        return false;
    bool any = false;
    for (const fs::path& file : files)
        any |= open_document_by_path(to_wide(file));
    return any;
}

void forget_recovery_copies()
{
    Recovery& state = recovery();
    state.copies.clear();
    if (state.folder)
        state.folder->Remove();
    state.folder.reset();
}
