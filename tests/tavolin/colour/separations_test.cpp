#include "tavolin/colour/separation_tables.h"

#include <cmath>

#include <gtest/gtest.h>

namespace
{

// A press whose inks take away exactly red, green and blue.
struct Press {
    std::vector<uint8_t> parameters = std::vector<uint8_t>(4400);
    std::vector<uint8_t> lattice = std::vector<uint8_t>(1500);

    Press()
    {
        for (size_t ink = 0; ink < 4; ink++)
            Short(parameters, 104 + 4 * ink + 2, 100);
        Short(parameters, 1174, 2);
        Extended(parameters, 1174 + 26, 1);
        Extended(parameters, 1174 + 42 + 12, 1);
        for (int i = 0; i < 256; i++)
            Short(parameters, 2350 + 2 * size_t(i), i * 32767 / 255);

        Short(lattice, 0, 4);
        Short(lattice, 2, 2);
        for (size_t mix = 0; mix < 8; mix++)
            Colour(204 + mix * 36, !(mix & 1), !(mix & 2), !(mix & 4));
        Colour(780, 1, 0, 0);
        Colour(816, 0, 1, 0);
        Colour(852, 0, 0, 1);
        Colour(888, 1, 1, 1);
        for (size_t node = 0; node < 8; node++)
            for (size_t ink = 0; ink < 3; ink++)
                Short(lattice, 1436 + node * 8 + ink * 2, node >> (2 - ink) & 1 ? 0 : 4096);
    }

    static void Short(std::vector<uint8_t>& record, size_t place, int value)
    {
        record[place] = uint8_t(value >> 8);
        record[place + 1] = uint8_t(value);
    }

    static void Extended(std::vector<uint8_t>& record, size_t place, double value)
    {
        if (value == 0)
            return;
        int exponent = 0;
        const auto mantissa = uint64_t(std::ldexp(std::frexp(value, &exponent), 64));
        Short(record, place, exponent + 16382);
        for (size_t i = 0; i < 8; i++)
            record[place + 4 + i] = uint8_t(mantissa >> (56 - 8 * i));
    }

    void Colour(size_t place, double r, double g, double b)
    {
        const double x = 0.4125 * r + 0.3576 * g + 0.1804 * b, y = 0.2127 * r + 0.7152 * g + 0.0722 * b;
        const double sum = x + y + 0.0193 * r + 0.1192 * g + 0.9503 * b;
        Extended(lattice, place, y);
        Extended(lattice, place + 12, sum == 0 ? 0 : x / sum);
        Extended(lattice, place + 24, sum == 0 ? 0 : y / sum);
    }
};

} // namespace

TEST(SeparationTables, TurnColoursIntoInksAndBack)
{
    const Press press;
    const auto tables = SeparationTables::Build(press.parameters, press.lattice);
    ASSERT_TRUE(tables);
    EXPECT_EQ(tables->ToInks(0xFFFFFF), 0u);
    EXPECT_EQ(tables->ToInks(0x000000), 0xFFFFFF00);
    EXPECT_EQ(tables->ToInks(0xFF0000), 0x00FFFF00u);
    for (const uint32_t colour : {0x000000u, 0xFFFFFFu, 0x00FF00u, 0x808080u, 0x2060C0u}) {
        const uint32_t printed = tables->ToColour(tables->ToInks(colour));
        for (const int shift : {0, 8, 16})
            EXPECT_NEAR(int(printed >> shift & 0xFF), int(colour >> shift & 0xFF), 3) << std::hex << colour;
    }
}

TEST(SeparationTables, KeepInksWithinTheirLimits)
{
    Press press;
    Press::Short(press.parameters, 106, 50); // cyan at most
    EXPECT_EQ(SeparationTables::Build(press.parameters, press.lattice)->ToInks(0) >> 24, 128u);
    Press::Short(press.parameters, 104, 60); // beyond the most: all limits are void
    EXPECT_EQ(SeparationTables::Build(press.parameters, press.lattice)->ToInks(0) >> 24, 255u);
}

TEST(SeparationTables, AreRefusedWhenTheyMakeNoSense)
{
    const struct {
        std::vector<uint8_t> Press::*record;
        size_t place;
        int value;
    } faults[] = {
        {&Press::lattice, 2, 1},        {&Press::lattice, 2, 200},     {&Press::parameters, 1174, 1},
        {&Press::parameters, 1174, 22}, {&Press::parameters, 1204, 0}, // the curve's step
    };
    for (const auto& fault : faults) {
        Press press;
        Press::Short(press.*fault.record, fault.place, fault.value);
        if (fault.place == 1204)
            std::fill_n((press.*fault.record).begin() + 1200, 12, uint8_t(0));
        EXPECT_FALSE(SeparationTables::Build(press.parameters, press.lattice)) << fault.place;
    }
    EXPECT_FALSE(SeparationTables::Build({}, {}));
}
