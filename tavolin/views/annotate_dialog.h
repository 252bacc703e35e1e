#pragma once

// The painter drags from colours of the current document to places for their names, and takes names away again.
void run_annotate_dialog();
