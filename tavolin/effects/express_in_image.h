#pragma once

// Gives pixels the colours of the current gradient: dark ones those of its start, light ones those of its end. Recorded
// in scripts.
void express_in_image_command(); // asks by how much that is shifted along the gradient
