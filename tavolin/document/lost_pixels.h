#pragma once

struct canvas;

// Whether memory or disk failed a document, so that its pixels are not all what they should be.
bool has_lost_pixels(canvas& document);

void forget_lost_pixels(canvas& document); // the user accepts what is left
