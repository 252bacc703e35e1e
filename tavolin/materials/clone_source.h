#pragma once

#include "bristlon/host/variant_enumerations.h"

#include "platform/toolbox/types.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/upcalls/ended_pictures.h"
#include "tavolin/upcalls/tracing_paper.h"

#include <cstdint>
#include <optional>

struct canvas;
struct picture;

// Where cloned colour comes from, and which of its points belongs to which point of the document. Up to four source
// points and as many destination points define the mapping; the clone type of the variant says how many count.

// The source is a movie that goes on frame by frame with the current one.
bool& clone_source_is_movie();

// The source; where that is a document with layers, a picture of how it looks.
picture* clone_source_look();
void forget_clone_look(const picture* of); // it looks otherwise, though nobody has changed it

// By the painter, from all open documents; recorded in scripts.
void choose_clone_source(canvas& source);
void record_clone_source(); // when it is a document, or none

// After the source changed: its corners become the source points.
void reset_clone_points();
// After another variant became current: no points are set.
void reset_clone_point_state();

// `quiet` records only a real change; `force` sets up the points even when the type stays.
void set_clone_type(uint8_t type, bool quiet, bool force);

void add_clone_point(Point source);
void set_next_clone_destination(Point destination);

// Moves one of the points, which the painter sees in the pictures. Others than 0 to 3 do not exist.
void move_clone_point(bool is_source, int index, double dh, double dv);

// Clicks of the brush tool with the source or the destination modifier.
struct CloneClick {
    canvas* document = nullptr;
    Point point = {}; // picture coordinates
};
void set_clone_source_at_click(const CloneClick& click);
void set_clone_destination_at_click(const CloneClick& click);

// After a click in the source, the painter's next stroke says where the copy goes. What paints by itself meanwhile
// takes each place from the same place in the source, and leaves the click to that stroke.
class ClonedInPlace
{
public:
    ClonedInPlace();
    ~ClonedInPlace();
    ClonedInPlace(const ClonedInPlace&) = delete;
    ClonedInPlace& operator=(const ClonedInPlace&) = delete;

private:
    std::optional<ClonePointState> m_kept; // nothing: no stroke is waited for
};

void set_obey_source_selection(bool on);
void set_copy_source_selection(bool on);
void set_four_point_tiling(bool on);

bool clone_colour_in_use();

// --- The crosshair that shows in the source where the brush samples. Drawing it twice erases it.
void show_clone_source_marker(int16_t h, int16_t v);
void hide_clone_source_marker();
void draw_clone_source_marker(const canvas& document); // if it is shown there
void clear_clone_marker_flag();
