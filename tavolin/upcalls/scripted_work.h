#pragma once

#include <cstdint>
#include <string>

struct ChosenLayers;
struct ScriptPlaybackNode;
struct canvas;

// What recording and playing ask of those whose work scripts hold.

// --- A recording begins with what a script needs to know to paint as the painter does now.
void record_opening_state();
void record_current_colors();
void record_stroke_options(); // after any of them changed, too
void record_selection_edges();
void record_drawing_mode(const canvas& document); // inside of its selection, outside, or anywhere
void record_mixer_paint();
void tell_color_set_again(); // when something is painted with it
void record_clone_points();  // where cloning goes on; looks leave that to the painter

void record_chosen_layers(canvas& document); // after the painter chose others: all that are selected

// After a command that works on the canvas, and was recorded: the painter has in hand again what it made him leave, and
// so has whoever plays the recording.
void return_to_layers(canvas& document, const ChosenLayers& left);

// --- Ends what a playback has begun; also for one that stops in the middle.
void stroke_end_playback(ScriptPlaybackNode& node);

// Scripts that play onto a movie (see io/movies/movies_from_scripts.h).
bool begin_played_movie(ScriptPlaybackNode& node); // in a document of its own; false, after a message: it cannot
bool step_played_movie(ScriptPlaybackNode& node);  // if it is time
void finish_played_movie(const ScriptPlaybackNode& node);

// A script that paused goes on in the frame that it was in. False: the one that is shown could not be left.
int frame_of_movie(const canvas& document); // the current one; of no movie: 0
bool return_to_frame(canvas& document, int frame);

// After a point of a stroke, with its time. Strokes take as long as they took the painter, however fast they are
// played, and go on in the next frame.
bool paint_played_movie(ScriptPlaybackNode& node, int32_t point_ticks);

// --- Looks are scripts, in a library of their own: a resource file; -1 when none is open.
int16_t look_library_refnum();
bool has_look(const std::string& name);
