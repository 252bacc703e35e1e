#pragma once

#include <cstdint>

struct canvas;
struct picture;

// Writing rows and columns of new pixels so that the selection and the picture's transparency are respected.
//
// Positions are those of the picture's databases. `old_pixels` saves reading them again; null reads them. The new
// pixels are changed on the way.
void layer_put_row(const canvas& document, picture* target, int row, int column, int count, uint32_t* new_pixels,
                   const uint32_t* old_pixels);
void layer_put_column(const canvas& document, picture* target, int row, int column, int count, uint32_t* new_pixels,
                      const uint32_t* old_pixels);

// The same merge without writing. With `blend_transparency`, the selection weighs the transparency too.
void merge_canvas_row_under_layer(const canvas& document, picture* target, int row, int column, int count,
                                  uint32_t* new_pixels, const uint32_t* old_pixels, bool blend_transparency);
