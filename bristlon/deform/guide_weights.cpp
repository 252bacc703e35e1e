#include "bristlon/deform/tip.h"

#include <algorithm>

namespace bristlon
{

namespace
{

constexpr int guides = 5, half = 10, cells = 2 * half;
constexpr double corners[guides][2] = {{-1, -1}, {-1, 1}, {1, 1}, {1, -1}, {0, 0}};

using Weights = std::array<double, guides>;

// Weights that give the point itself, as small as can be for far guides.
Weights weights_for(double x, double y)
{
    // w = c (1, px, py) / distance^2, with the three factors c from the three conditions.
    double nearness[guides], system[3][4] = {};
    for (int k = 0; k < guides; ++k) {
        const double dx = corners[k][0] - x, dy = corners[k][1] - y;
        constexpr double smallest = 1e-9;
        nearness[k] = 1 / std::max(dx * dx + dy * dy, smallest);
        const double p[3] = {1, corners[k][0], corners[k][1]};
        for (int row = 0; row < 3; ++row)
            for (int column = 0; column < 3; ++column)
                system[row][column] += nearness[k] * p[row] * p[column];
    }
    system[0][3] = 1;
    system[1][3] = x;
    system[2][3] = y;
    for (int column = 0; column < 3; ++column)
        for (int row = 0; row < 3; ++row) {
            const double factor = row == column ? 0 : system[row][column] / system[column][column];
            for (int i = column; i < 4; ++i)
                system[row][i] -= factor * system[column][i];
        }
    Weights weights;
    for (int k = 0; k < guides; ++k)
        weights[size_t(k)] = nearness[k] * (system[0][3] / system[0][0] + corners[k][0] * system[1][3] / system[1][1] +
                                            corners[k][1] * system[2][3] / system[2][2]);
    return weights;
}

struct WeightTable {
    WeightTable()
    {
        for (int i = 0; i < cells; ++i)
            for (int j = 0; j < cells; ++j)
                cell[i][j] = weights_for(double(i) / half - 1, double(j) / half - 1);
        cell[0][0] = {0.9972, 0.0014, 0.0005, -0.0003, 0.0012};
        cell[0][half] = {0.4642, 0.4642, -0.0358, -0.0358, 0.1433};
        cell[half][half] = {0, 0, 0, 0, 1};
    }

    Weights cell[cells][cells];
};

} // namespace

std::array<double, 5> guide_weights(double x, double y)
{
    static const WeightTable table;
    const auto place = [](double value) { return std::clamp(half * (value + 1), 0.0, cells - 1.0); };
    const double across = place(x), down = place(y);
    const int i = int(across), j = int(down), next_i = std::min(i + 1, cells - 1), next_j = std::min(j + 1, cells - 1);
    const double u = across - i, v = down - j;
    Weights weights;
    for (size_t k = 0; k < guides; ++k)
        weights[k] = (1 - u) * ((1 - v) * table.cell[i][j][k] + v * table.cell[i][next_j][k]) +
                     u * ((1 - v) * table.cell[next_i][j][k] + v * table.cell[next_i][next_j][k]);
    return weights;
}

} // namespace bristlon
