#pragma once

struct canvas;
struct cruiser;

// Commands that give the current layer another place in the stack, and that join layers in groups. A layer keeps among
// its neighbours: a member of a group moves within it.

enum class LayerStep { ToTop, ToBottom, UpOne, DownOne }; // one: past the next layer that it overlaps

bool can_move_layer(cruiser& moved, LayerStep step); // false: it stands there already
void move_layer(canvas& document, cruiser& moved, LayerStep step);

// On the selected layers. False when nothing could be done.
bool group_selected_layers();
bool ungroup_selected();

void select_all_layers();
void deselect_all_layers();
void toggle_layer_lock(); // of the current layer

// As menus call them: on the current layer, and recorded in scripts.
void move_current_layer(LayerStep step);
void group_layers_command();
void ungroup_layers_command();
