// The shipped papers: grey textures that tile without seams. Pencils, pastels and washes leave more on high values,
// chalk and charcoal begin at the low ones, so a paper has to look like itself both ways.

#include "tavolin/engine/paper_texture.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <functional>
#include <random>
#include <string>

namespace
{

constexpr int side = 384;

using Surface = std::vector<float>; // side x side heights

int wrapped(int at)
{
    return (at % side + side) % side;
}

Surface white_noise(uint32_t seed)
{
    std::mt19937 random(seed);
    std::normal_distribution<float> height;
    Surface surface(size_t(side) * side);
    for (float& value : surface)
        value = height(random);
    return surface;
}

// Smooths along rows and columns by Gauss curves of their own widths.
Surface smoothed(const Surface& from, double across, double down)
{
    const auto pass = [](const Surface& source, double width, bool horizontal) {
        if (width <= 0)
            return source;
        const int reach = int(std::ceil(3 * width));
        std::vector<float> weights;
        for (int i = -reach; i <= reach; ++i)
            weights.push_back(float(std::exp(-i * i / (2 * width * width))));
        Surface result(source.size());
        for (int v = 0; v < side; ++v) {
            for (int h = 0; h < side; ++h) {
                float sum = 0;
                for (int i = -reach; i <= reach; ++i) {
                    const int row = horizontal ? v : wrapped(v + i);
                    const int column = horizontal ? wrapped(h + i) : h;
                    sum += weights[size_t(i + reach)] * source[size_t(row) * side + size_t(column)];
                }
                result[size_t(v) * side + size_t(h)] = sum;
            }
        }
        return result;
    };
    return pass(pass(from, across, true), down, false);
}

Surface normalised(Surface surface)
{
    double sum = 0;
    double squares = 0;
    for (const float value : surface) {
        sum += value;
        squares += double(value) * value;
    }
    const double mean = sum / double(surface.size());
    const double deviation = std::sqrt(squares / double(surface.size()) - mean * mean);
    for (float& value : surface)
        value = float((value - mean) / deviation);
    return surface;
}

// Bumps of one size, in pixels.
Surface bumps(uint32_t seed, double size)
{
    return normalised(smoothed(white_noise(seed), size / 2, size / 2));
}

Surface fibres(uint32_t seed, double across, double down)
{
    return normalised(smoothed(white_noise(seed), across, down));
}

Surface from_function(const std::function<double(int h, int v)>& height)
{
    Surface surface(size_t(side) * side);
    for (int v = 0; v < side; ++v) {
        for (int h = 0; h < side; ++h)
            surface[size_t(v) * side + size_t(h)] = float(height(h, v));
    }
    return normalised(std::move(surface));
}

Surface sum(std::initializer_list<std::pair<double, Surface>> parts)
{
    Surface result(size_t(side) * side, 0);
    for (const auto& [weight, part] : parts) {
        for (size_t i = 0; i < result.size(); ++i)
            result[i] += float(weight * part[i]);
    }
    return normalised(std::move(result));
}

// Threads over and under each other, about `width` pixels wide: the upright ones stand out, the level ones lie lower.
// None is quite straight or as strong as its neighbours.
Surface weave(uint32_t seed, double width)
{
    const Surface sway_across = bumps(seed, 24), sway_down = bumps(seed + 1, 24);
    const int threads = int(std::lround(side / width));
    std::mt19937 random(seed);
    std::uniform_real_distribution<double> strength(0.35, 1.3);
    std::vector<double> upright_strength(size_t(threads), 0), level_strength(size_t(threads), 0);
    std::ranges::generate(upright_strength, [&] { return strength(random); });
    std::ranges::generate(level_strength, [&] { return strength(random); });
    return from_function([&](int h, int v) {
        const size_t at = size_t(v) * side + size_t(h);
        const double across = (h + 0.5) / width + 0.14 * sway_across[at],
                     down = (v + 0.5) / width + 0.14 * sway_down[at];
        const int column = int(std::floor(across)), row = int(std::floor(down));
        const bool upright = (column + row) % 2 == 0;
        const double beside = std::sin(std::acos(-1.0) * (upright ? across - column : down - row));
        const double along = std::sin(std::acos(-1.0) * (upright ? down - row : across - column));
        const double bulge = std::pow(beside, 1.2) * std::pow(along, 0.3);
        return upright ? bulge * upright_strength[size_t((column + threads) % threads)]
                       : -bulge * level_strength[size_t((row + threads) % threads)];
    });
}

double distance_on_torus(double dh, double dv)
{
    const auto shortest = [](double d) { return d - side * std::round(d / side); };
    return std::hypot(shortest(dh), shortest(dv));
}

// Bumps of one size with narrow valleys between them, as felt presses them into wet paper.
Surface pebbles(uint32_t seed, int size)
{
    const int cells = side / size;
    const double cell = double(side) / cells;
    std::mt19937 random(seed);
    std::uniform_real_distribution<double> place(0, cell);
    std::vector<std::pair<double, double>> centres;
    for (int i = 0; i < cells * cells; ++i) {
        const double down = place(random), across = place(random); // in this order with every compiler
        centres.emplace_back(i % cells * cell + across, i / cells * cell + down);
    }
    const Surface surface = from_function([&](int h, int v) {
        double nearest = side, second = side;
        const int column = int(h / cell), row = int(v / cell);
        for (int i = -2; i <= 2; ++i) {
            for (int j = -2; j <= 2; ++j) {
                const auto& [x, y] = centres[size_t((row + i + cells) % cells * cells + (column + j + cells) % cells)];
                const double distance = distance_on_torus(h - x, v - y);
                second = std::min(second, std::max(nearest, distance));
                nearest = std::min(nearest, distance);
            }
        }
        return (second - nearest) / cell;
    });
    return normalised(smoothed(surface, 1.2, 1.2));
}

// Long curved fibres that lie on each other, at most `spread` of half a turn from level.
Surface strands(uint32_t seed, int count, int length, double spread)
{
    std::mt19937 random(seed);
    std::uniform_real_distribution<double> place(0, side), either_way(-1, 1);
    Surface surface(size_t(side) * side, 0);
    for (int i = 0; i < count; ++i) {
        double x = place(random), y = place(random);
        double angle = either_way(random) * spread * std::acos(-1.0) / 2, bend = 0;
        const float height = float(1 + either_way(random) / 2);
        for (int step = 0; step < 2 * length; ++step) {
            float& at = surface[size_t(wrapped(int(std::floor(y)))) * side + size_t(wrapped(int(std::floor(x))))];
            at = std::max(at, height);
            bend = 0.97 * bend + 0.004 * either_way(random);
            angle += bend;
            x += std::cos(angle) / 2;
            y += std::sin(angle) / 2;
        }
    }
    return normalised(smoothed(surface, 0.7, 0.7));
}

struct Paper {
    const char* name;
    Surface surface;
    double contrast; // grey levels for one deviation
    double skew;     // above 0: low tops and deep pits, below: high peaks
};

std::vector<Paper> shipped_papers()
{
    const double turn = 2 * std::acos(-1.0);
    return {
        {"Basic Paper", sum({{1, bumps(1, 1.3)}, {0.45, bumps(2, 3)}, {0.25, bumps(3, 9)}}), 50, 0},
        {"Hot Pressed", sum({{1, bumps(4, 1.6)}, {0.5, bumps(5, 4)}}), 24, 0.3},
        {"Cold Pressed", sum({{1, bumps(6, 4.5)}, {0.7, pebbles(7, 9)}, {0.5, bumps(8, 1.8)}}), 46, 0.05},
        {"Rough Watercolor",
         sum({{1, bumps(9, 7)}, {0.7, pebbles(10, 13)}, {0.7, bumps(11, 3)}, {0.3, bumps(32, 1.4)}}), 54, 0.05},
        {"Charcoal Laid",
         sum({{1, from_function([=](int h, int) { return std::sin(turn * h / 6); })},
              {0.4, from_function([=](int, int v) { return std::exp(-std::pow(std::sin(turn * v / 192) * 16, 2)); })},
              {0.9, fibres(12, 0.8, 5)},
              {0.6, bumps(13, 2)}}),
         42, 0},
        {"Pastel Grain", sum({{1, bumps(14, 1.3)}, {0.8, bumps(15, 3.2)}, {0.7, bumps(16, 8)}}), 54, -0.1},
        {"Fine Sand", sum({{1, bumps(17, 1.4)}, {0.25, bumps(18, 9)}}), 50, -0.25},
        {"Artist Canvas",
         sum({{1, weave(35, 6)}, {0.5, fibres(19, 10, 1.3)}, {0.5, fibres(20, 1.3, 10)}, {0.25, bumps(39, 2)}}), 46, 0},
        {"Linen", sum({{0.6, weave(37, 4)}, {0.9, fibres(21, 14, 0.9)}, {0.9, fibres(22, 0.9, 14)}}), 44, 0},
        {"Bristol", sum({{1, bumps(23, 1)}, {0.6, bumps(24, 20)}}), 14, 0.2},
        {"Kraft Fibre",
         sum({{1, strands(25, 900, 40, 0.25)},
              {-1, strands(33, 900, 40, 0.25)},
              {0.6, bumps(26, 2)},
              {0.3, bumps(27, 6)}}),
         42, 0},
        {"Washi",
         sum({{1, strands(28, 260, 130, 1)}, {-1, strands(34, 260, 130, 1)}, {0.6, bumps(30, 2)}, {0.4, bumps(31, 7)}}),
         40, 0},
    };
}

PaperTexture to_texture(const Paper& paper)
{
    PaperTexture texture = {side, side, false, {}};
    for (const float height : paper.surface) {
        const double bent = height * (height > 0 ? 1 - paper.skew : 1 + paper.skew);
        texture.pixels.push_back(uint8_t(std::clamp(std::lround(128 + paper.contrast * bent), 0L, 255L)));
    }
    return texture;
}

} // namespace

int main(int, char** arguments)
{
    const std::filesystem::path folder = arguments[1];
    std::ofstream records(folder / "papers.xml");
    records << "<resources file=\"Papers.papers\">\n";
    int id = 128;
    for (const Paper& paper : shipped_papers()) {
        const std::string file = "paper" + std::to_string(id) + ".bin";
        const std::vector<uint8_t> block = write_paper_texture(to_texture(paper));
        std::ofstream(folder / file, std::ios::binary)
            .write(reinterpret_cast<const char*>(block.data()), std::streamsize(block.size()));
        records << "<data type=\"QWPG\" id=\"" << id++ << "\" name=\"" << paper.name << "\" file=\"" << file
                << "\"/>\n";
    }
    records << "</resources>\n";
    return records.flush() ? 0 : 1;
}
