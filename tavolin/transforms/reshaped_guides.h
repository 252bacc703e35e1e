#pragma once

#include "tavolin/document/pixels/transform_quad.h"

struct ListLink;
struct canvas;

// What lies on a picture without being part of its pixels goes along when the picture takes another shape.

// All that lies on a document which has its new canvas already: paths, the removed selection, guides, notes and
// mosaics. The quad leads from places of the old canvas to those of the new one; the newest undo step leads back.
// Guides stay upright or level, whichever is nearer. Where a document is scaled, its sides are rounded to pixels, but
// places and lengths get just that `scale`.
void reshape_what_lies_on(canvas& document, const transform_quad& quad, double scale = 1);

// The view goes on to show the same of a document that was scaled and then moved, and so it does when the newest undo
// step goes back.
void keep_view_on_picture(canvas& document, double scale, quad_point by = {});

// Before the composition guides move: the newest undo step brings them back.
void remember_composition_guides(canvas& document);

// In pixels of the document, or of databases that begin at those places of it.
void reshape_notes(ListLink& notes, const transform_quad& quad, Point from_origin = {}, Point to_origin = {});
