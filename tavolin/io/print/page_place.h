#pragma once

#include "platform/toolbox/printing.h"

// Where a picture stands on a page. All in the page's device units.
struct PagePlace {
    double across = 0, down = 0; // units for each pixel
    int left = 0, top = 0, width = 0, height = 0;

    int right() const { return left + width; }
    int bottom() const { return top + height; }
};

struct PagePicture {
    int height, width;
    double resolution;         // pixels per inch
    bool fits_page = false;    // made smaller or larger
    bool may_grow = true;      // else only smaller
    bool leaves_marks = false; // room for the marks of separations
};

double printed_resolution(const PagePicture& picture, const PrintRecord& page); // pixels for each inch of paper
PagePlace place_on_page(const PagePicture& picture, const PrintRecord& page);

enum class PageFit { Fits, WithoutMarks, TooLarge };
PageFit fit_on_page(const PagePicture& picture, const PagePlace& place, const PrintRecord& page);
