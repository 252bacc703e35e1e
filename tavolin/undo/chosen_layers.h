#pragma once

#include <vector>

struct canvas;
struct cruiser;

// Which layers of a document are selected, and which of them is current. It may outlast the layers.
struct ChosenLayers {
    ChosenLayers() = default;
    explicit ChosenLayers(canvas& document);

    void Choose(canvas& document) const; // those that the document still has

    cruiser* current = nullptr; // null: the document itself
    std::vector<cruiser*> selected;
};

// After the current layer left the document: the uppermost of those that are selected becomes current, if there is one.
void choose_next_layer(canvas& document);
