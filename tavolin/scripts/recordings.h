#pragma once

#include "tavolin/scripts/script_session.h"

#include <memory>

// Recording: whatever the painter does is also written into every live session.

// A new script, which begins with what the brushes need to paint the same again, if asked. Null: there is no library
// for it, or no room. The painter names it, unless it is the program's own.
std::unique_ptr<ScriptSession> record_script_start(bool with_opening_state, bool is_painters = true);

// What strokes are painted with, apart from chance.
void record_hand();

// --- The painter's recording. Its name is asked for at the end; without one it is thrown away.
bool start_script_recording(bool with_opening_state); // false, after a message: it cannot begin
void finish_script_recording();
bool is_script_recorded();

// Scratch paper belongs to no picture: what happens there is not told. Then recordings go on with the brush, the
// colours and all else that the painter has in hand by that time.
void leave_recordings();
void return_to_recordings();

// The same once another recording has been played: it has told them its own settings, and the painter's are back.
void tell_recordings_again();

// --- Everything since the start of the program is recorded as well, and kept for some days.
bool start_background_session(); // start-up step, after the library has been opened
void purge_old_sessions();
void end_scripting(); // at the end of the program; asks for the name of what the painter still records
