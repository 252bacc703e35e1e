#include "tavolin/selection/wand_colours.h"

#include <algorithm>
#include <array>

namespace
{

struct Axis {
    int count;  // cells
    int stride; // to the next one
};
constexpr Axis red = {64, 1}, blue = {32, 64}, green = {64, 64 * 32};
constexpr std::array axes = {red, green, blue};

constexpr int cell_of(uint32_t rgb)
{
    return int(rgb >> 18 & 63) * red.stride + int(rgb >> 10 & 63) * green.stride + int(rgb >> 3 & 31) * blue.stride;
}

// Calls with the first cell of every line along an axis.
template <class Visit>
void for_each_line(const Axis& axis, int cells, const Visit& visit)
{
    for (int cell = 0; cell < cells; ++cell)
        if (cell / axis.stride % axis.count == 0)
            visit(cell);
}

// Every cell takes the greatest value within a distance.
void spread(std::vector<uint8_t>& values, const Axis& axis, int distance)
{
    if (distance < 1)
        return;
    std::vector<uint8_t> line(size_t(axis.count));
    for_each_line(axis, int(values.size()), [&](int first) {
        for (int i = 0; i < axis.count; ++i)
            line[size_t(i)] = values[size_t(first + i * axis.stride)];
        if (std::ranges::all_of(line, [](uint8_t value) { return value == 0; }))
            return;
        for (int i = 0; i < axis.count; ++i) {
            const auto from = line.begin() + std::max(i - distance, 0);
            const auto end = line.begin() + std::min(i + distance + 1, axis.count);
            values[size_t(first + i * axis.stride)] = *std::max_element(from, end);
        }
    });
}

void fall_off(std::vector<uint8_t>& values, const Axis& axis, int loss)
{
    for_each_line(axis, int(values.size()), [&](int first) {
        const auto at = [&](int i) -> uint8_t& { return values[size_t(first + i * axis.stride)]; };
        for (int i = 1; i < axis.count; ++i)
            at(i) = std::max<uint8_t>(at(i), uint8_t(std::max(at(i - 1) - loss, 0)));
        for (int i = axis.count - 2; i >= 0; --i)
            at(i) = std::max<uint8_t>(at(i), uint8_t(std::max(at(i + 1) - loss, 0)));
    });
}

int mixed(int a, int b, int weight)
{
    return a * (256 - weight) + b * weight;
}

} // namespace

void WandColours::Add(uint32_t rgb)
{
    m_clicked.set(size_t(cell_of(rgb)));
}

void WandColours::Grow(int tolerance, int feather)
{
    m_membership.assign(cells, 0);
    for (size_t cell = 0; cell < cells; ++cell)
        if (m_clicked[cell])
            m_membership[cell] = 255;
    const int distance = tolerance / 4; // in cells of four levels
    for (const Axis& axis : axes)
        spread(m_membership, axis, distance * axis.count / 64);
    m_soft = feather > 0;
    if (m_soft)
        for (const Axis& axis : axes)
            fall_off(m_membership, axis, 255 - feather);
}

uint8_t WandColours::Membership(uint32_t rgb) const
{
    const int cell = cell_of(rgb);
    if (!m_soft)
        return m_membership[size_t(cell)];
    const auto step = [cell](const Axis& axis) {
        return cell / axis.stride % axis.count + 1 < axis.count ? axis.stride : 0;
    };
    const int to_red = step(red), to_blue = step(blue), to_green = step(green);
    const int red_part = int(rgb >> 16 & 3) * 64, green_part = int(rgb >> 8 & 3) * 64, blue_part = int(rgb & 7) * 32;
    const auto along_red = [&](int from) {
        return mixed(m_membership[size_t(from)], m_membership[size_t(from + to_red)], red_part) >> 8;
    };
    const auto along_blue = [&](int from) { return mixed(along_red(from), along_red(from + to_blue), blue_part) >> 8; };
    return uint8_t((mixed(along_blue(cell), along_blue(cell + to_green), green_part) + 128) >> 8);
}
