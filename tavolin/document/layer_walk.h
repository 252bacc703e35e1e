#pragma once

#include "nxcore/lists/list_link.h"
#include "platform/toolbox/types.h"

#include <cstdint>
#include <functional>

struct canvas;
struct cruiser;
struct cruiser_group;
struct layer;
struct picture;

// Walking the stack of layers. Forwards goes from the bottom to the top.
//
// Groups hold members, and so do image layers with floaters on them. Both count as containers; only groups can be
// closed. Walks meet a container before its members, except `prev`, which meets an image layer after its floaters.

// A walk that can be left and taken up again. Groups below the 15th level end it.
struct cruiser_iterator {
    static constexpr int max_level = 15;

    cruiser_iterator(ListLink& head, bool return_groups, bool from_front);

    cruiser* next(); // null at the end
    cruiser* prev();
    cruiser* prev_image_layer();

    // The row that stands for an item that `prev` returned: the outermost closed group around it, or itself.
    cruiser* shown_item(cruiser* item) const;

    // Whether an item that `next` returned is selected or lies in something that is: selected layers take it along.
    bool is_selected(const cruiser& item) const;

    bool return_groups;
    bool effective_selected = false; // of the last item, as the Layers list shows it
    bool inside_collapsed = false;   // below a closed group
    int16_t level = 0;

private:
    cruiser* Step(ListLink* ListLink::*onwards);
    void LookAtSelection(const cruiser& item);

    ListLink* m_head[max_level + 1];           // of the list walked at each level
    cruiser_group* m_container[max_level + 1]; // that holds it; null for the first
    ListLink* m_current[max_level + 1];        // what the next step looks at
    bool m_saved[max_level + 1];               // inside_collapsed above
};

using LayerVisitor = std::function<void(cruiser&)>;

// Visitors may unlink what they are given.
void for_each_layer_in(cruiser_group& holder, const LayerVisitor& visit);
void for_each_layer_and_group_in(cruiser_group& holder, const LayerVisitor& visit);

// On the current document: the selected rows of the Layers list, or all. A group stands for its members when it is
// closed or selected itself.
void for_each_selected_layer(const LayerVisitor& visit);
void for_each_listed_layer(const LayerVisitor& visit);
void for_each_selected_layer_in(cruiser_group& holder, const LayerVisitor& visit, bool inherited);

int count_selected_layers(const cruiser_group& holder);
int count_visible_layers(picture& holder);
bool selection_is_image_layers_only(const cruiser_group& holder);
bool contains_special_layers(const cruiser* item);
bool contains_no_water_color_layer(const cruiser_group& holder);
bool holds_water_color(const cruiser& item); // or is one

bool is_container(const cruiser& item);

// Where an item lies; null: nowhere. A document lies in itself.
canvas* document_of(const cruiser& item);
canvas* document_for(const cruiser& item);        // what lies nowhere yet is for the current one
cruiser_group* group_around(const cruiser& item); // a group or image layer
layer* floats_on(const cruiser& item);            // the image layer whose floater it is

// Whether an item lies in a container, at any depth.
bool holds(const cruiser& container, const cruiser& item);

// The group that holds the item, or the picture itself; null when it is not there.
cruiser_group* find_parent_group(cruiser_group& within, const cruiser* item);
cruiser* find_top_level_ancestor(cruiser_group& within, const cruiser* item);

// The highest number of a layer, or of all that a group or document holds, hidden ones too.
uint64_t newest_layer(cruiser& item);

// How many containers lie within each other in an item, itself included; 0 for plain layers.
int container_levels(const cruiser& item);

// Whether walks through the document still reach everything when so many levels of containers come into a holder.
bool can_hold_levels(const cruiser_group& holder, int levels);

// The union of the members' bounds. Documents and empty groups stay as they are.
void update_group_bounds(cruiser_group& group);
Rect get_layer_bounds(cruiser& item);

// Ends the cached copy with the mask applied; compositing uses the layer itself until there is a new one.
void drop_masked_copy(cruiser& item);

// After the order or membership of layers changed: brings the lists and readouts that show it up to date.
void layers_changed();
