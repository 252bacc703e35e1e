#pragma once

#include "platform/drawing/graphics.h"
#include "tavolin/layers/layer_rows.h"

#include <string>

// What a row of the Layers list shows, and where. Places are in pixels of the palette.
struct LayerRowCells {
    RECT eye, picture, mask, name, kind, lock;
};

int layer_row_height();
bool lies_on_layer_eyes(int h, const RECT& list); // their column
LayerRowCells layer_row_cells(const canvas& document, const LayerRow& row, const RECT& place);
void draw_layer_row(Graphics& graphics, canvas& document, const LayerRow& row, const RECT& place);

std::wstring layer_row_name(const cruiser& item);
std::wstring cut_layer_row_name(const canvas& document, const LayerRow& row, const RECT& place); // when it has no room

bool shows_lock(const cruiser& item); // an open one, too
