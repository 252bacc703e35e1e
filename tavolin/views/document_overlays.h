#pragma once

#include "nxcore/geometry/rect.h"

#include "tavolin/upcalls/layer_marks.h"

#include <array>
#include <vector>

class DbryEditArea;
struct canvas;
struct cruiser;

// What lies over a picture in its window: marks of the chosen layers, and those of the tools. It is drawn inverted,
// whenever the picture below it has been drawn anew.
void draw_document_marks(DbryEditArea& area);

// What can be dragged by its corners has handles, everything else an angle at each corner.
struct LayerMark {
    std::array<TNxPoint, 4> corners = {}; // 16.16 pixels of the document: left and right above, then below
    bool has_handles = false;
    const cruiser* points_of = nullptr; // what shows points instead

    friend bool operator==(const LayerMark&, const LayerMark&) = default;
};

// Of the chosen layers, or of the picked selection paths, while the tool that adjusts them is current.
std::vector<LayerMark> layers_to_mark(canvas& document);

bool shape_marquee_shown();
void toggle_shape_marquee();

// Marks that reach beyond the picture.
bool window_marks_need_whole_view(const canvas& document);
