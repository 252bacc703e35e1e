#pragma once

// Menu command: lights the picture with spot lights.
void apply_lighting_command();
