#include "tavolin/layers/current_layer.h"

#include "tavolin/cloning/clone_source.h"
#include "tavolin/cloning/tracing_paper.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/modified.h"
#include "tavolin/upcalls/command_scope.h"

bool set_current_layer(canvas* document, cruiser* wanted)
{
    if (!CommandScope::Enter(CommandScope::generic_command))
        return false;
    if (wanted && wanted->flags & cruiser_flag::clone_source) {
        if (tracing_paper_on())
            toggle_tracing_paper(false);
        document->clone_document_stale = true;
    }
    document->current_layer = wanted;
    mark_document_modified(document, true);
    document->selected = !wanted;
    if (wanted)
        wanted->selected = true;
    else
        document->masking_inverted = document->masking_on = false;
    CommandScope::Leave();
    return true;
}

cruiser* current_layer_or_canvas()
{
    canvas* document = current_document();
    return document && document->current_layer ? document->current_layer : document;
}
