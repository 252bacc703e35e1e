#pragma once

#include "nxcore/strings/wide_string.h"

#include <cstdint>
#include <iosfwd>
#include <span>

class KeptRowStore;
struct canvas;
struct cruiser;
struct layer;

// What saving a document answers. Whatever was not saved, the user knows why.
enum class SaveResult : int16_t {
    Saved = 0,
    Failed = 1,
    Cancelled = 3,  // where the writer asked for its own options
    NotStored = -1, // no type, name or place, or pixels are missing
    Declined = -2,  // to lose what the type does not keep
};

// One writer for each type of file. It writes to the stream that it is given, which the caller opens beside the old
// file and puts in its place afterwards.
struct DocumentWriteOptions {
    bool keep_alpha = false;
    bool with_resources = true; // what only this program reads: settings, notes, guides
    bool with_preview = true;
    bool quickly = false;         // native documents: rather than as small as they can be
    bool with_lights = false;     // of the relief, where all else is left out
    bool ask = false;             // the writer may show its own options first
    TNxStringUTF8 own_name = {};  // that the file will have, without its folder
    KeptRowStore* kept = nullptr; // native documents: what stays as it was in a file before comes from there
};

SaveResult write_riff_document(std::ostream& stream, canvas& document, const DocumentWriteOptions& options);
SaveResult write_tiff_document(std::ostream& stream, canvas& document, const DocumentWriteOptions& options);
SaveResult write_png_document(std::ostream& stream, canvas& document, const DocumentWriteOptions& options);
SaveResult write_psd_document(std::ostream& stream, canvas& document, const DocumentWriteOptions& options);
SaveResult write_bmp_document(std::ostream& stream, canvas& document, const DocumentWriteOptions& options);
SaveResult write_pcx_document(std::ostream& stream, canvas& document, const DocumentWriteOptions& options);
SaveResult write_targa_document(std::ostream& stream, canvas& document, const DocumentWriteOptions& options);
SaveResult write_gif_document(std::ostream& stream, canvas& document, const DocumentWriteOptions& options);
SaveResult write_jpeg_document(std::ostream& stream, canvas& document, const DocumentWriteOptions& options);
SaveResult write_eps_document(std::ostream& stream, canvas& document, const DocumentWriteOptions& options);
SaveResult write_pict_document(std::ostream& stream, canvas& document, const DocumentWriteOptions& options);

// A native document within another file: the document's own pixels and relief, and some plain image layers, side by
// side. They need not stand in the document.
bool write_pictures_alone(std::ostream& stream, canvas& document, std::span<layer* const> layers);

// The same with the document's settings, and one object of any kind with all that belongs to it.
bool write_object_alone(std::ostream& stream, canvas& document, cruiser& object);
