#pragma once

#include <cstdint>

struct canvas;
struct cruiser;

// How a layer's transparency counts when it is laid over others; the numbers are those of dialogs.
enum class LayerMasking : int16_t { Ignored = 0, Reversed = 1, Used = 2 };

LayerMasking get_layer_masking_mode(const cruiser* object); // Ignored for groups, shapes and texts, which have none
void set_layer_masking(canvas& document, cruiser& object, LayerMasking masking); // makes a step of undo
