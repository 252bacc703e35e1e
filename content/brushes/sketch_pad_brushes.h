#pragma once

#include "content/brushes/drawing_brushes.h"
#include "content/brushes/finishing_brushes.h"
#include "content/brushes/painting_brushes.h"

// One brush for each medium, for the buttons that choose among them. Each paints like one of the library's.

inline const ShippedBrush sketch_pad_brushes[] = {
    {"Oil", 16, oils[0].tune},
    {"Acrylic", 14, acrylics[0].tune},
    {"Watercolor", 18, digital_watercolours[0].tune},
    {"Pencil", 2.2f, pencils[0].tune},
    {"Chalk", 10, chalks[0].tune},
    {"Pen", 2.5f, pens[0].tune},
    {"Calligraphy", 8, pens[4].tune},
    {"Marker", 9, markers[1].tune},
    {"Airbrush", 26, airbrushes[0].tune},
    {"Eraser", 12, erasers[0].tune},
    {"Blender", 16, blenders[0].tune},
};
