#pragma once

#include "tavolin/io/document_readers.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/preview_readers.h"

#include <optional>

// What a document may hold beside what is seen of it.
namespace document_part
{
inline constexpr uint32_t guides = 1;
inline constexpr uint32_t mosaic_tiles = 2;
inline constexpr uint32_t annotations = 4; // on the picture or a layer
inline constexpr uint32_t relief = 8;      // on the picture itself; that of layers goes with them
inline constexpr uint32_t one_channel = 16;
inline constexpr uint32_t further_channels = 32;
inline constexpr uint32_t clear_picture = 64; // a layer that stands for the whole picture, as files with transparency
                                              // are opened
inline constexpr uint32_t painted_layers = 128;
inline constexpr uint32_t other_layers = 256; // texts, shapes, layers with floaters, and whatever else becomes pixels
inline constexpr uint32_t links = 512;        // of the picture or a layer, for image maps
inline constexpr uint32_t everything = 0xFFFFFFFF;
} // namespace document_part

struct KeptParts {
    uint32_t always = 0;
    uint32_t with_alpha = 0; // where the painter wants it saved
};

// What the program does with files of one type.
struct DocumentTypeRow {
    file_type_id type = file_type_id::unknown;
    decltype(&read_riff_document) read = nullptr;   // null: they are only written
    decltype(&write_riff_document) write = nullptr; // null: they are only read
    double bytes_per_pixel = 0;                     // that a new file may take; 0: any
    std::optional<KeptParts> kept = {};             // none: not even what is seen of a picture comes back
    decltype(&native_size) size = nullptr;          // null: the whole picture has to be read for it
    decltype(&reduce_png) preview = nullptr;        // null: likewise
};

// A row of nothing for a type that isn't known.
const DocumentTypeRow& document_type_row(file_type_id type);
