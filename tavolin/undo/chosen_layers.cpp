#include "tavolin/undo/chosen_layers.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/undo/memory_shortage.h"

#include <algorithm>

namespace
{

// Groups may have been closed meanwhile; the list has to show what is selected in them. Answers whether anything is.
bool open_groups_of_selected(cruiser_group& holder)
{
    bool any = false;
    for (cruiser& member : list_members<cruiser>(holder.members)) {
        if (!member.selected && is_container(member) && open_groups_of_selected(static_cast<cruiser_group&>(member)))
            any = member.open = true;
        any |= member.selected;
    }
    return any;
}

} // namespace

ChosenLayers::ChosenLayers(canvas& document) : current(document.current_layer)
{
    for_each_layer_and_group_in(document, [this](cruiser& object) {
        if (object.selected)
            selected.push_back(&object);
    });
}

void ChosenLayers::Choose(canvas& document) const
{
    show_within_memory([&] { unselect_all_layers(&document); });
    cruiser* next = nullptr;
    for_each_layer_and_group_in(document, [&](cruiser& object) {
        object.selected = std::ranges::find(selected, &object) != selected.end();
        if (&object == current)
            next = &object;
    });
    open_groups_of_selected(document);
    // The tool may refuse, but a layer that has left the document cannot stay current.
    bool is_chosen = false;
    show_within_memory([&] { is_chosen = set_current_layer(&document, next); });
    if (!is_chosen)
        document.current_layer = next;
}

void choose_next_layer(canvas& document)
{
    open_groups_of_selected(document);
    cruiser* next = nullptr;
    for_each_layer_and_group_in(document, [&next](cruiser& object) {
        if (object.selected)
            next = &object;
    });
    if (next != document.current_layer && !set_current_layer(&document, next))
        document.current_layer = next;
}
