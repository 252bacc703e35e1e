#pragma once

struct canvas;
struct picture;
struct water_color_layer;

// Layers of watercolour, as menus and scripts order them, and as time goes on.

// A new one becomes the current layer; null or false when it cannot be made.
water_color_layer* add_water_color_layer(canvas& document, bool above_current);
bool create_water_color_layer(bool above_current); // the command

// Commands on the current layer when that is one of watercolour and not locked.
void lift_canvas_to_water_color_layer(); // makes a layer if there is none
void wet_entire_water_color_layer();
void dry_water_color_layer();

// While nobody paints, what the last stroke left wet flows on. A call takes a few milliseconds; it may leave a step
// open, which the next one takes up.
enum class IdleFlow { Ended, Flows, InStep };
IdleFlow flow_idle_water_color();

// Before a layer of wet paint changes: the newest undo step keeps where it is wet.
void undo_entry_save_wetness(picture* target);
