#pragma once

struct canvas;

// Scales a document with everything in it: layers, masks, channels, outlines and texts; placed pictures become plain
// layers. One undo step, and recorded. With a resolution it gets that, too. False, and no change: a size beyond what
// documents can have, a layer that the painter wants to keep as it is, or no memory.
bool resize_document(canvas& document, double factor, float resolution = 0);

// Only the resolution, as one undo step. Recorded, too.
bool set_document_resolution(canvas& document, float resolution);

// With the resolution if that changed, too: the size of new letters depends on it.
void record_resize_image(double factor, float resolution = 0);
