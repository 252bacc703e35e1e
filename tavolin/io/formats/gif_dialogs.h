#pragma once

#include "tavolin/base/files/gif_options.h"

struct canvas;

// The user's choice for a document. False: cancelled, and the options stay.
bool gif_options_dialog(canvas& document, GifExportOptions& options);
bool gif_animation_options_dialog(canvas& document, GifExportOptions& options);

// Shows what a document would look like, until the user clicks.
void gif_preview_dialog(canvas& document, const GifExportOptions& options);
