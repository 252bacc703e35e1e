#include "platform/renderer/density_tables.h"
#include "riplib/combine/colour_math.h"
#include "riplib/combine/dissolve.h"
#include "tests/riplib/pictures.h"

#include <algorithm>
#include <functional>
#include <random>

namespace
{

enum Flags { used = 1, inverted = 2, mask_on = 4, mask_inverted = 8, transparent = 16 };

void select(int method, int flags, uint16_t opacity = 0xFFFF)
{
    RIP_instance().float_combine_setup(opacity, false, method, flags & used, flags & inverted, flags & mask_on,
                                       flags & mask_inverted, flags & transparent);
}

uint32_t combined(uint32_t below, uint32_t above)
{
    RIP_instance().GetFloatCombineProc()(&below, &above, 1);
    return below;
}

class DensityMethods : public testing::Test
{
protected:
    DensityMethods() { RIP_instance().SetAbsorbtionDensityTables(getAbsorptionTable(), getDensityTable()); }
    ~DensityMethods() { RIP_instance().SetAbsorbtionDensityTables(nullptr, nullptr); }
};

} // namespace

TEST(Combining, GivesExactWords)
{
    struct Case {
        int method, flags;
        uint16_t opacity;
        uint32_t below, above, expected;
    };
    const Case cases[] = {
        // Normal, with every form
        {8, used, 0xFFFF, 0x00102030, 0x00FFFFFF, 0x00FFFFFF},
        {8, used, 0xFFFF, 0xFF405060, 0x80000000, 0xFF202830},
        {8, used, 0xFFFF, 0x12345678, 0xFF000000, 0x12345678},
        {0, used, 0x8000, 0x00000000, 0x00FFFFFF, 0x007F7F7F},
        {8, used | mask_on, 0xFFFF, 0x00102030, 0x00FFFFFF, 0x00102030},
        {8, used | mask_on, 0xFFFF, 0xFF102030, 0x00FFFFFF, 0xFFFDFDFD},
        {8, used | mask_on | mask_inverted, 0xFFFF, 0xFF102030, 0x00FFFFFF, 0xFF102030},
        {8, used | inverted, 0xFFFF, 0x00102030, 0x00FFFFFF, 0x00102030},
        {8, used | inverted, 0xFFFF, 0x00102030, 0xFF405060, 0x00405060},
        {8, 0, 0xFFFF, 0x99102030, 0xFF405060, 0x99405060},
        {8, mask_on, 0xFFFF, 0xFF102030, 0xFF405060, 0xFF405060},
        // Methods on single channels
        {11, used, 0xFFFF, 0x00FFFFFF, 0x00FFFFFF, 0x00FEFEFE},
        {12, 0, 0xFFFF, 0x00000000, 0x00000000, 0x00000000},
        {15, 0, 0xFFFF, 0x00123456, 0x00808080, 0x00123456},
        {13, 0, 0xFFFF, 0x00808080, 0x00123456, 0x00123456},
        {14, 0, 0xFFFF, 0x0000FF77, 0x00FF0080, 0x003FBF77},
        {17, 0, 0xFFFF, 0x00102030, 0x00201040, 0x00101030},
        {18, 0, 0xFFFF, 0x00102030, 0x00201040, 0x00202040},
        {3, 0, 0xFFFF, 0x00102030, 0x00000000, 0x00EFDFCF},
        {19, 0, 0xFFFF, 0x00FF8000, 0x00FF80FF, 0x000101FE},
        // Methods on whole colours
        {5, 0, 0xFFFF, 0x00404040, 0x00404040, 0x00404040},
        {5, 0, 0xFFFF, 0x00404040, 0x0000FF00, 0x0000FF00},
        {22, 0, 0xFFFF, 0x00FF8040, 0x00777777, 0x00FF8040},
        {21, 0, 0xFFFF, 0x00FF0000, 0x000000FF, 0x000000FF},
        {23, 0, 0xFFFF, 0x00808080, 0x00FF0000, 0x00800000},
        {24, 0, 0xFFFF, 0x00FF0000, 0x00808080, 0x00800000},
        // Onto pixels with a transparency of their own
        {8, used | transparent, 0xFFFF, 0xFF000000, 0x00804020, 0x007F3F1F},
        {8, used | transparent, 0x8000, 0xFF000000, 0x00804020, 0x7F804020},
        {11, used | transparent, 0x8000, 0xFF000000, 0x00804020, 0x7F804020},
        {14, used | transparent, 0x8000, 0xFF000000, 0x00804020, 0x7F804020},
        {21, used | transparent, 0x8000, 0xFF000000, 0x00804020, 0x7F804020},
        {13, used | transparent, 0xFFFF, 0xFF000000, 0xFF000000, 0xFF000000},
        {5, used | transparent, 0x8000, 0x00C0C0C0, 0x00404040, 0x00808080},
    };
    for (const Case& c : cases) {
        select(c.method, c.flags, c.opacity);
        EXPECT_EQ(combined(c.below, c.above), c.expected)
            << std::hex << "method " << std::dec << c.method << " flags " << c.flags << std::hex << " " << c.above
            << " onto " << c.below << " expected " << c.expected;
    }
}

// Many pixels are mixed at once, in another way.
TEST(Combining, MixesRunsAsSinglePixels)
{
    std::mt19937 random(1);
    std::vector<uint32_t> source(1000), together(1000);
    for (int i = 0; i < 100; ++i) {
        std::ranges::generate(source, std::ref(random));
        std::ranges::generate(together, std::ref(random));
        std::vector<uint32_t> alone = together;
        RIP_fc_max_mask_flat(together.data(), source.data(), 1000);
        for (size_t k = 0; k < alone.size(); ++k)
            RIP_fc_max_mask_flat(&alone[k], &source[k], 1);
        ASSERT_EQ(together, alone);
    }
}

TEST(Combining, SelectsByOpacityAndMethod)
{
    IRIP& rip = RIP_instance();
    select(8, used);
    EXPECT_EQ(rip.GetFloatCombineProc(), RIP_fc_max_mask_flat);
    select(0, used, 0xFFFE);
    EXPECT_EQ(rip.GetFloatCombineProc(), RIP_fc_opacity_mask_flat);
    select(12, used);
    const CombineProc screen = rip.GetFloatCombineProc();
    select(7, used, 0x1234);
    EXPECT_EQ(rip.GetFloatCombineProc(), screen) << "an undefined method keeps the last one";
    EXPECT_EQ(rip.GetFloatCombineOpacity(), 0x1234);
    select(12, used, 0);
    EXPECT_EQ(combined(0x123456, 0xFFFFFF), 0x123456u);
    rip.float_combine_setup(0xFFFF, true, 7, true, false, false, false, false);
    EXPECT_EQ(combined(0x55123456, 0x40FFFFFF), 0x55404040u) << "transparency is shown as grey";
    rip.SetFloatCombineProc(nullptr);
    rip.float_combine_setup_shapes(0xFFFF, 10);
    EXPECT_EQ(combined(0, 0xFFFFFF), 0xFFFFFFu) << "without a last one it is the normal method";
}

TEST(Combining, DissolvesByThePlaceInThePicture)
{
    EXPECT_EQ(dissolve_number(0, 0), 0u);
    EXPECT_EQ(dissolve_number(1, 1), 0x75A6u);
    EXPECT_EQ(dissolve_number(2, 1), 0xDF0Eu);
    EXPECT_EQ(dissolve_number(100, -3), 0x3D04u);

    select(9, used, 0x8000);
    RIP_instance().SetCombineCoordinates(1, 1);
    uint32_t below[2] = {0, 0};
    const uint32_t above[2] = {0xFFFFFF, 0xFFFFFF};
    RIP_instance().GetFloatCombineProc()(below, above, 2);
    EXPECT_THAT(below, testing::ElementsAre(0xFFFFFF, 0));
}

TEST_F(DensityMethods, KeepColoursWhereNothingIsAdded)
{
    select(25, used, 0xFFFF);
    EXPECT_EQ(combined(0x11123456, 0xFF808080), 0x11123456u);
    EXPECT_EQ(combined(0x11123456, 0x00808080) >> 24, 0x11u);
    select(1, used);
    EXPECT_EQ(combined(0x11123456, 0xFF808080), 0x11123456u);
    EXPECT_EQ(combined(0x00FFFFFF, 0x00808080), 0x00818181u);
    EXPECT_EQ(combined(0, 0), 0u) << "densities beyond the table are black";
}

TEST(Combining, MixesAsNormalWithoutDensities)
{
    select(1, used);
    EXPECT_EQ(combined(0x102030, 0x405060), 0x405060u);
}

TEST(ColourMath, TurnsColoursIntoHuesAndBack)
{
    const HueColour red = hsv_from_rgb(0xFF0000);
    EXPECT_EQ(red.hue, 0x55);
    EXPECT_EQ(red.saturation, 0xFF);
    EXPECT_EQ(rgb_from_hsv(red), 0xFF0000u);
    EXPECT_EQ(hls_from_rgb(0xFF0000).level, 0x80);
    // A circle of 256 hues is coarse: a channel can move by two steps of it.
    for (uint32_t colour = 0; colour < 0x1000000; colour += 0x030507) {
        for (const uint32_t back : {rgb_from_hsv(hsv_from_rgb(colour)), rgb_from_hls(hls_from_rgb(colour))}) {
            ASSERT_NEAR(red_of(back), red_of(colour), 12) << std::hex << colour << " " << back;
            ASSERT_NEAR(green_of(back), green_of(colour), 12) << std::hex << colour << " " << back;
            ASSERT_NEAR(blue_of(back), blue_of(colour), 12) << std::hex << colour << " " << back;
        }
    }
}

TEST(RandomData, StaysInItsRangeAndRepeats)
{
    IRandomData data;
    data.Reseed(12345);
    std::vector<int32_t> values;
    for (int i = 0; i < IRandomData::value_count; i++)
        values.push_back(data.NextValue());
    EXPECT_THAT(values, testing::Each(testing::AllOf(testing::Ge(5461), testing::Le(27306))));
    EXPECT_EQ(data.NextValue(), values[0]);
    const auto* wide = data.GetEightLanes(IRandomData::Place::start);
    EXPECT_EQ(wide[95].lane[0], values[190] >> 9);
    EXPECT_EQ(wide[95].lane[4], values[0] >> 9);
    EXPECT_EQ(wide[190].lane[4], values[190] >> 9);
}

TEST(ViewTracing, AveragesTwoFrames)
{
    const Picture first = make_picture(240, 240, 0x00FF8020);
    const Picture second = make_picture(240, 240, 0x00018000);
    const LockedTile a(*first, 0, 0, false), b(*second, 0, 0, false);
    const uint32_t* const tiles[5] = {a->GetData(), b->GetData()};
    uint32_t out[4] = {};
    const Rect area = {0, 0, 4, 4};
    RIP_instance().get_view_tracing(2)(tiles, out, 240, 2, 2, &area);
    EXPECT_THAT(out, testing::Each(0x007F8010));
    EXPECT_EQ(RIP_instance().get_view_tracing(1), nullptr);
    EXPECT_EQ(RIP_instance().get_view_tracing(6), nullptr);
}
