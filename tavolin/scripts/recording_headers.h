#pragma once

#include "platform/toolbox/types.h"

#include <optional>
#include <string>

struct ScriptRecordHeader;
struct ScriptSession;
struct canvas;

// What a recording tells about itself before the first thing that was done: its version, who made it and when, where,
// and from which random numbers. Everything goes to wherever something is recorded; `RecordInto` chooses one session.

void record_script_version();
void record_is_daubery_3();
void record_artist_name();
void record_picture_name(); // of the current one, which has another name where the script is played
std::string
told_picture_name(const canvas& document); // of several open ones that are called the same, each has its own
void record_start_time();
void record_end_time();
void record_reference_rectangle(const Rect& selected); // what is played into another one is mapped onto it

// Where in the document the pixels of a layer or mask begin, ahead of places that count from there: the layer that they
// are played on may begin elsewhere.
void record_painted_from(Point origin);

// What a recording tells of itself; nothing when it does not.
struct RecordingInfo {
    std::string time, artist;
};
std::optional<RecordingInfo> read_recording_info(ScriptSession& script);

// From here on brushes scatter as they do when the script is played.
void record_start_random();

// Recordings of older programs may set switches that none here has, which are passed over.
bool is_unknown_switch(const ScriptRecordHeader& header);
