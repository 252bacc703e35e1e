#pragma once

// Takes the colours of the current layer, or of what is selected of it, to those that printing inks can show. Recorded
// in scripts.
void enforce_printables();

// The same after a dialog that shows what would become of the picture.
void enforce_printables_command();
