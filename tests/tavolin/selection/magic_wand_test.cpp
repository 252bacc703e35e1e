#include "tavolin/selection/magic_wand.h"

#include "tests/tavolin/document/document_fixture.h"

#include "riplib/picture_database.h"
#include "tavolin/document/current_layer.h"

namespace
{

constexpr uint32_t red = 0xFF0000, black = 0;

struct MagicWand : DocumentTest {
    ~MagicWand() override { reset_magic_wand(); }

    void Click(Point place, const WandOptions& options)
    {
        set_wand_options(options);
        magic_wand_begin(document.get(), place);
        magic_wand_select(document.get(), SelectionMode::Replace);
    }
    int MaskAt(int h, int v) const { return int(document->pixels->GetPixel(v, h) >> 24); }

    ShownPixels view{*document};
};

constexpr WandOptions exact = {.tolerance = 0, .feather = 0, .smooth_edges = false, .contiguous = true};

} // namespace

TEST_F(MagicWand, SelectsALineOrWhatLiesBesideItButNotBoth)
{
    fill(*document, {0, 100, 400, 101}, black);
    Click({50, 100}, exact);
    EXPECT_EQ(document->mask_bounds, Rect(0, 100, 400, 101));
    Click({50, 99}, exact);
    EXPECT_EQ(document->mask_bounds, Rect(0, 0, 400, 100));
}

TEST_F(MagicWand, TellsBlackFromRed)
{
    fill(*document, {0, 0, 400, 300}, red);
    fill(*document, {0, 300, 400, 600}, black);
    WandOptions tolerant = exact;
    tolerant.tolerance = 32;
    for (const int feather : {0, 200}) {
        tolerant.feather = feather;
        Click({50, 100}, tolerant);
        EXPECT_EQ(document->mask_bounds, Rect(0, 0, 400, 300)) << feather;
        Click({50, 400}, tolerant);
        EXPECT_EQ(document->mask_bounds, Rect(0, 300, 400, 600)) << feather;
    }
}

TEST_F(MagicWand, SelectsThePixelsAtTheEdgesOfThePictureWholly)
{
    fill(*document, {100, 100, 200, 200}, black);
    WandOptions smooth = exact;
    smooth.smooth_edges = true;
    Click({50, 50}, smooth);
    for (const Point edge : {Point{0, 0}, Point{0, 300}, Point{200, 599}, Point{399, 599}})
        EXPECT_EQ(MaskAt(edge.h, edge.v), 0) << edge.h << ' ' << edge.v;
    EXPECT_NEAR(MaskAt(99, 150), 85, 1) << "softer beside the subject";

    magic_wand_limit(document.get(), Rect{0, 300, 100, 400});
    magic_wand_select(document.get(), SelectionMode::Replace);
    EXPECT_EQ(MaskAt(350, 0), 0);
    EXPECT_NEAR(MaskAt(350, 99), 85, 1);
}

TEST_F(MagicWand, SelectsALayersOutermostPaintWholly)
{
    layer* const photograph = add_layer({100, 100, 300, 300}, red);
    fill(*photograph, {150, 150, 200, 200}, black);
    set_current_layer(document.get(), photograph);
    WandOptions smooth = exact;
    smooth.smooth_edges = true;
    Click({120, 120}, smooth);
    for (const Point edge : {Point{100, 100}, Point{150, 100}, Point{299, 299}})
        EXPECT_EQ(MaskAt(edge.h, edge.v), 0) << edge.h << ' ' << edge.v;
    EXPECT_EQ(MaskAt(99, 150), 255);
    EXPECT_NEAR(MaskAt(149, 170), 85, 1);
}
