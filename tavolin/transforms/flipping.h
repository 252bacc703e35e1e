#pragma once

struct canvas;

// Mirror images: left and right, or top and bottom, change places.

// Of the mask or channel that is being edited, else of the selection, else of the selected layers or the document.
void flip_horizontal();
void flip_vertical();

// The document with all its layers, guides and channels.
void flip_canvas_horizontal();
void flip_canvas_vertical();

// With nothing around it that would be turned over, too.
bool is_symmetrical_document(const canvas& document, bool horizontal);
