#pragma once

// The paper of the current document, which shows where paint is erased, becomes the painter's main colour. Recorded in
// scripts.
void set_paper_color_command();
