#include "tests/tavolin/document/document_fixture.h"

#include "tavolin/document/canvas_grid.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/compositing_passes.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/layers/wet/impasto.h"

#include "riplib/combine_methods.h"
#include "riplib/picture_database.h"

#include <omp.h>

namespace
{

constexpr Fixed one = 0x10000;
constexpr uint32_t red = 0x00FF0000;
constexpr uint32_t half_blue = 0x800000FF;

struct ViewRendering : DocumentTest {
    ShownPixels view{*document};
};

TEST_F(ViewRendering, ShowsThePictureAndWhatLiesAroundIt)
{
    document->pixels->pb_put(399, 599, 1, &red);
    view.Show(one);
    EXPECT_EQ(view.At(599, 399), red);
    EXPECT_EQ(view.At(598, 399), white);
    EXPECT_EQ(view.At(600, 399), view_background_color());
    EXPECT_EQ(view.At(599, 400), view_background_color());
}

TEST_F(ViewRendering, EnlargesPixelsToSquares)
{
    document->pixels->pb_put(10, 20, 1, &red);
    view.Show(4 * one);
    EXPECT_EQ(view.At(80, 40), red);
    EXPECT_EQ(view.At(83, 43), red);
    EXPECT_EQ(view.At(84, 43), white);
    EXPECT_EQ(view.At(79, 40), white);
}

TEST_F(ViewRendering, AveragesPixelsWhenReduced)
{
    const uint32_t stripe[] = {0x00000000, 0x00FFFFFF};
    for (int h = 0; h < 600; h += 2)
        document->pixels->pb_put(0, h, 2, stripe);
    view.Show(one / 2);
    EXPECT_EQ(view.At(0, 0), 0x00BFBFBFu); // (0 + 255 + 255 + 255) / 4
    EXPECT_EQ(view.At(0, 1), white);
}

TEST_F(ViewRendering, BlendsTranslucentLayersOnceAtTileBorders)
{
    add_layer({-40, -40, 440, 640}, half_blue);
    const ViewMatrix turned = {56756, 32768, -32768, 56756};   // 30 degrees
    const ViewMatrix diagonal = {46341, 46341, -46341, 46341}; // runs through a tile are longest
    for (const Fixed zoom : {one / 3, one * 79 / 100, one, one * 3 / 2, 3 * one})
        for (const ViewMatrix& matrix : {ViewMatrix{}, turned, diagonal}) {
            view.Show(zoom, matrix);
            const uint32_t blended = view.At(20, 20);
            for (const uint32_t pixel : view.pixels)
                ASSERT_TRUE(pixel == blended || pixel == view_background_color()) << std::hex << pixel << " " << zoom;
        }
}

TEST_F(ViewRendering, APartDrawnAgainLooksAsBefore)
{
    for (int v = 0; v < 400; v += 3)
        fill(*document, {int16_t(v), 0, int16_t(v + 1), 600}, 0x00102030 + v * 0x010203);
    add_layer({30, 100, 300, 500}, half_blue);
    view.Show(one * 7 / 10, {56756, 32768, -32768, 56756});
    const std::vector<uint32_t> before = view.pixels;
    for (const Rect& part : {Rect{0, 0, 50, 50}, Rect{100, 130, 333, 411}, Rect{239, 239, 241, 241}})
        canvas_render_rect(document.get(), &part);
    EXPECT_EQ(view.pixels, before);
}

TEST_F(ViewRendering, DoesNotDependOnTheNumberOfThreads)
{
    add_layer({30, 100, 300, 500}, half_blue)->composite_method = 9;
    view.Show(one * 5 / 3);
    const std::vector<uint32_t> before = view.pixels;
    const int threads = omp_get_max_threads();
    omp_set_num_threads(1);
    view.Show(one * 5 / 3);
    omp_set_num_threads(threads);
    EXPECT_EQ(view.pixels, before);
}

TEST_F(ViewRendering, AgreesWithFlattenedRows)
{
    for (int method = 0; method < method_count; ++method) {
        layer* object = add_layer({int16_t(10 * method), 20, 390, 580}, 0x40000000 | method * 0x070503);
        object->composite_method = int16_t(method);
        object->opacity = uint16_t(0xFFFF - method * 1500);
        if (method % 3 == 0)
            create_layer_mask_covering(object, document->bounds, uint8_t(50 + method * 5));
        if (method == 9)
            object->flags |= cruiser_flag::hidden; // its pattern depends on where a run begins
    }
    view.Show(one);
    std::vector<uint32_t> row(600);
    for (int v = 0; v < 400; v += 7) {
        composite_row(document.get(), v, 0, 600, row.data());
        for (int h = 0; h < 600; ++h)
            ASSERT_EQ(view.At(h, v) & 0xFFFFFF, row[h] & 0xFFFFFF) << h << " " << v;
    }
}

TEST_F(ViewRendering, ShowsLayersOfUnknownMethodsAsNormalOnes)
{
    add_layer({0, 0, 50, 50}, half_blue)->composite_method = 11;
    layer* const unknown = add_layer({0, 0, 50, 50}, 0x80336699);
    uint32_t normal = 0;
    composite_row(document.get(), 20, 20, 1, &normal);
    for (const int method : {-1, 7, 10, 16, 20, int(method_count)}) {
        unknown->composite_method = int16_t(method);
        uint32_t pixel = 0;
        composite_row(document.get(), 20, 20, 1, &pixel);
        EXPECT_EQ(pixel, normal) << method;
    }
}

TEST_F(ViewRendering, AHiddenDocumentShowsACheckerboardUnderItsLayers)
{
    document->flags |= cruiser_flag::hidden;
    add_layer({100, 100, 110, 110}, red);
    view.Show(one);
    EXPECT_EQ(view.At(0, 0), 0x00CCCCCCu);
    EXPECT_EQ(view.At(8, 0), 0x00FFFFFFu);
    EXPECT_EQ(view.At(105, 105), red);
}

TEST_F(ViewRendering, LightsTheReliefOfLargePicturesInParts)
{
    const Owned<canvas> large(new_document(3000, 4000, "", white, false));
    ASSERT_TRUE(ensure_impasto_map(large.get()));
    large->impasto_display = true;
    ShownPixels shown{*large};
    shown.Show(one / 8);
    const uint32_t lit = shown.At(250, 200);
    for (int v = 0; v < 375; ++v)
        for (int h = 0; h < 500; ++h)
            ASSERT_EQ(shown.At(h, v), lit) << h << " " << v;
}

TEST_F(ViewRendering, ShowsAMaskAloneWithoutTheReliefOfThePicture)
{
    new_mask_channel(document.get(), document.get(), "");
    refresh_channels_palette();
    set_channel_item_shown(document.get(), channel_item_at_row(document.get(), 1), true);
    set_channel_item_shown(document.get(), channel_item_at_row(document.get(), 0), false);
    view.Show(one);
    const std::vector<uint32_t> flat = view.pixels;
    ASSERT_TRUE(ensure_impasto_map(document.get()));
    ASSERT_TRUE(ensure_impasto_depth_database(document.get()));
    document->impasto_display = true;
    const std::vector<uint32_t> high(50, 0x8400);
    for (int v = 100; v < 150; ++v)
        document->depth_plane->pb_put(v, 100, int(high.size()), high.data());
    view.Show(one);
    EXPECT_EQ(view.pixels, flat);
}

TEST_F(ViewRendering, LightsARowAsItWouldWithoutTheShorterOneAboveIt)
{
    ASSERT_TRUE(ensure_impasto_map(document.get()));
    document->impasto_display = true;
    const std::vector<uint32_t> depth(600, 0x4000);
    document->depth_plane->pb_put(5, 0, 600, depth.data());
    std::vector<uint32_t> alone(12), after(12);
    reset_impasto_row_cache();
    composite_row(document.get(), 6, 0, 12, alone.data());
    reset_impasto_row_cache();
    composite_row(document.get(), 5, 0, 11, after.data());
    composite_row(document.get(), 6, 0, 12, after.data());
    EXPECT_EQ(after, alone);
}

// Scaled, turned and scrolled views, with relief and the grid: a change that is drawn in its own part only.
TEST_F(ViewRendering, AChangedPartLooksAsInAWholeView)
{
    ASSERT_TRUE(ensure_impasto_map(document.get()));
    document->impasto_display = true;
    const auto ridges = [this](const Rect& area, uint32_t height) {
        const std::vector<uint32_t> row(size_t(area.right - area.left), height);
        for (int v = area.top; v < area.bottom; v += 2)
            document->depth_plane->pb_put(v, area.left, int(row.size()), row.data());
    };
    toggle_grid();
    for (const ViewMatrix& matrix : {ViewMatrix{}, ViewMatrix{56756, 32768, -32768, 56756}}) {
        for (const Fixed zoom : {one / 4, one / 3, one * 3 / 4, one, one * 3 / 2, 3 * one}) {
            const Rect part = {31, 47, 142, 190};
            fill(*document, part, 0x00FFFFFF);
            ridges(part, 0x8000);
            view.Show(zoom, matrix);
            fill(*document, part, 0x00204060 + zoom);
            ridges(part, 0x8400);
            canvas_render_rect(document.get(), &part);
            const std::vector<uint32_t> in_part = view.pixels;
            view.Show(zoom, matrix);
            size_t different = 0;
            for (size_t i = 0; i < in_part.size(); ++i)
                different += in_part[i] != view.pixels[i];
            EXPECT_EQ(different, 0u) << zoom << " " << matrix.m1;
        }
    }
    toggle_grid();
}

// Neighbours of what is shown may lie in a tile of which nothing is.
TEST_F(ViewRendering, LightsPartsThatEndWhereTilesDo)
{
    ASSERT_TRUE(ensure_impasto_map(document.get()));
    document->impasto_display = true;
    view.Show(one);
    for (int16_t edge = tile_size - 2; edge <= tile_size + 2; ++edge) {
        const Rect above = {20, 20, edge, 40}, below = {edge, 20, 300, 40};
        fill(*document, above, red);
        canvas_render_rect(document.get(), &above);
        canvas_render_rect(document.get(), &below);
        EXPECT_EQ(view.At(30, edge - 1), view.At(30, 30)) << edge;
    }
}

TEST_F(ViewRendering, ShowsChangesFarFromTheWindowsCorner)
{
    const Owned<canvas> wide(new_document(100, 6000, "", white, false));
    ShownPixels shown{*wide};
    shown.Show(12 * one);
    const Rect whole = wide->Whole();
    fill(*wide, whole, red);
    canvas_render_rect(wide.get(), &whole);
    EXPECT_EQ(shown.At(10, 10), red);
}

// Relief and all: what painters see is what they save.
TEST_F(ViewRendering, ReliefInFilesIsThatOfTheWindow)
{
    ASSERT_TRUE(ensure_impasto_map(document.get()));
    document->impasto_display = true;
    const auto raise = [](picture& target, const Rect& area) {
        const std::vector<uint32_t> row(size_t(area.right - area.left), 0x8600);
        for (int v = area.top; v < area.bottom; v += 3)
            target.depth_plane->pb_put(v - target.origin_v, area.left - target.origin_h, int(row.size()), row.data());
    };
    raise(*document, {10, 10, 200, 500});
    layer* const tint = add_layer({20, 20, 100, 300}, half_blue); // has no relief of its own
    tint->opacity = 0x1000;
    layer* masked = nullptr;
    for (const int16_t method : {1, 2, 3}) {
        masked = add_layer({100, int16_t(150 * method), 300, int16_t(150 * method + 120)}, 0x40208040);
        ASSERT_TRUE(ensure_impasto_depth_database(masked));
        masked->depth_method = method;
        masked->opacity = 0x9000;
        raise(*masked, masked->bounds);
        create_layer_mask_covering(masked, document->bounds, 150);
    }
    const auto expect_equal = [this] {
        view.Show(one);
        std::vector<uint32_t> row(600);
        reset_impasto_row_cache();
        for (int v = 0; v < 400; ++v) {
            composite_row(document.get(), v, 0, 600, row.data());
            for (int h = 0; h < 600; ++h)
                ASSERT_EQ(view.At(h, v) & 0xFFFFFF, row[size_t(h)] & 0xFFFFFF) << h << " " << v;
        }
    };
    expect_equal();
    // What is not there casts no shadow.
    masked->opacity = 0;
    expect_equal();
    EXPECT_EQ(view.At(470, 250), view.At(470, 253));
    EXPECT_EQ(view.At(470, 250), view.At(470, 251));
}

TEST_F(ViewRendering, LightsAPreviewLikeThePictureFromWhichItIsCut)
{
    ASSERT_TRUE(ensure_impasto_map(document.get()));
    document->impasto_display = true;
    layer* const relief = add_layer({0, 0, 100, 200}, 0x00808080);
    relief->depth_method = 1;
    ASSERT_TRUE(new_database_ref(relief->depth_plane, relief, relief->width, relief->height, 0x8000));
    const Rect all = {0, 0, 100, 200}, part = {40, 50, 60, 90};
    for (int v = all.top; v < all.bottom; ++v)
        for (int h = all.left; h < all.right; ++h) {
            const auto depth = uint32_t(0x4000 + (h * 37 + v * 91) % 0x4000);
            relief->depth_plane->pb_put(v - relief->origin_v, h - relief->origin_h, 1, &depth);
        }
    std::vector<uint32_t> whole(200 * 100), shown(40 * 20), own(40 * 20, 0x00808080);
    composite_rect(document.get(), whole.data(), 100, 200, all);
    composite_preview_rect(document.get(), shown.data(), 20, 40, part, {relief, own.data()});
    for (int v = 0; v < 20; ++v)
        for (int h = 0; h < 40; ++h)
            ASSERT_EQ(shown[size_t(v * 40 + h)], whole[size_t((v + 40) * 200 + h + 50)]) << h << ' ' << v;
    const std::vector<uint32_t> flat(40 * 20, 0x8000);
    composite_preview_rect(document.get(), shown.data(), 20, 40, part,
                           {.target = relief, .pixels = own.data(), .heights = flat.data()});
    EXPECT_EQ(std::ranges::count(shown, shown[0]), 40 * 20) << "the effect has made it even";
}

} // namespace
