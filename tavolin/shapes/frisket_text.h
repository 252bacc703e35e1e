#pragma once

#include "tavolin/document/frisket.h"

class ScriptTextCursor;

// Friskets in the text of scripts: a line that begins with "frisket", its points, its holes or members, and an end.

void write_frisket_text(const frisket& path);

// Behind the word "frisket". Null, and an error of the cursor's, when a line does not fit.
OwnedFrisket read_frisket_text(ScriptTextCursor& text);
