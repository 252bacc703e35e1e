#include "tests/bristlon/small_host.h"

#include "bristlon/engine/dab_loop.h"
#include "bristlon/store/colorize_table.h"
#include "bristlon/store/depth_level.h"
#include "bristlon/store/mixing.h"
#include "bristlon/store/row_procedures.h"

#include <bit>
#include <cmath>

using namespace bristlon;

namespace
{

constexpr uint32_t white = 0xFFFFFF, red = 0xFF0000, blue = 0x0000FF;

// One run of a few pixels for the formula of a method.
class RowTest : public testing::Test
{
protected:
    RowTest()
    {
        host.SetColor(red);
        set_grain_amount(0x10000);
        set_brush_state_opacity(0x10000);
        State().selection_kind = SelectionKind::None;
        State().transparency_mode = false;
        State().diffuse_flag = 0;
        State().smoothing = 0;
    }

    BrushStateRec& State() { return host.State(); }

    std::vector<uint32_t> Paint(RowStoreProc row, std::vector<uint32_t> pixels)
    {
        StoreRowRec run = Run(pixels.size());
        run.dest = pixels.data();
        if (!run.under)
            run.under = pixels.data();
        row(run, State());
        return pixels;
    }

    std::vector<uint8_t> PaintChannel(RowStoreProc row, std::vector<uint8_t> bytes)
    {
        StoreRowRec run = Run(bytes.size());
        run.channel = bytes.data();
        State().dest_stride = 1;
        row(run, State());
        return bytes;
    }

    uint32_t Level(RowStoreProc row, uint32_t level)
    {
        StoreRowRec run = Run(1);
        run.depth = &level;
        row(run, State());
        return level;
    }

    // Missing values are full.
    StoreRowRec Run(size_t count)
    {
        mask.resize(count, 255);
        grain.resize(count, 255);
        StoreRowRec run;
        run.selection = State().selection_kind;
        run.count = int16_t(count);
        run.mask = mask.data();
        run.grain = grain.data();
        run.source = source.empty() ? nullptr : source.data();
        run.companion = companion.empty() ? nullptr : companion.data();
        run.under = under.empty() ? nullptr : under.data();
        run.lots = lots;
        return run;
    }

    SmallHost host{16, 16};
    std::vector<uint8_t> mask, grain;
    std::vector<uint32_t> source, companion, under;
    uint32_t lots = 0;
};

} // namespace

TEST_F(RowTest, FlatPaintCoversWhateverTheMaskTouches)
{
    mask = {0, 1, 255};
    EXPECT_EQ(Paint(row_flat_overwrite, {white, white, 0x80FFFFFF}), (std::vector<uint32_t>{white, red, 0x80FF0000}));
}

TEST_F(RowTest, OpacityMixesByMask)
{
    mask = {128};
    const uint32_t pixel = Paint(row_opacity, {white})[0];
    EXPECT_EQ(pixel >> 16, 0xFFu);
    EXPECT_NEAR(int(pixel & 0xFF), 127, 1); // the last bit is dithered
}

TEST_F(RowTest, TheSelectionLimitsPaint)
{
    under = {0x00000000, 0xFF000000};
    State().selection_kind = SelectionKind::ByMask;
    EXPECT_EQ(Paint(row_flat_overwrite, {white, white}), (std::vector<uint32_t>{white, red}));
    State().selection_kind = SelectionKind::ByInverseMask;
    EXPECT_EQ(Paint(row_flat_overwrite, {white, white}), (std::vector<uint32_t>{red, white}));
    // Nor does removing or adding density touch what is protected.
    EXPECT_EQ(Paint(row_increase_density, {0xFEFEFE, 0xFEFEFE})[1], 0xFEFEFEu);
}

TEST_F(RowTest, PaintOnALayerMakesItOpaque)
{
    State().transparency_mode = true;
    EXPECT_EQ(Paint(row_flat_overwrite, {0xFF000000, 0x00FFFFFF}), (std::vector<uint32_t>{red, red}));
    mask = {128, 128};
    const uint32_t half = Paint(row_opacity, {0xFF000000})[0];
    EXPECT_NEAR(int(half >> 24), 127, 1);
    EXPECT_GE(half >> 16 & 0xFF, 0xFEu); // red stays pure red under its transparency
    EXPECT_LE(half & 0xFFFF, 0x0202u);
}

TEST_F(RowTest, ManyFaintDabsAddUpToAnEvenHazeOnALayer)
{
    constexpr int pixels = 64, dabs = 400;
    State().transparency_mode = true;
    host.SetColor(white);
    set_brush_state_opacity(0x10000 / 50);
    for (const int strength : {64, 255}) {
        mask.assign(pixels, uint8_t(strength));
        std::vector<uint32_t> haze(pixels, 0xFF000000);
        for (int dab = 0; dab < dabs; ++dab) {
            advance_dither();
            haze = Paint(row_opacity, haze);
        }
        double sum = 0;
        for (const uint32_t pixel : haze)
            sum += pixel >> 24;
        EXPECT_NEAR(sum / pixels, 255 * std::pow(1 - strength / 255.0 / 50, dabs), 10) << strength;
    }
}

TEST_F(RowTest, ClonedPaintRespectsItsSource)
{
    BrushVariant brush = SmallHost::PlainBrush();
    brush.clone_flags = CloneFlags::CloneObeySourceSelection;
    host.Use(brush);
    source = {0xFF0000FF, blue};
    EXPECT_EQ(Paint(row_opacity_source, {white, white}), (std::vector<uint32_t>{white, blue}));
}

TEST_F(RowTest, ThePaperLetsPaintThroughByMethod)
{
    struct Case {
        RowStoreProc row;
        uint8_t mask, grain;
        uint32_t result;
    };
    const Case cases[] = {
        {row_grain_flat_opacity, 255, 0, white},        {row_grain_flat_opacity, 1, 255, red},
        {row_grain_bandpass_opacity, 32, 255, white}, // 31 of 255 on a paper of 31
        {row_grain_bandpass_opacity, 96, 0, red},     // the band is full 32 above the paper
        {row_grain_threshold_overwrite, 255, 255, red}, {row_grain_threshold_overwrite, 10, 255, white},
    };
    for (const Case& c : cases) {
        mask = {c.mask};
        grain = {c.grain};
        EXPECT_EQ(Paint(c.row, {white})[0], c.result) << int(c.mask) << " on " << int(c.grain);
    }
}

TEST_F(RowTest, ColouriseTakesTheRampBetweenBothColours)
{
    set_brush_state_bkg_color(blue);
    build_colorize_table();
    EXPECT_EQ(Paint(row_mask_colorize, {0x00FFFFFF, 0xFFFFFFFF}), (std::vector<uint32_t>{blue, 0xFFFF0000}));
    grain = {0, 255};
    EXPECT_EQ(Paint(row_grain_colorize, {white, white}), (std::vector<uint32_t>{blue, red}));
}

TEST_F(RowTest, InkAddsUp)
{
    set_brush_state_cur_color(0x808080);
    const uint32_t once = Paint(row_subtractive, {white})[0], twice = Paint(row_subtractive, {once})[0];
    EXPECT_NEAR(int(once & 0xFF), 128, 1);
    EXPECT_NEAR(int(twice & 0xFF), 64, 2);
    EXPECT_EQ(Paint(row_remove_density, {0x123456})[0], white);
}

TEST_F(RowTest, WatercolourMovesDensitiesAndAddsWater)
{
    BrushVariant brush = SmallHost::PlainBrush();
    brush.wetness = 1;
    host.Use(brush);
    set_grain_amount(0);
    companion = {std::bit_cast<uint32_t>(0.5f)};
    set_brush_state_cur_color(0); // density 1023 in all channels
    const uint32_t cell = Paint(row_wet_subtractive, {0})[0];
    EXPECT_EQ(cell, 1019u << 20 | 1019u << 10 | 1019u); // 255 of 256 parts
    EXPECT_NEAR(std::bit_cast<float>(companion[0]), 1.5f, 1e-5f);
}

TEST_F(RowTest, WetCoverageMergesInsidesAndRims)
{
    companion = {0, 0, 0, 0};
    mask = {40, 65, 40, 65};
    const std::vector<uint32_t> cells =
        Paint(row_digital_wet_subtractive, {0x50FFFFFF, 0x50FFFFFF, 0x41FFFFFF, 0x09FFFFFF});
    // Rim on larger rim, inside on rim, rim on inside, inside on smaller inside.
    const uint32_t coverage[] = {0x50, 65, 0x41, 0x09};
    for (size_t i = 0; i < cells.size(); ++i)
        EXPECT_EQ(cells[i] >> 24, coverage[i]) << i;
}

TEST_F(RowTest, WetPaintStaysAtTheSoftEdgeOfASelection)
{
    companion = {0, 0};
    mask = {65, 65};
    set_brush_state_cur_color(0xF0F0C0);
    constexpr uint32_t dark = 0x41304050;
    const uint32_t free = Paint(row_digital_wet_subtractive, {dark})[0];
    State().selection_kind = SelectionKind::ByMask;
    under = {0xFF000000, 0x08000000};
    const std::vector<uint32_t> cells = Paint(row_digital_wet_subtractive, {dark, dark});
    EXPECT_EQ(cells[0], free);
    for (const int shift : {0, 8, 16})
        EXPECT_NEAR(int(cells[1] >> shift & 0xFF), int(dark >> shift & 0xFF), 8);
}

TEST_F(RowTest, ManyFaintWetDabsKeepTheHueOfTheirColour)
{
    companion = {0};
    set_grain_amount(0);
    set_brush_state_cur_color(0x2F5F95); // densities of 251, 146 and 80
    set_brush_state_opacity(655);        // of blue, a dab leaves less than one
    std::vector<uint32_t> cell = {0};
    for (int dab = 0; dab < 80; ++dab)
        cell = Paint(row_digital_wet_diffuse_subtractive, cell);
    const auto density = [&](int shift) { return double(State().absorption_table[cell[0] >> shift & 0xFF]); };
    ASSERT_GT(density(16), 50);
    EXPECT_NEAR(density(8) / density(16), 146 / 251.0, 0.06);
    EXPECT_NEAR(density(0) / density(16), 80 / 251.0, 0.06);
}

TEST_F(RowTest, ALightHandPaintsWithTheHueOfAPaleColour)
{
    constexpr int pixels = 64, dabs = 60;
    constexpr uint32_t pink = 0xF0D0C0;
    companion.assign(pixels, 0);
    mask.assign(pixels, 255);
    set_grain_amount(0);
    set_brush_state_cur_color(pink);
    set_brush_state_opacity(1000); // a dab brings less than one density
    const struct {
        RowStoreProc paint;
        uint32_t ground;
        double share; // of the colour's density, after all dabs
    } methods[] = {{row_digital_wet_subtractive, 0, 0.6}, {row_subtractive, white, dabs * 1000 / 65536.0}};
    for (const auto& method : methods) {
        std::vector<uint32_t> cells(pixels, method.ground);
        for (int number = 0; number < dabs; ++number) {
            lots = uint32_t(number) * 0x27D4EB2Fu;
            cells = Paint(method.paint, cells);
        }
        for (const int shift : {0, 8, 16}) {
            double sum = 0;
            for (const uint32_t cell : cells)
                sum += State().absorption_table[cell >> shift & 0xFF];
            const double wanted = State().absorption_table[pink >> shift & 0xFF] * method.share;
            EXPECT_NEAR(sum / pixels, wanted, 0.15 * wanted + 1) << shift << " from " << method.ground;
        }
    }
}

TEST_F(RowTest, ALightHandMovesAllColoursAlikeTowardItsOwn)
{
    constexpr int pixels = 191, touches = 20;
    constexpr uint32_t ground = 0xC4B298, pale_green = 0xB0BCB0;
    constexpr double share = 1 / 50.0; // less than half a level of any colour
    const RowStoreProc methods[] = {row_opacity,
                                    row_opacity_source,
                                    row_grain_flat_opacity,
                                    row_grain_opacity,
                                    row_grain_opacity_source,
                                    row_grain_bandpass_opacity,
                                    row_grain_bandpass_opacity_source,
                                    row_erase_to_paper,
                                    row_mask_colorize,
                                    row_grain_colorize};
    host.SetColor(pale_green);
    set_brush_state_bkg_color(pale_green);
    State().paper_color = pale_green;
    build_colorize_table();
    set_brush_state_opacity(int32_t(0x10000 * share));
    for (const RowStoreProc& method : methods) {
        std::vector<uint32_t> painted(pixels, ground);
        mask.clear();
        for (int touch = 0; touch < touches; ++touch) { // each a stroke of one dab
            restart_dither();
            advance_dither();
            source.assign(pixels, pale_green);
            painted = Paint(method, painted);
        }
        for (const int shift : {0, 8, 16}) {
            const int from = ground >> shift & 0xFF, to = pale_green >> shift & 0xFF;
            int sum = 0, farthest = 0;
            for (const uint32_t pixel : painted) {
                const int way = int(pixel >> shift & 0xFF) - from;
                sum += way;
                farthest = std::max(farthest, std::abs(way));
            }
            const double wanted = (to - from) * (1 - std::pow(1 - share, touches));
            EXPECT_NEAR(double(sum) / pixels, wanted, 0.1 * std::abs(wanted)) << shift << " by " << &method - methods;
            EXPECT_LE(farthest, std::abs(wanted) + 4) << shift << " by " << &method - methods; // no specks
        }
    }
}

TEST_F(RowTest, ABlackMarkerLeavesAMark)
{
    companion = {0};
    set_brush_state_cur_color(0);
    EXPECT_NE(Paint(row_marker_opacity, {0})[0], 0u);
    set_brush_state_cur_color(0xE0E0E0);
    EXPECT_EQ(Paint(row_marker_opacity, {0x01000000})[0], 0x01000000u); // a lighter one does not cover it
}

TEST_F(RowTest, ChannelsTakeTheirValueByMethod)
{
    set_brush_state_cur_color(100);
    EXPECT_EQ(PaintChannel(channel_opacity, {0, 200}), (std::vector<uint8_t>{100, 100}));
    EXPECT_EQ(PaintChannel(channel_erase, {0, 200}), (std::vector<uint8_t>{255, 255}));
    set_brush_state_opacity(0x8000);
    EXPECT_EQ(PaintChannel(channel_linoleum, {0, 200}), (std::vector<uint8_t>{127, 200}));
}

TEST_F(RowTest, DepthRisesAndDigsWithinItsRange)
{
    set_depth_amount(0x10000);
    State().z_drawing_mask = ImpastoDrawFlags::DrawDepth;
    EXPECT_EQ(Level(level_pen, 0x12348000), 0x12348000u + 511);
    EXPECT_EQ(Level(level_pen, 0xFFF0), 0xFFFFu);
    State().z_drawing_mask |= ImpastoDrawFlags::Subtract;
    EXPECT_EQ(Level(level_pen, 0x8000), 0x8000u - 511);
    EXPECT_EQ(Level(level_pen_limit, 0x7FFF), 0x8000u);
    EXPECT_EQ(Level(level_pen_limit, 0x8100), 0x8000u);
}
