#include "tavolin/io/movies/movie_exchange.h"

#include "platform/media/movies.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/document/documents.h"
#include "tavolin/io/document_progress.h"
#include "tavolin/io/file_messages.h"
#include "tavolin/io/files/file_dialogs.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/io/movies/new_movies.h"

#include <algorithm>
#include <filesystem>

namespace
{

enum AviMessage : int16_t {
    kNoRoom = 20,
    kNewMovie = 275,
    kOpening = 362, // progress
    kSaving = 364,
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
bool add_frames(MovieReader& reader, FrameStack& frames)
{
    const FrameFormat& format = frames.Format();
    const document_progress progress(kOpening, 1);
    std::vector<uint32_t> row(size_t(format.width));
    MovieFrame frame;
    for (int i = 0; i < FrameStack::most_frames && reader.ReadFrame(i, frame); ++i) {
        for (int v = 0; v < format.height; ++v) {
            unpack_row(frame, format.height - 1 - v, row.data());
            frames.PutRow(v, row.data());
        }
        if (!frames.StoreFrame(i)) {
            show_alert_message(kNoRoom);
            return false;
        }
        if (progress_update(float(i + 1) / float(std::max(reader.info().frame_count, i + 1)), true))
            break;
    }
    return true;
}

bool write_frames(MovieWriter& writer, FrameStack& frames)
{
    const int width = frames.Format().width, height = frames.Format().height;
    const size_t row_bytes = size_t(3 * width + 3) / 4 * 4;
    document_progress progress(kSaving, frames.FrameCount());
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
    return std::filesystem::path(path.GetWide()).stem().wstring();
}

bool tell_missing_library()
{
    show_message_box(StringTable::Instance().Lookup(L"WinQTM", L"InitializeQTML error"));
    return false;
}

} // namespace

bool open_avi_movie(const TNxStringUTF8& path)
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
    new_movie_file file;
    if (!choose_new_movie_file(file, false, stem_of(path)))
        return false;
    std::unique_ptr<FrameStack> frames = create_frame_stack(file, first.height, first.width);
    if (!frames)
        return false;
    add_frames(*reader, *frames);
    return frames->FrameCount() > 0 && show_frame_stack(std::move(frames), file.options.frames_shown);
}

bool save_movie_as_avi(int frames_per_second)
{
    movie* const saved = current_movie();
    if (!movie_store_current_frame(saved))
        return false;
    const StringTable& texts = StringTable::Instance();
    file_choice choice;
    choice.types = {avi_type};
    choice.title = texts.Lookup(L"SaveOpen Dialog", L"Save AVI Title");
    choice.name = stem_of(saved->frames->Path());
    choice.options = {
        {{texts.Lookup(L"SaveOpen Dialog", L"AVI Compressed"), texts.Lookup(L"SaveOpen Dialog", L"AVI Full Frames")}}};
    if (!choose_file_to_save(choice, dialog_location("Movies")))
        return false;
    const FrameFormat& format = saved->frames->Format();
    const auto compression = choice.options[0].selected == 0 ? MovieCompression::Jpeg : MovieCompression::None;
    const std::unique_ptr<MovieWriter> writer =
        MovieWriter::Create(choice.folder + choice.name, {format.width, format.height, frames_per_second, compression});
    if (writer && write_frames(*writer, *saved->frames))
        return true;
    show_alert_message(kCannotSave);
    return false;
}

bool open_quicktime_movie(const TNxStringUTF8&)
{
    return InitializeQTML(0) == 0 || tell_missing_library();
}

bool save_movie_as_quicktime()
{
    return InitializeQTML(0) == 0 || tell_missing_library();
}
