#pragma once

#include "tavolin/io/movies/frame_stack.h"

#include <cstdint>

// What movies ask the painter. False: cancelled, and nothing changed. Frames count from 0; the dialogs show them
// from 1.

struct MovieOptions {
    int frames_shown = 2; // 2 to 5
    FrameKind kind = FrameKind::Full;
};
bool run_movie_options_dialog(bool for_new, MovieOptions& options); // only new ones may choose the kind

enum class MovieSaveMode : int16_t { Picture, Avi, QuickTime, NumberedFiles, Gif };
struct MovieSaveChoice {
    MovieSaveMode mode = MovieSaveMode::Avi;
    int16_t frames_per_second = 30;
};
bool run_save_movie_dialog(MovieSaveChoice& choice);

// Where frames go.
struct FramePosition {
    enum Mode : int16_t { Before, After, Start, End } mode = End;
    int frame = 0; // for the first two

    int Index(int frame_count) const; // the new frames begin there
};
bool run_add_frames_dialog(int frame_count, int& count, FramePosition& position);
bool run_insert_movie_dialog(int frame_count, FramePosition& position);

struct FrameRange {
    int first = 0;
    int last = 0;
};
enum class FrameRangeUse : int16_t { Delete = 179, Erase = 180 };
bool run_frame_range_dialog(FrameRangeUse use, int frame_count, FrameRange& range);

// How the paper moves from frame to frame while a script or a stroke is applied to all.
struct MovieGrain {
    enum Mode : int16_t { Stationary, Random, Linear } mode = Stationary;
    int16_t step_h = 3;
    int16_t step_v = 0;
};
bool run_grain_position_dialog(MovieGrain& grain);
