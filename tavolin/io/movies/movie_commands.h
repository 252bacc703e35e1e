#pragma once

#include <cstddef>
#include <functional>

struct movie;

// The commands of the Movie menu. Without a movie they do nothing.

void add_movie_frames();
void delete_movie_frames();
void erase_movie_frames();
void insert_movie();
void move_movie_frame(int from, int to); // the place that it has afterwards
void toggle_clear_new_frames();

void apply_script_to_movie();
void apply_stroke_to_movie(); // the recorded one, drawn on from frame to frame
void set_movie_grain_position();
void vintrel_movie_command(); // the painter's own colour transform, on all frames

// The points of a stroke that one of several frames gets. The parts overlap, and the last one ends the stroke.
struct StrokePart {
    size_t first;
    size_t end;
};
StrokePart stroke_part_of_frame(size_t points, int frame_count, int frame);

// Layers stand above all frames. Changes of them go on from frame to frame, or belong to the frame that they were made
// in.
enum class LayersInFrames { Changed, AsTheyWere };

// Does the same to every frame, and stores each; the paper may move between them. `change` answers false to stop after
// its frame. Afterwards the frame of before is current again.
void change_movie_frames(movie& shown, bool needs_clone_source, const std::function<bool(int frame)>& change,
                         LayersInFrames kept = LayersInFrames::Changed);
