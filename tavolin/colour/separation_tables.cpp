#include "tavolin/colour/separation_tables.h"

#include "bristlon/shared/fixed_math.h"

#include <algorithm>
#include <cmath>

// The records hold numbers with their high byte first, and others of 12 bytes: sign and exponent, a gap, and 64 bits
// with their first one written out.

namespace
{

constexpr size_t parameters_size = 4400;
constexpr size_t nodes_place = 1436;
constexpr int full_ink = 4096;
constexpr int full_coverage = 32767;

using Triple = std::array<double, 3>;
using Matrix = std::array<Triple, 3>;

int16_t short_at(std::span<const uint8_t> bytes, size_t place)
{
    return int16_t(bytes[place] << 8 | bytes[place + 1]);
}

double extended_at(std::span<const uint8_t> bytes, size_t place)
{
    constexpr int bias = 16383, mantissa_bits = 63;
    const int exponent = uint16_t(short_at(bytes, place)) & 0x7FFF;
    uint64_t mantissa = 0;
    for (size_t i = 0; i < 8; i++)
        mantissa = mantissa << 8 | bytes[place + 4 + i];
    const double value = std::ldexp(double(mantissa), exponent - bias - mantissa_bits);
    return bytes[place] & 0x80 ? -value : value;
}

Triple extended_triple(std::span<const uint8_t> bytes, size_t place)
{
    return {extended_at(bytes, place), extended_at(bytes, place + 12), extended_at(bytes, place + 24)};
}

Triple operator*(const Matrix& m, const Triple& v)
{
    Triple product;
    for (size_t i = 0; i < 3; i++)
        product[i] = m[i][0] * v[0] + m[i][1] * v[1] + m[i][2] * v[2];
    return product;
}

// From red, green and blue to X, Y and Z, where white has a certain luminance. The records are Y, x and y.
std::optional<Matrix> make_rgb_to_xyz(const Triple& red, const Triple& green, const Triple& blue, const Triple& white)
{
    const auto [luminance, xw, yw] = white;
    const double xr = red[1], yr = red[2], xg = green[1], yg = green[2], xb = blue[1], yb = blue[2];
    const double divisor = ((yb - yr) * xg + (yg - yb) * xr + (yr - yg) * xb) * yw;
    if (divisor == 0)
        return {};
    const double h = luminance / divisor;
    const Triple scales = {h * ((yg - yb) * xw - yw * (xg - xb) + yb * xg - yg * xb),
                           h * ((yb - yr) * xw - yw * (xb - xr) - yb * xr + yr * xb),
                           h * ((yr - yg) * xw - yw * (xr - xg) + yg * xr - yr * xg)};
    const double x[] = {xr, xg, xb}, y[] = {yr, yg, yb};
    Matrix m;
    for (size_t i = 0; i < 3; i++) {
        m[0][i] = x[i] * scales[i];
        m[1][i] = y[i] * scales[i];
        m[2][i] = (1 - x[i] - y[i]) * scales[i];
    }
    return m;
}

std::optional<Matrix> invert(const Matrix& m)
{
    constexpr double least_determinant = 0.0001;
    Matrix inverse;
    for (size_t i = 0; i < 3; i++)
        for (size_t j = 0; j < 3; j++) {
            const size_t a = (j + 1) % 3, b = (j + 2) % 3, c = (i + 1) % 3, d = (i + 2) % 3;
            inverse[i][j] = m[a][c] * m[b][d] - m[a][d] * m[b][c];
        }
    const double determinant = m[0][0] * inverse[0][0] + m[0][1] * inverse[1][0] + m[0][2] * inverse[2][0];
    if (std::abs(determinant) < least_determinant)
        return {};
    for (Triple& row : inverse)
        for (double& value : row)
            value /= determinant;
    return inverse;
}

// Into 0 to 1, keeping the hue.
void bring_into_gamut(Triple& rgb)
{
    const double before = std::ranges::max(rgb);
    const double lift = std::max(0.0, -std::ranges::min(rgb));
    for (double& value : rgb)
        value += lift;
    const double largest = std::ranges::max(rgb);
    const double limit = largest > 1 ? 1 : lift > 0 && before > 0 ? before : largest;
    if (largest > 0)
        for (double& value : rgb)
            value *= limit / largest;
}

// A smooth curve through evenly spaced points.
class ToneCurve
{
public:
    static constexpr int most_points = 21;

    explicit ToneCurve(std::span<const uint8_t> record)
        : m_start(extended_at(record, 2)), m_step(extended_at(record, 26))
    {
        const int count = short_at(record, 0);
        for (int i = 0; i < std::clamp(count, 0, most_points); i++)
            m_points.push_back(extended_at(record, 42 + size_t(i) * 12));
        m_is_sound = count >= 2 && count <= most_points && m_step != 0;
    }

    bool is_sound() const { return m_is_sound; }

    double At(double t) const
    {
        const double u = std::clamp((t - m_start) / m_step, -1e6, 1e6);
        const int k = int(u);
        const double s = u - k;
        const double a = Point(k - 1), b = Point(k), c = Point(k + 1), d = Point(k + 2);
        return s * (s * (s * ((d - a) * 0.16666667 + (b - c) * 0.5) + ((a + c) * 0.5 - b)) + (c - a) * 0.5) +
               (b * 0.66666667 + (a + c) * 0.16666667);
    }

private:
    double Point(int i) const
    {
        const int last = int(m_points.size()) - 1;
        if (i < 0)
            return m_points[0] + (m_points[1] - m_points[0]) * i;
        if (i > last)
            return m_points[size_t(last)] + (m_points[size_t(last)] - m_points[size_t(last) - 1]) * (i - last);
        return m_points[size_t(i)];
    }

    double m_start, m_step;
    std::vector<double> m_points;
    bool m_is_sound;
};

struct InkLimits {
    int least = 0, most = full_ink;
};

std::array<InkLimits, 4> read_limits(std::span<const uint8_t> parameters)
{
    constexpr size_t place = 104;
    std::array<InkLimits, 4> limits;
    for (size_t i = 0; i < 4; i++) {
        const int least = short_at(parameters, place + 4 * i), most = short_at(parameters, place + 4 * i + 2);
        if (least < 0 || most > 100 || least >= most)
            return {};
        limits[i] = {least * full_ink / 100, (most * full_ink + 50) / 100};
    }
    return limits;
}

int32_t between(int32_t from, int32_t to, int32_t fraction)
{
    return int16_t(from + ((to - from) * fraction >> 15));
}

} // namespace

std::unique_ptr<SeparationTables> SeparationTables::Build(std::span<const uint8_t> parameters,
                                                          std::span<const uint8_t> lattice)
{
    constexpr int four_inks = 0x8, separate_curves = 0x10;
    if (parameters.size() < parameters_size || lattice.size() < nodes_place)
        return nullptr;
    std::unique_ptr<SeparationTables> made(new SeparationTables);
    const int flags = short_at(parameters, 0);
    made->m_inks = flags & four_inks ? 4 : 3;
    made->m_separate_curves = flags & separate_curves;
    if (!made->ReadPrimaries(lattice) || !made->ReadLattice(parameters, lattice))
        return nullptr;
    made->ReadOutput(lattice);
    made->ReadCoverages(parameters);
    return made;
}

bool SeparationTables::ReadPrimaries(std::span<const uint8_t> lattice)
{
    constexpr int keep_brightest = 0x2, relative = 0x4;
    constexpr size_t inks_place = 204, space_place = 780, record_size = 36;
    const int flags = short_at(lattice, 0);
    const auto space = [&](size_t i) { return extended_triple(lattice, space_place + i * record_size); };
    const std::optional<Matrix> to_xyz = make_rgb_to_xyz(space(0), space(1), space(2), space(3));
    const std::optional<Matrix> to_rgb = to_xyz ? invert(*to_xyz) : std::nullopt;
    if (!to_rgb)
        return false;

    std::vector<Triple> printed(size_t(1) << m_inks);
    for (size_t i = 0; i < printed.size(); i++)
        printed[i] = extended_triple(lattice, inks_place + i * record_size);
    const auto by_luminance = [](const Triple& a, const Triple& b) { return a[0] < b[0]; };
    const auto brightest = size_t(std::ranges::max_element(printed, by_luminance) - printed.begin());
    const auto darkest = size_t(std::min_element(printed.begin() + 7, printed.end(), by_luminance) - printed.begin());
    const double most = printed[brightest][0], least = printed[darkest][0];
    if (most <= 0 || most == least)
        return false;

    const double white = (*to_xyz * Triple{1, 1, 1})[1];
    for (size_t i = 0; i < printed.size(); i++) {
        auto [luminance, x, y] = printed[i];
        luminance = flags & relative ? luminance * white / most : (luminance - least) * white / (most - least);
        if (luminance != 0 && y == 0)
            return false;
        Triple rgb = {};
        if (luminance != 0)
            rgb = *to_rgb * Triple{x * luminance / y, luminance, (1 - x - y) * luminance / y};
        if (flags & relative) {
            bring_into_gamut(rgb);
            if (i == brightest && !(flags & keep_brightest))
                rgb = {1, 1, 1};
            if (i == darkest)
                rgb = {0, 0, 0};
        }
        const auto store = [](double value) { return int16_t(std::clamp(value * full_ink, -32768.0, 32767.0)); };
        m_primaries[i] = {store(rgb[0]), store(rgb[1]), store(rgb[2])};
    }
    return true;
}

void SeparationTables::ReadOutput(std::span<const uint8_t> lattice)
{
    constexpr int has_gamma = 0x10;
    constexpr size_t gamma_place = 932;
    const double gamma = short_at(lattice, 0) & has_gamma ? extended_at(lattice, gamma_place) : 0;
    const auto exponent = gamma > 0 ? nearest_fixed(1 / gamma) : 0;
    for (int i = 0; i <= 1024; i++)
        m_output[size_t(i)] =
            uint8_t(exponent ? (int64_t(fixed_pow(i * 64, exponent)) * 255 + 0x8000) >> 16 : (128 + 255 * i) / 1024);
}

void SeparationTables::ReadCoverages(std::span<const uint8_t> parameters)
{
    constexpr size_t place = 2350, table_size = 512;
    for (size_t table = 0; table < (m_separate_curves ? size_t(m_inks) : 1); table++)
        for (size_t i = 0; i < 256; i++)
            m_coverages[table][i] = std::max<int16_t>(short_at(parameters, place + table * table_size + 2 * i), 0);
}

bool SeparationTables::ReadLattice(std::span<const uint8_t> parameters, std::span<const uint8_t> lattice)
{
    constexpr size_t curves_place = 1174, curve_size = 294, node_size = 8;
    constexpr int curve_steps = 512;
    m_grid = short_at(lattice, 2);
    const uint64_t count = m_grid < 2 ? 0 : uint64_t(m_grid) * uint64_t(m_grid) * uint64_t(m_grid);
    if (count == 0 || lattice.size() < nodes_place + count * node_size)
        return false;

    const std::array<InkLimits, 4> limits = read_limits(parameters);
    std::array<std::array<int16_t, curve_steps + 1>, 4> curves = {};
    for (size_t ink = 0; ink < size_t(m_inks); ink++) {
        const ToneCurve curve(
            parameters.subspan(curves_place + (m_separate_curves ? ink : 0) * curve_size, curve_size));
        if (!curve.is_sound())
            return false;
        for (int i = 0; i <= curve_steps; i++) {
            const double amount = std::clamp(curve.At(double(i) / curve_steps) * curve_steps + 0.5, -1e6, 1e6);
            curves[ink][size_t(i)] = int16_t(std::clamp(int(amount) * 8, limits[ink].least, limits[ink].most));
        }
    }
    m_nodes.resize(count);
    for (size_t node = 0; node < count; node++)
        for (size_t ink = 0; ink < 4; ink++) {
            const int amount = short_at(lattice, nodes_place + node * node_size + ink * 2);
            m_nodes[node][ink] = curves[ink][size_t(std::clamp((amount + 4) >> 3, 0, curve_steps))];
        }

    const double cells = (m_grid - 1 - 0.001) / 255; // so that full light lies within the last cell
    for (int i = 0; i < 256; i++) {
        m_cells[size_t(i)] = int(cells * i);
        m_fractions[size_t(i)] = int16_t((cells * i - int(cells * i)) * 32768);
    }
    return true;
}

uint32_t SeparationTables::ToInks(uint32_t colour) const
{
    const size_t red = colour >> 16 & 0xFF, green = colour >> 8 & 0xFF, blue = colour & 0xFF;
    const size_t row = size_t(m_grid), plane = row * row;
    const auto* node = &m_nodes[size_t(m_cells[red]) * plane + size_t(m_cells[green]) * row + size_t(m_cells[blue])];
    const int across_red = m_fractions[red], across_green = m_fractions[green], across_blue = m_fractions[blue];
    uint32_t packed = 0;
    for (size_t ink = 0; ink < size_t(m_inks); ink++) {
        const auto along_red = [&](size_t from) {
            return between(node[from][ink], node[from + plane][ink], across_red);
        };
        const int32_t near = between(along_red(0), along_red(row), across_green);
        const int32_t far = between(along_red(1), along_red(row + 1), across_green);
        const int32_t amount = between(near, far, across_blue);
        packed |= uint32_t(amount < 0 ? 0 : amount < full_ink ? amount >> 4 : 255) << (24 - 8 * int(ink));
    }
    return packed;
}

uint32_t SeparationTables::ToColour(uint32_t inks) const
{
    const bool reversed = m_inks == 3 && m_separate_curves; // then cyan and yellow share each other's tables
    const auto coverage = [&](size_t ink) -> int {
        const size_t table = !m_separate_curves ? 0 : reversed && ink < 3 ? 2 - ink : ink;
        return m_coverages[table][inks >> (24 - 8 * int(ink)) & 0xFF];
    };

    // How much of the paper every combination of inks covers.
    std::array<int32_t, 16> weights = {full_coverage};
    for (const size_t ink : {size_t(2), size_t(1), size_t(0), size_t(3)}) {
        if (int(ink) >= m_inks)
            continue;
        const int covered = coverage(ink);
        for (size_t i = 0; i < weights.size(); i++) {
            if (i >> ink & 1 || weights[i] == 0)
                continue;
            const int32_t with = i == 0 && ink == 2         ? covered
                                 : covered == full_coverage ? weights[i]
                                                            : weights[i] * covered >> 15;
            weights[i | size_t(1) << ink] = with;
            weights[i] -= with;
        }
    }

    int32_t red = 0, green = 0, blue = 0;
    for (size_t i = 0; i < weights.size(); i++) {
        red += weights[i] * m_primaries[i].red >> 15;
        green += weights[i] * m_primaries[i].green >> 15;
        blue += weights[i] * m_primaries[i].blue >> 15;
    }
    const auto shown = [this](int32_t sum) -> uint32_t {
        return m_output[size_t(std::clamp((sum + 2) >> 2, 0, int(m_output.size()) - 1))];
    };
    return shown(red) << 16 | shown(green) << 8 | shown(blue);
}
