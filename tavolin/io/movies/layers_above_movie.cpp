#include "tavolin/io/movies/layers_above_movie.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/layers/layer_removal.h"

LayersAboveMovie::LayersAboveMovie(const movie& shown) : m_layers(*shown.document), m_chosen(*shown.document) {}

void LayersAboveMovie::LeaveOthersInFrame(movie& shown) const
{
    canvas& document = *shown.document;
    const uint64_t stored = document.last_change;
    RemoveOthers(document, document);
    if (document.last_change != stored)
        ShowStoredFrame(shown);
}

void LayersAboveMovie::LeaveAllInFrame(movie& shown, UndoMarker before) const
{
    canvas& document = *shown.document;
    if (list_is_empty(&document.members) || !undo_rollback_to(document, before))
        return;
    RemoveOthers(document, document);
    ShowStoredFrame(shown);
}

void LayersAboveMovie::ShowStoredFrame(movie& shown) const
{
    canvas& document = *shown.document;
    m_chosen.Choose(document);
    movie_show_frame(&shown, shown.current_frame); // with what the layers showed
}

// Answers whether the holder keeps any.
bool LayersAboveMovie::RemoveOthers(canvas& document, cruiser_group& holder) const
{
    bool keeps_any = false;
    for (cruiser& member : list_members<cruiser>(holder.members)) {
        const bool holds_known = is_container(member) && RemoveOthers(document, static_cast<cruiser_group&>(member));
        if (holds_known || m_layers.Has(member))
            keeps_any = true;
        else
            remove_layer(&document, &member, true);
    }
    return keeps_any;
}
