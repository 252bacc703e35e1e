#include "tavolin/brushes/tilt_mapping.h"

#include "tavolin/engine/engine_state.h"

namespace
{

constexpr double per_right_angle = 0.636537237; // 1 / 1.571
constexpr double least_width = 0.01;
constexpr int last_sample = 90;

// From 0 to 1 around the middle of the transition.
double step_response(double tilt, double start, double finish)
{
    const double width = finish - start;
    const double low = start - 0.2 * width;
    const double high = finish + 0.2 * width;
    return 1 / (1 + std::exp(5 + 10 * (low - tilt) / (high - low)));
}

struct TiltTable {
    double start = -1;
    double finish = -1;
    std::array<double, last_sample + 1> responses{};

    void Follow(const BrushVariant& variant)
    {
        const double new_start = variant.transition_start;
        const double new_finish = variant.transition_finish;
        if (std::abs(start - new_start) <= 0.00001 && std::abs(finish - new_finish) <= 0.00001)
            return;
        start = new_start;
        finish = new_finish;
        for (int i = 0; i <= last_sample; ++i)
            responses[size_t(i)] = tilt_response(double(i) / last_sample, start, finish);
    }
};

} // namespace

double tilt_response(double tilt, double transition_start, double transition_finish)
{
    double start = transition_start * per_right_angle;
    double finish = transition_finish * per_right_angle;
    if (finish <= start) {
        if (finish > least_width)
            start = finish - least_width;
        else if (start < 1 - least_width)
            finish = start + least_width;
    }
    const double step = step_response(tilt, start, finish);

    // Wide transitions keep most of the straight line.
    if (start < 0.2 && finish > 0.8) {
        const double bend = 5 * (tilt >= (start + finish) / 2 ? 1 - finish : start);
        return (1 - bend) * tilt + bend * step;
    }
    if (start < 0.2 && tilt < finish)
        return (1 - 5 * start) * (0.97 / finish) * tilt + 5 * start * step;
    if (finish <= 0.8 || tilt <= start)
        return step;
    const double bend = 5 * (1 - finish);
    const double slope = 0.97 / (1 - start);
    return (1 - bend) * (1 - slope + slope * tilt) + bend * step;
}

double tilt_map(double tilt)
{
    static TiltTable table;
    table.Follow(current_variant());
    return table.responses[size_t(std::clamp(int(tilt * last_sample + 0.5), 0, last_sample))];
}
