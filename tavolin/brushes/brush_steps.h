#pragma once

// Keys that change the brush step by step, or set its opacity at once. Held down, they rebuild the dab only at the end.

// Steps are those of the preferences; with Shift ten pixels.
void step_brush_size(int direction);
void change_brush_size(int pixels);
void step_brush_opacity(int steps); // of one percent, like the next
void step_brush_grain(int steps);
void choose_brush_opacity(int percent);

void toggle_clone_color(); // the brush takes its colours from the clone source, or from the painter
