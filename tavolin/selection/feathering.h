#pragma once

#include "platform/toolbox/types.h"

struct canvas;

// Softening the edge of a mask by 16.16 pixels. One undo step, recorded in scripts.

void feather_selection(canvas* document, Fixed radius);       // the selection becomes a mask
void feather_current_channel(canvas* document, Fixed radius); // the channel or layer mask that is being edited

// They ask by how much.
void feather_selection_command(canvas& document);
void feather_channel_command(canvas& document);
