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
        : m_expression(expression),
          m_state(state),
          m_changes(expression.source == ExpressionSource::Random || expression.source == ExpressionSource::Velocity),
          m_value(m_changes ? 0 : expression_value(expression, state))
    {
    }

    float Next() const { return m_changes ? expression_value(m_expression, m_state) : m_value; }

private:
    const Expression m_expression;
    const BrushTrackingState& m_state;
    const bool m_changes;
    const float m_value;
};

} // namespace bristlon
