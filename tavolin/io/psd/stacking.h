#pragma once

#include "tavolin/io/psd/contents.h"

#include <optional>
#include <span>
#include <vector>

// What the layers of a PSD file do to each other in other programs. Here, a layer has nothing but its own mask for it.
struct PsdStacking {
    struct Place {
        std::optional<size_t> base;        // the record whose layer this one is clipped to
        std::vector<size_t> masked_groups; // around it, from the inside out, by the records at their ends
    };
    std::vector<Place> places;    // one for each record
    bool looks_different = false; // whatever masks can do
};

PsdStacking stacking_of(std::span<const PsdLayer> records);
