#pragma once

#include "tests/end_to_end/replay/pixel_planes.h"

#include <string>
#include <vector>

// What a deed leads to, kept in a file until the same deed is tried in another picture.
struct Outcome {
    std::string steps, layers, recording;
    std::vector<PixelPlane> planes;
};

void keep_outcome(const std::string& path, Outcome outcome);
Outcome read_outcome(const std::string& path);
