#pragma once

#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/types.h"
#include "tavolin/io/movies/movie_dialogs.h"

struct NewDocument;
struct canvas;

inline constexpr OSType frame_stack_type = 0x51574653; // 'QWFS'

// Movies come from a file of frames, as new ones, and from how a painting looks. Each is a document of its own. False:
// cancelled, or failed after a message. Without a path the painter chooses one.

bool open_frame_stack(const TNxStringUTF8& path, bool ask_options = true);
bool new_movie(int frame_count, const NewDocument& wanted, const TNxStringUTF8& path = {});
bool new_movie_of_look(canvas& painting, const TNxStringUTF8& path = {}); // it stays as it was

// --- Steps of these, for who fills a movie from other files
struct NewMovieFile {
    TNxStringUTF8 path;
    MovieOptions options;
};
bool choose_new_movie_file(NewMovieFile& file, bool ask_options, const std::wstring& proposed = {}); // a name
std::unique_ptr<FrameStack> create_frame_stack(const NewMovieFile& file, int height, int width);     // so far empty
bool show_frame_stack(std::unique_ptr<FrameStack> frames, int frames_shown); // in a document of its own

// In another form, which the painter chooses.
void save_movie_as();
