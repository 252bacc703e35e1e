#pragma once

#include "platform/toolbox/dialogs.h"

#include <cstdint>
#include <functional>
#include <span>

struct canvas;
struct picture;

// The part of an effect's dialog that shows what the effect would do. The user moves the picture under it. There is one
// at a time; without one these functions do nothing.
//
//     preview_begin({dialog, place, document, target, area});
//     const PreviewPixels work = preview_compute();
//     … the effect changes work.pixels within work.area …
//     preview_show();
//     preview_end();
//
// The middle three run again whenever a setting changes, or an update event says so.

struct EffectPreview {
    DialogPtr dialog;
    Rect place;       // in the dialog
    canvas* document; // null: the place stays grey
    picture* target;  // what the effect works on: the document or a layer
    Rect area;        // of the target's pixels
    bool composited;  // the effect works on the look of the whole document instead

    // For effects that change the relief of the target, too: gives a row of its heights.
    std::function<void(int v, int h, std::span<uint32_t> heights)> read_heights = nullptr;

    // For effects on something else than colours: gives a row of it, which is shown as it comes.
    std::function<void(int v, int h, std::span<uint32_t> pixels)> read = nullptr;
};
bool preview_begin(const EffectPreview& preview); // false: no memory

struct PreviewPixels {
    uint32_t* pixels = nullptr;
    int width = 0, height = 0;
    Rect area = {}; // that they show; smaller than the preview where the target ends
};
PreviewPixels preview_compute(); // fresh from the target
void preview_show();             // draws them with the rest of the document around
void preview_draw();             // once more, as they are
void preview_invalidate();       // the effect has to compute again
bool preview_pixel_at(Point place, uint32_t& pixel);

void preview_track_drag(const EventRecord& press); // of the mouse, anywhere in the dialog
void preview_set_cursor(const EventRecord& event);
bool& preview_takes_colours(); // the command key picks one

void preview_end();
