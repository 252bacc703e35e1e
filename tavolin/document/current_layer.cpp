#include "tavolin/document/current_layer.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/command_scope.h"
#include "tavolin/upcalls/tracing_paper.h"

bool set_current_layer(canvas* document, cruiser* wanted)
{
    const AgreedCommand agreed;
    if (!agreed)
        return false;
    if (wanted && wanted->flags & cruiser_flag::clone_source) {
        if (tracing_paper_on())
            toggle_tracing_paper(false);
        document->clone_document_stale = true;
    }
    const bool showed_mask = picture_has_shown_mask(document);
    document->current_layer = wanted;
    if (showed_mask || picture_has_shown_mask(document)) // only that of the current layer shows
        document->UpdateView();
    note_document_changed(*document);
    document->selected = !wanted;
    if (wanted)
        wanted->selected = true;
    else
        document->masking_inverted = document->masking_on = false;
    return true;
}

cruiser* current_layer_or_canvas()
{
    canvas* document = current_document();
    return document && document->current_layer ? document->current_layer : document;
}

void unselect_all_layers(canvas* document)
{
    for_each_layer_and_group_in(*document, [](cruiser& object) { object.selected = false; });
}
