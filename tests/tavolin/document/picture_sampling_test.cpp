#include "tavolin/document/pixels/picture_sampling.h"

#include "tests/tavolin/document/document_fixture.h"

#include "bristlon/host/functions.h"
#include "riplib/picture_database.h"
#include "tavolin/document/compositing/composited_pixels.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/pixels/resampling.h"

namespace
{

constexpr Fixed centre = 0x8000;

struct PictureSampling : testing::Test {
    PictureSampling()
    {
        static const bool ready = RIP_instance().init();
        (void)ready;
    }

    // Every pixel tells its place: row in the second byte, column in the lowest.
    static Owned<layer> numbered(int height, int width)
    {
        Owned<layer> made(new_layer(height, width, 0));
        for (int v = 0; v < height; ++v)
            for (int h = 0; h < width; ++h) {
                const uint32_t pixel = number(h, v);
                made->pixels->pb_put(v, h, 1, &pixel);
            }
        return made;
    }
    static uint32_t number(int h, int v) { return uint32_t(v) << 8 | h; }
};

TEST_F(PictureSampling, PatternsGoOnBeyondTheirEdges)
{
    const Owned<layer> pattern = numbered(50, 100);
    pattern->wrap_on = true;
    pattern->wrap_shift = 30;
    struct Case {
        WrapKind kind;
        int x, y, h, v;
    };
    for (const Case& c : {Case{WrapKind::Plain, 110, -1, 10, 49}, Case{WrapKind::ShiftedRows, 10, 60, 80, 10},
                          Case{WrapKind::ShiftedRows, -1, -1, 29, 49}, Case{WrapKind::ShiftedColumns, 205, 3, 5, 43},
                          Case{WrapKind(9), 110, -1, 99, 0}}) {
        pattern->wrap_kind = c.kind;
        EXPECT_EQ(picture_get_pixel(pattern.get(), c.x, c.y), number(c.h, c.v)) << int(c.kind) << " " << c.x;
    }
}

TEST_F(PictureSampling, OthersRepeatTheirEdge)
{
    const Owned<layer> picture = numbered(50, 100);
    EXPECT_EQ(picture_get_pixel(picture.get(), 500, -3), number(99, 0));
}

TEST_F(PictureSampling, NeighboursOfAShiftedPatternsLastRowLieInTheNextRepeat)
{
    const Owned<layer> pattern = numbered(50, 100);
    pattern->wrap_on = true;
    pattern->wrap_kind = WrapKind::ShiftedRows;
    pattern->wrap_shift = 30;
    const PixelQuad quad = gather_quad_fixed(*pattern, kPixelDatabase, (10 << 16) + centre, (49 << 16) + centre);
    EXPECT_EQ(quad.row0[0], number(10, 49));
    EXPECT_EQ(quad.row1[0], number(80, 0));
    EXPECT_EQ(quad.row1[1], number(81, 0));
}

TEST_F(PictureSampling, APixelsCentreGivesThatPixel)
{
    const Owned<layer> picture = numbered(250, 250);
    for (const Point at : {Point{5, 7}, Point{239, 239}, Point{240, 0}, Point{100, 238}}) {
        const Fixed x = (at.h << 16) + centre, y = (at.v << 16) + centre;
        EXPECT_EQ(sample_picture_bilinear(picture.get(), x, y), number(at.h, at.v));
        EXPECT_EQ(sample_picture_bicubic(picture.get(), x, y), number(at.h, at.v));
    }
}

TEST_F(PictureSampling, FarBeyondTheRightEdgeTheLastTwoColumnsMix)
{
    const Owned<layer> picture(new_layer(2, 3, 0));
    const uint32_t row[] = {0, 0, 255};
    picture->pixels->pb_put(0, 0, 3, row);
    picture->pixels->pb_put(1, 0, 3, row);
    EXPECT_EQ(sample_picture_bilinear(picture.get(), 100 << 16, centre), 254u);
}

TEST_F(PictureSampling, ASinglePixelCanBeSampledAnywhere)
{
    const Owned<layer> dot(new_layer(1, 1, 0x00123456));
    for (const Fixed position : {-(5 << 16), 0, Fixed(centre), 77 << 16}) {
        EXPECT_EQ(sample_picture_bilinear(dot.get(), position, position), 0x00123456u);
        EXPECT_EQ(sample_picture_bicubic(dot.get(), position, position), 0x00123456u);
    }
}

TEST_F(PictureSampling, ClearPixelsGiveNoColour)
{
    const Owned<layer> picture(new_layer(2, 2, 0xFF000000));
    const uint32_t red = 0x00FF0000;
    picture->pixels->pb_put(0, 0, 1, &red);
    EXPECT_EQ(sample_picture_bilinear_clear(picture.get(), 1 << 16, centre) & 0xFFFFFF, red);
    EXPECT_EQ(sample_picture_bilinear_clear(picture.get(), 1 << 16, centre) >> 24, 0x7Fu);
    EXPECT_NE(sample_picture_bilinear(picture.get(), 1 << 16, centre) & 0xFFFFFF, red);
}

TEST_F(PictureSampling, ProtectedPixelsOfADocumentKeepTheirColour)
{
    const uint32_t outside_selection = 0xFF204060;
    const Owned<canvas> document(new_document(2, 2, L"", outside_selection, false));
    document->pixels->pb_put(0, 0, 1, &outside_selection);
    EXPECT_EQ(sample_picture_bilinear_clear(document.get(), centre, centre), outside_selection);
}

TEST_F(PictureSampling, PaintKeepsItsHueWhereverItIsRead)
{
    const Owned<layer> picture(new_layer(1, 2, 0));
    const uint32_t row[] = {0x00646464, 0x0067635A};
    picture->pixels->pb_put(0, 0, 2, row);
    constexpr Fixed part = 0x4800; // a little more than a quarter of the way
    EXPECT_EQ(sample_picture_bilinear_clear(picture.get(), centre + part, centre), 0x00656461u);
    EXPECT_EQ(sample_picture_bilinear_clear(picture.get(), centre + 0x10000 - part, centre), 0x0066635Du);
}

TEST_F(PictureSampling, DryPaintReadsAsClearWhite)
{
    const Owned<layer> picture(new_layer(2, 2, 0));
    picture->digital_wet_plane = picture->pixels;
    EXPECT_EQ(picture_get_database_pixel(picture.get(), kWetDatabase, 0, 0), 0xFFFFFFFFu);
    EXPECT_EQ(picture_get_database_pixel(picture.get(), kPixelDatabase, 0, 0), 0u);
    EXPECT_EQ(picture_get_database_pixel(picture.get(), kDepthDatabase, 0, 0), 0u);
    EXPECT_EQ(picture_get_database_pixel(picture.get(), 2, 0, 0), 0u);
}

TEST(CubicWeights, KeepAConstantPictureConstant)
{
    for (const FixedCubicWeight& weight : cubic_weights_fixed())
        EXPECT_EQ(weight[0] + weight[1] + weight[2] + weight[3], 8192);
    EXPECT_EQ(cubic_weights_fixed()[32], (FixedCubicWeight{-279, 7560, 1080, -169}));
    EXPECT_EQ(cubic_weights()[1024], (CubicWeight{-0.0546875f, 0.8203125f, 0.2734375f, -0.0390625f}));
}

struct CompositedPixels : DocumentTest {
};

TEST_F(CompositedPixels, ShowVisibleLayersOverTheDocument)
{
    layer* lower = add_layer({0, 0, 100, 100}, 0x00FF0000);
    layer* upper = add_layer({50, 50, 100, 100}, 0x000000FF);
    EXPECT_EQ(get_composited_pixel(document.get(), 60, 60), 0x000000FFu);
    EXPECT_EQ(get_composited_pixel_below(document.get(), upper, 60, 60), 0x00FF0000u);
    EXPECT_EQ(get_composited_pixel_below(document.get(), lower, 60, 60), white);
    EXPECT_EQ(sample_composited_bilinear(document.get(), (60 << 16) + centre, (60 << 16) + centre), 0x000000FFu);
    upper->flags |= cruiser_flag::hidden;
    EXPECT_EQ(get_composited_pixel(document.get(), 60, 60), 0x00FF0000u);
}

TEST_F(CompositedPixels, LeaveOutWhatIsHidden)
{
    fill(*document, document->Whole(), 0x00008000);
    document->flags |= cruiser_flag::hidden;
    layer* const masked = add_layer({20, 20, 100, 100}, 0x00FF0000);
    ASSERT_TRUE(create_layer_mask_channel(masked, masked->bounds, document->bounds, 0));
    const Fixed place = (60 << 16) + centre;
    EXPECT_EQ(get_composited_pixel(document.get(), 60, 60), white);
    EXPECT_EQ(sample_composited_bilinear(document.get(), place, place), white);
    masked->layer_mask->mask_enabled = false;
    EXPECT_EQ(get_composited_pixel(document.get(), 60, 60), 0x00FF0000u);
    EXPECT_EQ(sample_composited_bilinear(document.get(), place, place), 0x00FF0000u);
}

TEST_F(CompositedPixels, AveragesReachFromOneAndAHalfOn)
{
    fill(*document, {10, 9, 11, 10}, 0x00000000); // left of (10, 10)
    EXPECT_EQ(average_pixel_cross(document.get(), 10, 10, 0x17FFF), white);
    EXPECT_EQ(average_pixel_cross(document.get(), 10, 10, 0x18000), 0x00CCCCCCu);
    EXPECT_EQ(average_pixel_cross(document.get(), 10, 10, 0x30000), white);
}

} // namespace
