#pragma once

#include "bristlon/host/brush_variant.h"
#include "bristlon/host/stroke.h"

namespace bristlon
{

// How the Angle source reads the stroke's direction.
enum class AngleKind {
    Match,        // 1.0 along the property's direction, 0 across it
    HalfTurn,     // both ways along a line are the same; bearing and rotation as the view shows them
    FullTurn,     //
    FullTurnSeen, // the same, with bearing and rotation as the view shows them
};

// One property of the variant that can follow the pen.
struct Expression {
    ExpressionSource source = ExpressionSource::None;
    bool inverted = false;
    float direction = 0; // radians; for AngleKind::Match
    AngleKind angle = AngleKind::Match;
    bool is_size = false; // a size follows bearing and rotation by half a sine
};

// What the expression gives for a dab: 0 to 0x10000. Callable from several threads.
Fixed eval_expression(const Expression& expression, const BrushTrackingState& state);
void reset_velocity(); // at the start of a stroke

// The clone source's brightness under a point, 0 to 0xFFFF; 1.0 without a source.
Fixed clone_luminance(const BrushSavePnt& point);

// The current variant's.
Expression size_expression();
Expression angle_expression(AngleKind kind);
Expression jitter_expression();
Expression opacity_expression();
Expression grain_expression();
Expression color_expression();
Expression bleed_expression();
Expression resaturation_expression();
Expression depth_expression();
Expression feature_size_expression();
Expression flow_expression();
Expression volume_expression();
Expression rank_expression(int rank); // 0 to 2

// value x expression, as 16.16
Fixed expressed(float value, const Expression& expression, const BrushTrackingState& state);

} // namespace bristlon
