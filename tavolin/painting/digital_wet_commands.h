#pragma once

// Paint that dries after the stroke, as a command and in scripts.

// Lets the wet paint beside the pixels of the current image layer, or of the document, dry into them.
void dry_digital_wet_now();
void diffuse_digital_wet(); // lets it creep once more
void record_dry_command();
