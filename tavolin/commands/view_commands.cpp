#include "tavolin/commands/view_commands.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/selection.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/selection/selection_floating.h"

namespace
{

void float_with(bool keep_source)
{
    canvas* const document = current_document();
    if (!document)
        return;
    cruiser* const current = document->current_layer;
    picture* const source = current && current->type == CruiserType::Image ? static_cast<picture*>(current) : document;
    FloatOptions options;
    options.rectangular = document->selection_is_rect;
    options.keep_source = keep_source;
    if (float_selection_to_layer(document, source, options))
        clear_selection(document);
}

} // namespace

void switch_tracing_paper()
{
    toggle_tracing_paper(!tracing_paper_shown());
}

void switch_marquee()
{
    if (const canvas* document = current_document())
        set_marquee_visible_recorded(document->GetView(), !document->marquee_shown);
}

void float_selection()
{
    float_with(false);
}

void float_selection_copy()
{
    float_with(true);
}
