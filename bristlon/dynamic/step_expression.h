#pragma once

#include "bristlon/engine/expressions.h"

namespace bristlon
{

// An expression's value from 0 to 1 at one point.
inline float expression_value(const Expression& expression, const BrushTrackingState& state)
{
    return float(eval_expression(expression, state)) / 65536;
}

// The same for all elements of one step. What is random or follows the speed is asked for element by element.
class StepExpression
{
public:
    StepExpression(const Expression& expression, const BrushTrackingState& state)
        : expression_(expression),
          state_(state),
          changes_(expression.source == ExpressionSource::Random || expression.source == ExpressionSource::Velocity),
          value_(changes_ ? 0 : expression_value(expression, state))
    {
    }

    float Next() const { return changes_ ? expression_value(expression_, state_) : value_; }

private:
    const Expression expression_;
    const BrushTrackingState& state_;
    const bool changes_;
    const float value_;
};

} // namespace bristlon
