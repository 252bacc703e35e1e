#include "bristlon/host/canvas_reach.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/guide_lines.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_transform.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/pixels/quad_mapping.h"
#include "tavolin/document/pixels/quad_resampling.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/save_format.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/shape.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_margins.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/layers/layer_rows.h"
#include "tavolin/selection/selection_floating.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/shapes/shape_creation.h"
#include "tavolin/transforms/canvas_size.h"
#include "tavolin/transforms/flipping.h"
#include "tavolin/transforms/free_transform.h"
#include "tavolin/transforms/reshaping.h"
#include "tavolin/transforms/resize_image.h"
#include "tavolin/transforms/rotation.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/undo/undo_history.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/failing_memory.h"

#include "riplib/picture_database.h"

#include <functional>
#include <numbers>
#include <tuple>

namespace
{

constexpr uint32_t red = 0x00FF0000, green = 0x0000FF00, blue = 0x000000FF;

struct Transforms : DocumentTest {
    ~Transforms() override
    {
        set_current_layer(document.get(), nullptr);
        set_current_document(nullptr);
    }

    void Choose(layer* wanted) const { ASSERT_TRUE(set_current_layer(document.get(), wanted)); }
    layer* Current() const { return static_cast<layer*>(document->current_layer); }

    // Of a layer, or of the document itself; in the document.
    static uint32_t At(const picture& from, int h, int v)
    {
        return from.pixels->GetPixel(v - from.origin_v, h - from.origin_h);
    }

    size_t Steps() const { return document->history.undo.size(); }
};

std::vector<uint32_t> pixels_of(const picture& from)
{
    const Rect whole = from.Whole();
    std::vector<uint32_t> pixels(size_t(from.height) * size_t(from.width));
    EXPECT_TRUE(from.pixels->pb_get_rect(&whole, pixels.data()));
    return pixels;
}

transform_quad moved(const Rect& rect, double dx, double dy)
{
    transform_quad quad = quad_init_from_rect(rect);
    for (quad_point& corner : quad.corners)
        corner = corner + quad_point{dx, dy};
    return quad;
}

} // namespace

TEST_F(Transforms, KeepPixelsExactWhereTheyMeetTheNewOnes)
{
    const Rect area = {0, 0, 7, 10};
    picture_database from;
    ASSERT_TRUE(new_database_ref(from, nullptr, 10, 7, clear_pixel));
    const auto word = [](int h, int v) { return uint32_t(v * 20) << 24 | uint32_t(h * 25) << 8 | uint32_t(v * 30); };
    for (int v = 0; v < 7; ++v)
        for (int h = 0; h < 10; ++h) {
            const uint32_t pixel = word(h, v);
            from->pb_put(v, h, 1, &pixel);
        }
    struct Case {
        const char* what;
        transform_quad quad;
        std::function<Point(int h, int v)> lands;
    };
    const quad_point middle = {5, 3.5};
    const Case cases[] = {
        {"moved", moved(area, 30, -2),
         [](int h, int v) {
             return Point{int16_t(v - 2), int16_t(h + 30)};
         }},
        {"mirrored", mirrored_quad(area, true),
         [](int h, int v) {
             return Point{int16_t(v), int16_t(9 - h)};
         }},
        {"upside down", mirrored_quad(area, false),
         [](int h, int v) {
             return Point{int16_t(6 - v), int16_t(h)};
         }},
        {"half a turn", turned_quad(area, std::numbers::pi, middle),
         [](int h, int v) {
             return Point{int16_t(6 - v), int16_t(9 - h)};
         }},
        // Ten by seven pixels turned about their middle fall between pixels; they go to the next ones.
        {"a quarter turn", turned_quad(area, std::numbers::pi / 2, middle),
         [](int h, int v) {
             return Point{int16_t(h - 1), int16_t(8 - v)};
         }},
    };
    for (const Case& one : cases) {
        SCOPED_TRACE(one.what);
        picture_database to;
        ASSERT_TRUE(new_database_ref(to, nullptr, 60, 40, 0));
        resample_quad(one.quad, {PlaneKind::Layer, from, {}, to, {-10, -10}, clear_pixel}, {-10, -10, 30, 50});
        int wrong = 0;
        for (int v = 0; v < 7; ++v)
            for (int h = 0; h < 10; ++h) {
                const Point place = one.lands(h, v);
                wrong += to->GetPixel(place.v + 10, place.h + 10) != word(h, v);
            }
        EXPECT_EQ(wrong, 0);
        int covered = 0;
        for (int v = 0; v < 40; ++v)
            for (int h = 0; h < 60; ++h)
                covered += to->GetPixel(v, h) != clear_pixel;
        EXPECT_EQ(covered, 70);
        dispose_database_ref(to);
    }
    dispose_database_ref(from);
}

TEST_F(Transforms, LeaveNoHiddenColoursWhereTheyOnlyMovePixels)
{
    const struct {
        const char* what;
        PlaneKind kind;
        uint32_t word, moved;
    } cases[] = {
        {"clear pixels of a layer", PlaneKind::Layer, 0xFF123456, 0xFF000000},
        {"nearly clear ones", PlaneKind::Layer, 0xFE123456, 0xFE123456},
        {"pixels of a document", PlaneKind::Document, 0xFF123456, 0xFF123456},
        {"relief", PlaneKind::Relief, 0xFFFF1234, 0xFFFF1234},
        {"white paint in water", PlaneKind::WetPaint, 0x40FFFFFF, 0},
        {"paint in water", PlaneKind::WetPaint, 0x41123456, 0x41123456},
    };
    constexpr Rect area = {0, 0, 30, 40};
    for (const auto& one : cases) {
        SCOPED_TRACE(one.what);
        picture_database from, to;
        ASSERT_TRUE(new_database_ref(from, nullptr, 40, 30, 0));
        ASSERT_TRUE(new_database_ref(to, nullptr, 40, 30, 0));
        from->pb_put(10, 5, 1, &one.word);
        resample_quad(mirrored_quad(area, true), {one.kind, from, {}, to, {}, 0}, {2, 2, 28, 38});
        EXPECT_EQ(to->GetPixel(10, 34), one.moved);
    }
}

TEST_F(Transforms, AverageWhatTheyReduceAndSoftenEdges)
{
    layer* const object = add_layer({100, 100, 200, 200}, red);
    for (int16_t v = 100; v < 200; v += 2)
        fill(*object, {v, 100, int16_t(v + 1), 200}, blue);
    const Owned<layer> half(reshaped_layer(*document, *object, scaled_quad(object->bounds, 0.5, 0.5, {150, 150})));
    ASSERT_TRUE(half);
    EXPECT_EQ(half->bounds.left, 125);
    EXPECT_EQ(half->bounds.right, 175);
    EXPECT_EQ(At(*half, 150, 150), 0x00800080u) << "stripes of both colours";

    const Owned<layer> turned(
        reshaped_layer(*document, *object, turned_quad(object->bounds, std::numbers::pi / 6, {150, 150})));
    ASSERT_TRUE(turned);
    int soft = 0, opaque = 0;
    for (int h = 50; h < 250; ++h) {
        const uint32_t transparency = At(*turned, h, 110) >> 24;
        soft += transparency > 0 && transparency < 255;
        opaque += transparency == 0;
    }
    EXPECT_GT(opaque, 10);
    EXPECT_GE(soft, 2);
    EXPECT_LE(soft, 8) << "only the edges";
}

TEST_F(Transforms, MapPlacesAsTheyMapPixels)
{
    transform_quad quad = quad_init_from_rect({10, 10, 110, 210});
    quad.corners = {{{50, 20}, {150, 40}, {230, 190}, {10, 160}}};
    const QuadMapping mapping(quad);
    for (const quad_point place : {quad_point{10, 10}, {210, 110}, {60, 90}, {150, 20}}) {
        const QuadMapping::Source back = mapping.Find(mapping.Map(place), 1);
        EXPECT_NEAR(back.place.x + 10, place.x, 1e-6);
        EXPECT_NEAR(back.place.y + 10, place.y, 1e-6);
    }
}

TEST(LayerTransforms, KeepFarPlacesOnTheirSide)
{
    layer_transform transform = {};
    transform.forwards_xx = transform.forwards_yy = 3 << 16;
    transform.dest_x = 30000 << 16;
    transform.dest_y = -30000 * 65536;
    const TNxPoint place = transform_map_point(transform, {20000 << 16, -20000 * 65536});
    EXPECT_GT(place.x, 30000 << 16);
    EXPECT_LT(place.y, -30000 * 65536);
}

TEST_F(Transforms, ShowWithoutATraceUntilTheyAreApplied)
{
    ShownPixels shown(*document);
    shown.Show(0x10000);
    layer* const object = add_layer({50, 50, 100, 100}, red);
    Choose(object);
    const size_t steps = Steps();
    FreeTransform transform(*document, false);
    const transform_quad quad = moved(transform.Area(), 100, 20);
    transform.Show(quad);
    shown.Show(0x10000);
    EXPECT_EQ(shown.At(60, 60) & 0xFFFFFF, white);
    EXPECT_EQ(shown.At(160, 80) & 0xFFFFFF, red);
    EXPECT_EQ(listed_layers(*document).size(), 1u) << "what shows it is no layer of the painter's";

    transform.Hide();
    shown.Show(0x10000);
    EXPECT_EQ(shown.At(60, 60) & 0xFFFFFF, red);
    EXPECT_EQ(Steps(), steps);

    ASSERT_TRUE(transform.Apply(quad));
    EXPECT_EQ(Steps(), steps + 1);
    EXPECT_EQ(Current()->bounds.left, 150);
    EXPECT_EQ(At(*Current(), 160, 80), red);
    undo_last(false);
    EXPECT_EQ(document->current_layer, object);
    EXPECT_EQ(At(*object, 60, 60), red);
}

TEST_F(Transforms, PullWhatIsSelectedAndTheSelection)
{
    ShownPixels shown(*document);
    shown.Show(0x10000);
    fill(*document, {50, 50, 100, 100}, green);
    make_rectangle_selection(document.get(), {50, 50, 100, 75}, SelectionMode::Replace);
    {
        FreeTransform transform(*document, false);
        EXPECT_EQ(transform.Area().right, 75);
        ASSERT_TRUE(transform.Apply(moved(transform.Area(), 200, 0)));
    }
    EXPECT_EQ(At(*document, 60, 60) & 0xFFFFFF, white);
    EXPECT_EQ(At(*document, 80, 60) & 0xFFFFFF, green) << "was not selected";
    EXPECT_EQ(At(*document, 260, 60) & 0xFFFFFF, green);
    EXPECT_TRUE(point_in_selection(document.get(), {60, 260}));
    EXPECT_FALSE(point_in_selection(document.get(), {60, 60}));
    undo_last(false);
    EXPECT_EQ(At(*document, 60, 60) & 0xFFFFFF, green);
    EXPECT_TRUE(point_in_selection(document.get(), {60, 60}));
}

TEST_F(Transforms, BringBackTheOutlineOfTheSelection)
{
    ShownPixels shown(*document);
    shown.Show(0x10000);
    Choose(add_layer({50, 50, 100, 100}, red));
    make_rectangle_selection(document.get(), {50, 50, 100, 75}, SelectionMode::Replace);
    const auto outline_left = [this] {
        int16_t left = INT16_MAX;
        for (const MarqueeSegment& segment : document->marquee->outline.front())
            left = std::min({left, segment.start.h, segment.end.h});
        return left / 2;
    };
    {
        FreeTransform transform(*document, false);
        ASSERT_TRUE(transform.Apply(moved(transform.Area(), 200, 0)));
    }
    EXPECT_EQ(outline_left(), 250);
    undo_last(false);
    EXPECT_EQ(outline_left(), 50);
    redo_last();
    EXPECT_EQ(outline_left(), 250);
    EXPECT_TRUE(point_in_selection(document.get(), {60, 260}));
}

TEST_F(Transforms, TakeMasksAndChannelsOfLayersAlong)
{
    layer* const object = add_layer({100, 100, 140, 140}, red);
    ASSERT_TRUE(create_layer_mask_covering(object, document->bounds, 255));
    const auto column_hidden = [&](layer_mask_channel& mask, int h) {
        uint8_t value = 0;
        read_layer_mask_block(mask, {120, int16_t(h), 121, int16_t(h + 1)}, &value);
        return value == 0;
    };
    const Rect place = mask_channel_get_bounds(*object->layer_mask);
    const uint8_t hidden = 0;
    object->layer_mask->database->pb_put_mask_packed(120 - place.top, 105 - place.left, 1, &hidden);
    mask_channel* const channel = new_mask_channel(document.get(), object, "channel");
    const uint8_t marked = 200;
    channel->database->pb_put_mask_packed(110 - object->origin_v, 101 - object->origin_h, 1, &marked);

    const Owned<layer> flipped(reshaped_layer(*document, *object, mirrored_quad(object->bounds, true)));
    ASSERT_TRUE(flipped);
    ASSERT_TRUE(flipped->layer_mask);
    EXPECT_TRUE(column_hidden(*flipped->layer_mask, 134));
    EXPECT_FALSE(column_hidden(*flipped->layer_mask, 105));
    uint8_t value = 0;
    const auto& copied = *static_cast<const mask_channel*>(flipped->mask_channels.next);
    copied.database->pb_get_mask_packed(110 - flipped->origin_v, 138 - flipped->origin_h, 1, &value, false);
    EXPECT_EQ(value, marked);
}

// Elsewhere new paper is selected, or cannot be seen.
TEST_F(Transforms, AddPaperAsChannelsHaveIt)
{
    struct Case {
        const char* what;
        file_type_id type;
        uint8_t left, right; // halves of the channel
        bool view_masked;
        uint8_t beyond;
    };
    const Case cases[] = {
        {"a saved selection", file_type_id::riff, 0, 255, false, 0},
        {"one that is stored inversely", file_type_id::riff, 0, 255, true, 255},
        {"everything selected", file_type_id::riff, 255, 255, false, 0},
        {"an opaque picture", file_type_id::tiff, 255, 255, false, 255},
        {"an opaque picture that is stored inversely", file_type_id::targa, 0, 0, true, 0},
        {"a cut-out picture", file_type_id::tiff, 0, 255, false, 0},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.what);
        document.reset(new_document(100, 100, "", white, false));
        set_current_document(document.get());
        mask_channel* const channel = new_mask_channel(document.get(), document.get(), "channel");
        channel->view_masked = test.view_masked;
        std::vector<uint8_t> row(50, test.left);
        row.resize(100, test.right);
        for (int v = 0; v < 100; ++v)
            channel->database->pb_put_mask_packed(v, 0, 100, row.data());
        save_format_of(*document).SetType(test.type);
        save_format_of(*document).keep_alpha = true; // as the file had it
        const auto value_at = [&](int v, int h) {
            uint8_t value = 0;
            channel_get_mask_packed(channel, v, h, 1, &value);
            return value;
        };
        ASSERT_TRUE(set_canvas_area(document.get(), {-10, -10, 110, 110}));
        EXPECT_EQ(value_at(5, 60), test.beyond);
        EXPECT_EQ(value_at(60, 115), test.beyond);
        EXPECT_EQ(value_at(60, 12), test.left);
        rotate_canvas(45);
        EXPECT_EQ(value_at(2, 2), test.beyond);
    }
}

TEST_F(Transforms, SelectNothingMoreInChannelsOfLayersThatGrow)
{
    layer* const object = add_layer({100, 100, 140, 140});
    mask_channel* const channel = new_mask_channel(document.get(), object, "channel");
    channel->view_masked = true;
    ASSERT_TRUE(resize_layer_by_margins(*document, *object, {400, 400, 400, 400}));
    uint8_t value = 0;
    channel_get_mask_packed(channel, -290 - object->origin_v, -290 - object->origin_h, 1, &value);
    EXPECT_EQ(value, 255);
}

// Of a square whose mask leaves only its middle.
TEST_F(Transforms, ShowNothingAtEdgesThatAMaskHides)
{
    const Rect square = {100, 100, 200, 200}, middle = {130, 130, 170, 170};
    layer* const object = add_layer(square, red);
    ASSERT_TRUE(create_layer_mask_covering(object, document->bounds, 0));
    object->layer_mask->outside_value = 255; // as painters make them
    const std::vector<uint8_t> shown(40, 255);
    for (int v = middle.top; v < middle.bottom; ++v)
        object->layer_mask->database->pb_put_mask_packed(v, middle.left, int(shown.size()), shown.data());
    transform_quad pulled = quad_init_from_rect(square);
    pulled.corners[2] = {270, 250};
    for (const transform_quad& quad : {pulled, turned_quad(square, 0.5, {150, 150})}) {
        const Owned<layer> made(reshaped_layer(*document, *object, quad));
        ASSERT_TRUE(made);
        const QuadMapping mapping(quad);
        int hidden = 0, shining = 0;
        for (int16_t v = 0; v < document->height; ++v)
            for (int16_t h = 0; h < document->width; ++h) {
                uint8_t value = 0;
                read_layer_mask_block(*made->layer_mask, {v, h, int16_t(v + 1), int16_t(h + 1)}, &value);
                const quad_point place = mapping.Find({h + 0.5, v + 0.5}, 1).place;
                const bool is_near_middle = std::abs(place.x - 50) < 22 && std::abs(place.y - 50) < 22;
                hidden += value == 0;
                shining += value > 0 && !is_near_middle;
            }
        EXPECT_EQ(shining, 0) << "also of what is painted there later";
        EXPECT_GT(hidden, 200000);
    }

    layer* const faded = add_layer(square, red); // by soft strokes along its edges
    ASSERT_TRUE(create_layer_mask_covering(faded, document->bounds, 255));
    for (int v = 95; v < 205; ++v)
        faded->layer_mask->database->pb_put_mask_packed(v, 95, 110, std::vector<uint8_t>(110).data());
    const Owned<layer> made(reshaped_layer(*document, *faded, pulled));
    ASSERT_TRUE(made);
    uint8_t far_away = 0;
    read_layer_mask_block(*made->layer_mask, {20, 20, 21, 21}, &far_away);
    EXPECT_EQ(far_away, 255);
}

TEST_F(Transforms, LeaveMasksAboutAsLargeAsThePicture)
{
    layer* const object = add_layer({100, 100, 220, 220}, red);
    ASSERT_TRUE(create_layer_mask_covering(object, document->bounds, 255));
    const uint8_t hidden = 0;
    object->layer_mask->database->pb_put_mask_packed(390, 590, 1, &hidden);
    const Owned<layer> small(reshaped_layer(*document, *object, scaled_quad(object->bounds, 1 / 6.0, 1 / 6.0, {})));
    ASSERT_TRUE(small);
    const Owned<layer> back(reshaped_layer(*document, *small, scaled_quad(small->bounds, 6, 6, {})));
    ASSERT_TRUE(back);
    const Rect covered = mask_channel_get_bounds(*back->layer_mask);
    EXPECT_LT(rect_width(covered), document->width + 300);
    EXPECT_LT(rect_height(covered), document->height + 300);

    const Owned<layer> beside(reshaped_layer(*document, *object, moved(object->bounds, -80, -90)));
    ASSERT_TRUE(beside);
    uint8_t value = 255;
    read_layer_mask_block(*beside->layer_mask, {300, 510, 301, 511}, &value);
    EXPECT_EQ(value, hidden) << "far from the layer's paint";
}

TEST_F(Transforms, TurnADocumentWithItsLayersAndBack)
{
    ShownPixels shown(*document);
    fill(*document, {0, 0, 10, 10}, green);
    layer* const object = add_layer({20, 30, 40, 80}, red);
    rotate_canvas(90);
    EXPECT_EQ(document->width, 400);
    EXPECT_EQ(document->height, 600);
    EXPECT_EQ(At(*document, 5, 595) & 0xFFFFFF, green) << "against the clock";
    const auto& turned = static_cast<const layer&>(*static_cast<cruiser*>(document->members.next));
    EXPECT_EQ(turned.bounds.left, 20);
    EXPECT_EQ(turned.bounds.top, 520);
    EXPECT_EQ(turned.bounds.bottom, 570);
    undo_last(false);
    EXPECT_EQ(document->width, 600);
    EXPECT_EQ(At(*document, 5, 5) & 0xFFFFFF, green);
    EXPECT_EQ(document->members.next, static_cast<ListLink*>(object));

    rotate_canvas(45);
    EXPECT_EQ(document->width, 707);
    EXPECT_EQ(document->height, 707);
    undo_last(false);
    EXPECT_EQ(document->height, 400);
}

TEST_F(Transforms, FlipLayersInTheirPlaceAndDocumentsAsAWhole)
{
    ShownPixels shown(*document);
    shown.Show(0x10000);
    layer* const object = add_layer({100, 100, 200, 200}, red);
    fill(*object, {100, 100, 200, 120}, blue);
    Choose(object);
    flip_horizontal();
    EXPECT_EQ(Current()->bounds.left, 100);
    EXPECT_EQ(At(*Current(), 190, 150), blue);
    EXPECT_EQ(At(*Current(), 110, 150), red);

    flip_canvas_horizontal();
    const auto& flipped = static_cast<const layer&>(*static_cast<cruiser*>(document->members.next));
    EXPECT_EQ(flipped.bounds.left, 400);
    EXPECT_EQ(At(flipped, 405, 150), blue);
    undo_last(false);
    undo_last(false);
    EXPECT_EQ(At(*object, 110, 150), blue);

    // Selected colours change places; the selection does not.
    Choose(nullptr);
    fill(*document, {10, 10, 20, 20}, green);
    make_rectangle_selection(document.get(), {10, 10, 50, 50}, SelectionMode::Replace);
    flip_vertical();
    EXPECT_EQ(At(*document, 15, 45) & 0xFFFFFF, green);
    EXPECT_EQ(At(*document, 15, 15) & 0xFFFFFF, white);
    EXPECT_TRUE(point_in_selection(document.get(), {15, 15}));
    undo_last(false);
    EXPECT_EQ(At(*document, 15, 15) & 0xFFFFFF, green);
}

TEST_F(Transforms, MirrorGroupsAsAWhole)
{
    ShownPixels shown(*document);
    layer* const drawing = add_layer({100, 100, 200, 400}, red);
    layer* const stroke = add_layer({100, 100, 110, 140}, blue);
    cruiser_group* const group = new_cruiser_group();
    put_layer(*group, top_of(*document));
    put_layer(*stroke, top_of(*group));
    put_layer(*drawing, bottom_of(*group));
    ASSERT_TRUE(set_current_layer(document.get(), group));
    const auto place_of_stroke = [&] { return static_cast<cruiser*>(group->members.prev)->bounds; };
    flip_horizontal();
    EXPECT_EQ(place_of_stroke(), (Rect{100, 360, 110, 400}));
    flip_vertical();
    EXPECT_EQ(place_of_stroke(), (Rect{190, 360, 200, 400}));
    undo_last(false);
    undo_last(false);
    EXPECT_EQ(place_of_stroke(), (Rect{100, 100, 110, 140}));
}

TEST_F(Transforms, MirrorWhatIsDrawnInAGroupWhereItLies)
{
    ShownPixels shown(*document);
    layer* const drawing = add_layer({100, 20, 200, 140}, red);
    fill(*drawing, {100, 20, 110, 30}, blue);
    cruiser_group* const group = new_cruiser_group();
    put_layer(*group, top_of(*document));
    for (layer* const member : {drawing, add_layer(document->Whole(), clear)}) {
        member->masking_on = true;
        put_layer(*member, top_of(*group));
    }
    ASSERT_TRUE(set_current_layer(document.get(), group));
    const auto now = [&]() -> const layer& {
        return static_cast<const layer&>(*static_cast<cruiser*>(group->members.next));
    };
    flip_horizontal();
    EXPECT_EQ(At(now(), 139, 100), blue);
    flip_vertical();
    EXPECT_EQ(At(now(), 139, 199), blue);
    EXPECT_EQ(painted_bounds(*document, *group), (Rect{100, 20, 200, 140}));
}

// These have no steps of their own.
TEST_F(Transforms, LeaveLayersShownAndLockedAsTheyAreWhenTheyAreUndone)
{
    ShownPixels shown(*document);
    add_layer(document->Whole(), red);
    const auto now = [&]() -> layer& { // commands may put another one in its place
        return static_cast<layer&>(*static_cast<cruiser*>(document->members.next));
    };
    const std::function<void()> commands[] = {
        [&] {
            EXPECT_TRUE(set_canvas_area(document.get(), {-60, 0, 400, 600}));
        },
        [&] {
            EXPECT_TRUE(set_canvas_area(document.get(), {60, 0, 400, 600}));
        },
        [&] {
            fill(now(), {0, 0, 10, 10}, blue);
            Choose(&now());
            flip_horizontal();
        },
    };
    for (const auto& command : commands) {
        Choose(nullptr);
        now().flags |= cruiser_flag::hidden;
        command();
        now().flags = (now().flags & ~cruiser_flag::hidden) | cruiser_flag::locked;
        undo_last(false);
        EXPECT_FALSE(now().IsHidden());
        EXPECT_TRUE(now().flags & cruiser_flag::locked);
        EXPECT_EQ(now().bounds, document->Whole());
        now().flags &= ~cruiser_flag::locked;
        redo_last();
        EXPECT_FALSE(now().flags & (cruiser_flag::hidden | cruiser_flag::locked));
        undo_last(false);
    }
}

// Each pixel of a tile has its own colour.
TEST_F(Transforms, LeaveFloatersShownAsTheirLayerWhenTheyAreUndone)
{
    layer* const holder = add_layer({100, 100, 200, 250}, red);
    Choose(holder);
    make_rectangle_selection(document.get(), {120, 120, 160, 160}, SelectionMode::Replace);
    ASSERT_TRUE(float_selection_to_layer(document.get(), holder, {}));
    flip_canvas_horizontal();
    const auto all_hidden = [this] {
        int hidden = 0;
        for_each_layer_in(*document, [&](const cruiser& item) { hidden += item.IsHidden(); });
        return hidden == 2;
    };
    for_each_layer_in(*document, [](cruiser& item) { item.flags |= cruiser_flag::hidden; });
    undo_last(false);
    EXPECT_TRUE(all_hidden());
    redo_last();
    EXPECT_TRUE(all_hidden());
}

TEST_F(Transforms, KeepTheClothOfAHalfDrop)
{
    for (int v = 0; v < document->height; ++v)
        for (int h = 0; h < document->width; ++h)
            fill(*document, {int16_t(v), int16_t(h), int16_t(v + 1), int16_t(h + 1)}, uint32_t(v * 1000 + h));
    const auto cloth = [&](int h, int v) {
        const Point there = bristlon::place_in_pattern(*document, h, v);
        return document->pixels->GetPixel(there.v, there.h) & 0xFFFFFF;
    };
    const int right = document->width - 1, bottom = document->height - 1;
    const struct {
        std::function<void()> change;
        std::function<Point(int h, int v)> moved;
    } changes[] = {
        {flip_canvas_horizontal,
         [&](int h, int v) {
             return Point{int16_t(v), int16_t(right - h)};
         }},
        {flip_canvas_vertical,
         [&](int h, int v) {
             return Point{int16_t(bottom - v), int16_t(h)};
         }},
        {[] { rotate_canvas(180); },
         [&](int h, int v) {
             return Point{int16_t(bottom - v), int16_t(right - h)};
         }},
        {[] { rotate_canvas(90); },
         [&](int h, int v) {
             return Point{int16_t(right - h), int16_t(v)};
         }},
        {[] { rotate_canvas(-90); },
         [&](int h, int v) {
             return Point{int16_t(h), int16_t(bottom - v)};
         }},
    };
    document->wrap_on = true;
    for (const WrapKind kind : {WrapKind::ShiftedRows, WrapKind::ShiftedColumns})
        for (const auto& [change, moved] : changes) {
            document->wrap_kind = kind;
            document->wrap_shift = 100;
            const auto seen = [&] {
                std::vector<uint32_t> pixels;
                for (int v = -900; v < 900; v += 170)
                    for (int h = -900; h < 900; h += 170)
                        pixels.push_back(cloth(h, v));
                return pixels;
            };
            const std::vector<uint32_t> before = seen();
            change();
            std::vector<uint32_t> after;
            for (int v = -900; v < 900; v += 170)
                for (int h = -900; h < 900; h += 170) {
                    const Point place = moved(h, v);
                    after.push_back(cloth(place.h, place.v));
                }
            EXPECT_EQ(after, before);
            undo_last(false);
            EXPECT_EQ(seen(), before);
        }
}

TEST_F(Transforms, LeaveTilesShiftedByTheSamePartOfTheCanvas)
{
    document->wrap_on = true;
    document->wrap_kind = WrapKind::ShiftedColumns;
    document->wrap_shift = 100;
    ASSERT_TRUE(resize_document(*document, 2));
    EXPECT_EQ(document->wrap_shift, 200);
    ASSERT_TRUE(set_canvas_area(document.get(), {400, 0, 800, 1200}));
    EXPECT_EQ(document->wrap_shift, 100);
    undo_last(false);
    EXPECT_EQ(document->wrap_shift, 200);
    document->wrap_kind = WrapKind::ShiftedRows; // which the painter chooses, without a step
    document->wrap_shift = 600;
    undo_last(false);
    EXPECT_EQ(document->wrap_kind, WrapKind::ShiftedRows);
    EXPECT_EQ(document->wrap_shift, 300);
}

TEST_F(Transforms, GoByThePaintHoweverMuchRoomALayerHas)
{
    ShownPixels shown(*document);
    layer* const object = add_layer({0, 0, 300, 400}, clear_pixel);
    fill(*object, {100, 100, 200, 120}, red);
    fill(*object, {100, 100, 110, 102}, blue);
    const Rect room = object->bounds;
    for (void (*const change)() : {flip_horizontal, +[] { rotate_selected_layers(180); }}) {
        select_layer(document.get(), object);
        object->bounds = room;
        change();
        EXPECT_EQ(At(*Current(), 110, 150), red);
        EXPECT_EQ(Current()->bounds.right, 120);
        undo_last(false);
    }
}

TEST_F(Transforms, LeaveRoomAllOverThePictureAlsoAfterAMove)
{
    for (const int16_t by : {0, 40, -200}) {
        layer* const object = add_layer(document->bounds, clear_pixel);
        fill(*object, {150, 250, 200, 300}, red);
        select_layer(document.get(), object);
        move_selected_layers(*document, by, 0);
        set_canvas_area(document.get(), {0, 0, document->height, int16_t(document->width + 10)});
        EXPECT_EQ(common_rect(object->bounds, document->bounds), document->bounds) << by;
        move_selected_layers(*document, by, 0);
        rotate_selected_layers(30);
        EXPECT_EQ(common_rect(Current()->bounds, document->bounds), document->bounds) << by;
    }
}

TEST_F(Transforms, GiveTheRoomBackWhenTheyAreUndone)
{
    ShownPixels shown(*document);
    layer* const object = add_layer({0, 0, 300, 400}, clear_pixel);
    fill(*object, {100, 100, 200, 120}, red);
    fill(*object, {100, 100, 110, 102}, blue);
    object->masking_on = false; // it shows all of its room
    const Rect room = object->bounds;
    for (void (*const change)() :
         {flip_horizontal, +[] { rotate_selected_layers(30); }, +[] { scale_selected_layers(50, 50); }}) {
        select_layer(document.get(), object);
        change();
        EXPECT_NE(Current()->bounds, room);
        undo_last(false);
        EXPECT_EQ(Current(), object);
        EXPECT_EQ(object->bounds, room);
    }
}

TEST_F(Transforms, LeaveLayersTheirRoomUntilTheyAreApplied)
{
    ShownPixels shown(*document);
    layer* const object = add_layer({0, 0, 300, 400}, clear_pixel);
    fill(*object, {100, 100, 110, 120}, red);
    object->masking_on = false; // it shows all of its room
    const Rect room = object->bounds;
    Choose(object);
    FreeTransform transform(*document, false);
    EXPECT_EQ(transform.Area(), (Rect{100, 100, 110, 120}));
    EXPECT_EQ(object->bounds, room);
    const transform_quad quad = moved(transform.Area(), 50, 0);
    transform.Show(quad);
    shown.Show(0x10000);
    EXPECT_EQ(shown.At(105, 105) & 0xFFFFFF, white);
    transform.Hide();
    EXPECT_EQ(object->bounds, room);

    ASSERT_TRUE(transform.Apply(quad));
    EXPECT_EQ(Current()->bounds, (Rect{100, 150, 110, 170}));
    undo_last(false);
    EXPECT_EQ(Current(), object);
    EXPECT_EQ(object->bounds, room);
}

TEST_F(Transforms, LeaveNoStepWhereAFlipChangesNothing)
{
    ShownPixels shown(*document);
    layer* const object = add_layer({100, 100, 200, 200}, red);
    fill(*object, {100, 100, 110, 200}, blue);
    Choose(object);
    const size_t steps = document->history.undo.size();
    flip_horizontal();
    EXPECT_EQ(document->history.undo.size(), steps);
    EXPECT_EQ(Current(), object);
    flip_vertical();
    EXPECT_EQ(document->history.undo.size(), steps + 1);
    EXPECT_EQ(At(*Current(), 150, 195), blue);

    Choose(nullptr);
    make_rectangle_selection(document.get(), {10, 10, 50, 50}, SelectionMode::Replace);
    const size_t selected = document->history.undo.size();
    flip_horizontal();
    EXPECT_EQ(document->history.undo.size(), selected);
}

TEST_F(Transforms, LeaveNoStepWhereAllStaysInItsPlace)
{
    layer* const object = add_layer({100, 100, 200, 200}, red);
    Choose(object);
    const size_t painted = Steps();
    rotate_selected_layers(-360);
    scale_selected_layers(100, 100);
    rotate_canvas(0);
    EXPECT_EQ(Steps(), painted);
    scale_selected_layers(100, 101);
    EXPECT_EQ(Steps(), painted + 1);
    undo_last(false);

    flip_canvas_horizontal(); // it lies at the left
    EXPECT_EQ(Steps(), painted + 1);
    undo_last(false);
    fill(*object, {100, 100, 200, 200}, clear_pixel);
    flip_canvas_horizontal();
    rotate_canvas(180);
    move_selected_layers(*document, -5, 7);
    EXPECT_EQ(Steps(), painted);
}

TEST_F(Transforms, TurnShapesWithTheirMasks)
{
    shape& drawn = new_shape_from_rect(*document, {100, 100, 120, 200}, ShapeKind::Rectangle);
    ASSERT_TRUE(create_layer_mask_channel(&drawn, drawn.bounds, document->bounds, 255));
    const std::vector<uint8_t> hidden(20);
    for (int v = 100; v < 120; ++v) // at its left end
        drawn.layer_mask->database->pb_put_mask_packed(v, 100, int(hidden.size()), hidden.data());
    const auto mask_at = [&drawn](int16_t h, int16_t v) {
        uint8_t value = 0;
        read_layer_mask_block(*drawn.layer_mask, {v, h, int16_t(v + 1), int16_t(h + 1)}, &value);
        return value;
    };
    rotate_selected_layers(90);
    EXPECT_LT(drawn.bounds.top, 70);
    EXPECT_GT(drawn.bounds.left, 130);
    EXPECT_EQ(mask_at(150, 150), 0);
    EXPECT_EQ(mask_at(110, 110), 255);
    undo_last(false);
    EXPECT_EQ(mask_at(150, 150), 255);
    EXPECT_EQ(mask_at(110, 110), 0);
}

TEST_F(Transforms, LeaveCompositionGuidesOnWhatTheyStoodOn)
{
    const auto ends = [this] {
        std::vector<quad_point> found;
        const GuideLineSink add = [&found](const GuideLine& line) {
            found.push_back({line.from_x, line.from_y});
            found.push_back({line.to_x, line.to_y});
        };
        draw_layout_grid(document->layout_grid, document->Whole(), add);
        draw_divine_proportion(document->divine_proportion, document->Whole(), add);
        return found;
    };
    LayoutGridParam& grid = document->layout_grid;
    GoldenGridParam& golden = document->divine_proportion;
    grid.shown = golden.shown = true;
    grid.offset_x = golden.offset_y = 0.1;
    grid.horizontal_size = golden.size = 60;
    grid.angle = golden.angle = 0.3;
    golden.levels = 3;
    const quad_point middle = {document->width / 2.0, document->height / 2.0};
    struct Case {
        const char* what;
        std::function<void()> run;
        std::function<quad_point(quad_point)> moves; // from the old middle to the new one
    };
    const double turn = 20 * std::numbers::pi / 180;
    const Case cases[] = {
        {"turned", [] { rotate_canvas(20); },
         [turn](quad_point at) {
             return quad_point{at.x * std::cos(turn) + at.y * std::sin(turn),
                               at.y * std::cos(turn) - at.x * std::sin(turn)};
         }},
        {"mirrored", [] { flip_canvas_horizontal(); },
         [](quad_point at) {
             return quad_point{-at.x, at.y};
         }},
        {"widened",
         [this] {
             set_canvas_area(document.get(), {0, 0, document->height, int16_t(document->width * 3)});
         },
         [middle](quad_point at) {
             return at - quad_point{2 * middle.x, 0};
         }},
    };
    for (const Case& test : cases) {
        const std::vector<quad_point> before = ends();
        test.run();
        const std::vector<quad_point> after = ends();
        for (const quad_point place : before) {
            const quad_point wanted =
                test.moves(place - middle) + quad_point{document->width / 2.0, document->height / 2.0};
            EXPECT_TRUE(std::ranges::any_of(after,
                                            [&](quad_point at) {
                                                return std::hypot(at.x - wanted.x, at.y - wanted.y) <
                                                       2.5; // guides stand on whole pixels
                                            }))
                << test.what << ' ' << wanted.x << ' ' << wanted.y;
        }
        undo_last(false);
    }
}

TEST_F(Transforms, TakeGuidesAlong)
{
    ShownPixels shown(*document);
    add_guide(document.get(), 100 * 65536, true);
    add_guide(document.get(), 150 * 65536, true);
    add_guide(document.get(), 30 * 65536, false);
    auto* const note = new annotation;
    note->area = {30, 100, 60, 150};
    list_append(&document->annotations, note);
    document->divine_proportion.shown = true;
    document->divine_proportion.offset_x = 0.25;
    const GuideSettings before = document->guides;
    const GoldenGridParam proportion = document->divine_proportion;
    using Places = std::vector<int>;
    const auto places = [&](bool upright) {
        Places found;
        for (const RulerGuide& guide : document->guides.Along(upright))
            found.push_back(guide.position / 65536);
        return found;
    };
    const auto expect_all_back = [&] {
        undo_last(false);
        EXPECT_EQ(document->guides, before);
        EXPECT_EQ(document->divine_proportion, proportion);
        EXPECT_EQ(note->area, (Rect{30, 100, 60, 150}));
    };
    flip_canvas_horizontal();
    EXPECT_EQ(places(true), (Places{450, 500}));
    EXPECT_EQ(places(false), (Places{30}));
    EXPECT_EQ(note->area, (Rect{30, 500, 60, 450}));
    expect_all_back();
    rotate_canvas(90); // against the clock
    EXPECT_EQ(places(true), (Places{30}));
    EXPECT_EQ(places(false), (Places{450, 500}));
    EXPECT_EQ(note->area, (Rect{500, 30, 450, 60}));
    expect_all_back();
    redo_last();
    EXPECT_EQ(places(false), (Places{450, 500}));
    expect_all_back();
    rotate_canvas(30);
    EXPECT_EQ(places(true).size(), 2u);
    expect_all_back();
}

TEST_F(Transforms, LeaveAllAsItWasWhenMemoryRunsOut)
{
    document.reset(new_document(70, 110, "", white, false));
    set_current_document(document.get());
    ASSERT_TRUE(create_layer_mask_covering(add_layer({20, 60, 50, 130}, green), document->bounds, 255));
    make_oval_selection(document.get(), {10, 15, 50, 80}, SelectionMode::Replace);
    document->SetLayoutGrid({.offset_x = 12, .shown = true});
    const auto look = [this] { // the selection lies in the document's pixels
        const auto& object = static_cast<const layer&>(*list_members<cruiser>(document->members).begin());
        return std::tuple(pixels_of(*document), document->op_rect, document->layout_grid, pixels_of(object),
                          object.bounds, object.layer_mask != nullptr);
    };
    const auto before = look();
    const size_t steps = Steps();
    for (const std::function<void()>& command : {std::function<void()>(flip_canvas_horizontal),
                                                 {[] { rotate_canvas(17); }},
                                                 {[this] { resize_document(*document, 0.5); }}})
        try_without_memory([&] { run_event_within_memory(command); },
                           [&] {
                               if (Steps() > steps)
                                   undo_last(true);
                               ASSERT_TRUE(look() == before);
                           });
    memory_ran_out() = false;
}
