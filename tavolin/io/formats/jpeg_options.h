#pragma once

#include "tavolin/io/formats/image_maps.h"
#include "tavolin/io/formats/jpeg_codec.h"

#include <iosfwd>
#include <span>

struct canvas;

// How documents become JPEG files; kept while the program runs.
struct jpeg_export_options {
    jpeg_settings settings;
    image_map_kinds maps;
};
jpeg_export_options& jpeg_options();

// What users choose from, the best first; `text` is a key of the category "SaveOpen Dialog".
struct jpeg_quality {
    const wchar_t* text;
    float value;
};
std::span<const jpeg_quality> jpeg_qualities();

// What a document shows. False: not all of it was written.
bool write_jpeg_rows(std::ostream& stream, canvas& document, const jpeg_settings& settings);
