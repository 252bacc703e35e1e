#pragma once

#include "bristlon/host/picture.h"
#include "nxcore/geometry/rect.h"

#include <cstdint>

struct canvas;

// Reading one picture at one place. Positions outside a picture read its edge, or, of a pattern, its continuation.
//
// Whole positions are pixels, x first. `Fixed` ones are 16.16 with pixel i's centre at i + 0.5. Missing databases read
// as 0. Databases have the numbers by which the brush engine asks for them (PictureDatabaseType).

const picture_database* plane_of(const PictureRecord* source, int index); // null: there is no such number
uint32_t picture_get_pixel(const PictureRecord* source, int x, int y);
uint32_t picture_get_database_pixel_raw(const PictureRecord* source, int index, int x, int y);
uint32_t picture_get_database_pixel(const PictureRecord* source, int index, int x, int y); // dry is white and clear
bool picture_set_database_pixel(PictureRecord* target, int index, int x, int y, uint32_t value);

// As the document was before its newest step.
uint32_t undo_snapshot_get_pixel(canvas* document, int x, int y);
uint32_t sample_undo_snapshot_bilinear(canvas* document, Fixed x, Fixed y);

// Between 2 x 2 pixels. `_clear` takes no colour from clear pixels; `12` gives channels times 16: red, green, blue
// and then transparency.
uint32_t sample_picture_bilinear(const PictureRecord* source, Fixed x, Fixed y);
uint32_t sample_picture_bilinear_typed(const PictureRecord* source, Fixed x, Fixed y);
uint32_t sample_picture_bilinear_clear(const PictureRecord* source, Fixed x, Fixed y);
void sample_picture_bilinear_rgb12(const PictureRecord* source, Fixed x, Fixed y, int16_t out[3]);
void sample_picture_bilinear_argb12(const PictureRecord* source, Fixed x, Fixed y, int16_t out[4]);
void sample_picture_bilinear_argb12_clear(const PictureRecord* source, Fixed x, Fixed y, int16_t out[4]);

// Between 4 x 4 pixels; the last three by the data type of their database.
uint32_t sample_picture_bicubic(const PictureRecord* source, Fixed x, Fixed y);
uint32_t sample_picture_bicubic_clear(const PictureRecord* source, Fixed x, Fixed y); // colours count by their opacity
uint32_t sample_picture_pixel(const PictureRecord* source, Fixed x, Fixed y);         // of the depth
uint32_t sample_picture_digital_wet_pixel(const PictureRecord* source, Fixed x, Fixed y);
uint32_t sample_picture_wet_pixel(const PictureRecord* source, Fixed x, Fixed y);

// --- Building blocks

void wrap_or_clamp_pixel_position(int& x, int& y, const PictureRecord& within);
void wrap_pattern_point_fixed(Fixed& y, Fixed& x, const PictureRecord& within);

// Inside a rectangle, 16.16, of the picture; null: all of it. `shift` replaces the pattern's own.
void wrap_or_clamp_point_in_rect(const PictureRecord& within, Fixed& x, Fixed& y, const TNxRect* rect, Fixed shift);

// The 2 x 2 pixels around a position and its fractions in 15 bits.
struct PixelQuad {
    uint32_t row0[2] = {};
    uint32_t row1[2] = {};
    int16_t fx = 0;
    int16_t fy = 0;
};
PixelQuad gather_quad_fixed(const PictureRecord& source, int index, Fixed x, Fixed y, const TNxRect* rect = nullptr,
                            Fixed shift = 0);
uint32_t lerp_pixel_quad(const uint32_t row0[2], const uint32_t row1[2], int fx, int fy);

// The 4 x 4 pixels and its fractions in 16 bits.
struct PixelBlock {
    uint32_t rows[4][4] = {};
    uint16_t fx = 0;
    uint16_t fy = 0;
};
PixelBlock gather_block4x4_fixed(const PictureRecord& source, int index, Fixed x, Fixed y,
                                 const TNxRect* rect = nullptr, Fixed shift = 0);
uint32_t bicubic_kernel_argb8(const PixelBlock& block);
uint32_t bicubic_kernel_rgb10(const PixelBlock& block);
uint32_t bicubic_kernel_int32(const PixelBlock& block, double minimum, double maximum);
uint32_t bicubic_kernel_float(const PixelBlock& block, double minimum, double maximum);
