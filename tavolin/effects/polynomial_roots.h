#pragma once

#include <array>
#include <complex>
#include <optional>

// Where polynomials are 0.

inline double cube_root(double x) // of any number
{
    return std::cbrt(x);
}

// The number of real roots, which come first, then pairs of complex ones. Where roots fall together in one place of a
// cubic curve they count once. Nothing: the leading factor is 0.
template <size_t degree>
struct PolynomialRoots {
    int real_count = 0;
    std::array<std::complex<double>, degree> values = {};
};

std::optional<PolynomialRoots<2>> solve_quadratic(double a, double b, double c);       // axx + bx + c
std::optional<PolynomialRoots<3>> solve_cubic(double a, double b, double c, double d); // axxx + bxx + cx + d
