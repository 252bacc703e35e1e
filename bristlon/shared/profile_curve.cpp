#include "bristlon/shared/profile_curve.h"

#include <cmath>
#include <numbers>

namespace bristlon
{

double profile_curve(unsigned kind, double amount, double along)
{
    const double left = 1 - along, rest = 1 - amount;
    const double wave = std::sin(10 * std::numbers::pi * left);
    switch (kind) {
    case 1:
        return rest + amount * left * left;
    case 2:
        return rest + amount * (3 * left * left - 2 * left * left * left);
    case 3:
        return rest + amount * left;
    case 4:
        return rest + amount * (1 - along * along);
    case 8:
        return left < 0.25 ? rest + amount * (1 - (1 - 4 * left) * (1 - 4 * left)) : 1;
    case 9:
        return wave * (rest + amount * left);
    case 10:
        return wave;
    default:
        return 1;
    }
}

} // namespace bristlon
