#pragma once

#include <span>
#include <vector>

namespace bristlon
{

// Minimises a function of a few variables under constraints, by sequential quadratic steps with derivatives from
// finite differences. Subclasses supply the function.
class CSqp
{
public:
    virtual ~CSqp() = default;

    // From `x` on; the result replaces it. False when the solver gave up: `x` is then the best point so far.
    bool Solve(std::span<double> x) const;

protected:
    struct Limits {
        int variables = 0;
        int equalities = 0;   // wanted: 0
        int inequalities = 0; // wanted: below 0; they come after the equalities
        int iterations = 1000;
        double tolerance = 0;
    };
    explicit CSqp(const Limits& limits) : m_limits(limits) {}

    // The function's value; writes those of the constraints.
    virtual double Evaluate(std::span<const double> x, std::span<double> constraints) const = 0;

private:
    using Vector = std::vector<double>;
    struct Slopes {
        Vector objective;                // by variable
        std::vector<Vector> constraints; // of the active ones
    };
    struct State;

    int ConstraintCount() const { return m_limits.equalities + m_limits.inequalities; }
    bool IsViolated(int constraint, double value) const { return constraint < m_limits.equalities || value >= 0; }
    Slopes SlopesAt(const Vector& x, const std::vector<int>& active) const;
    double Merit(const Vector& x, const Vector& penalties) const;
    bool FindStep(const State& state, const Slopes& slopes, const Vector& constraints, Vector& step,
                  Vector& multipliers) const;

    const Limits m_limits;
};

} // namespace bristlon
