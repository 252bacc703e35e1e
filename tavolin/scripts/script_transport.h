#pragma once

#include <cstdint>
#include <string>

// The buttons of the Scripts palette: a script is chosen, then played, paused, or gone through step by step. Another
// button records a new one.

// By its name. A playback ends.
void select_script_by_name(const std::string& name);
const std::string& selected_script(); // empty: none

// The open library may have no such script any more: then the one of this name is chosen, or none. What plays goes on.
void check_selected_script(const std::string& otherwise = {});

// The buttons. They do nothing while the current tool refuses commands.
void press_play_button();
void press_pause_button();
void press_step_button();
void press_stop_button();   // ends what plays, or is recorded
void press_record_button(); // begins, or ends and keeps

// Waits two seconds for a key, and plays the script whose name ends with a backslash and its character.
void play_script_by_key();

// Brings the buttons in line with what happens.
void show_script_transport();

struct PlaybackOptions {
    bool record_opening_state = true; // new scripts begin with the brush and its materials
    bool step_movie = false;          // every so often, playing goes on on a new frame
    int16_t frame_ticks = 30;
};
PlaybackOptions& playback_options();
void set_playback_options(); // asks
