#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

struct PictureRecord;

namespace bristlon
{

// How a document that is cloned through several points looks where a dab takes its pixels from. Layers can only be put
// together on the main thread: that happens here, before the dab's rows are sampled on all of them.
class CloneView
{
public:
    explicit CloneView(const Rect& dab);
    ~CloneView(); // from then on rows read the document's own pixels again
    CloneView(const CloneView&) = delete;
    CloneView& operator=(const CloneView&) = delete;
};

// The view's pixel between its neighbours; positions are 16.16 of the source. False where it has none.
bool sample_clone_view(int64_t h, int64_t v, uint32_t* pixel);

} // namespace bristlon
