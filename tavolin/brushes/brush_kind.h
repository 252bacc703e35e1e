#pragma once

#include "bristlon/host/brush_variant.h"

// What decides which other values of a brush mean anything: its dabs, its strokes, its method and its tip. All of these
// change the brush that the current tool paints with, and are written into scripts.

// A dab that cannot be made leaves the brush as it was: false.
bool choose_dab_type(DabType type);
void choose_stroke_type(StrokeType type);
void choose_method(PaintMethod method); // one of a mask becomes the covering method that works alike

// The classic tips, and those that only brushes with bristles of their own have.
void choose_brush_tip(DabProfile tip);
void choose_bristle_tip(DabProfile tip); // the other one stays
bool has_bristle_tip(const BrushVariant& variant);

// What the menus offer beside the variant's other choices.
bool suits_dab_type(const BrushVariant& variant, StrokeType stroke);
bool suits_stroke_type(const BrushVariant& variant, DabType dab);
bool suits_dab_type(const BrushVariant& variant, BrushSource source);
bool can_draw_depth(const BrushVariant& variant);

// Shows the kind of that brush, and greys the controls of what it does not have.
void show_brush_kind();
