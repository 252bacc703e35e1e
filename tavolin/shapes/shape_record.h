#pragma once

#include <cstdint>
#include <iosfwd>
#include <vector>

struct ListLink;
struct shape;

// Shapes as they leave memory: a block of attributes, the points, the link and the shapes inside, with high bytes
// first.

inline constexpr int shape_attribute_size = 108;

std::vector<uint8_t> write_shape_attributes(const shape& object);

// The form in documents. Reading answers false at the first part that is not sound; what was read stays.
void write_shape_record(const shape& object, std::ostream& stream);
bool read_shape_record(std::istream& stream, shape& object);

// Lists of shapes, as scripts carry them. Of a list that is not sound, what comes before stays.
void write_shape_stream(const ListLink& shapes, std::ostream& stream);
bool read_shape_stream(std::istream& stream, ListLink& shapes);
