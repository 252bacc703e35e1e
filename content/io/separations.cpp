// The press of the shipped separation tables: cyan, magenta and yellow that take away exactly what red, green and blue
// give.

#include <cstdint>

#include <algorithm>
#include <array>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <string_view>
#include <vector>

namespace
{

class record
{
public:
    explicit record(size_t size) : bytes_(size) {}

    void Short(size_t place, int value)
    {
        bytes_[place] = uint8_t(value >> 8);
        bytes_[place + 1] = uint8_t(value);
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
            bytes_[place + 4 + i] = uint8_t(mantissa >> (56 - 8 * i));
    }

    void Text(size_t place, std::string_view text) { std::ranges::copy(text, bytes_.begin() + ptrdiff_t(place)); }

    void Save(const std::filesystem::path& path) const
    {
        std::ofstream(path, std::ios::binary)
            .write(reinterpret_cast<const char*>(bytes_.data()), std::streamsize(bytes_.size()));
    }

private:
    std::vector<uint8_t> bytes_;
};

record make_parameters()
{
    constexpr size_t limits = 104, lattice_name = 350, curve = 1174, coverage = 2350;
    record parameters(4400);
    for (size_t ink = 0; ink < 4; ink++)
        parameters.Short(limits + 4 * ink + 2, 100);
    parameters.Text(lattice_name, "Standard");
    parameters.Short(curve, 2);
    parameters.Extended(curve + 26, 1);
    parameters.Extended(curve + 42 + 12, 1);
    for (int i = 0; i < 256; i++)
        parameters.Short(coverage + 2 * size_t(i), i * 32767 / 255);
    return parameters;
}

// Luminance and the place among the colours, of light in the standard space of screens.
std::array<double, 3> luminance_and_place(double red, double green, double blue)
{
    const double x = 0.4124564 * red + 0.3575761 * green + 0.1804375 * blue;
    const double y = 0.2126729 * red + 0.7151522 * green + 0.0721750 * blue;
    const double z = 0.0193339 * red + 0.1191920 * green + 0.9503041 * blue;
    const double sum = x + y + z;
    return sum == 0 ? std::array<double, 3>{} : std::array<double, 3>{y, x / sum, y / sum};
}

record make_lattice()
{
    constexpr size_t inks = 204, space = 780, nodes = 1436, colour_size = 36;
    constexpr int relative = 4, side = 2, full_ink = 4096;
    record lattice(1500);
    lattice.Short(0, relative);
    lattice.Short(2, side);
    const auto write_colour = [&](size_t place, double red, double green, double blue) {
        for (const double value : luminance_and_place(red, green, blue)) {
            lattice.Extended(place, value);
            place += 12;
        }
    };
    for (size_t mix = 0; mix < 8; mix++)
        write_colour(inks + mix * colour_size, !(mix & 1), !(mix & 2), !(mix & 4));
    write_colour(space, 1, 0, 0);
    write_colour(space + colour_size, 0, 1, 0);
    write_colour(space + 2 * colour_size, 0, 0, 1);
    write_colour(space + 3 * colour_size, 1, 1, 1);
    for (size_t node = 0; node < 8; node++)
        for (size_t ink = 0; ink < 3; ink++)
            lattice.Short(nodes + node * 8 + ink * 2, node >> (2 - ink) & 1 ? 0 : full_ink);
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
