#include "tests/bristlon/small_host.h"

#include "bristlon/store/clone_map.h"
#include "bristlon/store/well.h"

using namespace bristlon;

namespace
{

constexpr uint32_t green = 0x00C000;

void expect_near(PlanePoint a, PlanePoint b)
{
    EXPECT_NEAR(a.x, b.x, 1e-6);
    EXPECT_NEAR(a.y, b.y, 1e-6);
}

} // namespace

TEST(CloneMap, FourPointMappingsSendCornersToCornersAndBack)
{
    const Corners quad = {{{10, 20}, {110, 5}, {90, 140}, {-15, 100}}};
    const Corners square = {{{0, 0}, {1, 0}, {1, 1}, {0, 1}}};
    const BilinearPatch patch(quad);
    const ProjectiveMap perspective = ProjectiveMap::SquareToQuad(quad);
    for (size_t i = 0; i < 4; ++i) {
        expect_near(patch.At(square[i]), quad[i]);
        expect_near(perspective(square[i]), quad[i]);
    }
    const PlanePoint inside = {0.3, 0.8};
    expect_near(patch.Unit(patch.At(inside)), inside);
    expect_near(perspective.Inverse()(perspective(inside)), inside);
}

TEST(CloneMap, PointsOnOneLineGiveTheIdentity)
{
    const AffineMap map = AffineMap::FromPoints({{{0, 0}, {1, 1}, {2, 2}}}, {{{5, 0}, {0, 5}, {9, 9}}});
    expect_near(map({7, 3}), {7, 3});
}

TEST(Cloning, PaintsOnlyWhereTheSourceHasPixels)
{
    SmallHost host(200, 100, 0xFFFFFF);
    host.SetCloneSource(100, 100, green);
    BrushVariant brush = SmallHost::PlainBrush();
    brush.pen_type = PaintMethod::CloneFlatOverwrite;
    host.Use(brush);
    host.Stroke({SmallHost::At(50, 50), SmallHost::At(150, 50)});
    EXPECT_EQ(host.Pixel(99, 50), green);
    EXPECT_EQ(host.Pixel(100, 50), 0xFFFFFFu);
}

TEST(PaintWell, CarriesTheColoursThatItStartedOn)
{
    SmallHost host(200, 100, 0xFFFFFF);
    SmallHost::Fill(host.Document().pixels, {0, 0, 50, 60}, 0xFF0000);
    SmallHost::Fill(host.Document().pixels, {50, 0, 100, 60}, 0x0000FF);
    BrushVariant brush = SmallHost::PlainBrush();
    brush.pen_type = PaintMethod::FlatOverwrite;
    brush.behavior_flags = BehaviorFlags::TwoDimensionalWell;
    brush.resat = 0; // no new paint
    host.Use(brush);
    host.Stroke({SmallHost::At(30, 50), SmallHost::At(150, 50)});
    EXPECT_EQ(host.Pixel(140, 45), 0xFF0000u);
    EXPECT_EQ(host.Pixel(140, 55), 0x0000FFu);
}

TEST(PaintWell, LoadsTheColoursOfTheChosenPlaceAlsoOnAMovedLayer)
{
    SmallHost host(200, 100);
    PictureRecord& layer = host.AddLayer();
    layer.origin_h = 30;
    SmallHost::Fill(layer.pixels, {0, 0, 100, 200}, 0xFFFFFF);
    SmallHost::Fill(layer.pixels, {0, 0, 100, 50}, green);
    BrushVariant brush = SmallHost::PlainBrush();
    brush.resat = 0;
    brush.behavior_flags |= BehaviorFlags::TwoDimensionalWell | BehaviorFlags::MultiColorBrush;
    host.Use(brush);
    multi_color_loading_setup({50, 60}); // in the document: column 30 of the layer
    for (const double y : {30, 70}) {    // and for every stroke
        host.Stroke({SmallHost::At(120, y), SmallHost::At(160, y)});
        EXPECT_EQ(host.Pixel(140, int(y)), green);
    }
}

TEST(PaintWell, StartsOutsideThePictureWithItsEdge)
{
    SmallHost host(100, 100, 0x123456);
    BrushVariant brush = SmallHost::PlainBrush();
    brush.pen_type = PaintMethod::FlatOverwrite;
    brush.behavior_flags = BehaviorFlags::TwoDimensionalWell;
    brush.resat = 0;
    host.Use(brush);
    const std::vector<uint32_t> before = host.Pixels();
    host.Stroke({SmallHost::At(-60, 50), SmallHost::At(50, 50)});
    EXPECT_EQ(host.Pixels(), before);
}
