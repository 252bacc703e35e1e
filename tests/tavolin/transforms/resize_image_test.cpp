#include "tavolin/transforms/resize_image.h"

#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/shape.h"
#include "tavolin/layers/annotations.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/layers/wet/water_color_layer.h"
#include "tavolin/shapes/shape_creation.h"
#include "tavolin/transforms/canvas_size.h"
#include "tavolin/transforms/resize_dialog.h"
#include "tavolin/transforms/rotation.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/drawn_layers.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/painting/painter.h"

#include "bristlon/wet/digital_wet.h"
#include "riplib/picture_database.h"

#include <bit>
#include <functional>
#include <vector>

namespace
{

// A white document of 600 by 300 pixels with a layer that holds a blue rectangle.
struct ResizedImage : Painter {
    ResizedImage()
    {
        object = new_layer_for_rect(document, blue_area, 0xFFFFFFFF);
        object->origin_h = int16_t(blue_area.left - object->content_h);
        object->origin_v = int16_t(blue_area.top - object->content_v);
        object->bounds = blue_area;
        put_layer(*object, top_of(*document));
        fill_picture_rect(
            object,
            {object->content_v, object->content_h, int16_t(object->content_v + 40), int16_t(object->content_h + 60)},
            0x0000FF, true, false);
        fill_picture_rect(document, {0, 0, 100, 100}, 0xFF0000, true, false);
    }

    uint32_t LayerPixel(int v, int h) { return object->pixels->GetPixel(v - object->origin_v, h - object->origin_h); }

    static constexpr Rect blue_area = {20, 100, 60, 160};
    layer* object = nullptr;
};

} // namespace

TEST_F(ResizedImage, ScalesEverythingAndComesBack)
{
    const int16_t height = document->height, width = document->width;
    ASSERT_TRUE(resize_document(*document, 0.5));
    EXPECT_EQ(document->height, height / 2);
    EXPECT_EQ(document->width, width / 2);
    EXPECT_EQ(object->bounds, (Rect{10, 50, 30, 80}));
    EXPECT_EQ(LayerPixel(20, 60), 0x0000FFu);
    EXPECT_EQ(LayerPixel(20, 90) >> 24, 0xFFu);
    EXPECT_EQ(document->pixels->GetPixel(25, 25) & 0xFFFFFF, 0xFF0000u);
    EXPECT_EQ(document->pixels->GetPixel(60, 60) & 0xFFFFFF, 0xFFFFFFu);
    undo_last(false);
    EXPECT_EQ(document->height, height);
    EXPECT_EQ(document->width, width);
    EXPECT_EQ(object->bounds, blue_area);
    EXPECT_EQ(LayerPixel(59, 159), 0x0000FFu);
    redo_last();
    EXPECT_EQ(document->width, width / 2);
    EXPECT_EQ(object->bounds, (Rect{10, 50, 30, 80}));
}

// Clear pixels are black, which nobody may see.
TEST_F(ResizedImage, HasNoDarkRimsAroundPaint)
{
    object->masking_on = true;
    for (const double factor : {0.37, 0.9, 1.7}) {
        fill_picture_rect(object, object->Whole(), clear_pixel, true, false);
        const Rect painted = {21, 101, 58, 160};
        fill_picture_rect(object, moved_rect(painted, -object->origin_h, -object->origin_v), 0x40E0C020, true, false);
        ASSERT_TRUE(resize_document(*document, factor));
        for (int v = 0; v < document->height; ++v)
            for (int h = 0; h < document->width; ++h) {
                const uint32_t pixel = LayerPixel(v, h);
                for (const int channel : {0, 8, 16})
                    ASSERT_TRUE(pixel >> 24 > 200 ||
                                std::abs(int(pixel >> channel & 255) - (0xE0C020 >> channel & 255)) < 5)
                        << factor << " " << std::hex << pixel;
            }
        undo_last(false);
    }
}

// A piece of the picture above itself is not to be seen, however the factor rounds, nor is its mask.
TEST_F(ResizedImage, KeepsLayersAndMasksOnWhatTheyLieOn)
{
    const auto look = [](int v, int h) { return uint32_t(std::abs((h * 3 + v * 2) % 64 - 32) * 6 + 20) * 0x010101; };
    const Rect area = {21, 101, 62, 162};
    layer* const piece = new_layer_for_rect(document, area, clear_pixel);
    piece->masking_on = true;
    put_layer(*piece, top_of(*document));
    for (int v = 0; v < document->height; ++v)
        for (int h = 0; h < document->width; ++h) {
            const uint32_t pixel = look(v, h);
            document->pixels->pb_put(v, h, 1, &pixel);
            if (v >= area.top && v < area.bottom && h >= area.left && h < area.right)
                piece->pixels->pb_put(v - piece->origin_v, h - piece->origin_h, 1, &pixel);
        }
    ASSERT_TRUE(create_layer_mask_channel(piece, area, document->bounds, 255));
    for (const double factor : {0.33, 0.5, 1.37}) {
        ASSERT_TRUE(resize_document(*document, factor));
        int most = 0;
        const auto inside = [factor](int side, int by) {
            return int(side * factor) + by;
        }; // its rim mixes with nothing
        for (int v = inside(area.top, 3); v < inside(area.bottom, -2); ++v)
            for (int h = inside(area.left, 3); h < inside(area.right, -2); ++h) {
                const uint32_t above = piece->pixels->GetPixel(v - piece->origin_v, h - piece->origin_h);
                most = std::max(most, std::abs(int(above & 255) - int(document->pixels->GetPixel(v, h) & 255)));
            }
        EXPECT_LE(most, 3) << factor;
        const Rect mask = mask_channel_get_bounds(*piece->layer_mask);
        EXPECT_EQ(mask.top, 0);
        EXPECT_EQ(mask.left, 0);
        undo_last(false);
    }
}

// With the room around a layer, lengths of 16 bits don't hold three such pictures.
TEST_F(ResizedImage, KeepsLayersOfTallPicturesOnTheirCanvas)
{
    canvas* const strip = new_document(16001, 20, L"", 0xFFFFFF, false);
    set_current_document(strip);
    layer* const above = new_layer_for_rect(strip, strip->Whole(), clear_pixel);
    above->masking_on = true;
    put_layer(*above, top_of(*strip));
    auto* const wash = static_cast<water_color_layer*>(new_water_color_layer(strip, nullptr));
    put_layer(*wash, top_of(*strip));
    for (int v = 0; v < strip->height; ++v) {
        const bool is_light = v / 5 % 2;
        const std::vector<uint32_t> row(20, is_light ? 0xFFFFFF : 0),
            water(20, std::bit_cast<uint32_t>(float(is_light)));
        strip->pixels->pb_put(v, 0, 20, row.data());
        above->pixels->pb_put(v - above->origin_v, -above->origin_h, 20, row.data());
        wash->Water()->pb_put(v - wash->origin_v, -wash->origin_h, 20, water.data());
    }
    ASSERT_TRUE(resize_document(*strip, 0.45));
    float paint = 0, water = 0;
    for (int v = 0; v < strip->height; ++v) {
        const auto below = float(strip->pixels->GetPixel(v, 4) & 255);
        const auto on_layer = float(above->pixels->GetPixel(v - above->origin_v, 4 - above->origin_h) & 255);
        const auto wet = std::bit_cast<float>(wash->Water()->GetPixel(v - wash->origin_v, 4 - wash->origin_h));
        paint = std::max(paint, std::abs(on_layer - below));
        water = std::max(water, std::abs(wet * 255 - below));
    }
    EXPECT_LE(paint, 4);
    EXPECT_LE(water, 25); // its values don't swing
    set_current_document(document);
    release_cruiser(strip);
}

TEST_F(ResizedImage, KeepsOutlinesOnTheirFillHoweverFarItIsEnlarged)
{
    constexpr int16_t side = 16;
    canvas* const sprite = new_document(side, side, L"", 0xFFFFFF, false);
    set_current_document(sprite);
    layer* const above = new_layer_for_rect(sprite, sprite->Whole(), clear_pixel);
    above->masking_on = true;
    put_layer(*above, top_of(*sprite));
    for (const int16_t h : {0, 2, 13}) {
        const Rect line = {0, h, side, int16_t(h + 1)};
        fill_picture_rect(sprite, line, 0, true, false);
        fill_picture_rect(above, moved_rect(line, -above->origin_h, -above->origin_v), 0xFF0000, true, false);
    }
    ASSERT_TRUE(resize_document(*sprite, 8));
    EXPECT_EQ(above->bounds, sprite->Whole());
    for (int h = 0; h < sprite->width; ++h) {
        const uint32_t paint = above->pixels->GetPixel(64 - above->origin_v, h - above->origin_h);
        EXPECT_NEAR(int(paint >> 24), int(sprite->pixels->GetPixel(64, h) & 255), 2) << h;
        EXPECT_EQ(above->pixels->GetPixel(-above->origin_v, h - above->origin_h), paint) << h;
    }
    set_current_document(document);
    release_cruiser(sprite);
}

// Such a stroke leaves the layer wider than the picture, and mostly clear there.
TEST_F(ResizedImage, HasNoLightRimWhereAStrokeWentOverItsEdge)
{
    constexpr uint32_t dark = 0x102030;
    const Rect beyond = {-20, -30, 300, 600};
    layer* const filled = new_layer_for_rect(document, beyond, clear_pixel);
    filled->masking_on = true;
    put_layer(*filled, top_of(*document));
    for (const Rect& painted : {document->Whole(), Rect{100, -10, 120, 10}})
        fill_picture_rect(filled, moved_rect(painted, -filled->origin_h, -filled->origin_v), dark, true, false);
    for (const double factor : {1.37, 4.0}) {
        ASSERT_TRUE(resize_document(*document, factor));
        for (int v = 0; v < document->height; ++v)
            for (const int h : {0, 1, document->width / 2, document->width - 1})
                ASSERT_EQ(filled->pixels->GetPixel(v - filled->origin_v, h - filled->origin_h), dark) << v << " " << h;
        undo_last(false);
    }
}

TEST_F(ResizedImage, HasReliefAndWetPaintUpToItsEdges)
{
    constexpr uint32_t thick = 0xA000, wet = 0x80203040;
    layer* const painted = new_layer_for_rect(document, document->Whole(), clear_pixel);
    put_layer(*painted, top_of(*document));
    ASSERT_TRUE(ensure_impasto_depth_database(painted));
    painted->digital_wet = new DigitalWet(painted, 0, true);
    const std::vector<uint32_t> relief(size_t(document->width), thick), paint(relief.size(), wet);
    for (int v = -painted->origin_v; v < document->height - painted->origin_v; ++v) {
        painted->depth_plane->pb_put(v, -painted->origin_h, document->width, relief.data());
        painted->digital_wet_plane->pb_put(v, -painted->origin_h, document->width, paint.data());
    }
    ASSERT_TRUE(resize_document(*document, 3));
    EXPECT_EQ(painted->bounds, document->Whole());
    for (const auto& [v, h] : {std::pair{0, 0}, {document->height - 1, document->width - 1}}) {
        EXPECT_EQ(painted->depth_plane->GetPixel(v - painted->origin_v, h - painted->origin_h), thick);
        EXPECT_EQ(painted->digital_wet_plane->GetPixel(v - painted->origin_v, h - painted->origin_h), wet);
    }
}

// Else the next stroke goes onto the canvas.
TEST_F(ResizedImage, ReturnsToTheLayerThatWasCurrent)
{
    const ShownPixels view(*document);
    ASSERT_TRUE(set_current_layer(document, object));
    ASSERT_TRUE(resize_document(*document, 0.5));
    undo_last(false);
    EXPECT_EQ(document->current_layer, object);
}

TEST_F(ResizedImage, ScalesTheStrokesOfShapes)
{
    shape& drawn = new_shape_from_rect(*document, {100, 100, 200, 300}, ShapeKind::Rectangle);
    drawn.flags |= shape_flag::stroked;
    drawn.stroke_width = 20 << 16;
    refresh_shape(drawn);
    const Rect bounds = drawn.bounds;
    ASSERT_TRUE(resize_document(*document, 0.5));
    EXPECT_EQ(drawn.bounds, (Rect{45, 45, 105, 155}));
    undo_last(false);
    EXPECT_EQ(drawn.stroke_width, 20 << 16);
    EXPECT_EQ(drawn.bounds, bounds);
}

TEST_F(ResizedImage, KeepsItsGuidesOnWhatTheyStandOn)
{
    add_guide(document, 100 * 65536, true);
    add_guide(document, 60 * 65536, false);
    const auto are_at = [this](int across, int down) {
        return document->guides.vertical[0].position == across * 65536 &&
               document->guides.horizontal[0].position == down * 65536;
    };
    ASSERT_TRUE(resize_document(*document, 0.5));
    EXPECT_TRUE(are_at(50, 30));
    ASSERT_TRUE(set_canvas_area(document, {10, 20, 100, 200}));
    EXPECT_TRUE(are_at(30, 20));
    undo_last(false);
    EXPECT_TRUE(are_at(50, 30));
    undo_last(false);
    EXPECT_TRUE(are_at(100, 60));
    redo_last();
    EXPECT_TRUE(are_at(50, 30));
}

// Painters change them without steps of Undo.
TEST_F(ResizedImage, TakesGuidesAndNotesBackThatCameSince)
{
    constexpr Fixed first = 33 * 65536 + 1, second = 101 * 65536 + 1;
    const struct {
        const char* what;
        std::function<void(canvas& document)> reshape;
        Point place; // of what lay at 80, 100
        std::vector<Fixed> upright, level;
    } cases[] = {
        {"scaled", [](canvas& all) { resize_document(all, 0.25); }, {20, 25}, {second}, {80 * 65536}},
        {"cut",
         [](canvas& all) {
             set_canvas_area(&all, {20, 30, 200, 400});
         },
         {60, 70},
         {second},
         {80 * 65536}},
        {"turned", [](canvas&) { rotate_canvas(90); }, {500, 80}, {first, 100 * 65536}, {}},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        delete_all_guides(*document);
        add_guide(document, first, true);
        add_guide(document, second, true);
        test.reshape(*document);
        RulerGuides& guides = document->guides.Along(document->guides.horizontal.empty());
        guides.erase(guides.begin());
        add_guide(document, test.place.v * 65536, false);
        const annotation* const note = add_annotation(*document, *document, test.place, test.place);
        undo_last(false);
        const auto positions = [this](bool upright) {
            std::vector<Fixed> found;
            for (const RulerGuide& guide : document->guides.Along(upright))
                found.push_back(guide.position);
            return found;
        };
        EXPECT_EQ(positions(true), test.upright);
        EXPECT_EQ(positions(false), test.level);
        EXPECT_EQ(note->area, (Rect{80, 100, 80, 100}));
    }
}

TEST_F(ResizedImage, TakesANoteAlongFromTheVeryCorner)
{
    const annotation* const note = add_annotation(*document, *document, {0, 0}, {0, 0});
    set_canvas_area(document, {-20, -30, 400, 600});
    EXPECT_EQ(note->area, (Rect{20, 30, 20, 30}));
    undo_last(false);
    EXPECT_EQ(note->area, Rect());
}

TEST_F(ResizedImage, ScalesTheMaskOfALayer)
{
    ASSERT_TRUE(create_layer_mask_covering(object, document->bounds, 255));
    const Rect before = mask_channel_get_bounds(*object->layer_mask);
    ASSERT_TRUE(resize_document(*document, 2));
    EXPECT_EQ(mask_channel_get_bounds(*object->layer_mask),
              (Rect{int16_t(before.top * 2), int16_t(before.left * 2), int16_t(before.bottom * 2),
                    int16_t(before.right * 2)}));
    undo_last(false);
    EXPECT_EQ(mask_channel_get_bounds(*object->layer_mask), before);
}

TEST_F(ResizedImage, RefusesSizesThatNoDocumentHas)
{
    const int16_t width = document->width;
    EXPECT_FALSE(resize_document(*document, 100));
    EXPECT_EQ(document->width, width);
    EXPECT_EQ(object->bounds, blue_area);
    ASSERT_TRUE(resize_document(*document, 0.0001));
    EXPECT_EQ(document->width, 1);
}

TEST_F(ResizedImage, ChangesTheResolutionAlone)
{
    document->resolution = 72;
    ASSERT_TRUE(set_document_resolution(*document, 144));
    EXPECT_EQ(document->resolution, 144);
    undo_last(false);
    EXPECT_EQ(document->resolution, 72);
}

TEST_F(ResizedImage, CutsOffTheSidesOfTheCurrentLayer)
{
    set_current_layer(document, object);
    const int16_t width = document->width;
    ASSERT_TRUE(apply_canvas_size(*document, {-5, -10, 0, 0}));
    EXPECT_EQ(document->width, width) << "the document stays";
    EXPECT_EQ(object->bounds, (Rect{25, 110, 60, 160}));
    EXPECT_EQ(LayerPixel(25, 110), 0x0000FFu);
    EXPECT_EQ(LayerPixel(24, 110) >> 24, 0xFFu);
    EXPECT_FALSE(apply_canvas_size(*document, {-40, 0, 0, 0}));
    undo_last(false);
    EXPECT_EQ(object->bounds, blue_area);
    EXPECT_EQ(LayerPixel(20, 100), 0x0000FFu);
}
