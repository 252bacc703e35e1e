#include "tavolin/effects/polynomial_roots.h"

#include <gtest/gtest.h>

#include <vector>

TEST(PolynomialRoots, SolveTheirPolynomials)
{
    struct Case {
        std::array<double, 4> factors;
        int real_count;
    };
    for (const auto& [factors, real_count] :
         {Case{{2, -3, 0, 0.5}, 3}, Case{{1, 0, 0, -8}, 1}, Case{{1, -6, 11, -6}, 3}, Case{{1, 0, 1, 0}, 1},
          Case{{1, 0, -3, 2}, 2}, Case{{-3, 2, 7, 0}, 3}, Case{{0, 1, 0, 1}, 0}, Case{{0, 2, -8, 0}, 2},
          Case{{0, -1, 1, 6}, 2}}) {
        const auto [a, b, c, d] = factors;
        std::vector<std::complex<double>> roots;
        int count = 0;
        if (const auto cubic = solve_cubic(a, b, c, d)) {
            roots.assign(cubic->values.begin(), cubic->values.end());
            count = cubic->real_count;
        } else {
            const auto quadratic = *solve_quadratic(b, c, d);
            roots.assign(quadratic.values.begin(), quadratic.values.end());
            count = quadratic.real_count;
        }
        EXPECT_EQ(count, real_count) << b << ' ' << d;
        for (const std::complex<double>& x : roots)
            EXPECT_NEAR(std::abs(((a * x + b) * x + c) * x + d), 0, 1e-9);
    }
    EXPECT_FALSE(solve_quadratic(0, 1, 1));
    EXPECT_EQ(cube_root(-8), -2);
}
