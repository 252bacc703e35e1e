#include "tavolin/views/monitor_changes.h"

#include "tavolin/colour/document_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/thumbnails.h"
#include "tavolin/upcalls/document_windows.h"

void follow_monitors()
{
    for (canvas* const document : open_documents())
        if (colours_of(*document).WasShownOnAnotherScreen(screen_profile_of(*document))) {
            remake_thumbnails(*document);
            document->UpdateView();
        }
}
