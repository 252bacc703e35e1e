#include "tavolin/io/movies/movie_exchange.h"

#include "platform/media/movies.h"
#include "platform/toolbox/paths.h"
#include "tavolin/base/files/file_dialogs.h"
#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/texts/filled_text.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/io/movies/new_movies.h"

#include <algorithm>
#include <filesystem>

namespace
{

enum MovieMessage : int16_t {
    kNewMovie = 275,
    kOpening = 362, // progress
    kOpeningMov = 363,
    kSaving = 364,
    kSavingMov = 365,
    kCannotDecode = 366,
    kCannotSave = 367,
};

// `v` counts from the bottom, as the rows of the frame do.
void unpack_row(const MovieFrame& frame, int v, uint32_t* pixels)
{
    const uint8_t* from = &frame.rows[size_t(v) * size_t(frame.row_bytes())];
    for (int h = 0; h < frame.width; ++h) {
        switch (frame.bits) {
        case 8:
            pixels[h] = from[h] < frame.palette.size() ? frame.palette[from[h]] : 0;
            break;
        case 16:
            pixels[h] = pixel_from_thousands(uint16_t(from[2 * h] | from[2 * h + 1] << 8));
            break;
        default: {
            const uint8_t* const bgr = from + h * (frame.bits / 8);
            pixels[h] = 0xFF000000 | uint32_t(bgr[2]) << 16 | uint32_t(bgr[1]) << 8 | bgr[0];
        }
        }
    }
}

// What can be read until the painter stops it. False after a message: the disk is full.
bool add_frames(MovieReader& reader, FrameStack& frames, int16_t title)
{
    const FrameFormat& format = frames.Format();
    const DocumentProgress progress(title, 1);
    std::vector<uint32_t> row(size_t(format.width));
    MovieFrame frame;
    for (int i = 0; i < FrameStack::most_frames && reader.ReadFrame(i, frame); ++i) {
        for (int v = 0; v < format.height; ++v) {
            unpack_row(frame, format.height - 1 - v, row.data());
            frames.PutRow(v, row.data());
        }
        if (!frames.StoreFrame(i, false)) {
            show_alert_message(message_not_saved);
            return false;
        }
        if (progress_update(float(i + 1) / float(std::max(reader.info().frame_count, i + 1)), true))
            break;
    }
    return true;
}

bool write_frames(MovieWriter& writer, FrameStack& frames, int16_t title)
{
    const int width = frames.Format().width, height = frames.Format().height;
    const size_t row_bytes = size_t(3 * width + 3) / 4 * 4;
    DocumentProgress progress(title, frames.FrameCount());
    std::vector<uint8_t> image(row_bytes * size_t(height)); // rows are padded with zeros
    std::vector<uint32_t> row(size_t(width), 0);
    for (int i = 0; i < frames.FrameCount(); ++i) {
        if (!frames.LoadFrame(i))
            return false;
        for (int v = 0; v < height; ++v) {
            frames.GetRow(v, row.data());
            uint8_t* to = &image[size_t(height - 1 - v) * row_bytes];
            for (const uint32_t pixel : row)
                for (const int shift : {0, 8, 16})
                    *to++ = uint8_t(pixel >> shift);
        }
        if (!writer.WriteFrame(image.data()))
            return false;
        progress.Advance();
    }
    return writer.Finish();
}

std::wstring stem_of(const TNxStringUTF8& path)
{
    return to_wide(to_path(path.GetWide()).stem());
}

std::wstring text(const wchar_t* name)
{
    return StringTable::Instance().Lookup(L"SaveOpen Dialog", name);
}

bool open_movie(const TNxStringUTF8& path, int16_t progress)
{
    const std::unique_ptr<MovieReader> reader = MovieReader::Open(path);
    MovieFrame first;
    if (!reader || !reader->ReadFrame(0, first)) {
        if (reader && reader->has_video())
            show_alert_message(kCannotDecode);
        else
            tell_file_problem(L"File could not be opened", path);
        return false;
    }
    NewMovieFile file;
    if (!choose_new_movie_file(file, false, stem_of(path)))
        return false;
    std::unique_ptr<FrameStack> frames = create_frame_stack(file, first.height, first.width);
    if (!frames)
        return false;
    add_frames(*reader, *frames, progress);
    return frames->FrameCount() > 0 && show_frame_stack(std::move(frames), file.options.frames_shown);
}

// `choice` tells the type, the title and further options behind the compression.
bool choose_movie_file(FileChoice& choice)
{
    choice.name = stem_of(current_movie()->frames->Path());
    choice.options.insert(choice.options.begin(), {{text(L"AVI Compressed"), text(L"AVI Full Frames")}});
    return choose_file_to_save(choice, dialog_location("Movies"));
}

bool save_movie(const FileChoice& choice, MovieContainer container, int frames_per_second, int16_t progress)
{
    FrameStack& frames = *current_movie()->frames;
    const FrameFormat& format = frames.Format();
    const auto compression = choice.options[0].selected == 0 ? MovieCompression::Jpeg : MovieCompression::None;
    const std::unique_ptr<MovieWriter> writer = MovieWriter::Create(
        choice.folder + choice.name, {format.width, format.height, frames_per_second, compression, container});
    if (writer && write_frames(*writer, frames, progress))
        return true;
    show_alert_message(kCannotSave);
    return false;
}

} // namespace

bool open_avi_movie(const TNxStringUTF8& path)
{
    return open_movie(path, kOpening);
}

bool open_quicktime_movie(const TNxStringUTF8& path)
{
    return open_movie(path, kOpeningMov);
}

bool save_movie_as_avi(int frames_per_second)
{
    if (!movie_store_current_frame(current_movie()))
        return false;
    FileChoice choice;
    choice.types = {avi_type};
    choice.title = text(L"Save AVI Title");
    return choose_movie_file(choice) && save_movie(choice, MovieContainer::Avi, frames_per_second, kSaving);
}

bool save_movie_as_quicktime()
{
    constexpr int rates[] = {30, 25, 24, 20, 15, 12, 10, 8, 6, 5};
    if (!movie_store_current_frame(current_movie()))
        return false;
    FileDialogOption speed;
    for (const int rate : rates)
        speed.items.push_back(filled_text(StringTable::Instance().Lookup(L"Movie Window", L"Frames per second"),
                                          {std::to_wstring(rate)}));
    FileChoice choice;
    choice.types = {mov_type};
    choice.title = text(L"Save MOV Title");
    choice.options = {speed};
    return choose_movie_file(choice) &&
           save_movie(choice, MovieContainer::Mov, rates[choice.options[1].selected], kSavingMov);
}
