#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/upcalls/brush_feedback.h"

#include <string_view>
#include <vector>

class palette_obj;
struct BrushVariant;

// Every value of a brush that a painter can change has a number and a name, which scripts use too. Values are 16.16 in
// the unit of their field for sliders (angles in radians), 0 or 1 for check boxes, and the stored number for pop-ups.
// They act on the brush that the current tool paints with.
//
// All that is known of them stands in control_table.cpp. Sizes, opacity and grain have functions of their own in
// brush_values.h, kinds in brush_kind.h, which are called here, too.

uint16_t find_brush_control(std::string_view keyword); // 0: none

Fixed brush_control_value(uint16_t id);

// The same of any brush, which nobody else notices. Values that have functions of their own stay.
Fixed brush_control_value(const BrushVariant& variant, uint16_t id);
void change_brush_control(BrushVariant& variant, uint16_t id, Fixed value);

// An interface object sets what it shows, as a painter would. False: it shows no control, or holds no value.
bool set_brush_control_from(const palette_obj& object);

// What the controls would be set to, to make one brush of another; without values that have functions of their own.
struct BrushControlChange {
    uint16_t id;
    Fixed value;
    bool wide;       // 32 bits in scripts
    bool shapes_dab; // which then has to be built anew
};
std::vector<BrushControlChange> changed_brush_controls(const BrushVariant& variant, const BrushVariant& reference);

// Brings the engine in line with the current variant, and every control with the brush that the tool paints with.
void apply_variant_to_controls();
void show_brush_controls(); // the second alone
