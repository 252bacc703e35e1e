#pragma once

// Ending the program: ask, save and close first; free the rest after the event loop.

// False when the user cancels, or while something runs that must not be broken off.
bool quit_application();
void allow_quitting(); // for the Quit command, which runs outside the loop's wait
bool is_quitting();    // also while documents close for it
bool quit_was_agreed();

// Colour sets, the mixer, custom palettes, the brush, preferences; false: cancelled.
bool save_application_state();

// The same without a word, and without a change to what the user works with: for quiet moments. False: they could not
// be written.
bool keep_settings();
void keep_settings_at_end(); // for ends that come from outside; one that a script meets ends the script, too

void app_shutdown();
