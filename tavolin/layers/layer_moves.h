#pragma once

#include <span>

struct canvas;
struct cruiser;

// Moving and copying layers.

// Also records the move in scripts. `same_step` adds to the undo step of the last move.
void move_selected_layers(canvas& document, int dh, int dv, bool same_step = false);
void duplicate_selected_layers(canvas& document);

// Places have 16 bits. A side of a layer or its mask that left them would be lost, and the layer smaller for good.
void limit_layer_move(std::span<cruiser* const> moved, int& dh, int& dv);
