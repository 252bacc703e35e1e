// The shipped separation tables: what the press that the program knows makes of colours, and which inks make a colour.

#include "platform/colour/press.h"
#include "tavolin/colour/separation_tables.h"

#include <cstdint>

#include <algorithm>
#include <array>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <span>
#include <string_view>
#include <vector>

namespace
{

class Record
{
public:
    explicit Record(size_t size) : m_bytes(size) {}

    void Short(size_t place, int value)
    {
        m_bytes[place] = uint8_t(value >> 8);
        m_bytes[place + 1] = uint8_t(value);
    }

    // Sign and exponent, a gap, and 64 bits with their first one written out.
    void Extended(size_t place, double value)
    {
        if (value == 0)
            return;
        int exponent = 0;
        const auto mantissa = uint64_t(std::ldexp(std::frexp(value, &exponent), 64));
        Short(place, exponent - 1 + 16383);
        for (size_t i = 0; i < 8; i++)
            m_bytes[place + 4 + i] = uint8_t(mantissa >> (56 - 8 * i));
    }

    void Text(size_t place, std::string_view text) { std::ranges::copy(text, m_bytes.begin() + ptrdiff_t(place)); }

    std::span<const uint8_t> Bytes() const { return m_bytes; }

    void Save(const std::filesystem::path& path) const
    {
        std::ofstream(path, std::ios::binary)
            .write(reinterpret_cast<const char*>(m_bytes.data()), std::streamsize(m_bytes.size()));
    }

private:
    std::vector<uint8_t> m_bytes;
};

using Amounts = std::array<double, 4>; // cyan, magenta, yellow, black; 0 to 1

// How much of the paper 255 amounts of an ink seem to cover: dots grow in print, and light that enters beside them is
// lost below them.
std::array<double, 256> coverages_of(size_t ink)
{
    Amounts full = {};
    full[ink] = 1;
    std::array<double, 256> coverages;
    for (size_t i = 0; i < coverages.size(); i++) {
        Amounts some = {};
        some[ink] = double(i) / 255;
        coverages[i] = (1 - press_luminance(some)) / (1 - press_luminance(full));
    }
    return coverages;
}

const std::array<std::array<double, 256>, 4> coverages = {coverages_of(0), coverages_of(1), coverages_of(2),
                                                          coverages_of(3)};

double coverage(size_t ink, double amount)
{
    const auto below = std::min(size_t(amount * 255), size_t(254));
    return std::lerp(coverages[ink][below], coverages[ink][below + 1], amount * 255 - double(below));
}

Record make_parameters()
{
    constexpr int four_inks = 8, curves_of_their_own = 16;
    constexpr size_t limits = 104, lattice_name = 350, curves = 1174, curve_size = 294, coverage_tables = 2350,
                     coverage_size = 512;
    Record parameters(4400);
    parameters.Short(0, four_inks | curves_of_their_own);
    parameters.Text(lattice_name, "Standard");
    for (size_t ink = 0; ink < 4; ink++) {
        parameters.Short(limits + 4 * ink + 2, 100);
        const size_t curve = curves + ink * curve_size;
        parameters.Short(curve, 2);
        parameters.Extended(curve + 26, 1);
        parameters.Extended(curve + 42 + 12, 1);
        for (size_t i = 0; i < 256; i++)
            parameters.Short(coverage_tables + ink * coverage_size + 2 * i,
                             int(std::lround(coverages[ink][i] * 32767)));
    }
    return parameters;
}

constexpr double gamma_of_screens = 2.2;

using Triple = std::array<double, 3>;

// Luminance and the place among the colours.
Triple luminance_and_place(const Triple& xyz)
{
    const double sum = xyz[0] + xyz[1] + xyz[2];
    return sum == 0 ? Triple{} : Triple{xyz[1], xyz[0] / sum, xyz[1] / sum};
}

constexpr Triple paper = {0.96422, 1, 0.82521}; // X, Y and Z

Triple xyz_of_lab(const Triple& lab)
{
    const double middle = (lab[0] + 16) / 116;
    const Triple roots = {middle + lab[1] / 500, middle, middle - lab[2] / 200};
    Triple xyz;
    for (size_t i = 0; i < 3; i++)
        xyz[i] = paper[i] * (roots[i] > 6.0 / 29 ? std::pow(roots[i], 3) : (roots[i] - 4.0 / 29) * 108 / 841);
    return xyz;
}

// The light of screens, seen beside white paper; X, Y and Z of red, green and blue
constexpr std::array<Triple, 3> lights = {
    {{0.43607, 0.22249, 0.01393}, {0.38515, 0.71687, 0.09708}, {0.14307, 0.06061, 0.71410}}};

Triple light_of(const Triple& xyz)
{
    const auto volume = [](const Triple& a, const Triple& b, const Triple& c) {
        return a[0] * (b[1] * c[2] - b[2] * c[1]) + a[1] * (b[2] * c[0] - b[0] * c[2]) +
               a[2] * (b[0] * c[1] - b[1] * c[0]);
    };
    const double whole = volume(lights[0], lights[1], lights[2]);
    return {volume(xyz, lights[1], lights[2]) / whole, volume(lights[0], xyz, lights[2]) / whole,
            volume(lights[0], lights[1], xyz) / whole};
}

// --- Inks of a colour

// What the tables make of inks, as light.
class Press
{
public:
    Press()
    {
        const double darkest = xyz_of_lab(press_overprint(15))[1];
        for (size_t mix = 0; mix < m_solids.size(); mix++) {
            const Triple xyz = xyz_of_lab(press_overprint(mix));
            m_solids[mix] = light_of(xyz);
            for (double& light : m_solids[mix])
                light *= (xyz[1] - darkest) / (1 - darkest) / xyz[1];
        }
    }

    Triple Print(const Amounts& inks) const
    {
        Amounts covered;
        for (size_t ink = 0; ink < 4; ink++)
            covered[ink] = coverage(ink, inks[ink]);
        Triple light = {};
        for (size_t mix = 0; mix < m_solids.size(); mix++) {
            double share = 1;
            for (size_t ink = 0; ink < 4; ink++)
                share *= mix >> ink & 1 ? covered[ink] : 1 - covered[ink];
            for (size_t i = 0; i < 3; i++)
                light[i] += share * m_solids[mix][i];
        }
        return light;
    }

    // How far what is printed looks from a colour, whose parts are 0 to 1 as on a screen.
    double Miss(const Amounts& inks, const Triple& wanted) const
    {
        const Triple light = Print(inks);
        double sum = 0;
        for (size_t i = 0; i < 3; i++) {
            const double error = std::pow(std::max(light[i], 0.0), 1 / gamma_of_screens) - wanted[i];
            sum += error * error;
        }
        return sum;
    }

    // Black takes the place of much of what the other inks have in common, and of all in the darkest colours.
    Amounts Match(const Triple& wanted) const
    {
        constexpr double first_black = 0.2;
        const double brightest = std::ranges::max(wanted), darkness = 1 - brightest;
        const double most_dark = m_solids[7][1], light = std::pow(brightest, gamma_of_screens);
        const double black = std::max(std::pow(std::max(darkness - first_black, 0.0) / (1 - first_black), 1.6),
                                      1 - 0.5 * light / most_dark);
        Amounts inks = {0.5, 0.5, 0.5, std::clamp(black, 0.0, 1.0)};
        if (brightest == 0)
            return {1, 1, 1, 1};
        Search(wanted, inks);
        return inks;
    }

private:
    // One ink after the other, and all three at once, in ever smaller steps.
    void Search(const Triple& wanted, Amounts& inks) const
    {
        constexpr double least_step = 1e-5;
        double error = Miss(inks, wanted);
        for (double step = 0.25; step > least_step;) {
            bool closer = false;
            for (int way = 0; way < 27; way++) {
                Amounts tried = inks;
                for (int ink = 0, rest = way; ink < 3; ink++, rest /= 3)
                    tried[size_t(ink)] = std::clamp(tried[size_t(ink)] + (rest % 3 - 1) * step, 0.0, 1.0);
                if (const double found = Miss(tried, wanted); found < error) {
                    error = found;
                    inks = tried;
                    closer = true;
                }
            }
            if (!closer)
                step /= 2;
        }
    }

    std::array<Triple, 16> m_solids;
};

constexpr int side = 17;

Record make_lattice()
{
    constexpr size_t inks = 204, space = 780, gamma_place = 932, nodes = 1436, colour_size = 36, node_size = 8;
    constexpr int has_gamma = 16;
    Record lattice(nodes + node_size * side * side * side);
    lattice.Short(0, has_gamma);
    lattice.Short(2, side);
    lattice.Extended(gamma_place, gamma_of_screens);
    const auto write_colour = [&](size_t place, const Triple& xyz) {
        for (const double value : luminance_and_place(xyz)) {
            lattice.Extended(place, value);
            place += 12;
        }
    };
    for (size_t mix = 0; mix < 16; mix++)
        write_colour(inks + mix * colour_size, xyz_of_lab(press_overprint(mix)));
    for (size_t i = 0; i < 3; i++)
        write_colour(space + i * colour_size, lights[i]);
    write_colour(space + 3 * colour_size, paper);

    const Press standard;
    for (int node = 0; node < side * side * side; node++) {
        const Triple colour = {double(node / side / side) / (side - 1), double(node / side % side) / (side - 1),
                               double(node % side) / (side - 1)};
        const Amounts found = standard.Match(colour);
        for (size_t ink = 0; ink < 4; ink++) // 255 steps of 16, each met in its middle
            lattice.Short(nodes + size_t(node) * node_size + ink * 2, int(std::lround(found[ink] * 4080)) + 8);
    }
    return lattice;
}

} // namespace

int main(int, char** arguments)
{
    const std::filesystem::path folder = arguments[1];
    make_parameters().Save(folder / "separation-parameters.bin");
    make_lattice().Save(folder / "separation-lattice.bin");
    std::ofstream list(folder / "separations.xml");
    list << R"(<resources file="Separations.rsr">
  <data type="QWEP" id="128" name="Standard" file="separation-parameters.bin"/>
  <data type="QWMX" id="128" name="Standard" file="separation-lattice.bin"/>
</resources>
)";
    return list.flush() ? 0 : 1;
}
