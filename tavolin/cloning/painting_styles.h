#pragma once

#include "tavolin/cloning/auto_painting_settings.h"

#include <string>
#include <vector>

// Ways to paint by itself, by name. They come with the program as files.
struct PaintingStyle {
    std::string name, file; // the latter without folder and extension
    AutoPaintingSettings settings;
};
const std::vector<PaintingStyle>& painting_styles(); // at least one

// Whether a painter would call them the same way; the recorded stroke does not count.
bool is_same_style(const AutoPaintingSettings& a, const AutoPaintingSettings& b);

// What the painter made of a style, which new documents begin with, also after the next start.
AutoPaintingSettings& usual_painting_settings();
void reload_usual_painting_settings(); // of another workspace
void save_usual_painting_settings();   // step of the program's end
