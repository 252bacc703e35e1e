#pragma once

#include "platform/toolbox/quickdraw.h"

#include <iosfwd>
#include <memory>

class NativeBitmap;

// Small pictures of palettes: a block with their bounds and 32-bit pixels, row by row. In files they are lines of text.

Handle picture_handle_of(const NativeBitmap& picture);                 // null: no memory
std::shared_ptr<const NativeBitmap> bitmap_of_picture(Handle picture); // null for null, and a damaged one
void init_pixmap_from_handle(Handle picture, PixMap& map);             // the pixels stay the handle's
void draw_picture_handle(Handle picture, const Rect& place, Handle mask, bool dispose_mask); // into the current port

void write_picture_handle_text(Handle picture, std::ostream& out); // null: "No Icon"
Handle read_picture_handle_text(std::istream& in);                 // null: there is none, or it is damaged
