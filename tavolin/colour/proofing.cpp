#include "tavolin/colour/proofing.h"

#include "tavolin/colour/document_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/thumbnail_cache.h"

void toggle_color_proofing()
{
    canvas* const document = current_document();
    if (!document)
        return;
    CMDocument& colours = colours_of(*document);
    colours.SetProofing(!colours.IsProofing());
    remake_thumbnails(*document);
    if (document->view)
        document->view->Invalidate();
}
