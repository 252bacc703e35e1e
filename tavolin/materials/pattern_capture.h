#pragma once

// Making patterns of what is in a document. Scripts know of all but the last.

void run_capture_pattern(); // the selection, the current layer or all: asks for a name and how the tiles lie
void run_toggle_pattern();  // the document itself becomes the pattern, and goes on changing; or is none more
void add_document_to_patterns_command(); // a document that is one, with what was painted on it
