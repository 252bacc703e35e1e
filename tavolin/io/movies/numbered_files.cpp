#include "tavolin/io/movies/movie_exchange.h"

#include "platform/toolbox/paths.h"
#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/colour/profile_changes.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/save_format.h"
#include "tavolin/io/document_saving.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/io/movies/new_movies.h"
#include "tavolin/io/open_by_type.h"
#include "tavolin/io/save_by_type.h"

#include <algorithm>
#include <filesystem>
#include <memory>

namespace
{

enum NumberedMessage : int16_t {
    kOpening = 163, // progress
    kSaving = 165,
    kTooFewDigits = 261,
    kNoSequence = 262,
    kOtherSize = 308,
};

constexpr int ok_answer = 2;

bool is_digit(wchar_t character)
{
    return character >= L'0' && character <= L'9';
}

// The last run of digits.
struct FrameNumber {
    size_t start = 0, end = 0; // equal: there is none

    explicit FrameNumber(const std::wstring& name)
    {
        end = name.size();
        while (end > 0 && !is_digit(name[end - 1]))
            --end;
        start = end;
        while (start > 0 && is_digit(name[start - 1]))
            --start;
    }
    // No movie has a number of more than nine digits that counts.
    int64_t Value(const std::wstring& name) const
    {
        int64_t value = 0;
        for (size_t i = std::max(start, end - std::min<size_t>(end, 18)); i < end; ++i)
            value = value * 10 + (name[i] - L'0');
        return value;
    }
};

// The movie that the picture goes into has the working profile.
void take_working_colours(canvas& opened)
{
    const CMDocument& colours = colours_of(opened);
    const std::shared_ptr<const CMProfile> working = share_working_rgb_profile();
    if (colours.IsManaged() && !colours.IsUntagged() && colours.GetProfile().GetBytes() != working->GetBytes())
        convert_picture_to_profile(opened, working);
}

// Without a question about its colours: hundreds would follow.
OwnedCruiser<canvas> open_silently(const std::wstring& path)
{
    const ProgressSilence no_others;
    OwnedCruiser<canvas> opened(open_document_by_type({.path = path, .reading = {.report = false}}));
    if (!opened)
        tell_file_problem(L"File could not be opened", path);
    else
        take_working_colours(*opened);
    return opened;
}

// One picture file as the frame behind the last.
bool add_file(FrameStack& frames, canvas& picture)
{
    const FrameFormat& format = frames.Format();
    if (picture.height != format.height || picture.width != format.width) {
        show_alert_message(kOtherSize);
        return false;
    }
    std::vector<uint32_t> row(size_t(format.width));
    reset_impasto_row_cache();
    for (int v = 0; v < format.height; ++v) {
        composite_row(&picture, v, 0, format.width, row.data());
        frames.PutRow(v, row.data());
    }
    if (frames.StoreFrame(frames.FrameCount(), false))
        return true;
    show_alert_message(message_not_saved);
    return false;
}

bool save_silently(canvas& document, bool ask)
{
    const ProgressSilence no_others;
    return save_document_by_type(&document, {.keep_alpha = true, .ask = ask}) == SaveResult::Saved;
}

// The frames are saved as they are: the document that shows the movie has its own layers over each of them.
OwnedCruiser<canvas> new_page(const movie& saved)
{
    constexpr uint32_t white = 0x00FFFFFF;
    const canvas& document = *saved.document;
    const FrameFormat& format = saved.frames->Format();
    OwnedCruiser<canvas> page(new_document(format.height, format.width, "", white, true));
    if (!page)
        return page;
    page->resolution = document.resolution;
    page->resolution_unit = document.resolution_unit;
    page->paper_color = document.paper_color;
    if (document.color_document)
        colours_of(*page).CopySettingsFrom(*document.color_document);
    page->SetFolder(document.GetFolder());
    return page;
}

bool save_frames(movie& saved, canvas& page)
{
    const int count = saved.FrameCount();
    const DocumentProgress progress(kSaving, count);
    for (int frame = 0; frame < count; ++frame) {
        if (frame > 0) {
            std::wstring name = page.file_name;
            if (!increment_numbered_name(name))
                return false;
            page.SetFileName(name);
        }
        if (!movie_read_frame(&saved, frame, &page) || !save_silently(page, frame == 0))
            return false;
        if (progress_update(float(frame + 1) / float(count), true))
            return false;
    }
    return true;
}

// The first name was asked for with the name itself.
bool may_replace_others(const canvas& page, int count)
{
    std::wstring name = page.file_name;
    for (int frame = 1; frame < count && increment_numbered_name(name); ++frame) {
        std::error_code error;
        if (std::filesystem::exists(to_path(page.GetFolder().GetWide()) / to_path(name), error))
            return message_box_by_key("Numbered Files Exist", MessageBoxType::CancelOk) == ok_answer;
    }
    return true;
}

// "Walk.frm" with 24 frames is saved as "Walk01" and so on, "Walk 2.frm" as "Walk 2_01".
std::wstring first_numbered_name(const movie& saved)
{
    std::wstring name = to_wide(to_path(saved.document->file_name.GetWide()).stem());
    if (!name.empty() && is_digit(name.back()))
        name += L'_';
    return name + std::wstring(std::to_wstring(saved.FrameCount()).size() - 1, L'0') + L'1';
}

// What the names of a sequence have before their number.
std::wstring common_name(std::wstring name)
{
    name.resize(FrameNumber(name).start);
    while (!name.empty() && (name.back() == L'_' || name.back() == L'-' || name.back() == L' '))
        name.pop_back();
    return name;
}

} // namespace

int numbered_names_count(const std::wstring& first, const std::wstring& last)
{
    const FrameNumber number(last);
    if (first.size() != last.size() || number.start == number.end)
        return 0;
    for (size_t i = 0; i < first.size(); ++i)
        if (first[i] != last[i] && !(is_digit(first[i]) && is_digit(last[i])))
            return 0;
    const int64_t count = number.Value(last) - number.Value(first) + 1;
    return count >= 1 && count <= FrameStack::most_frames ? int(count) : 0;
}

bool numbered_name_has_room(const std::wstring& name, int frames)
{
    const FrameNumber number(name);
    constexpr size_t enough_digits = 10;
    if (number.end - number.start >= enough_digits)
        return true;
    int64_t numbers = 1;
    for (size_t i = number.start; i < number.end; ++i)
        numbers *= 10;
    return number.start != number.end && numbers - number.Value(name) >= frames;
}

bool increment_numbered_name(std::wstring& name)
{
    const FrameNumber number(name);
    for (size_t i = number.end; i > number.start; --i) {
        if (name[i - 1] != L'9') {
            ++name[i - 1];
            return true;
        }
        name[i - 1] = L'0';
    }
    return false;
}

bool open_numbered_files(const std::wstring& first_name, const std::wstring& last_name, const std::wstring& folder)
{
    const int count = numbered_names_count(first_name, last_name);
    if (count == 0) {
        show_alert_message(kNoSequence);
        return false;
    }
    NewMovieFile file;
    if (!choose_new_movie_file(file, true, common_name(first_name)))
        return false;
    std::unique_ptr<FrameStack> frames;
    {
        const DocumentProgress progress(kOpening, count);
        std::wstring name = first_name;
        for (int i = 0; i < count; ++i, increment_numbered_name(name)) {
            const OwnedCruiser<canvas> picture = open_silently(folder + name);
            if (picture && !frames)
                frames = create_frame_stack(file, picture->height, picture->width);
            if (!picture || !frames || !add_file(*frames, *picture) ||
                progress_update(float(i + 1) / float(count), true))
                break;
        }
    }
    return frames && frames->FrameCount() > 0 && show_frame_stack(std::move(frames), file.options.frames_shown);
}

bool save_numbered_files()
{
    movie* const saved = current_movie();
    if (!movie_store_current_frame(saved))
        return false;
    const OwnedCruiser<canvas> page = new_page(*saved);
    if (!page)
        return false;
    page->SetFileName(first_numbered_name(*saved));
    save_format_of(*page).SetType(save_format_of(*saved->document).format);
    if (!choose_document_form(*page, StringTable::Instance().Lookup(L"SaveOpen Dialog", L"Save Numbered Title")))
        return false;
    if (!numbered_name_has_room(page->file_name, saved->FrameCount())) {
        show_alert_message(kTooFewDigits);
        return false;
    }
    return may_replace_others(*page, saved->FrameCount()) && save_frames(*saved, *page);
}
