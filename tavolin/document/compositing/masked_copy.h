#pragma once

struct canvas;
struct cruiser;

// Shapes and texts have no pixels that a mask could cover: with a mask they are shown by a layer that looks like them.
// Makes it anew when it is missing or out of date. Null: the item has no mask, or there is no memory. What lies over it
// with a method of its own is the copy's `masked_copy`.
const cruiser* current_masked_copy(canvas& document, cruiser& item);
