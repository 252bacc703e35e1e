#include "tavolin/undo/chosen_layers.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer_walk.h"

#include <algorithm>

ChosenLayers::ChosenLayers(canvas& document) : current(document.current_layer)
{
    for_each_layer_and_group_in(document, [this](cruiser& object) {
        if (object.selected)
            selected.push_back(&object);
    });
}

void ChosenLayers::Choose(canvas& document) const
{
    unselect_all_layers(&document);
    cruiser* next = nullptr;
    for_each_layer_and_group_in(document, [&](cruiser& object) {
        object.selected = std::ranges::find(selected, &object) != selected.end();
        if (&object == current)
            next = &object;
    });
    // The tool may refuse, but a layer that has left the document cannot stay current.
    if (!set_current_layer(&document, next))
        document.current_layer = next;
}
