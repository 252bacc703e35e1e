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

// A picture file that is to be read, of any type.
struct OpenRequest {
    TNxStringUTF8 path;
    canvas* reverted = nullptr; // gets the contents of the file in the place of its own
    DocumentReadOptions reading{};
    std::shared_ptr<const std::string> contents{}; // in the place of the file's, which may be missing
};

// Opening as commands do it: with the Open dialog when there is no path, and with all that follows the reading.
struct DocumentOpening : OpenRequest {
    DocumentOpening() { reading.convert_paths = true; }

    bool library_item = false; // read for its pictures: it may be open elsewhere
    bool add_recent = true;
    TNxStringUTF8 title;         // of the dialog; empty: "Open"
    TNxStringUTF8 window_bounds; // where the document's window stood; empty: at its usual place
};
