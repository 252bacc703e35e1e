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

// What was packed for a script or library (upcalls/carried_objects.h).
struct UnpackedObject {
    OwnedCruiser<canvas> settings;
    OwnedCruiser<cruiser> object; // null: the bytes are damaged
};
