#pragma once

struct canvas;
struct cruiser;

// Turning layers of other kinds into image layers that look the same.

// Within the newest undo step: the new layer gets the place of the old one, its state in the list, and becomes current
// if that was.
void put_in_place_of(canvas& document, cruiser& old, cruiser& made);

// The same for what a layer has become: it also gets its mask, its link, and whether it is locked or hidden. False: no
// memory, and the new one still belongs to the caller.
bool put_converted_in_place_of(canvas& document, cruiser& old, cruiser& made);

// Groups, shapes, texts, plug-in layers, wet ones and those that show a placed or transformed source. Image layers of
// their own stay as they are. Tells the user when it fails.
void convert_selected_layers();
void convert_current_layer();

// The same for one layer, under an undo step of its own, for commands that need one layer of pixels: fill and stroke of
// a shape stay together. False when it fails.
bool commit_dynamic_layer(cruiser* object);
