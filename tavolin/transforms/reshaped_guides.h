#pragma once

struct canvas;
struct layer;
struct transform_quad;
struct Rect;

// What lies on a picture without being part of its pixels goes along when the picture takes another shape.

// Guides and the document's own notes move with all of it to a canvas that covers `area`, in places of the old one, and
// back with the newest undo step. Guides stay upright or level, whichever is nearer.
void reshape_guides(canvas& document, const transform_quad& quad, const Rect& area);

// Before the composition guides move: the newest undo step brings them back.
void remember_composition_guides(canvas& document);

// The notes of a layer's reshaped copy, which has them in the same order.
void reshape_notes(const layer& source, const transform_quad& quad, layer& copy);
