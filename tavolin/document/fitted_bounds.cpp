#include "tavolin/document/fitted_bounds.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"

FittedBounds::FittedBounds(canvas& document) : m_document(document)
{
    for_each_layer_in(document, [this](cruiser& object) {
        auto* const image = dynamic_cast<layer*>(&object);
        if (!image)
            return;
        const Rect before = image->bounds;
        layer_content_bounds(image, true);
        if (image->bounds != before)
            m_changed[image] = {before, image->bounds};
    });
}

FittedBounds::~FittedBounds()
{
    if (m_changed.empty())
        return;
    for_each_layer_in(m_document, [this](cruiser& object) {
        const auto changed = m_changed.find(&object);
        if (changed == m_changed.end() || object.bounds != changed->second.fitted)
            return;
        object.bounds = changed->second.before;
        sync_layer_mask_geometry(&object, m_document.bounds, false);
    });
}
