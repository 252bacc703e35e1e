#pragma once

#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/types.h"

#include <cstdint>
#include <iosfwd>
#include <string>

struct GifExportOptions;
struct movie;
enum class SaveResult : int16_t;

// Movies from and to other files. False: failed after a message, or cancelled.

// --- Numbered files: the last digits of their names count the frames.
bool open_numbered_files(const std::wstring& first_name, const std::wstring& last_name, const std::wstring& folder);
bool save_numbered_files();

int numbered_names_count(const std::wstring& first, const std::wstring& last); // 0: they are no sequence
bool numbered_name_has_room(const std::wstring& name, int frames);
bool increment_numbered_name(std::wstring& name); // false: it has no higher number

// --- AVI
inline constexpr OSType avi_type = 0x41564920; // 'AVI '
bool open_avi_movie(const TNxStringUTF8& path);
bool save_movie_as_avi(int frames_per_second);

// --- Animated GIF
SaveResult gif_save_animation();

// All frames as the file has them. False: one cannot be read.
bool write_gif_animation(std::ostream& stream, movie& source, const GifExportOptions& options);

// --- MOV
inline constexpr OSType mov_type = 0x4D6F6F56; // 'MooV'
bool open_quicktime_movie(const TNxStringUTF8& path);
bool save_movie_as_quicktime();

// All frames side by side in one picture, as the image hose takes them.
void make_nozzle_from_movie();
struct NozzleGrid {
    int rows;
    int columns;
};
NozzleGrid nozzle_grid_for(int frames);
