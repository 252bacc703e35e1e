#pragma once

#include "bristlon/host/picture.h"

// Access to pictures that the brush engine hands on to brush plug-ins. Results are 0 or an error code.

enum PictureAccessError : int {
    kNoPicture = 0x444F433F,      // 'DOC?'
    kNotImplemented = 0x21494D50, // '!IMP'
    kBadPlane = 0x5041524D,       // 'PARM'
};

int plugin_mark_document_modified();
int plugin_touch_tiles(const Rect* rect, PictureRecord* target, int16_t plane);
int plugin_picture_size(PictureRecord* source, int16_t* height, int16_t* width);
int plugin_get_pixel(PictureRecord* source, int plane, uint32_t* pixel, int16_t h, int16_t v);
int plugin_sample_pixel(PictureRecord* source, int plane, uint32_t* pixel, Fixed h, Fixed v);
int plugin_get_row(PictureRecord* source, int plane, int16_t h, int16_t v, int16_t count, uint32_t* row);
int plugin_put_row(PictureRecord* target, int plane, int16_t h, int16_t v, int16_t count, const uint32_t* row);
