#pragma once

struct canvas;
struct cruiser;

// Puts a copy of a layer into another document. False: that does not take it.
bool transfer_layer_to_document(canvas* target, cruiser* original);
