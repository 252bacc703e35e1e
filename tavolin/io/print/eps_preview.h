#pragma once

#include <iosfwd>

struct canvas;

// How a document looks, as a small TIFF picture for programs that do not draw PostScript.

struct PreviewSize {
    int height, width;
};

// A box of that many points, reduced until its pixels are few.
PreviewSize eps_preview_size(int box_height, int box_width);

// False: stopped by the user, or not all of it was written.
bool write_eps_preview(std::ostream& stream, canvas& document, const PreviewSize& size);
