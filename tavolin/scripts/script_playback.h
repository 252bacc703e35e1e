#pragma once

#include "bristlon/host/stroke.h"

#include <memory>

struct ScriptSession;
struct canvas;

// Places recorded coordinates onto a picture of another size.
struct RectMapping {
    bool active = false;
    Fixed source_h = 0;
    Fixed source_v = 0;
    Fixed scale_h = 0x10000;
    Fixed scale_v = 0x10000;
    Fixed destination_h = 0;
    Fixed destination_v = 0;
};
void rect_mapping_map_brush_point(const RectMapping& mapping, BrushSavePnt& point);

enum class PlaybackMode : int16_t { Script = 1, Look = 2, MovieFrames = 3 };

// One script that is being played. A script may start another, which runs to its end first.
struct ScriptPlaybackNode {
    ScriptPlaybackNode();
    ~ScriptPlaybackNode();

    std::unique_ptr<ScriptSession> session;
    PlaybackMode mode = PlaybackMode::Script;
    canvas* document = nullptr; // that the script works on
    RectMapping mapping;
    int16_t script_version = 0; // of the program that recorded it; 0: not told

    // The stroke that is being painted
    bool stroke_open = false;
    bool first_point_pending = false;
    bool skip_points = false;
};

// Playing a script does again what was recorded, on the current document: one record whenever the event loop has
// nothing else to do, so that the user sees it and can stop it.

// False: the script cannot be opened.
bool playback_start(std::unique_ptr<ScriptSession> script, PlaybackMode mode);

bool is_script_playing();
void playback_idle_step(); // the event loop's
void request_playback_stop();

// Plays a whole script at once, apart from those that play already.
bool play_script_now(std::unique_ptr<ScriptSession> script, PlaybackMode mode);

// Ends the newest playback, or all; not from inside a record, which asks for a stop instead. False: a stop was asked
// for.
bool playback_end(bool all);
