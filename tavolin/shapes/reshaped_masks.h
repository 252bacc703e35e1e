#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/document/shape_outline.h"

#include <vector>

struct canvas;
struct cruiser;
struct layer_mask_channel;

// The masks of shapes and texts that are scaled, turned or slanted: they go along, as those of layers do. Until they
// are kept, the end of this object gives back what was there.
class ReshapedMasks
{
public:
    ReshapedMasks(canvas& document, const std::vector<cruiser*>& items);
    ~ReshapedMasks();
    ReshapedMasks(const ReshapedMasks&) = delete;
    ReshapedMasks& operator=(const ReshapedMasks&) = delete;

    void Follow(const ShapePointChange& change); // what was done to all points since the beginning
    void Keep();                                 // within the newest undo step

private:
    struct Held {
        cruiser* owner;
        Rect bounds;
        layer_mask_channel* original;
    };

    canvas& m_document;
    std::vector<Held> m_held;
};
