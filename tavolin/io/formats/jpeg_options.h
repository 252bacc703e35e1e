#pragma once

#include "tavolin/io/formats/image_maps.h"
#include "tavolin/io/formats/jpeg_codec.h"

#include <iosfwd>

struct canvas;

// How documents become JPEG files; kept while the program runs.
struct jpeg_export_options {
    jpeg_settings settings;
    image_map_kinds maps;
};
jpeg_export_options& jpeg_options();

// What a document shows. False: not all of it was written.
bool write_jpeg_rows(std::ostream& stream, canvas& document, const jpeg_settings& settings);
