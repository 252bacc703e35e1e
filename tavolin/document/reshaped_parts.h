#pragma once

#include "bristlon/host/picture_database.h"
#include "tavolin/document/pixels/transform_quad.h"

struct ListLink;
struct canvas;
struct cruiser;
struct layer_mask_channel;

// What belongs to a picture that gets another shape: its masks, channels and outlines.

// Once a picture has its largest size, it ends there, around the same middle, or as near as it can to that of `around`.
Rect within_picture_size(const Rect& bounds);
Rect within_picture_size(const Rect& bounds, const Rect& around);

// An item without a mask gets that of another one; what the quad starts from has the quad's shape then. False: no
// memory.
bool give_reshaped_mask(const canvas& document, const layer_mask_channel& mask, const transform_quad& quad,
                        cruiser& to);

// The same for a mask that goes along as a whole, whatever the quad starts from: its opposite sides are parallel. Of
// the mask only what reaches around an area is taken, or it would grow with each transform.
bool give_pulled_mask(const canvas& document, const layer_mask_channel& mask, const transform_quad& way,
                      const Rect& area, cruiser& to);

// Channels lie over the databases of their picture. What is new in them gets the value `beyond`.
bool reshape_channel_values(const picture_database& from, Point from_origin, const transform_quad& quad, uint8_t beyond,
                            const picture_database& to, const Rect& to_area);

// Outlines, in pixels of the document, or of databases that begin at those places of it.
void reshape_outlines(ListLink& friskets, const transform_quad& quad, Point from_origin = {}, Point to_origin = {});
