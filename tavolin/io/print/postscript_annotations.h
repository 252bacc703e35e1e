#pragma once

#include <string>

struct canvas;

// The lines and labels over a document, while they are shown; else nothing. In pixels of the picture, from the top
// down.
std::string annotations_to_postscript(canvas& document, double pixels_per_point);
