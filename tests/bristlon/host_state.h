#pragma once

#include "bristlon/engine/engine.h"
#include "bristlon/host/brush_variant.h"
#include "bristlon/host/channel.h"
#include "bristlon/host/picture.h"

#include <vector>

class SmallHost;

namespace small_host
{

// The engine keeps pointers into the application for good, so there is one set of its variables.
struct HostState {
    SmallHost* host = nullptr;
    PictureRecord document, layer, source;
    bool has_layer = false, has_source = false;

    UndoTwins twins;
    bool undo_on = false;

    BrushVariant variant, applied;
    BrushStateRec brush;
    Handle color_set = nullptr;
    double source_points[4][2] = {}, destination_points[4][2] = {};
    int16_t numbers[40] = {};
    int16_t source_h[4] = {}, source_v[4] = {}, destination_h[4] = {}, destination_v[4] = {};
    bool flags[5] = {};
    uint8_t grain_range[3] = {0, 255, 128};
    Rect well_rect = {};
    uint32_t main_hls = 0, main = 0, secondary = 0xFFFFFF, carried = 0, last_flush = 0;
    Fixed dab_size = 0, direction = 0, tracking[2] = {0x10000, 0x10000};
    uint32_t* ramp = nullptr;
    ColorVariabilityProc saved_variability = nullptr, variability = nullptr;
    StoreDabProc store = nullptr;
    DynamicBrushShared* shared = nullptr;
    DynamicBrushTable* table = nullptr;
    DabRecord** dabs = nullptr;
    std::vector<uint8_t> grain;
    uint8_t* grain_start = nullptr;
    channel_item* channel = nullptr;
};
extern HostState app;

enum Number {
    kColorSetCount,
    kDestinationPending,
    kOffsetH,
    kOffsetV,
    kBaseH,
    kBaseV,
    kPlaced,
    kNeeded,
    kPaperOffsetH,
    kPaperOffsetV,
    kPaperWidth,
    kPaperHeight,
    kPaperRowBytes,
    kPaperPositionV,
    kPaperPositionH,
    kCapturedHeight,
    kCapturedWidth,
    kSizes,
    kAngles,
    kSqueezes,
    kDabHeight,
    kDabWidth,
    kDabCount,
    kAppFile,
    kBaseFile
};

PictureRecord* target(); // of strokes
picture_database& plane(PictureRecord* picture, int type);
picture_database& painted_plane(); // the pixels, or the mask that is edited

void begin_undo();
void end_undo();

// What the engine is given at its start.
DauberyGlobalContext make_context();
DauberyGlobalFunctions make_functions();

} // namespace small_host
