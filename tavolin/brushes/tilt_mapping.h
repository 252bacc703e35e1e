#pragma once

// How strongly a brush answers to the tilt of the pen: from 0, upright, to 1, flat, along a curve that the variant's
// transition values shape.
double tilt_response(double tilt, double transition_start, double transition_finish); // radians

// The same for the current variant, from a table.
double tilt_map(double tilt);
