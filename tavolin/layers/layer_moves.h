#pragma once

#include <cstdint>
#include <functional>
#include <span>

struct canvas;
struct cruiser;

// Moving and copying layers.

// Also records the move in scripts. `same_step` adds to the undo step of the last move.
void move_selected_layers(canvas& document, int dh, int dv, bool same_step = false);
void duplicate_selected_layers(canvas& document);

// Places have 16 bits. A side of a layer or its mask that left them would be lost, and the layer smaller for good.
void limit_layer_move(std::span<cruiser* const> moved, int& dh, int& dv);

// For commands that turn, scale or pull selected layers. In a pattern, paint that `change` brings over an edge comes in
// on the other side, as part of the same step. False, and nothing is recorded: `change` has failed. `name_id` is its
// opcode.
bool reshape_in_pattern(canvas& document, int16_t name_id, const std::function<bool()>& change,
                        const std::function<void()>& record);
