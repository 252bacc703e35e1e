#include "tavolin/effects/polynomial_roots.h"

#include <algorithm>
#include <cmath>
#include <numbers>

std::optional<PolynomialRoots<2>> solve_quadratic(double a, double b, double c)
{
    if (a == 0)
        return {};
    if (c == 0)
        return PolynomialRoots<2>{2, {0, -b / a}};
    const double square = b * b - 4 * a * c, middle = -b / (2 * a);
    const double distance = std::sqrt(std::abs(square)) / (2 * a);
    if (square < 0)
        return PolynomialRoots<2>{0, {std::complex(middle, distance), std::complex(middle, -distance)}};
    return PolynomialRoots<2>{2, {middle + distance, middle - distance}};
}

std::optional<PolynomialRoots<3>> solve_cubic(double a, double b, double c, double d)
{
    if (a == 0)
        return {};
    if (d == 0) {
        const auto others = *solve_quadratic(a, b, c);
        return PolynomialRoots<3>{others.real_count + 1, {0, others.values[0], others.values[1]}};
    }
    // x = y - shift leaves yyy + py + q.
    const double shift = b / a / 3;
    const double p = c / a - 3 * shift * shift, q = d / a + 2 * shift * shift * shift - c / a * shift;
    const double square = p * p * p / 27 + q * q / 4;
    if (square == 0) {
        const double root = cube_root(-q / 2);
        return PolynomialRoots<3>{2, {2 * root - shift, -root - shift, -root - shift}};
    }
    if (square > 0) {
        const double u = cube_root(std::sqrt(square) - q / 2), v = cube_root(-q / 2 - std::sqrt(square));
        const std::complex<double> pair(-(u + v) / 2 - shift, std::numbers::sqrt3 * (u - v) / 2);
        return PolynomialRoots<3>{1, {u + v - shift, pair, std::conj(pair)}};
    }
    const double radius = std::sqrt(-p / 3);
    const double angle = std::acos(std::clamp(q / (2 * p / 3 * radius), -1.0, 1.0)) / 3;
    const auto root = [&](int third) {
        return 2 * radius * std::cos(angle + third * 2 * std::numbers::pi / 3) - shift;
    };
    return PolynomialRoots<3>{3, {root(0), root(1), root(2)}};
}
