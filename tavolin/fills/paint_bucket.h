#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <optional>

struct canvas;

// The paint bucket: pours what `fill_source` tells. With a selection it fills that, or all around it; else what hangs
// together with the clicked pixel and is of like colour.

struct BucketOptions {
    int tolerance = 32; // 0 to 255: how far a colour may differ from that of the point
    int feather = 0;    // and how much further with less and less paint
    bool smooth_edges = true;

    bool between_lines = false; // fills up to lines that were selected or drawn on a layer, and reaches below them
    Fixed line_threshold = 0;   // 0 to 1: what is less protected, or less transparent, counts as a line
    std::optional<uint32_t> kept_colour; // clicks on it do nothing
};
const BucketOptions& bucket_options();
void set_bucket_options(const BucketOptions& options); // also where the interface shows them
void paint_bucket_options_dialog();

// A point of the document; the fill stays in a rectangle of it, if one is given. One undo step, recorded in scripts.
void fill_from_point(canvas* document, Point point, const std::optional<Rect>& limit = {});

// In older scripts the options told what a click fills, wherever it lies and whatever is selected.
enum class ToldFill : int16_t {
    LikeColours = 0,
    SelectedRectangle = 1,
    Selection = 2,
    Everything = 3,
    BetweenLines = 4
};
void fill_as_told(canvas& document, Point point, ToldFill told); // of the middle three; not recorded
