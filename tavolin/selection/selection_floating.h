#pragma once

struct canvas;
struct picture;

// Lifting selected pixels into a layer of their own.

struct FloatOptions {
    bool rectangular = false; // the selected rectangle, whatever the mask says
    bool keep_source = false; // a copy: the pixels also stay where they were
    bool switch_tool = false; // a selection is dragged or turned over: in a movie, that changes one frame alone
};

// From the document or one of its image layers; false: no floater was made.
bool float_selection_to_layer(canvas* document, picture* source, const FloatOptions& options);
