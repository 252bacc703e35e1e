#include "bristlon/deform/solver.h"

#include <algorithm>
#include <cmath>

namespace bristlon
{

namespace
{

using Vector = std::vector<double>;
using Matrix = std::vector<Vector>; // by row

double dot(const Vector& a, const Vector& b)
{
    double sum = 0;
    for (size_t i = 0; i < a.size(); ++i)
        sum += a[i] * b[i];
    return sum;
}

Vector times(const Matrix& matrix, const Vector& vector)
{
    Vector product(matrix.size());
    std::ranges::transform(matrix, product.begin(), [&](const Vector& row) { return dot(row, vector); });
    return product;
}

Vector moved(const Vector& from, const Vector& step, double share)
{
    Vector to = from;
    for (size_t i = 0; i < to.size(); ++i)
        to[i] += share * step[i];
    return to;
}

// Solves matrix x = right in place; false when there is no single solution.
bool solve_linear(Matrix& matrix, Vector& right)
{
    const size_t n = right.size();
    for (size_t column = 0; column < n; ++column) {
        size_t pivot = column;
        for (size_t row = column + 1; row < n; ++row)
            if (std::abs(matrix[row][column]) > std::abs(matrix[pivot][column]))
                pivot = row;
        if (!(std::abs(matrix[pivot][column]) > 0))
            return false;
        std::swap(matrix[pivot], matrix[column]);
        std::swap(right[pivot], right[column]);
        for (size_t row = 0; row < n; ++row) {
            const double factor = matrix[row][column] / matrix[column][column];
            if (row == column || factor == 0)
                continue;
            for (size_t i = column; i < n; ++i)
                matrix[row][i] -= factor * matrix[column][i];
            right[row] -= factor * right[column];
        }
    }
    for (size_t i = 0; i < n; ++i)
        right[i] /= matrix[i][i];
    return std::ranges::all_of(right, [](double value) { return std::isfinite(value); });
}

// The gradient of the objective together with what the active constraints pull.
Vector lagrangian_slope(const Vector& objective, const Matrix& constraints, const Vector& multipliers)
{
    Vector slope = objective;
    for (size_t a = 0; a < constraints.size(); ++a)
        slope = moved(slope, constraints[a], multipliers[a]);
    return slope;
}

// Learns the function's curvature from a step and how the gradient changed on it; damped so that it stays convex.
void update_curvature(Matrix& curvature, const Vector& step, const Vector& change)
{
    const Vector bent = times(curvature, step);
    const double expected = dot(step, bent), seen = dot(step, change);
    if (!(expected > 0))
        return;
    const double trust = seen >= 0.2 * expected ? 1 : 0.8 * expected / (expected - seen);
    Vector damped = change;
    for (size_t i = 0; i < damped.size(); ++i)
        damped[i] = trust * change[i] + (1 - trust) * bent[i];
    const double along = dot(step, damped);
    if (!(std::abs(along) > 0))
        return;
    for (size_t row = 0; row < curvature.size(); ++row)
        for (size_t column = 0; column < curvature.size(); ++column)
            curvature[row][column] += damped[row] * damped[column] / along - bent[row] * bent[column] / expected;
}

} // namespace

struct CSqp::State {
    Matrix curvature;
    std::vector<int> active;
    Vector multipliers, penalties; // by constraint
};

CSqp::Slopes CSqp::SlopesAt(const Vector& x, const std::vector<int>& active) const
{
    constexpr double smallest_step = 1e-8;
    const size_t all = size_t(ConstraintCount());
    Vector constraints(all), next(all);
    const double value = Evaluate(x, constraints);
    Slopes slopes = {Vector(x.size()), Matrix(active.size(), Vector(x.size()))};
    Vector probe = x;
    for (size_t i = 0; i < x.size(); ++i) {
        double step = std::abs(smallest_step * x[i]);
        if (step < m_limits.tolerance || step < smallest_step)
            step = smallest_step;
        probe[i] = x[i] + step;
        slopes.objective[i] = (Evaluate(probe, next) - value) / step;
        for (size_t a = 0; a < active.size(); ++a)
            slopes.constraints[a][i] = (next[size_t(active[a])] - constraints[size_t(active[a])]) / step;
        probe[i] = x[i];
    }
    return slopes;
}

double CSqp::Merit(const Vector& x, const Vector& penalties) const
{
    Vector constraints(penalties.size());
    double merit = Evaluate(x, constraints);
    for (int c = 0; c < ConstraintCount(); ++c)
        if (IsViolated(c, constraints[size_t(c)]))
            merit += penalties[size_t(c)] * std::abs(constraints[size_t(c)]);
    return merit;
}

bool CSqp::FindStep(const State& state, const Slopes& slopes, const Vector& constraints, Vector& step,
                    Vector& multipliers) const
{
    const size_t n = slopes.objective.size(), m = state.active.size();
    Matrix system(n + m, Vector(n + m));
    Vector right(n + m);
    for (size_t i = 0; i < n; ++i) {
        std::ranges::copy(state.curvature[i], system[i].begin());
        right[i] = -slopes.objective[i];
        for (size_t a = 0; a < m; ++a)
            system[i][n + a] = system[n + a][i] = slopes.constraints[a][i];
    }
    for (size_t a = 0; a < m; ++a)
        right[n + a] = -constraints[size_t(state.active[a])];
    if (!solve_linear(system, right))
        return false;
    step.assign(right.begin(), right.begin() + std::ptrdiff_t(n));
    multipliers.assign(right.begin() + std::ptrdiff_t(n), right.end());
    return true;
}

bool CSqp::Solve(std::span<double> result) const
{
    Vector x(result.begin(), result.end());
    const size_t n = x.size(), all = size_t(ConstraintCount());
    State state = {Matrix(n, Vector(n)), {}, Vector(all), Vector(all)};
    for (size_t i = 0; i < n; ++i)
        state.curvature[i][i] = 1;

    Vector constraints(all);
    for (int iteration = 0; iteration < m_limits.iterations; ++iteration) {
        Evaluate(x, constraints);
        std::vector<int> active;
        for (int c = 0; c < int(all); ++c)
            if (c < m_limits.equalities || constraints[size_t(c)] > 0 || state.multipliers[size_t(c)] != 0)
                active.push_back(c);
        state.active = active;
        const Slopes slopes = SlopesAt(x, active);
        Vector step, multipliers;
        if (!FindStep(state, slopes, constraints, step, multipliers))
            return false;

        std::ranges::fill(state.multipliers, 0);
        for (size_t a = 0; a < active.size(); ++a) {
            double& penalty = state.penalties[size_t(active[a])];
            const double pull = std::abs(multipliers[a]);
            if (iteration == 0) {
                constexpr double unreachable = 1e15;
                const double slope = std::sqrt(dot(slopes.constraints[a], slopes.constraints[a]));
                penalty = slope > 0 ? std::sqrt(dot(slopes.objective, slopes.objective)) / slope : unreachable;
            } else {
                penalty = std::max(pull, (pull + penalty) / 2);
            }
            state.multipliers[size_t(active[a])] = multipliers[a];
        }

        constexpr int most_cuts = 60; // then the step is lost in rounding
        const double merit = Merit(x, state.penalties);
        double share = 1;
        Vector next = moved(x, step, share);
        for (int cuts = 0; Merit(next, state.penalties) > merit; ++cuts) {
            share /= 3;
            next = cuts < most_cuts ? moved(x, step, share) : x;
            if (next == x)
                break;
        }

        const Slopes next_slopes = SlopesAt(next, active);
        const Vector next_pull = lagrangian_slope(next_slopes.objective, next_slopes.constraints, multipliers);
        Evaluate(next, constraints);
        double rest = dot(next_pull, next_pull);
        for (const int c : active)
            rest += constraints[size_t(c)] * constraints[size_t(c)];
        const bool moves = next != x;
        if (moves)
            update_curvature(state.curvature, moved(next, x, -1),
                             moved(next_pull, lagrangian_slope(slopes.objective, slopes.constraints, multipliers), -1));
        x = next;
        std::ranges::copy(x, result.begin());
        if (std::sqrt(rest) < m_limits.tolerance)
            return true;
    }
    return false;
}

} // namespace bristlon
