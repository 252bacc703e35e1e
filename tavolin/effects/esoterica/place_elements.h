#pragma once

// Menu command: covers spheres with dabs of the current brush, or with what the image hose sprays.
void place_elements_command();
