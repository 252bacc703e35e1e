#pragma once

#include <memory>

class CEmap;
struct canvas;
struct cruiser;
struct PictureRecord;

// Lights for other reliefs than those of documents: with the first light, and the clone source around.
std::unique_ptr<CEmap> new_light_map();

// The lights on a document's relief, made when first asked for.
CEmap& impasto_map_of(canvas& document);

// The relief of thick paint. Both make what is missing; false: no memory.
bool ensure_impasto_depth_database(PictureRecord* target);
bool ensure_impasto_map(canvas* document);

// Whether a document shows its relief in its lights.
void show_impasto(canvas& document, bool shown);
void toggle_impasto_display(); // of the current document
void record_impasto_toggle(bool shown);
void refresh_impasto_view(); // of a relief that mirrors the clone source, after that changed

// A layer that comes with relief, or a group with such a layer, is seen in the document's lights.
void show_relief_of(canvas& document, const cruiser& added);

// Flattens the relief of the current layer, or of the canvas.
void clear_impasto();

void record_impasto_lighting(const CEmap& lights);
