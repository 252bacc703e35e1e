#pragma once

#include "platform/toolbox/types.h"

#include <map>

struct canvas;
struct cruiser;
struct layer;
struct picture;

// Whether bounds follow the content, and what they are then; an empty layer counts as being where the document is.
bool has_content_bounds(const layer& object);
Rect fitted_bounds(const layer& object, const picture& document);

// Around what is painted on a layer or on those of a group, whose bounds strokes leave wider, as empty layers do. Where
// nothing is painted, the bounds.
Rect painted_bounds(const canvas& document, cruiser& item);
Rect known_painted_bounds(const canvas& document, cruiser& item); // looked up again after the document has changed
void forget_painted_bounds(const canvas& document);               // which ends

// How far layers reach. Masks come along.
void set_layer_bounds(canvas& document, layer& object, const Rect& bounds);
void extend_layer(layer& object, const Rect& area); // of a document, and within the layer's databases

// A reference layer lies around the paint of its source. Where that had room all over the picture, what takes the place
// of the reference has it again.
bool source_had_room(const layer& object); // false of other layers
void set_source_had_room(layer& reference, bool had_room);

// Of a layer that was read from a file, with what the file tells of it; empty: nothing. An empty layer is as good as
// new: the first brush chooses how its paint lies on what is below.
void take_stored_extent(layer& made, const Rect& extent, const picture& document);

// What files keep of the layers of a document. Strokes leave bounds larger than what a layer holds, and commands work
// within them: saving, which also happens by itself, leaves them as they are.
class FittedBounds
{
public:
    explicit FittedBounds(canvas& document); // also brings the masks in line with their layers

    const Rect& Of(const cruiser& item) const;

private:
    std::map<const cruiser*, Rect> m_bounds; // where they differ from the item's own
};
