#pragma once

#include "nxcore/strings/wide_string.h"

#include <cstdint>

struct canvas;
enum class SaveResult : int16_t;

// Text files beside a picture that make its layers with addresses into places to click.
struct ImageMapKinds {
    bool ncsa = false; // for servers, as the next
    bool cern = false;
    bool client_side = false; // a page
};

ImageMapKinds& chosen_image_maps(); // for JPEG and GIF files; kept while the program runs

// `picture_name` is that of the picture's file, whose folder is the document's.
SaveResult write_image_maps(canvas& document, const TNxStringUTF8& picture_name, const ImageMapKinds& kinds);
