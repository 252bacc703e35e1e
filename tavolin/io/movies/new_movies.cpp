#include "tavolin/io/movies/new_movies.h"

#include "riplib/tile_manager.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/files/file_dialogs.h"
#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/cloning/clone_documents.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/save_format.h"
#include "tavolin/io/document_saving.h"
#include "tavolin/io/kept_parts.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/io/movies/movie_exchange.h"
#include "tavolin/io/movies/movie_window.h"
#include "tavolin/io/recent_documents.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/interface_state.h"

#include <algorithm>
#include <filesystem>

namespace
{

enum MovieText : int16_t { kUntitled = 6, kNewMovie = 275, kOpenMovie = 276, kTooLittleRoom = 353 };

std::wstring text(MovieText item)
{
    return indexed_text_w(1, item);
}

std::unique_ptr<movie> make_movie(std::unique_ptr<FrameStack> frames, int frames_shown)
{
    constexpr uint64_t more_room = 128000;
    ITileManager::instance().memory_prep(uint64_t(frames->Format().FrameBytes()) + more_room);
    return std::make_unique<movie>(std::move(frames), frames_shown);
}

bool fits_on_disk(const TNxStringUTF8& path, const FrameFormat& format, int frame_count)
{
    std::error_code error;
    const std::filesystem::path folder = std::filesystem::path(path.GetUTF8()).parent_path();
    const std::filesystem::space_info space = std::filesystem::space(folder, error);
    const auto fitting = int64_t(space.available) / format.FrameBytes();
    if (error || fitting >= frame_count)
        return true;
    std::wstring message = text(kTooLittleRoom);
    if (const size_t at = message.find(L"%d"); at != std::wstring::npos)
        message.replace(at, 2, std::to_wstring(fitting));
    show_message_box(message);
    return false;
}

// As the current document looks, and blank ones behind it.
bool make_first_frames(movie& made, int count)
{
    if (!movie_write_frame(&made, 0))
        return false;
    std::vector<FrameStack::Frame> frames = made.frames->Frames();
    frames.resize(size_t(count), {.blank = true});
    return movie_rearrange_frames(made, frames) && movie_show_frame(&made, 0);
}

void add_recent_movie(const canvas& document)
{
    add_recent_document(document.GetFilePath(), document.file_name, document.GetWindowBoundsText());
}

// The document, which was opened for it, becomes the movie, or closes again.
bool start_movie(canvas& document, const NewMovieFile& file, int frame_count)
{
    bool is_made = false;
    if (std::unique_ptr<FrameStack> frames = create_frame_stack(file, document.height, document.width)) {
        movie_attach(make_movie(std::move(frames), file.options.frames_shown), document);
        document.frame_of->clear_new_frames = true;
        is_made = make_first_frames(*document.frame_of, std::clamp(frame_count, 1, FrameStack::most_frames));
    }
    if (is_made) {
        add_recent_movie(document);
    } else {
        delete std::exchange(document.frame_of, nullptr);
        close_document(&document, false);
    }
    update_last_effect_items();
    return is_made;
}

// What the document of a movie stays while a frame of it is saved as a picture, also where memory runs out.
struct SameMovie {
    explicit SameMovie(canvas& movie) : document(movie) {}
    ~SameMovie()
    {
        document.modified = modified;
        show_within_memory([this] {
            document.SetFilePath(file);
            document.name = document.file_name;
        });
    }
    SameMovie(const SameMovie&) = delete;

    canvas& document;
    const TNxStringUTF8 file = document.GetFilePath();
    const bool modified = document.modified; // the movie lacks the frame still
};

bool save_frame_as_picture(canvas& document)
{
    const SameMovie same(document);
    document.SetFileName(std::filesystem::path(document.file_name.GetUTF8()).stem().string());
    if (save_format_of(document).format == file_type_id::movie)
        save_format_of(document).SetType(file_type_id::riff);
    const bool saved = save_document_as(&document);
    if (saved && save_format_keeps_all(document))
        document.frame_of->change_in_picture = document.last_change;
    return saved;
}

} // namespace

bool choose_new_movie_file(NewMovieFile& file, bool ask_options, const std::wstring& proposed)
{
    FileChoice choice;
    choice.types = {frame_stack_type};
    choice.title = text(kNewMovie);
    choice.name = proposed.empty() ? text(kUntitled) : proposed;
    if (!choose_file_to_save(choice, dialog_location("Movies")))
        return false;
    file.path = choice.folder + choice.name;
    return !ask_options || run_movie_options_dialog(true, file.options);
}

std::unique_ptr<FrameStack> create_frame_stack(const NewMovieFile& file, int height, int width)
{
    if (document_of_movie_file(file.path)) {
        tell_file_problem(L"Movie is open", file.path.GetFileNameFromPathName());
        return nullptr;
    }
    std::unique_ptr<FrameStack> frames;
    if (FrameStack::Create(file.path, {height, width, file.options.kind}))
        frames = FrameStack::Open(file.path);
    if (!frames)
        tell_file_problem(L"File could not be created", file.path);
    return frames;
}

bool show_frame_stack(std::unique_ptr<FrameStack> frames, int frames_shown)
{
    const FrameFormat& format = frames->Format();
    if (!open_new_document(
            {.width = format.width, .height = format.height, .name = frames->Path().GetFileNameFromPathName()}))
        return false;
    canvas& document = *current_document();
    movie_attach(make_movie(std::move(frames), frames_shown), document);
    movie_show_frame(document.frame_of, 0);
    add_recent_movie(document);
    update_last_effect_items();
    return true;
}

bool open_frame_stack(const TNxStringUTF8& given_path, bool ask_options)
{
    TNxStringUTF8 path = given_path;
    if (path.Length() == 0) {
        FileChoice choice;
        choice.types = {frame_stack_type};
        choice.title = text(kOpenMovie);
        if (!choose_file_to_open(choice, dialog_location("Movies")))
            return false;
        path = choice.folder + choice.name;
    }
    if (canvas* const open = document_of_movie_file(path)) {
        set_current_picture(open);
        return true;
    }
    MovieOptions options;
    if (ask_options && !run_movie_options_dialog(false, options))
        return false;
    std::unique_ptr<FrameStack> frames = FrameStack::Open(path);
    if (frames)
        return show_frame_stack(std::move(frames), options.frames_shown);
    tell_file_problem(L"File could not be opened", path);
    return false;
}

bool new_movie(int frame_count, const NewDocument& wanted, const TNxStringUTF8& path)
{
    NewMovieFile file;
    file.path = path;
    if (path.Length() == 0 && !choose_new_movie_file(file, true, wanted.name))
        return false;
    return fits_on_disk(file.path, {wanted.height, wanted.width, file.options.kind}, frame_count) &&
           open_new_document(wanted) && start_movie(*current_document(), file, frame_count);
}

bool new_movie_of_look(canvas& painting, const TNxStringUTF8& path)
{
    NewMovieFile file;
    file.path = path;
    if (path.Length() == 0 && !choose_new_movie_file(file, true))
        return false;
    if (!fits_on_disk(file.path, {painting.height, painting.width, file.options.kind}, 1))
        return false;
    canvas* const first_frame = make_clone_document(painting, true);
    return first_frame && open_document_window(first_frame) && start_movie(*first_frame, file, 1);
}

void save_movie_as()
{
    static MovieSaveChoice choice;
    movie* const shown = current_movie();
    if (!shown || !run_save_movie_dialog(choice))
        return;
    canvas& document = *shown->document;
    // A frame for which the movie's disk has no room can be saved elsewhere.
    if (!movie_store_current_frame(shown) && choice.mode != MovieSaveMode::Picture)
        return;
    switch (choice.mode) {
    case MovieSaveMode::Picture:
        if (save_frame_as_picture(document))
            add_recent_movie(document);
        break;
    case MovieSaveMode::Avi:
        if (feature_enabled("ft_Movies"))
            save_movie_as_avi(choice.frames_per_second);
        break;
    case MovieSaveMode::QuickTime:
        save_movie_as_quicktime();
        break;
    case MovieSaveMode::NumberedFiles:
        save_numbered_files();
        break;
    case MovieSaveMode::Gif:
        gif_save_animation();
        break;
    }
    document.UpdateWindowTitle();
    rebuild_window_menu();
    update_last_effect_items();
}
