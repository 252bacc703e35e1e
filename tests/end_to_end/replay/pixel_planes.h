#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct canvas;

// One of the things that a document holds for each of its pixels.
struct PixelPlane {
    std::string name;
    int width = 0;
    std::vector<uint32_t> pixels; // row by row
};

// What is seen, then the colors, masks, relief and wet paint of the canvas and of each layer, as far as it lies in the
// picture. It counts from the document's corner, wherever a layer's own pixels begin.
std::vector<PixelPlane> planes_of(canvas& document);

PixelPlane look_of(canvas& document);      // what is seen, alone
PixelPlane selection_of(canvas& document); // 0: selected, 255: protected; all 0 without one

// How many pixels differ, by how much, and where; empty: none.
std::string difference_of(const PixelPlane& a, const PixelPlane& b);
std::string difference_of(const std::vector<PixelPlane>& a, const std::vector<PixelPlane>& b);

int step_between(uint32_t a, uint32_t b, int channel); // 0 to 3, from the lowest byte on

// Of means of small squares, which grain and edges that are a little softer leave as they are.
struct LargestStep {
    int size = 0, h = 0, v = 0;
};
LargestStep largest_step_of_means(const PixelPlane& a, const PixelPlane& b); // which are as large
