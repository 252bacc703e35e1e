#pragma once

#include "tavolin/io/print/page_place.h"

struct PrintOptions;
struct canvas;

// Printing documents.

// Paper and its orientation, for all jobs until the program ends.
void page_setup();

// The current document, after the dialogs that ask how.
void print_current_picture();

// Where it would stand now: the printable part of the paper, and the picture there.
struct PrintedPage {
    Rect page;
    PagePlace picture;
};
PrintedPage printed_page(const canvas& document);

// Without dialogs. False, and the user is told why: not all of it was printed.
bool print_document(canvas& document, const PrintOptions& options);
