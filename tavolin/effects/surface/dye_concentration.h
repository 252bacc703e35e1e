#pragma once

// Menu command: the colours as if they were dyes, laid on thinner or thicker.
void dye_concentration_command();
