#pragma once

#include "bristlon/host/stroke.h"

#include <optional>

struct canvas;

// A document that shows the picture of a nozzle knows the cells of that picture, and its native file keeps them. In
// another size it has as many.
void set_nozzle_cells(canvas& document, const StructuredCloneParams& cells);
std::optional<StructuredCloneParams> nozzle_cells_of(const canvas& document); // nothing: it is any other picture
