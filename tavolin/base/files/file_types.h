#pragma once

#include "nxcore/strings/wide_string.h"

#include <cstdint>
#include <memory>
#include <string>

struct canvas;

// Files that hold pictures, by the numbers under which documents remember them.
enum class file_type_id : int16_t {
    unknown = -1,
    riff = 1, // the program's own
    tiff = 2,
    png = 3,
    photoshop = 4,
    bmp = 5,
    pcx = 6,
    targa = 7,
    gif = 8,
    jpeg = 9,
    eps = 10, // written only
    pict = 11,
    zem = 12,
    sketchbook = 13,
    movie = 99,
};

struct DocumentReadOptions {
    bool read_resources = true;           // native files: the document's own settings, too
    bool convert_paths = false;           // native files: their paths may become shapes
    bool use_stored_paths_answer = false; // without asking again
    bool alpha_zero = false;              // the document's pixels come without their top byte
    canvas* place_in = nullptr;           // the document that gets it: the reference for colours
    bool report = true;
};

// Reads a picture file of any type. Its contents take the place of those of the `reverted` document, which stays as it
// is when reading fails. The caller gets one use of the document, or null; `type`, which may be null, is set even then.
struct OpenRequest {
    TNxStringUTF8 path;
    canvas* reverted = nullptr;
    DocumentReadOptions reading{};
    std::shared_ptr<const std::string> contents{}; // in the place of the file's, which may be missing
};
canvas* open_document_by_type(const OpenRequest& request, file_type_id* type = nullptr);

// Opening as commands do it: with the Open dialog when there is no path, and with all that follows the reading.
struct DocumentOpening : OpenRequest {
    DocumentOpening() { reading.convert_paths = true; }

    bool library_item = false; // read for its pictures: it may be open elsewhere
    bool add_recent = true;
    TNxStringUTF8 title;         // of the dialog; empty: "Open"
    TNxStringUTF8 window_bounds; // where the document's window stood; empty: at its usual place
};

// Writes a document in the type that it remembers. The old file survives any failure.
enum class SaveResult : int16_t;
struct SaveRequest {
    bool keep_alpha = false;
    bool with_resources = true; // also what only this program reads
    bool keep_backup = false;
    bool ask = true;
    bool replace = false; // the user has just chosen the file, whatever it is by now
};
SaveResult save_document_by_type(canvas* document, const SaveRequest& request);
