#pragma once

#include <cstdint>
#include <iosfwd>
#include <vector>

struct shape;

// Shapes as they leave memory: a block of attributes, the points, the link and the shapes inside, with high bytes
// first.

inline constexpr int shape_attribute_size = 108;

std::vector<uint8_t> write_shape_attributes(const shape& object);

// False, and no change, when the block is none that this program writes.
bool read_shape_attributes(shape& object, const std::vector<uint8_t>& block);

// The form in documents. Reading answers false at the first part that is not sound; what was read stays.
void write_shape_record(const shape& object, std::ostream& stream);
bool read_shape_record(std::istream& stream, shape& object);
