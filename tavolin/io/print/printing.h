#pragma once

struct PrintOptions;
struct canvas;

// Printing documents.

// Paper and its orientation, for all jobs until the program ends.
void page_setup();

// The current document, after the dialogs that ask how.
void print_current_picture();

// Without dialogs. False, and the user is told why: not all of it was printed.
bool print_document(canvas& document, const PrintOptions& options);
