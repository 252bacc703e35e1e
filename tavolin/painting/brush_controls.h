#pragma once

// Brings every brush control, and the engine, in line with the current variant.
void apply_variant_to_controls();
