#pragma once

// Commands of the mixer; mixer_files.h has those that read and write files.

inline constexpr float least_mixer_brush = 4, greatest_mixer_brush = 100; // pixels of the pad
void record_mixer_brush_size();

void clear_mixer_pad();
void change_mixer_background(); // asks for the colour
void reset_mixer_colors();
void switch_dirty_brush();
void switch_subtractive_mixing();
