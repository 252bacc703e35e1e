#pragma once

// Gives a picture the colours of another open document.
void match_palette_command();
