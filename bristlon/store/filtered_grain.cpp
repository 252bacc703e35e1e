#include "bristlon/store/filtered_grain.h"

#include "bristlon/engine/buffers.h"
#include "bristlon/engine/paper.h"
#include "bristlon/engine/stroke_state.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/store/source_area.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace bristlon
{

namespace
{

constexpr double kernel_one = 16384;

struct StrokeKernel {
    float angle = -1;
    Fixed pressure = 0;
    DirectionalKernel weights{};
};

const DirectionalKernel& kernel_of_stroke()
{
    static StrokeKernel kernel;
    if (kernel.angle != stroke.angle || kernel.pressure != stroke.pressure)
        kernel = {stroke.angle, stroke.pressure,
                  build_directional_kernel(stroke.angle, float(stroke.pressure) / 65536)};
    return kernel.weights;
}

} // namespace

DirectionalKernel build_directional_kernel(float angle, float amount)
{
    std::array<double, 9> along;
    double sum = 0;
    for (int i = 0; i < 9; ++i) {
        along[size_t(i)] = (i / 3 - 1) * std::sin(double(angle)) + (i % 3 - 1) * std::cos(double(angle));
        sum += std::abs(along[size_t(i)]);
    }
    DirectionalKernel weights;
    for (size_t i = 0; i < weights.size(); ++i)
        weights[i] = round_to_short(amount * along[i] / sum * kernel_one);
    weights[4] = round_to_short((1 - double(amount)) * kernel_one);
    return weights;
}

void filter3x3(const DirectionalKernel& kernel, int rows, int columns, const uint8_t* in, uint8_t* out)
{
    for (int row = 1; row < rows - 1; ++row)
        for (int column = 1; column < columns - 1; ++column) {
            int32_t sum = 0;
            for (int i = 0; i < 9; ++i)
                sum += kernel[size_t(i)] * in[(row + i / 3 - 1) * columns + column + i % 3 - 1];
            *out++ = uint8_t(std::clamp(((sum + 2048) >> 14) + 128, 0, 255));
        }
}

bool filter_paper(const Rect& rect)
{
    const int rows = rect.bottom - rect.top + 2, columns = rect.right - rect.left + 2;
    const size_t size = size_t(rows) * size_t(columns);
    if (buffers.bordered_grain.size() < size || buffers.filtered_grain.size() < size_t(rows - 2) * size_t(columns - 2))
        return false;
    for (int row = 0; row < rows; ++row) {
        uint8_t* bordered = &buffers.bordered_grain[size_t(row) * size_t(columns)];
        const uint8_t* paper = paper_run(rect.left - 1, rect.top - 1 + row, columns, bordered);
        if (paper != bordered)
            std::memcpy(bordered, paper, size_t(columns));
    }
    filter3x3(kernel_of_stroke(), rows, columns, buffers.bordered_grain.data(), buffers.filtered_grain.data());
    filtered_paper = {buffers.filtered_grain.data(), columns - 2, rect};
    return true;
}

} // namespace bristlon
