#pragma once

#include "nxcore/geometry/rect.h"

#include "platform/toolbox/types.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <vector>

struct canvas;
struct cruiser;
struct cruiser_group;
struct shape;

// Which points of a document's shapes are selected. It is kept with them, in documents too.

struct SelectedPoint {
    shape* layer;   // that stands in the Layers list
    shape* outline; // the layer itself, or a hole in it
    int index;
};
std::vector<SelectedPoint> selected_points(canvas& document); // of locked layers none
// Whether arrow keys and Delete work on them: not while layers are selected, too, that have none.
bool keys_reach_points(canvas& document);
std::vector<shape*> selected_shapes(canvas& document); // by their layers; groups give their members
std::vector<shape*> unlocked_selected_shapes(canvas& document);

bool shape_has_selected_point(const shape& layer); // that may be changed
bool shape_has_selection(const shape& layer);      // a point or a segment
bool shape_all_points_selected(const shape& layer);

// Shapes and groups of them, with their holes.
void layer_select_all_points(canvas& document, cruiser& object);
void deselect_all_points(canvas& document);

// When the painter chose a layer by its row: with a shape tool in hand all its points come along, and those of layers
// that are selected with it. Groups that hold other layers, too, are selected as a whole, without points.
void select_points_with_layer(canvas& document, cruiser& chosen);

// With Shift a click takes back what was selected before.
void pick_point(shape& outline, int index, bool toggle);
void shape_toggle_all_points(shape& layer, bool toggle);

// Selects the layers that have a selected point, and only them.
void select_layers_by_points(canvas& document);
// After the painter selected points: opens the groups of which only a part is selected, so that the Layers list shows
// it.
void show_selected_points(canvas& document);
// When a selected group shows its members: those of which single points were chosen, if there are any, in its place.
void narrow_selection_to_points(cruiser_group& group);
void update_current_layer_from_selection(canvas& document); // after layers were selected one by one
void record_point_selection(canvas& document);              // after the painter changed it

// After a click or a band: the layers follow their points, and it is recorded. Where no point is selected, another kind
// of layer stays chosen.
void follow_picked_points(canvas& document);
// What a click beside all shapes does; other layers stay chosen.
void leave_chosen_shapes(canvas& document);

// A recording may begin when points are selected already. It tells them ahead of the first thing that is done to them,
// and goes on without them where they are not.
void note_selected_points(); // as it begins
void tell_selected_points(canvas& document);

// Anchors take their control points with them.
void shape_move_selected_points(shape& layer, TNxPoint delta);
void move_selected_points_by(canvas& document, TNxPoint delta); // as a step, recorded
void record_point_move(TNxPoint delta);

// Of the only selected point of the document, to another one of its path.
enum class PointStep { First, Previous, Next, Last };
void step_selected_point(canvas& document, PointStep step);
void step_point_of_tool(PointStep step); // only while a shape tool is current
bool one_point_is_selected();            // or there is nothing to step from
