#pragma once

#include "platform/toolbox/types.h"
#include "platform/toolbox/windows.h"

struct canvas;

// Where documents have their windows. Editions with the feature "FullScreenMode" give every one the whole room between
// the palettes; in others they lie on a desk, as large as their pictures.
bool documents_fill_the_room();

Rect document_area_bounds(); // the room, on the screen

// As large as the picture, or a part of that which fits into the room.
Rect default_document_window_bounds(const canvas& document);
Rect window_bounds_for_picture(int width, int height, const Rect& room);
