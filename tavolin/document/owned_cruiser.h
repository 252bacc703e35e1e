#pragma once

#include "tavolin/document/cruiser.h"

#include <memory>

struct canvas;

// One use of a layer, group, shape or text, given up at the end of the scope.

struct CruiserRelease {
    void operator()(cruiser* object) const { release_cruiser(object); }
};

template <class Item>
using OwnedCruiser = std::unique_ptr<Item, CruiserRelease>;

// One more use of a document or layer, whose first owner may not have counted itself.
template <class Picture>
OwnedCruiser<Picture> shared_picture(Picture& object)
{
    object.use_count = int16_t((object.use_count > 1 ? object.use_count : 1) + 1);
    return OwnedCruiser<Picture>(&object);
}

// What was packed for a script or library (upcalls/carried_objects.h).
struct UnpackedObject {
    OwnedCruiser<canvas> settings;
    OwnedCruiser<cruiser> object; // null: the bytes are damaged
};
