#include <vector>

#include "platform/renderer/density_tables.h"
#include "platform/renderer/depth.h"
#include "platform/renderer/impasto.h"
#include "platform/renderer/wet_paint.h"

using testing::Each;
using testing::ElementsAre;

TEST(DensityTables, TurnDensitiesBackIntoChannels)
{
    for (const auto& [density, channel] : {std::pair(0, 255), {1, 253}, {100, 130}, {341, 26}, {924, 1}, {925, 0}})
        EXPECT_EQ(getDensityTable()[density], channel) << density;
    for (const auto& [channel, density] : {std::pair(0, 1023), {1, 821}, {64, 205}, {128, 102}, {254, 1}, {255, 0}})
        EXPECT_EQ(getAbsorptionTable()[channel], density) << channel;
}

TEST(WetPaint, DarkensPaperAndLeavesItWhereItIsDry)
{
    uint32_t pixels[] = {0x55123456, 0x00FFFFFF, 0x00808080, 0x00123456};
    const uint32_t wet[] = {0, 0x41FF8000, 0x41808080, 0x41FFFFFF};
    applyWetPaint(pixels, wet, 4, 0);
    EXPECT_THAT(pixels, ElementsAre(0x55123456, 0x00FF8000, 0x00404040, 0x00123456));
}

TEST(WetPaint, KeepsItsColourOnClearPartsOfALayerAndCoversByItsStrength)
{
    uint32_t pixels[] = {0xFF000000, 0x00FFFFFF, 0xFF000000, 0xFF123456};
    const uint32_t wet[] = {0x41FF8000, 0x41FF8000, 0x80804020, 0x41FFFFFF};
    applyWetPaintLayer(pixels, wet, 4, 0);
    EXPECT_THAT(pixels, ElementsAre(0x00FF8000, 0x00FF8000, 0x7F804120, 0xFF123456));
}

TEST(Depth, CombinesHeightsByMethod)
{
    struct Case {
        int16_t method;
        uint32_t to, from, pixel;
        int32_t offset;
        uint32_t expected;
    };
    const Case cases[] = {
        {0, 0xFF080000, 0x9000, 0, 0x78000, 0xFF080000},
        {1, 0xFF080000, 0x9000, 0, 0x78000, 0xFF081000},
        {2, 0xFF080000, 0x9000, 0, 0x78000, 0xFF07F000},
        {3, 0xFF080000, 0x9000, 0, 0x78000, 0xFF081000},
        {3, 0xFF080000, 0x9000, 0xFF000000, 0x78000, 0xFF080000},
        {1, 0x0000F000, 0xFFFF, 0, 0, 0x0000FFFF},
        {2, 0x00001000, 0xFFFF, 0, 0, 0x00000000},
    };
    for (const Case& c : cases) {
        uint32_t cell = c.to;
        depth_combine_setup(c.method);
        call_depth_combine_proc(&cell, &c.from, &c.pixel, c.offset, 1);
        EXPECT_EQ(cell, c.expected) << "method " << c.method << std::hex << " " << c.from << " onto " << c.to;
    }
}

namespace
{

class Impasto : public testing::Test
{
protected:
    Impasto()
    {
        map.init_lightvec();
        EXPECT_TRUE(map.compute_map());
    }

    CEmap map;
};

} // namespace

TEST_F(Impasto, LeavesFlatPaintAsItIs)
{
    std::vector<uint32_t> colours;
    for (uint32_t i = 0; i < 600; i++)
        colours.push_back(i * 0x01030507);
    const std::vector<uint32_t> flat(601, flat_composed_depth);
    auto shaded = colours;
    apply_impasto(&map, shaded.data(), flat.data() + 1, flat.data(), 600);
    EXPECT_EQ(shaded, colours);
}

TEST_F(Impasto, LightsSlopesThatFaceTheLight)
{
    // The standard light comes from the upper left. The paint rises, then falls.
    const uint32_t depth[] = {flat_composed_depth, flat_composed_depth + 100, flat_composed_depth};
    const uint32_t above[] = {flat_composed_depth + 100, flat_composed_depth};
    uint32_t colours[] = {0x00808080, 0x00808080};
    apply_impasto(&map, colours, depth + 1, above, 2);
    EXPECT_GT(colours[0], 0x00808080u);
    EXPECT_LT(colours[1], 0x00808080u);

    uint32_t clear = 0xFF808080;
    apply_impasto_alpha(&map, &clear, depth + 1, above, 1, 0);
    EXPECT_EQ(clear, 0xFF808080);
}

TEST_F(Impasto, KeepsItsLightsInDocuments)
{
    const float direction[] = {3, 0, 4}, red[] = {1, 0, 0};
    EXPECT_TRUE(map.add_light(0.5f, direction, red, 7));
    map.amount = 150;
    std::vector<uint8_t> packed(CEmap::packed_size);
    map.pack_emap_impasto(packed.data());
    CEmap read;
    read.unpack_emap_impasto(packed.data());
    EXPECT_EQ(read.light_count, 2);
    EXPECT_FLOAT_EQ(read.lights[1].x, 0.6f);
    EXPECT_EQ(read.amount, 150);

    packed[4] = 100; // more lights than there are
    read.unpack_emap_impasto(packed.data());
    EXPECT_EQ(read.light_count, CEmap::light_capacity);
    EXPECT_FALSE(read.add_light(1, direction, red, 0));
}
