#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <optional>

struct canvas;

// The paint bucket: fills what hangs together with a point and is of like colour.

enum class FillSource : int16_t { Colour = 0, CloneSource = 2, Weave = 3 }; // stored numbers

struct BucketOptions {
    FillSource source = FillSource::Colour;
    int tolerance = 32; // 0 to 255: how far a colour may differ from that of the point
    int feather = 0;    // and how much further with less and less paint
    bool smooth_edges = true;
};
const BucketOptions& bucket_options();
void set_bucket_options(const BucketOptions& options); // also where the interface shows them

// In the layer that takes paint, within the selection and a rectangle of the document, if one is given. One undo step,
// recorded in scripts.
void fill_like_colour(canvas* document, Point point, const std::optional<Rect>& limit = {});
