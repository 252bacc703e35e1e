#pragma once

#include <iosfwd>

struct canvas;

// How a document looks, as a small TIFF picture for programs that do not draw PostScript.

struct preview_size {
    int height, width;
};

// A box of that many points, reduced until its pixels are few.
preview_size eps_preview_size(int box_height, int box_width);

// False: stopped by the user, or not all of it was written.
bool write_eps_preview(std::ostream& stream, canvas& document, const preview_size& size);
