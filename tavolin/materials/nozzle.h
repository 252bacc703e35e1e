#pragma once

#include "bristlon/host/stroke.h"

#include <string>

struct layer;

// The image hose sprays the cells of a picture, the nozzle. Without one it paints nothing.
StructuredCloneParams& current_nozzle();
const std::string& current_nozzle_name(); // empty for one that no library has

// Takes the picture over; `cells` tells their size and ranks. False, and the nozzle stays: the picture has no such
// cells.
bool use_nozzle(layer* picture, const StructuredCloneParams& cells, const std::string& name = {});

// From the nozzle libraries. False: none has it.
bool select_nozzle_by_name(const std::string& name);

// The one in use, else the first of the libraries.
bool ensure_nozzle();

// What documents with the picture of a nozzle are called, by the size of a cell.
std::wstring nozzle_document_name(int cells, int height, int width);

// A nozzle with a cell for each member of the selected group, or for each layer of the document, as they look. Its
// picture is also opened as a document, behind the current one, for the painter to save. False: there is nothing to
// make it of, or no memory.
bool make_nozzle_from_layers();
