#pragma once

#include "nxcore/strings/wide_string.h"

#include "platform/toolbox/types.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <cstdint>

struct DocumentView;
struct canvas;
struct cruiser;
struct cruiser_group;
struct ChosenLayers;

// What every layer command needs: make a layer current, leave it.

// `extend` toggles the layer and keeps the others selected.
void select_layer(canvas* document, cruiser* wanted, bool extend = false);
void choose_layer(canvas* document, cruiser* wanted, bool extend = false); // by the painter, who leaves an empty text
void clear_current_layer(canvas* document, bool record);

// Before a new layer is made, and after its step is complete: undo leads back to the layers that were left. Scripts do
// not tell it: whoever plays the new layer leaves the others, too.
ChosenLayers leave_current_layer(canvas& document);
void let_undo_return_to(canvas& document, ChosenLayers left);

bool any_layer_selected(const cruiser_group& holder);

Rect layer_window_bounds(DocumentView* view, cruiser* object);
cruiser* find_layer_by_name(const TNxStringUTF8& name);

// Mixing rows by a third row of selection values; the result takes over the transparency of `source`, or with
// `_with_alpha` mixes that too.
void merge_row_masked(uint32_t* destination, const uint32_t* source, const uint32_t* mask, int count);
void merge_row_by_own_alpha(uint32_t* destination, const uint32_t* source, int count);
void merge_row_with_alpha(uint32_t* destination, const uint32_t* source, const uint32_t* mask, int count);
