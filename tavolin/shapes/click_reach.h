#pragma once

#include "platform/toolbox/types.h"

struct canvas;

// How far clicks reach in the document, in 16.16 pixels of it: less where the view is nearer. While a script plays, the
// view of whoever recorded it counts, since others may see it from farther away or on a finer screen.
Fixed click_reach(const canvas& document, int screen_pixels);

// Ahead of records that tell where shapes were clicked.
void tell_click_reach(const canvas& document);
