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

// One script that is being played. A script may start another, which runs to its end first.
struct ScriptPlaybackNode {
    ScriptPlaybackNode();
    ~ScriptPlaybackNode();

    std::unique_ptr<ScriptSession> session;
    canvas* document = nullptr; // that the script works on
    RectMapping mapping;
    int16_t script_version = 0; // of the program that recorded it; 0: not told

    // The stroke that is being painted
    bool stroke_open = false;
    bool first_point_pending = false;
    bool skip_points = false;
};
