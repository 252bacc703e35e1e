#include "tavolin/app/recovery/recovery.h"

#include "nxcore/strings/wide_string.h"
#include "platform/screen/clock.h"
#include "platform/screen/screen.h"
#include "platform/settings/folders.h"
#include "platform/toolbox/paths.h"
#include "platform/windows/input.h"
#include "platform/windows/services/background.h"
#include "riplib/tile_manager.h"
#include "tavolin/app/recovery/recovery_folder.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/lost_pixels.h"
#include "tavolin/io/document_opening.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/native/kept_rows.h"
#include "tavolin/scripts/script_session.h"
#include "tavolin/scripts/script_storage.h"
#include "tavolin/sketchbook/sketchbook.h"
#include "tavolin/touch/tactiva.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/quitting.h"

#include <algorithm>
#include <chrono>
#include <fstream>
#include <map>
#include <memory>
#include <optional>
#include <utility>

#include <unistd.h>

namespace fs = std::filesystem;

namespace
{

// As the rest of the program tells the time.
struct Clock {
    using duration = std::chrono::milliseconds;
    using rep = duration::rep;
    using period = duration::period;
    using time_point = std::chrono::time_point<Clock>;
    static constexpr bool is_steady = true;

    static time_point now() { return time_point(duration(clock_milliseconds())); }
};

struct RecoveryCopy {
    uint64_t change = 0; // the document's last one that the copy holds
    fs::path file;
    bool is_whole = true;
    fs::path whole_file = {};                            // an older copy, where this one lacks pixels that were lost
    std::optional<Clock::time_point> missing_since = {}; // a change that the copy does not hold
};

struct Recovery {
    std::unique_ptr<RecoveryFolder> folder;
    std::map<const canvas*, RecoveryCopy> copies; // of changed documents
    std::map<const canvas*, KeptRowStore> rows;   // of their pictures, coded, for the next copy
    const canvas* broken_off = nullptr;           // whose copy lies unfinished
    int last_number = 0;
    Clock::time_point next_copy = {}, last_press = {};
    bool waits_for_pause = false;
    bool is_without_copies = false, was_told = false; // no place took the last one
};

struct UserGoesOn {
};
struct DiskIsFull {
};

Recovery& recovery()
{
    static Recovery state;
    return state;
}

// Below a folder of the user's that may be missing.
fs::path below(const fs::path& folder, const fs::path& path)
{
    return folder.empty() ? folder : folder / path;
}

// The best first; the others serve all homes of the account. The second outlives a restart of the computer, the last
// may lie on another disk, or in memory.
std::vector<fs::path> places_for_copies()
{
    const std::string shared_name = "tavolin-recovery-" + std::to_string(getuid());
    return {below(to_path(user_folder(FolderId::local_data)), "tavolin/Recovery"), fs::path("/var/tmp") / shared_name,
            below(to_path(user_folder(FolderId::temporary)), shared_name)};
}

// The touch mode shows pictures alone.
FolderId folder_of_painter()
{
    return touch_mode_is_on() ? FolderId::pictures : FolderId::documents;
}

fs::path recovered_documents_folder()
{
    constexpr wchar_t place[] = L"{AppName}";
    const StringTable& texts = StringTable::Instance();
    std::wstring name = texts.Lookup(L"Folder Names", L"RecoveredFilesFolder");
    if (const size_t at = name.find(place); at != std::wstring::npos)
        name.replace(at, std::size(place) - 1, texts.Lookup(L"Branding", L"AppName"));
    return below(to_path(user_folder(folder_of_painter())), to_path(name));
}

bool is_copied(const canvas& document)
{
    const auto copy = recovery().copies.find(&document);
    return copy != recovery().copies.end() && copy->second.change == document.last_change;
}

void remove_file(const fs::path& file)
{
    std::error_code error;
    if (!file.empty())
        fs::remove(file, error);
}

fs::path unfinished_copy()
{
    return recovery().folder->Path() / "unfinished";
}

// Documents that were saved or closed need no copies any more.
void drop_needless_copies()
{
    const auto is_open = [](const canvas* document) {
        return std::ranges::find(open_documents(), document) != open_documents().end();
    };
    std::erase_if(recovery().rows, [&](const auto& entry) { return !is_open(entry.first); });
    if (const canvas* const document = recovery().broken_off; document && !(is_open(document) && document->modified)) {
        remove_file(unfinished_copy());
        recovery().broken_off = nullptr;
    }
    std::erase_if(recovery().copies, [&](const auto& entry) {
        const auto& [document, copy] = entry;
        if (is_open(document) && document->modified)
            return false;
        remove_file(copy.file);
        remove_file(copy.whole_file);
        return true;
    });
}

// The one that has waited longest, of those whose changes are no newer than `newest_change`.
canvas* document_to_copy(Clock::time_point now, uint64_t newest_change)
{
    canvas* chosen = nullptr;
    Clock::time_point since = now;
    for (canvas* const document : open_documents()) {
        if (!document->modified || is_copied(*document))
            continue;
        auto& missing_since = recovery().copies[document].missing_since;
        missing_since = missing_since.value_or(now);
        if (*missing_since <= since && document->last_change <= newest_change) {
            chosen = document;
            since = *missing_since;
        }
    }
    return chosen;
}

constexpr int keys_that_go_on[] = {VK_LBUTTON, VK_RBUTTON, VK_CONTROL, VK_SPACE, VK_RETURN, VK_ESCAPE};

// Since the last call, or still. A pen that only hovers is no reason to wait.
bool user_has_pressed()
{
    bool pressed = false;
    for (const int key : keys_that_go_on)
        pressed |= GetAsyncKeyState(key) != 0;
    return pressed;
}

// Saving matters more: as much room as the copy takes stays free beside it.
bool leaves_room_for_saving(const fs::path& copy)
{
    std::error_code error, no_copy;
    const fs::space_info disk = fs::space(recovery().folder->Path(), error);
    const uintmax_t size = fs::file_size(copy, no_copy);
    return error || no_copy || disk.available >= size;
}

void leave_room_for_saving()
{
    constexpr auto pause = std::chrono::milliseconds(100);
    static Clock::time_point next = {};
    if (Clock::now() < next)
        return;
    next = Clock::now() + pause;
    if (!leaves_room_for_saving(unfinished_copy()))
        throw DiskIsFull{};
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
    leave_room_for_saving();
    if (user_has_pressed())
        throw UserGoesOn{};
}

// In the program's own type, whatever the document's file is: it alone keeps layers and everything else.
bool write_document(canvas& document, std::ostream& stream, void (*at_each_step)(), KeptRowStore* kept)
{
    const AlertSilence silence;
    const ProgressSilence no_progress(at_each_step);
    const DocumentWriteOptions options = {.keep_alpha = true, .with_preview = false, .kept = kept};
    return write_riff_document(stream, document, options) == SaveResult::Saved && stream.flush().good();
}

bool write_whole_document(canvas& document, const fs::path& file)
{
    std::ofstream stream(file, std::ios::binary | std::ios::trunc);
    return write_document(document, stream, nullptr, nullptr);
}

// Only what has changed since the last copy is coded. One that was broken off goes on where it was.
bool write_changes_of_document(canvas& document, const fs::path& file, bool goes_on, void (*at_each_step)())
{
    Recovery& state = recovery();
    KeptRowStore& rows = state.rows.try_emplace(&document, state.folder->Path()).first->second;
    std::ofstream stream(file, std::ios::binary | std::ios::out | (goes_on ? std::ios::in : std::ios::trunc));
    rows.BeginFile(goes_on);
    const uint32_t failures = ITileManager::instance().GetFailures();
    const auto is_sound = [&] { return ITileManager::instance().GetFailures() == failures; };
    int64_t end = 0;
    try {
        if (!write_document(document, stream, at_each_step, &rows))
            return false;
        end = stream.tellp();
        rows.EndFile();
    } catch (const UserGoesOn&) {
        rows.BreakOff(stream.tellp());
        if (is_sound())
            state.broken_off = &document;
        else
            state.rows.erase(&document);
        throw;
    }
    stream.close();
    std::error_code error;
    fs::resize_file(file, uintmax_t(end), error); // an attempt before may have been longer
    if (!is_sound())
        state.rows.erase(&document); // some may lack what memory has lost
    return !error;
}

// Disks may take long: the painter does not wait for them. Until the new copy has arrived the older ones stay.
void remove_when_on_disk(const fs::path& file, const std::vector<fs::path>& replaced)
{
    const auto remove = [file, replaced] {
        std::error_code error;
        if (reach_disk(file) || !fs::exists(file, error)) // it may have been replaced itself by then
            std::ranges::for_each(replaced, remove_file);
    };
    if (!run_in_background(remove))
        remove();
}

// Pages of a sketchbook are kept there.
bool keep_page(const canvas& document, void (*at_each_step)())
{
    const AlertSilence silence;
    const ProgressSilence no_progress(at_each_step);
    return Drafton::is_sketchbook_page(&document) && Drafton::get_sketchbook().Save(true);
}

// The copy before stays until the new one is there, and longer if that one lacks what memory and disk have lost.
bool copy_document(canvas& document, void (*at_each_step)(), bool memory_is_sound = true)
{
    Recovery& state = recovery();
    if (memory_is_sound && keep_page(document, at_each_step)) {
        state.copies[&document].change = document.last_change;
        state.copies[&document].missing_since.reset();
        return true;
    }
    if (state.folder->Path().empty())
        return false;
    struct Unfinished {
        const fs::path file = unfinished_copy();
        ~Unfinished()
        {
            if (!recovery().broken_off)
                remove_file(file);
        }
    } const unfinished;
    const uint64_t change = document.last_change;
    const uint32_t failures = ITileManager::instance().GetFailures();
    const bool goes_on = std::exchange(state.broken_off, nullptr) == &document;
    if (!(at_each_step ? write_changes_of_document(document, unfinished.file, goes_on, at_each_step)
                       : write_whole_document(document, unfinished.file) && reach_disk(unfinished.file)) ||
        (at_each_step && !leaves_room_for_saving(unfinished.file)))
        return false;
    const bool is_whole =
        memory_is_sound && ITileManager::instance().GetFailures() == failures && !has_lost_pixels(document);
    const fs::path file = state.folder->Path() / copy_name(++state.last_number, w_to_utf8(document.file_name));
    std::error_code error;
    fs::rename(unfinished.file, file, error);
    if (error)
        return false;
    RecoveryCopy& copy = state.copies[&document];
    std::vector<fs::path> replaced;
    if (is_whole)
        replaced.push_back(std::exchange(copy.whole_file, {}));
    if (copy.is_whole && !is_whole)
        copy.whole_file = copy.file;
    else
        replaced.push_back(copy.file);
    if (at_each_step)
        remove_when_on_disk(file, replaced);
    else
        std::ranges::for_each(replaced, remove_file);
    copy.change = change;
    copy.file = file;
    copy.is_whole = is_whole;
    copy.missing_since.reset();
    return true;
}

// A place that does not take the copy leaves it to the next. What was coded for the one before lies there, too.
bool copy_document_somewhere(canvas& document, void (*at_each_step)(), bool memory_is_sound = true)
{
    Recovery& state = recovery();
    while (true) {
        try {
            if (copy_document(document, at_each_step, memory_is_sound))
                return true;
        } catch (const DiskIsFull&) {
        }
        state.rows.clear();
        if (!state.folder->MoveOn())
            return false;
    }
}

std::wstring names_of(const std::vector<fs::path>& files, std::string (*name)(const fs::path&))
{
    constexpr size_t most = 12;
    std::wstring names;
    for (size_t i = 0; i < std::min(files.size(), most); ++i)
        names += L"\n" + to_wide(name(files[i]));
    return files.size() > most ? names + L"\n…" : names;
}

bool shall_open(const wchar_t* question, const std::wstring& names)
{
    constexpr int yes = 1;
    const std::wstring text = StringTable::Instance().Lookup(L"Message Boxes", question);
    return show_message_box(text + L"\n" + names, MessageBoxType::YesNo) == yes;
}

// Straight from the folder of the lost program. It has no file yet, and its copy serves until it has one.
bool open_copy(const fs::path& copy)
{
    const std::string name = rescued_name(copy) + ".rif";
    const canvas* const before = current_document();
    DocumentOpening opening;
    opening.path = TNxStringUTF8(to_wide(copy));
    opening.add_recent = false;
    if (!open_and_show_document(opening) || current_document() == before)
        return false;
    canvas& document = *current_document();
    document.SetFilePath(TNxStringUTF8(user_folder(folder_of_painter()) + L"/" + to_wide(name)));
    document.from_file = false;
    tell_document_changed(document);
    Recovery& state = recovery();
    const fs::path own = state.folder->Path() / copy_name(++state.last_number, name);
    std::error_code error = std::make_error_code(std::errc::no_such_file_or_directory);
    if (!state.folder->Path().empty())
        fs::rename(copy, own, error); // not to another disk: it serves where it is, too
    state.copies[&document] = {.change = document.last_change, .file = error ? copy : own};
    return true;
}

// So that all that was painted until this copy can be played again, too.
void keep_recordings()
{
    for (ScriptSession* const recording : writing_sessions())
        recording->storage->Flush();
}

} // namespace

void register_documents_recovery()
{
    if (!feature_enabled("DocumentsRecovery"))
        return;
    recovery().folder = std::make_unique<RecoveryFolder>(places_for_copies());
    when_display_is_lost([] {
        save_recovered_documents();
        keep_settings_at_end();
    });
}

bool write_recovery_copy(uint64_t newest_change)
{
    constexpr auto rest = std::chrono::milliseconds(300);
    // A copy takes at most this part of the time; one that was broken off may be tried again sooner.
    constexpr int share = 40, share_when_broken_off = 10;
    constexpr auto least_pause = std::chrono::seconds(20), longest_pause = std::chrono::seconds(120);
    constexpr auto pause_after_failure = std::chrono::minutes(10);
    // For a painter who never rests long enough a copy begins between two strokes, and at last it no longer gives way.
    constexpr auto patience = std::chrono::minutes(1), last_patience = std::chrono::minutes(10);
    Recovery& state = recovery();
    const auto start = Clock::now();
    if (!state.folder)
        return false;
    if (user_has_pressed())
        state.last_press = start;
    drop_needless_copies();
    canvas* const document = document_to_copy(start, newest_change);
    state.waits_for_pause = document && start >= state.next_copy;
    if (!state.waits_for_pause)
        return false;
    const auto waiting = start - *state.copies[document].missing_since;
    if (start - state.last_press < rest && waiting < patience)
        return false;
    state.waits_for_pause = false;
    bool copied = false;
    try {
        copied = copy_document_somewhere(*document, waiting < last_patience ? give_way_to_user : leave_room_for_saving);
    } catch (const UserGoesOn&) {
        const auto end = Clock::now();
        state.next_copy = end + (end - start) * share_when_broken_off;
        return true;
    }
    state.is_without_copies = !copied;
    keep_recordings();
    const auto end = Clock::now();
    state.next_copy = end + (copied ? std::clamp<Clock::duration>((end - start) * share, least_pause, longest_pause)
                                    : pause_after_failure);
    return true;
}

void tell_missing_recovery_copies()
{
    Recovery& state = recovery();
    if (state.is_without_copies && !std::exchange(state.was_told, true))
        message_box_by_key("No Recovery Copies");
    state.was_told &= state.is_without_copies;
}

bool recovery_copy_waits()
{
    return recovery().waits_for_pause;
}

void save_recovered_documents(bool memory_is_sound)
{
    if (!recovery().folder)
        return;
    for (canvas* const document : open_documents()) {
        try {
            if (document->modified && !is_copied(*document))
                copy_document_somewhere(*document, nullptr, memory_is_sound);
            else if (!document->modified && memory_is_sound)
                keep_page(*document, nullptr); // others may have replaced the sketchbook's file since it was stored
        } catch (const std::exception&) {
            // The others may still be copied.
        }
    }
}

bool open_recovered_documents()
{
    if (!recovery().folder)
        return false;
    const fs::path target = recovered_documents_folder();
    std::vector<fs::path> moved, left;
    const std::vector<fs::path> places = places_for_copies();
    for (const fs::path& place : places) {
        const CopiesOf owner = &place == &places.front() ? CopiesOf::every_home : CopiesOf::this_home;
        const LostCopies found = collect_lost_copies(place, target, owner);
        moved.insert(moved.end(), found.moved.begin(), found.moved.end());
        left.insert(left.end(), found.left.begin(), found.left.end());
    }
    bool any = false;
    if (!moved.empty() && shall_open(L"Open Recovered Documents",
                                     names_of(moved, [](const fs::path& file) { return file.stem().string(); })))
        for (const fs::path& file : moved)
            any |= open_document_by_path(to_wide(file));
    if (!left.empty() && shall_open(L"Open Copies Of Documents", names_of(left, rescued_name)))
        for (const fs::path& copy : left)
            any |= open_copy(copy);
    return any;
}

void forget_recovery_copies()
{
    Recovery& state = recovery();
    state.copies.clear();
    state.rows.clear();
    if (state.folder)
        state.folder->Remove();
    state.folder.reset();
}
