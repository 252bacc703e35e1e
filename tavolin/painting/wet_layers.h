#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

struct canvas;
struct layer;
struct picture;
struct water_color_layer;

// Layers for paint that flows: watercolour, and liquid ink (tavolin/layers/wet/liquid_ink_layer.h).

// A new one becomes the current layer; null or false when it cannot be made.
water_color_layer* add_water_color_layer(canvas& document, bool above_current);
bool create_water_color_layer(bool above_current); // the command

// Commands on the current layer when that is one of watercolour and not locked.
void lift_canvas_to_water_color_layer(); // makes a layer if there is none
void wet_entire_water_color_layer();
void dry_water_color_layer();

// Lets the wet paint beside the pixels of the current image layer, or of the document, dry into them.
void dry_digital_wet_now();
void diffuse_digital_wet(); // lets it creep once more
void record_dry_command();

// While nobody paints, what the last stroke left wet flows on. A call takes a few milliseconds; it may leave a step
// open, which the next one takes up.
enum class IdleFlow { Ended, Flows, InStep };
IdleFlow flow_idle_water_color();

// Before a layer of wet paint changes: the newest undo step keeps where it is wet.
void undo_entry_save_wetness(picture* target);
