#include "tavolin/commands/view_commands.h"

#include "tavolin/cloning/clone_source.h"
#include "tavolin/document/canvas.h"
#include "tavolin/selection/marquee.h"
#include "tavolin/selection/selection.h"
#include "tavolin/views/tracing_paper.h"

void switch_tracing_paper()
{
    toggle_tracing_paper(!tracing_paper_on());
}

void switch_marquee()
{
    if (const canvas* document = current_document())
        set_marquee_visible_recorded(document->GetView(), !document->marquee_shown);
}

void end_selection()
{
    if (canvas* document = current_document())
        clear_selection(document);
}
