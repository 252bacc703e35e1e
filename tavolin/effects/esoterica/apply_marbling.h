#pragma once

// Marbles the picture by the recipe of last time, which the painter may change before.
void apply_marbling_command();
