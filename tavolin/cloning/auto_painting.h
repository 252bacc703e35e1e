#pragma once

#include "tavolin/cloning/auto_painting_settings.h"

// Lets the program paint the current document by itself, mostly from its clone source: by strokes that follow the
// shapes there, by a recorded stroke at random places, or by copying it.

// Those of the current document; one that has none yet paints as the painter did last.
const AutoPaintingSettings& auto_painting_settings();
void set_auto_painting_settings(const AutoPaintingSettings& settings);

// The saved stroke that is painted at random places; empty: the one that was recorded last.
std::string painted_stroke_name(const AutoPaintingSettings& settings);

void choose_painting_style(int number); // from 1; see painting_styles.h
bool prepare_photographs();             // as the style in use says; start-up step

void keep_smart_blur(); // of photographs: the painter's own style has it from now on

// Paints until the picture is done or the painter stops it (see PaintingRun); all of it is one step of Undo.
void paint_automatically();
