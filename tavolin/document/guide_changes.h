#pragma once

#include "tavolin/document/composition_guides.h"

#include <string>
#include <vector>

struct canvas;

// --- Those of the current document; without one, of the program

GoldenGridParam& current_golden_grid_param();
LayoutGridParam& current_layout_grid_param();

// A real change marks the document and takes the name of the preset away. The picture and the controls follow.
void change_divine_proportion(const GoldenGridParam& wanted);
void change_layout_grid(const LayoutGridParam& wanted);

void set_divine_proportion_shown(bool shown);
void set_layout_grid_shown(bool shown);
void toggle_divine_proportion();
void toggle_layout_grid();

// As from the start, and hidden; this is no change of the document.
void reset_divine_proportion();
void reset_layout_grid();

// Follows the pointer by fractions of the picture.
void move_divine_proportion(canvas& document, double across, double down);
void move_layout_grid(canvas& document, double across, double down);

// --- Kept by name

enum class CompositionGuide { DivineProportion, LayoutGrid };
std::vector<std::string> guide_preset_names(CompositionGuide guide);
std::string chosen_guide_preset(CompositionGuide guide); // empty: none, or changed since
bool apply_guide_preset(CompositionGuide guide, const std::string& name);
bool save_guide_preset(CompositionGuide guide, const std::string& name);
bool delete_guide_preset(CompositionGuide guide, const std::string& name);
