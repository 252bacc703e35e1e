#pragma once

struct canvas;

// Cloning brushes that copy the selection of their source select on the canvas what they paint there. A stroke where
// nothing is selected begins with an empty selection, which belongs to its open undo step.
void begin_copied_selection(canvas& document);
void end_copied_selection();
