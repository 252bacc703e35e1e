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
