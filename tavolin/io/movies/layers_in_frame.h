#pragma once

#include <cstdint>
#include <map>

struct canvas;
struct movie;

// What a frame of a movie has got of the layers above it.
struct LayersInFrame {
    uint64_t newest = 0; // the highest number of those that there were, hidden ones too; 0: there were none
    std::map<uint64_t, uint64_t> looks; // of those that it shows, by number

    // As the document shows them now, those above a number.
    void Add(canvas& document, uint64_t above);
};

// After the pixels of another frame came: what they show of a layer that was moved or edited since stays alone. The
// layer is hidden meanwhile, and the document itself chosen in its place: else whoever paints there would store it
// twice.
void hide_layers_changed_since(movie& shown);

// Whoever turns the pages to and fro goes on with the layers chosen before, once a frame comes that doesn't hide them.
void choose_layers_again(movie& shown);

// Frames are stored with their layers. The one worked on last gets its canvas and layers apart again when it comes
// back and both still look as it was stored: a layer that is moved there then leaves nothing behind.
void keep_canvas_below_layers(movie& left); // before the pixels of another frame come
void lift_layers_off_frame(movie& shown);   // after they came
