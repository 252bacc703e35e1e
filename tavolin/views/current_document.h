#pragma once

struct canvas;

// The steps of a switch to another document; see set_current_picture.

// Points the program and its palettes at a document, or at none.
void install_current_picture(canvas* document);

void record_change_of_document(const canvas& document); // for scripts
