#include "tavolin/document/hidden_layers.h"

#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/document/cruiser.h"
#include "tavolin/scripts/script_playback.h"

#include <utility>

void remind_of_hidden_layer(const cruiser& changed)
{
    static const cruiser* told = nullptr;
    if (is_script_playing())
        return;
    if (!changed.IsHidden())
        told = nullptr;
    else if (std::exchange(told, &changed) != &changed)
        message_box_by_key("Hidden Layer Changed");
}
