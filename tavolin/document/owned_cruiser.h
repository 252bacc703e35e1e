#pragma once

#include "tavolin/document/cruiser.h"

#include <memory>

// One use of a layer, group, shape or text, given up at the end of the scope.

struct CruiserRelease {
    void operator()(cruiser* object) const { release_cruiser(object); }
};

template <class Item>
using OwnedCruiser = std::unique_ptr<Item, CruiserRelease>;
