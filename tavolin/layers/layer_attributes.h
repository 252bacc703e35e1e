#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

struct canvas;
struct cruiser;
struct layer;

// How layers are laid over what is below them. Changes act on all selected layers, under one undo step: the opacity
// also on those in selected groups, the method on groups of shapes.

// Of a shape its fill counts, or without one its stroke. Groups and texts have none.
struct LayerBlend {
    uint16_t opacity = 0xFFFF;
    int16_t method = 0;
};
std::optional<LayerBlend> blend_of(const cruiser* object);
void set_blend(cruiser& object, const LayerBlend& blend);

// Those that have such a blend. A selected group stands for all that it holds, or is left out where it is not taken.
std::vector<cruiser*> selected_blended_layers(canvas& document, bool (*takes_group)(const cruiser& group) = nullptr);

void set_selected_layers_opacity(canvas& document, uint16_t opacity); // 0xFFFF opaque
void set_selected_layers_method(canvas& document, int16_t composite_method);
void set_selected_layers_depth_method(canvas& document, int16_t depth_method); // 0 none, 1 adds, 2 lowers, 3 replaces

// With everything that a group or layer holds.
void show_layer(canvas& document, cruiser& object, bool shown);
void lock_layer(canvas& document, cruiser& object, bool locked);
void open_group(canvas& document, cruiser& group, bool open);

void set_layer_name_and_position(canvas& document, cruiser& object, const std::wstring& name, int dh, int dv);

// Asks for the name and the place of a layer or group, and what belongs to liquid ink; false when
// the painter gives up.
bool edit_layer_attributes(canvas& document, cruiser& object);
void layer_attributes_command(); // of the current layer
