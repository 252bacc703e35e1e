#pragma once

struct canvas;

// What the selected layers of a document have in common, for the commands that act on them. Groups count by what they
// hold; texts belong to none of the three kinds.
struct SelectedLayers {
    int groups = 0;
    int shapes = 0;
    int image_layers = 0; // also watercolour and liquid ink
    int texts = 0;
    int closed_shapes = 0;   // also those in groups
    int compound_shapes = 0; // with holes
    int total = 0;

    bool has_shape = false;
    bool has_image = false;
    bool has_plugin = false;
    bool only_shapes = true;
    bool only_images = true;
    bool only_plugins = true;
    bool none_locked = true;
    bool has_open_group = false;

    bool OneImageLayer() const { return image_layers == 1 && !groups && !shapes && !has_plugin; }
    bool Several() const { return groups + shapes + image_layers + texts > 1 || total > 1; }
};

SelectedLayers selected_layers_of(canvas& document);
