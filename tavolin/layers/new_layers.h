#pragma once

#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/types.h"
#include "tavolin/document/layers.h"

#include <cstdint>
#include <functional>

struct canvas;
struct cruiser;
struct layer;
struct picture;

// New layers, and their names.

struct NewLayerOptions {
    bool water_color = false;
    bool above_current = false; // else on top of all others
    uint32_t fill = clear_pixel;
    bool with_undo = true; // and recorded in scripts; else it belongs to the change that goes on
    bool select = true;    // what has a step of its own is always selected
};

// On a rectangle of the document. Null, and nothing changed, when memory runs out.
layer* new_layer_in_rect(canvas* document, const Rect& area, const NewLayerOptions& options = {});

// On the selected rectangle of the current document, else on all of it; tells the painter when it fails.
layer* new_layer_command(bool water_color = false, bool above_current = false, uint32_t fill = clear_pixel);

// For what a script could not make. Not in the document yet; null: there is no memory.
layer* new_stand_in(canvas* document, const Rect& area);

// Puts a finished layer of any medium into the document and makes it current. The undo step and the script record have
// that opcode.
void add_new_layer(canvas* document, layer* made, uint16_t opcode, bool above_current);

// For layers that scripts cannot make: playing makes a clear one, since what follows was done with a layer.
void record_clear_layer(const Rect& area);

// The same for any object that has its name and its look already. `record` tells scripts about it.
void add_new_object(canvas* document, cruiser* made, uint16_t opcode, bool above_current,
                    const std::function<void()>& record);

// The same right below another object of the document, which stays current.
void add_object_below(canvas* document, cruiser* made, cruiser& above, uint16_t opcode,
                      const std::function<void()>& record);

// The template with its "%d" replaced by the number that follows those of all layers named so.
TNxStringUTF8 make_numbered_layer_name(picture* holder, const TNxStringUTF8& name_template);
void set_default_layer_name(cruiser* object, canvas* document);
