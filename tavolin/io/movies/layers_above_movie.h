#pragma once

#include "tavolin/layers/layer_conversion.h"
#include "tavolin/undo/chosen_layers.h"
#include "tavolin/undo/undo_commands.h"

struct canvas;
struct cruiser;
struct cruiser_group;
struct movie;

// Scripts and brushes may make layers while they change a frame. Left above the movie, these would become part of every
// frame that is shown later. This knows the layers that stood there before, which stay.
class LayersAboveMovie
{
public:
    explicit LayersAboveMovie(const movie& shown);

    // After the frame was stored as it looks: what was made since then is part of it, and goes.
    void LeaveOthersInFrame(movie& shown) const;

    // The same, and what was painted on the layers that stay is taken back: it belongs to this frame alone.
    void LeaveAllInFrame(movie& shown, UndoMarker before) const;

private:
    void ShowStoredFrame(movie& shown) const;
    bool RemoveOthers(canvas& document, cruiser_group& holder) const;

    const FollowedLayers m_layers;
    const ChosenLayers m_chosen;
};
