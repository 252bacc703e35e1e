#pragma once

// The stream of pen and mouse samples that strokes are made of; false: it cannot be had.
bool create_pen_tablet();
