#pragma once

#include <cstdint>
#include <vector>

namespace bristlon
{

// Work memory as large as the largest dab or as the well. It grows when a stroke needs it, never inside the dab loop.
struct DabBuffers {
    std::vector<uint32_t> pixels;        // under a dab: cloned or displaced
    std::vector<uint8_t> bordered_grain; // under a dab and one pixel around it
    std::vector<uint8_t> filtered_grain;
    std::vector<uint32_t> layer_row;   // a row of the layer, before it is laid over what it covers
    std::vector<uint32_t> well_color;  // what the brush carries
    std::vector<uint32_t> well_pickup; // what lay under the last dab
    std::vector<uint32_t> well_depth;
    std::vector<uint32_t> well_depth_pickup;
};
extern DabBuffers buffers;

// Makes what the current variant needs and is missing; false when memory is short.
bool ready_buffers();

} // namespace bristlon
