#include "tavolin/io/movies/movie_commands.h"

#include "tavolin/base/files/file_dialogs.h"
#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/document/canvas.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/io/movies/movie_dialogs.h"
#include "tavolin/io/movies/movie_navigation.h"
#include "tavolin/io/movies/new_movies.h"

#include <algorithm>

namespace
{

enum MovieMessage : int16_t {
    kOtherSize = 308,
    kOtherKind = 310,
    kSameMovie = 354,
    kOneMustStay = 360,
};

// The frames that the file has once the current one is stored: a new one counts, too. Null: it could not be.
movie* store_current_movie()
{
    movie* const shown = current_movie();
    return movie_store_current_frame(shown) ? shown : nullptr;
}

void insert_frames(movie& changed, int position, const std::vector<FrameStack::Frame>& added)
{
    std::vector<FrameStack::Frame> frames = changed.frames->Frames();
    frames.insert(frames.begin() + std::clamp(position, 0, int(frames.size())), added.begin(), added.end());
    if (movie_rearrange_frames(changed, frames))
        movie_show_frame(&changed, changed.current_frame); // its number stays, whatever that frame is now
}

// Asks for a file of frames that fit into a movie; null after a message.
std::unique_ptr<FrameStack> choose_other_frames(const movie& target)
{
    constexpr int16_t open_movie_title = 276;
    FileChoice choice;
    choice.types = {frame_stack_type};
    get_ind_string_w(choice.title, 1, open_movie_title);
    if (!choose_file_to_open(choice, dialog_location("Movies")))
        return nullptr;
    const TNxStringUTF8 path = choice.folder + choice.name;
    const canvas* const open = document_of_movie_file(path);
    if (open == target.document) {
        show_alert_message(kSameMovie);
        return nullptr;
    }
    if (open && !movie_store_current_frame(open->frame_of))
        return nullptr;
    std::unique_ptr<FrameStack> other = FrameStack::Open(path);
    if (!other) {
        tell_file_problem(L"File could not be opened", path);
        return nullptr;
    }
    const FrameFormat &ours = target.frames->Format(), &theirs = other->Format();
    const bool same_size = ours.height == theirs.height && ours.width == theirs.width;
    if (same_size && ours.kind == theirs.kind)
        return other;
    show_alert_message(same_size ? kOtherKind : kOtherSize);
    return nullptr;
}

} // namespace

void add_movie_frames()
{
    static int count = 1;
    static FramePosition position;
    movie* const changed = store_current_movie();
    if (changed && run_add_frames_dialog(changed->FrameCount(), count, position))
        insert_frames(*changed, position.Index(changed->FrameCount()),
                      std::vector<FrameStack::Frame>(size_t(count), {.blank = true}));
}

void delete_movie_frames()
{
    movie* const changed = store_current_movie();
    if (!changed)
        return;
    FrameRange range = {changed->current_frame, changed->current_frame};
    if (!run_frame_range_dialog(FrameRangeUse::Delete, changed->FrameCount(), range))
        return;
    const int count = range.last - range.first + 1, left = changed->FrameCount() - count;
    if (left < 1) {
        show_alert_message(kOneMustStay);
        return;
    }
    std::vector<FrameStack::Frame> frames = changed->frames->Frames();
    frames.erase(frames.begin() + range.first, frames.begin() + range.last + 1);
    if (!movie_rearrange_frames(*changed, frames))
        return;
    int frame = changed->current_frame;
    if (frame > range.last)
        frame -= count;
    else if (frame >= range.first)
        frame = std::min(range.first, left - 1);
    movie_show_frame(changed, frame);
    clone_source_follow(*changed, false);
}

void erase_movie_frames()
{
    movie* const changed = store_current_movie();
    if (!changed)
        return;
    FrameRange range = {changed->current_frame, changed->current_frame};
    if (!run_frame_range_dialog(FrameRangeUse::Erase, changed->FrameCount(), range))
        return;
    std::vector<FrameStack::Frame> frames = changed->frames->Frames();
    std::fill(frames.begin() + range.first, frames.begin() + range.last + 1, FrameStack::Frame{.blank = true});
    if (movie_rearrange_frames(*changed, frames))
        movie_show_frame(changed, changed->current_frame);
}

void insert_movie()
{
    static FramePosition position;
    movie* const changed = store_current_movie();
    if (!changed || !run_insert_movie_dialog(changed->FrameCount(), position))
        return;
    const std::unique_ptr<FrameStack> other = choose_other_frames(*changed);
    if (!other)
        return;
    std::vector<FrameStack::Frame> added = other->Frames();
    for (FrameStack::Frame& frame : added)
        frame.other = other.get();
    insert_frames(*changed, position.Index(changed->FrameCount()), added);
}

void move_movie_frame(int from, int to)
{
    movie* const changed = store_current_movie();
    if (!changed || from == to || !changed->HasFrame(from) || !changed->HasFrame(to))
        return;
    std::vector<FrameStack::Frame> frames = changed->frames->Frames();
    const auto place = frames.begin();
    if (from < to)
        std::rotate(place + from, place + from + 1, place + to + 1);
    else
        std::rotate(place + to, place + from, place + from + 1);
    if (!movie_rearrange_frames(*changed, frames))
        return;
    const auto current = std::ranges::find(frames, changed->current_frame, &FrameStack::Frame::index);
    movie_show_frame(changed, int(current - frames.begin()));
}

void toggle_clear_new_frames()
{
    if (movie* const shown = current_movie())
        shown->clear_new_frames = !shown->clear_new_frames;
}
