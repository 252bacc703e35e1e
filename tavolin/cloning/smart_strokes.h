#pragma once

#include "bristlon/host/stroke.h"
#include "tavolin/cloning/luminance_map.h"

#include <optional>
#include <vector>

struct SmartStrokePass;
struct canvas;

// Strokes that follow the shapes of the clone source, so that a picture is painted as by hand.

// The clone source as it lies under a document; nothing when the painter stopped it.
std::optional<LuminanceMap> map_clone_source(const canvas& document, int smoothing);

// What a pass asks for, with a brush of that radius; lengths in pixels.
struct SmartStrokeShape {
    double average_length, least_length, greatest_length, random_length;
    double sampling; // the part of the points that are painted
    int gradient;    // an edge is where the brightness changes by so much
    double details;  // below 1, only strokes that stay so near to edges are painted

    SmartStrokeShape(const SmartStrokePass& pass, double radius, const LuminanceMap& map);
};

// One stroke from a place on, in pixels of the document; empty when there is nothing to paint.
std::vector<BrushSavePnt> trace_smart_stroke(const LuminanceMap& map, const SmartStrokeShape& shape, double h,
                                             double v);
