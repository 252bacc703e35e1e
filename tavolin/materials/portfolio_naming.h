#pragma once

struct canvas;
struct cruiser;

// Asks for a name and moves the layer into the image portfolio. False: it stays.
bool add_layer_to_portfolio(canvas* document, cruiser* moved);
