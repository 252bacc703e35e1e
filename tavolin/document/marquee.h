#pragma once

#include "nxcore/geometry/rect.h"
#include "platform/toolbox/types.h"

#include <string>
#include <vector>

struct DocumentView;
struct canvas;

// The marching outline of a document's selection. It is traced when the mask changes, drawn into a bitmap when the
// view changes, and only masked and copied while it stands still.

struct MarqueeSegment {
    Point start, end; // half pixels of the picture

    friend bool operator==(const MarqueeSegment&, const MarqueeSegment&) = default;
};

struct SelectionMarquee {
    bool traced = false;
    std::vector<std::vector<MarqueeSegment>> outline; // by rows; grainy selections have many millions
};

// After the mask changed inside a rectangle, or anywhere: traces the outline again and updates the mask bounds and
// flags.
void recompute_selection_marquee(canvas& document, const Rect* changed);

// The outline and the bounds of any document's mask, whatever the selection is made of.
void trace_marquee_outline(canvas& document);

void set_marquee_visible(DocumentView* view, bool show);
void set_marquee_visible_recorded(DocumentView* view, bool show);

// One step of the animation, at most 15 a second.
void draw_selection_marquee(DocumentView* view, bool advance);

void invalidate_marquee_bitmap();
void offset_marquee(canvas* document, int dh, int dv); // by pixels of the picture
void release_marquee(canvas* document);                // nothing is selected any more
std::wstring marquee_menu_text();
