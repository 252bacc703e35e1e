#pragma once

#include "bristlon/host/picture_database.h"
#include "tavolin/document/pixels/transform_quad.h"

#include <functional>

// What the words of a database are to a picture, and so how they mix.
enum class PlaneKind {
    Layer,    // colours, as far as they are opaque
    Document, // colours, and the selection beside them
    Relief,
    WetPaint, // 0 where it is dry
};

// From one database to another.
struct QuadPlane {
    PlaneKind kind;
    picture_database from;
    Point from_corner; // of the quad's starting rectangle in it
    picture_database to;
    Point to_origin;     // of its first pixel in the document
    uint32_t outside;    // what stands around the quad
    bool is_new = false; // the other database holds nothing else yet
};

struct QuadResamplingOptions {
    int step = 1;                              // squares of one colour, for a quick look
    bool smooth = true;                        // else every pixel shows a single one of the source
    std::function<bool(float share)> progress; // true: stop
};

// Fills an area of the document with what the quad shows there. Edges are soft, and reduced pixels are averaged; what
// is only moved, mirrored or turned by a quarter stays exact. False when it was stopped.
bool resample_quad(const transform_quad& quad, const QuadPlane& plane, const Rect& area,
                   const QuadResamplingOptions& options = {});
