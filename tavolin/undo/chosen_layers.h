#pragma once

#include <vector>

struct canvas;
struct cruiser;

// Which layers of a document are selected, which of them is current, and whether its mask is painted on. It may outlast
// the layers.
struct ChosenLayers {
    ChosenLayers() = default;
    explicit ChosenLayers(canvas& document);

    void Choose(canvas& document) const; // those that the document still has

    cruiser* current = nullptr; // null: the document itself
    std::vector<cruiser*> selected;
    bool on_mask = false;

    friend bool operator==(const ChosenLayers&, const ChosenLayers&) = default;
};

// After the current layer left the document: the uppermost of those that are selected becomes current, if there is one.
void choose_next_layer(canvas& document);

// Opens the groups around what was selected by other ways than the Layers list.
void show_chosen_layers(canvas& document);

// What is selected is the canvas alone, or rows of the Layers list, one of them current. A closed group stands for all
// that it holds; of an open one and its members, those count that were chosen last. Whoever tells that a document
// changed has this done.
void settle_chosen_layers(canvas& document);
