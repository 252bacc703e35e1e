#include "bristlon/deform/solver.h"
#include "bristlon/deform/tip.h"

#include <gtest/gtest.h>

using namespace bristlon;

namespace
{

// The point nearest to (3, -2) that lies on or above the line x + y = 4.
class NearestPoint : public CSqp
{
public:
    explicit NearestPoint(int constraints)
        : CSqp({.variables = 2, .equalities = 0, .inequalities = constraints, .iterations = 50, .tolerance = 1e-5})
    {
    }

private:
    double Evaluate(std::span<const double> x, std::span<double> constraints) const override
    {
        if (!constraints.empty())
            constraints[0] = 4 - x[0] - x[1];
        return (x[0] - 3) * (x[0] - 3) + (x[1] + 2) * (x[1] + 2);
    }
};

} // namespace

TEST(Solver, FindsTheLowestPointWithAndWithoutAConstraint)
{
    double free[] = {0, 0};
    EXPECT_TRUE(NearestPoint(0).Solve(free));
    EXPECT_NEAR(free[0], 3, 1e-4);
    EXPECT_NEAR(free[1], -2, 1e-4);

    double bound[] = {0, 0};
    NearestPoint(1).Solve(bound);
    EXPECT_NEAR(bound[0], 4.5, 1e-3);
    EXPECT_NEAR(bound[1], -0.5, 1e-3);
}

TEST(GuideWeights, GiveThePointItself)
{
    constexpr double corners[][2] = {{-1, -1}, {-1, 1}, {1, 1}, {1, -1}, {0, 0}};
    for (const double x : {-0.8, -0.25, 0.0, 0.55, 0.9})
        for (const double y : {-0.7, 0.0, 0.35}) {
            const std::array<double, 5> weights = guide_weights(x, y);
            double sum = 0, at_x = 0, at_y = 0;
            for (size_t k = 0; k < weights.size(); ++k) {
                sum += weights[k];
                at_x += weights[k] * corners[k][0];
                at_y += weights[k] * corners[k][1];
            }
            EXPECT_NEAR(sum, 1, 1e-3);
            EXPECT_NEAR(at_x, x, 1e-3);
            EXPECT_NEAR(at_y, y, 1e-3);
        }
    EXPECT_EQ(guide_weights(0, 0)[4], 1);
    EXPECT_NEAR(guide_weights(-1, 0.9)[1], 0.9569, 0.003);
}
