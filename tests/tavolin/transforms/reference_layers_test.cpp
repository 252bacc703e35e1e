#include "platform/toolbox/events.h"
#include "tavolin/colour/profile_changes.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/image_pyramid.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_transform.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/layers/layer_conversion.h"
#include "tavolin/layers/layer_links.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/transforms/reference_layers.h"
#include "tavolin/transforms/transform_handles.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/views/document_overlays.h"
#include "tests/tavolin/colour/exchanged_profile.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/scripts/script_texts.h"
#include "tests/tavolin/views/document_window_fixture.h"

#include "riplib/picture_database.h"

#include <algorithm>
#include <sstream>

namespace
{

constexpr uint32_t red = 0x00FF0000, blue = 0x000000FF;

struct ReferenceLayers : DocumentOnScreen {
    ReferenceLayers() { FlushEvents(everyEvent, 0); } // no loop has taken what other tests left
    ~ReferenceLayers() override { new_tool(ToolKind::Brush); }

    // Red with a blue upper half, and current.
    layer* MakeReference(const Rect& area)
    {
        layer* const object = new_layer_in_rect(document, area, {.with_undo = false});
        const auto fill = [&](Rect part, uint32_t colour) {
            MacOffsetRect(&part, int16_t(-object->origin_h), int16_t(-object->origin_v));
            fill_picture_rect(object, part, colour, true, false);
        };
        fill(area, red);
        fill({area.top, area.left, int16_t((area.top + area.bottom) / 2), area.right}, blue);
        free_transform_current_layer();
        screen.RunUntilIdle();
        return static_cast<layer*>(document->current_layer);
    }
};

} // namespace

TEST_F(ReferenceLayers, ArePulledByTheirHandles)
{
    layer* const object = MakeReference({100, 100, 140, 200});
    ASSERT_TRUE(reference_frame(*object));
    EXPECT_EQ(current_tool_kind(), ToolKind::LayerAdjuster);
    Drag({140, 200}, {180, 300});
    EXPECT_NEAR(object->bounds.right, 300, 2);
    EXPECT_NEAR(object->bounds.bottom, 180, 2);
    EXPECT_EQ(object->bounds.left, 100);
}

// Pulled by their handles, they would show their source as it lay before.
TEST_F(ReferenceLayers, ArePlainOnceAScriptHasTurnedThem)
{
    session_init();
    MakeReference({100, 100, 140, 200});
    const size_t steps = document->history.undo.size();
    play_text("rotate 90\n");
    EXPECT_FALSE(reference_frame(*document->current_layer));
    EXPECT_EQ(document->current_layer->bounds, (Rect{70, 130, 170, 170}));
    EXPECT_EQ(document->history.undo.size(), steps + 1);
    undo_last(false);
    EXPECT_TRUE(reference_frame(*document->current_layer));
    EXPECT_EQ(document->current_layer->bounds, (Rect{100, 100, 140, 200}));
}

TEST_F(ReferenceLayers, AreAsFineAsBeforeWhenPulledBackToWhereTheyWere)
{
    layer* const object = MakeReference({100, 100, 142, 200}); // one half ends at 121
    View().zoom = 0x4000;
    Area().Recompute();
    const std::vector<uint32_t> before = Pixels(*object);
    const POINT corner = OnScreen(200, 142), other = OnScreen(300, 240);
    screen.MoveMouse(corner.x, corner.y);
    screen.PressButton(VK_LBUTTON);
    for (const POINT place : {other, corner})
        screen.MoveMouse(place.x, place.y);
    screen.ReleaseButton(VK_LBUTTON);
    screen.RunUntilIdle();
    EXPECT_EQ(object->bounds, (Rect{100, 100, 142, 200}));
    EXPECT_EQ(Pixels(*object), before);
}

TEST_F(ReferenceLayers, StayAsTheyAreWhenPulledBeyondThePossibleSize)
{
    constexpr int16_t pulled = 180;
    layer* const object = MakeReference({100, 100, 140, 200});
    const ReferenceSettings before = settings_of_reference(*object);
    ReferenceSettings wide = before;
    wide.transform.forwards_xx = 200 * 0x10000;
    transform_invert(wide.transform);
    ReferencePreview(*document, *object).Show(wide.transform);
    set_reference(*document, *object, wide, pulled);
    EXPECT_EQ(object->bounds, (Rect{100, 100, 140, 200}));
    EXPECT_EQ(object->pixels->GetPixel(110 - object->origin_v, 150 - object->origin_h), blue);
    undo_last(false);
    EXPECT_FALSE(reference_frame(*document->current_layer)) << "that was no step";
}

TEST_F(ReferenceLayers, HaveHandlesWhileNothingElseIsSelected)
{
    layer* const other = new_layer_in_rect(document, {0, 0, 50, 50}, {.with_undo = false});
    MakeReference({100, 100, 140, 200});
    const Point corner = document->PictureToWindowPoint({140, 200});
    const auto has_handles = [&] {
        EXPECT_EQ(std::ranges::any_of(layers_to_mark(*document), &LayerMark::has_handles),
                  transform_handle_cursor(*document, corner, false) != 0);
        return transform_handle_cursor(*document, corner, false) != 0;
    };
    other->selected = false;
    EXPECT_TRUE(has_handles());
    toggle_layer_indicators();
    EXPECT_TRUE(has_handles());
    toggle_layer_indicators();
    other->selected = true;
    EXPECT_FALSE(has_handles());
}

TEST_F(ReferenceLayers, KeepTheirHandlesFromKeysThatPickColours)
{
    const layer* const object = MakeReference({100, 100, 140, 200});
    screen.PressKey(VK_MENU);
    screen.PressKey(VK_SHIFT);
    Drag({140, 200}, {180, 300});
    screen.ReleaseKey(VK_SHIFT);
    screen.ReleaseKey(VK_MENU);
    EXPECT_NEAR(object->bounds.right, 300, 2);
    EXPECT_NEAR(object->bounds.bottom, 180, 2);
}

TEST_F(ReferenceLayers, AreDrawnFromThePictureThatIsHardlyLarger)
{
    layer* const source = new_layer(200, 300, clear_pixel);
    source->bounds = {0, 0, 200, 300};
    image_pyramid* const pyramid = build_image_pyramid(source);
    EXPECT_EQ(pyramid->level_count, 3);
    for (const auto& [scale, width] : {std::pair{0x10000, 300}, {0x8000, 300}, {0x7000, 150}, {0x1000, 150}})
        EXPECT_EQ(rect_width(pyramid_level_for(*pyramid, transform_at({}, {}, scale, scale)).bounds), width) << scale;
    release_image_pyramid(pyramid);
}

TEST_F(ReferenceLayers, ShowPlacedPictures)
{
    canvas* const placed = new_document(600, 900, L"", red, false);
    ASSERT_TRUE(place_image_reference(*document, placed,
                                      {transform_at({0, 0}, {100 * 65536, 50 * 65536}, 0x4000, 0x4000)}, ""));
    screen.RunUntilIdle();
    auto* const object = static_cast<layer*>(document->current_layer);
    ASSERT_TRUE(reference_frame(*object));
    EXPECT_EQ(object->bounds.right, 325);
    EXPECT_EQ(object->bounds.bottom, 200);
    Drag({200, 325}, {250, 500});
    EXPECT_NEAR(object->bounds.right, 500, 2);
    EXPECT_NEAR(object->bounds.bottom, 250, 2);
    EXPECT_EQ(object->bounds.left, 100);
}

// What a script does next is meant for that layer.
TEST_F(ReferenceLayers, StandInForFilesThatAreMissing)
{
    session_init();
    for (const auto& [size, right, bottom] : {std::tuple{" height 60 width 90", 145, 80}, {"", 101, 51}}) {
        play_text("place \"/nowhere/harbour.png\" retain_mask 0 pyramid 1 source_x 0 source_y 0 forwards_xx 0.5 "
                  "forwards_xy 0\n"
                  "place2 forwards_yx 0 forwards_yy 0.5 backwards_xx 2 backwards_xy 0\n"
                  "place3 backwards_yx 0 backwards_yy 2 dest_x 100 dest_y 50" +
                  std::string(size));
        auto* const object = static_cast<layer*>(document->current_layer);
        ASSERT_TRUE(object && reference_frame(*object));
        EXPECT_EQ(std::string(object->name), "harbour.png");
        EXPECT_EQ(object->bounds, (Rect{50, 100, int16_t(bottom), int16_t(right)}));
        commit_reference_layer(object);
        ASSERT_TRUE(document->current_layer);
        EXPECT_FALSE(reference_frame(*document->current_layer));
        undo_last(false);
        undo_last(false);
        EXPECT_TRUE(list_is_empty(&document->members));
    }
}

TEST_F(ReferenceLayers, ComeBackFromTheirNumbers)
{
    const transform_parameters given = {0x18000, 0x8000, 30000, 10000};
    layer_transform transform = {};
    transform_from_parameters(given, transform);
    const transform_parameters found = transform_to_parameters(transform);
    EXPECT_NEAR(found.h_scale, given.h_scale, 4);
    EXPECT_NEAR(found.v_scale, given.v_scale, 4);
    EXPECT_NEAR(found.angle, given.angle, 4);
    EXPECT_NEAR(found.slant, given.slant, 4);
    const TNxPoint place = {123 << 16, 45 << 16},
                   back = transform_unmap_point(transform, transform_map_point(transform, place));
    EXPECT_NEAR(back.x, place.x, 200);
    EXPECT_NEAR(back.y, place.y, 200);
}

TEST_F(ReferenceLayers, LoseNothingByBeingSmallForAWhile)
{
    layer* const object = MakeReference({100, 100, 140, 200});
    const auto pixel = [&](int h, int v) {
        const auto& current = static_cast<const layer&>(*document->current_layer);
        return current.pixels->GetPixel(v - current.origin_v, h - current.origin_h);
    };
    const ReferenceSettings before = settings_of_reference(*object);
    ReferenceSettings small = before;
    small.transform.forwards_xx = small.transform.forwards_yy = 0x1000;
    transform_invert(small.transform);
    apply_transform_to_current_layer(*document, small);
    EXPECT_EQ(object->bounds.right - object->bounds.left, 7);
    undo_last(false);
    EXPECT_EQ(object->bounds.right, 200);
    redo_last();
    apply_transform_to_current_layer(*document, before);
    EXPECT_EQ(pixel(150, 119), blue);
    EXPECT_EQ(pixel(150, 120), red);

    commit_reference_layer(document->current_layer);
    EXPECT_FALSE(reference_frame(*document->current_layer));
    EXPECT_EQ(pixel(150, 119), blue);
}

// Whatever is made of them later: commands work within it.
TEST_F(ReferenceLayers, GiveBackTheRoomAroundTheirPaint)
{
    const Rect painted = {100, 100, 140, 200};
    for (const Rect& extent : {document->bounds, painted}) {
        layer* const source = new_layer_in_rect(document, extent, {.with_undo = false});
        fill_picture_rect(source, moved_rect(painted, -source->origin_h, -source->origin_v), red, true, false);
        free_transform_current_layer();
        EXPECT_EQ(document->current_layer->bounds, painted);
        std::stringstream file;
        ASSERT_EQ(write_riff_document(file, *document, {}), SaveResult::Saved);

        commit_reference_layer(document->current_layer);
        EXPECT_EQ(document->current_layer->bounds, extent);
        undo_last(false);
        undo_last(false);
        EXPECT_EQ(source->bounds, extent);

        const Owned<canvas> read(read_riff_document(file, L"", {}));
        ASSERT_TRUE(read && read->current_layer);
        EXPECT_EQ(read->current_layer->bounds, painted);
        ASSERT_TRUE(commit_dynamic_layer(read->current_layer));
        EXPECT_EQ(read->current_layer->bounds, extent);
    }
}

TEST_F(ReferenceLayers, KeepTheirAreaInTheImageMap)
{
    layer* const source = new_layer_in_rect(document, {100, 100, 140, 200}, {.with_undo = false});
    source->flags |= cruiser_flag::has_link | cruiser_flag::link_circle;
    free_transform_current_layer();
    const auto area = [this] { return document->current_layer->flags & link_area_flags; };
    EXPECT_EQ(area(), cruiser_flag::has_link | cruiser_flag::link_circle);
    commit_reference_layer(document->current_layer);
    EXPECT_TRUE(is_plain_image(*document->current_layer));
    EXPECT_EQ(area(), cruiser_flag::has_link | cruiser_flag::link_circle);
}

TEST_F(ReferenceLayers, TakeTheirMasksAlong)
{
    const Rect area = {100, 100, 140, 200};
    layer* const source = new_layer_in_rect(document, area, {.with_undo = false});
    fill_picture_rect(source, moved_rect(area, -source->origin_h, -source->origin_v), red, true, false);
    ASSERT_TRUE(create_layer_mask_covering(source, document->bounds, 255));
    const std::vector<uint8_t> hidden(50);
    for (int v = 100; v < 140; ++v) // the right half
        source->layer_mask->database->pb_put_mask_packed(v, 150, int(hidden.size()), hidden.data());
    free_transform_current_layer();
    screen.RunUntilIdle();
    auto& object = static_cast<layer&>(*document->current_layer);
    const auto mask_at = [&object](int16_t h) {
        uint8_t value = 0;
        read_layer_mask_block(*object.layer_mask, {102, h, 103, int16_t(h + 1)}, &value);
        return value;
    };
    const ReferenceSettings before = settings_of_reference(object);
    const auto scaled = [&](Fixed factor) {
        ReferenceSettings settings = before;
        settings.transform.forwards_xx = settings.transform.forwards_yy = factor;
        transform_invert(settings.transform);
        return settings;
    };
    const auto scale = [&](Fixed factor) { apply_transform_to_current_layer(*document, scaled(factor)); };
    {
        ReferencePreview preview(*document, object);
        preview.Show(scaled(0x20000).transform);
        EXPECT_EQ(mask_at(190), 255);
        EXPECT_EQ(mask_at(210), 0);
    }
    EXPECT_EQ(mask_at(149), 255);
    EXPECT_EQ(mask_at(150), 0);
    scale(0x20000);
    EXPECT_EQ(mask_at(190), 255);
    EXPECT_EQ(mask_at(210), 0);
    undo_last(false);
    EXPECT_EQ(mask_at(149), 255);
    EXPECT_EQ(mask_at(150), 0);
    redo_last();
    EXPECT_EQ(mask_at(190), 255);
    scale(0x1000);
    apply_transform_to_current_layer(*document, before); // as sharp as it was
    EXPECT_EQ(mask_at(149), 255);
    EXPECT_EQ(mask_at(150), 0);

    const uint8_t opened = 255; // what the painter changed comes along
    const Rect place = mask_channel_get_bounds(*object.layer_mask);
    object.layer_mask->database->pb_put_mask_packed(102 - place.top, 160 - place.left, 1, &opened);
    ReferenceSettings moved = before;
    moved.transform.dest_x += 0x640000;
    apply_transform_to_current_layer(*document, moved);
    EXPECT_EQ(mask_at(259), 0);
    EXPECT_EQ(mask_at(260), 255);
}

TEST_F(ReferenceLayers, KeepTheMasksThatArePaintedOnThemSharp)
{
    canvas* const placed = new_document(100, 200, L"", red, false);
    ASSERT_TRUE(place_image_reference(*document, placed, {transform_at({0, 0}, {100 * 65536, 50 * 65536})}, ""));
    auto& object = static_cast<layer&>(*document->current_layer);
    ASSERT_TRUE(create_layer_mask_covering(&object, document->bounds, 255));
    const std::vector<uint8_t> hidden(400); // also beside the picture, where paint may come later
    for (int v = 0; v < document->height; ++v)
        object.layer_mask->database->pb_put_mask_packed(v, 171, int(hidden.size()), hidden.data());
    const auto row_of_mask = [&] {
        std::vector<uint8_t> values(size_t(document->width));
        read_layer_mask_block(*object.layer_mask, {102, 0, 103, document->width}, values.data());
        return values;
    };
    const std::vector<uint8_t> painted = row_of_mask();
    const ReferenceSettings before = settings_of_reference(object);
    for (const Fixed factor : {0x4000, 0x30000, 0x1000}) {
        ReferenceSettings other = before;
        other.transform.forwards_xx = other.transform.forwards_yy = factor;
        transform_invert(other.transform);
        apply_transform_to_current_layer(*document, other);
        EXPECT_NE(row_of_mask(), painted);
        move_selected_layers(*document, 7, 0);
        move_selected_layers(*document, -7, 0);
        apply_transform_to_current_layer(*document, before);
        EXPECT_EQ(row_of_mask(), painted) << factor;
    }
}

TEST_F(ReferenceLayers, LeaveTheirMasksSwitchedOnOrOff)
{
    canvas* const placed = new_document(100, 200, L"", red, false);
    ASSERT_TRUE(place_image_reference(*document, placed, {transform_at({0, 0}, {100 * 65536, 50 * 65536})}, ""));
    auto& object = static_cast<layer&>(*document->current_layer);
    ASSERT_TRUE(create_layer_mask_covering(&object, document->bounds, 255));
    for (const bool enabled : {true, false, true}) {
        object.layer_mask->mask_enabled = enabled;
        ReferenceSettings moved = settings_of_reference(object);
        moved.transform.dest_x += 65536;
        apply_transform_to_current_layer(*document, moved);
        EXPECT_EQ(object.layer_mask->mask_enabled, enabled);
    }
}

TEST_F(ReferenceLayers, StayClearWhereThePlacedPictureIs)
{
    canvas* const placed = new_document(100, 100, L"", red, false);
    placed->flags |= cruiser_flag::hidden;
    layer* const drawn = new_layer_in_rect(placed, {0, 0, 100, 100}, {.with_undo = false});
    fill_picture_rect(drawn,
                      {int16_t(-drawn->origin_v), int16_t(-drawn->origin_h), int16_t(50 - drawn->origin_v),
                       int16_t(100 - drawn->origin_h)},
                      blue, true, false);
    ASSERT_TRUE(place_image_reference(*document, placed, {transform_at({0, 0}, {0, 0})}, ""));
    const auto& object = static_cast<const layer&>(*document->current_layer);
    EXPECT_EQ(object.pixels->GetPixel(20 - object.origin_v, 20 - object.origin_h), blue);
    EXPECT_EQ(object.pixels->GetPixel(80 - object.origin_v, 20 - object.origin_h) >> 24, 255u);
}

TEST_F(ReferenceLayers, LookTheSameInAnotherProfileHoweverTheyAreTransformedLater)
{
    layer* const object = MakeReference({100, 100, 140, 200});
    const auto lowest = [object] {
        return object->pixels->GetPixel(135 - object->origin_v, 150 - object->origin_h) & 0xFFFFFF;
    };
    const auto exchanged = std::make_shared<CMProfile>();
    ASSERT_TRUE(exchanged->OpenFromMemory(exchanged_profile()));
    ASSERT_TRUE(convert_picture_to_profile(*document, exchanged));
    ASSERT_TRUE(rerender_reference_layer(*document, *object));
    EXPECT_EQ(lowest(), blue);
    undo_last(false);
    ASSERT_TRUE(rerender_reference_layer(*document, *object));
    EXPECT_EQ(lowest(), red);
}

// Else strokes would go onto the piece that left the picture with it.
TEST_F(ReferenceLayers, AreCurrentOnceTheyAreConvertedWithWhatFloatsOnThem)
{
    layer* const object = MakeReference({100, 100, 140, 200});
    layer* const floater = new_layer_in_rect(document, {110, 110, 130, 130}, {.with_undo = false});
    put_layer(*floater, top_of(*object));
    ASSERT_TRUE(set_current_layer(document, floater));
    ASSERT_TRUE(commit_dynamic_layer(object));
    EXPECT_EQ(document->current_layer, document->members.next);
    EXPECT_EQ(document->current_layer, document->members.prev);
    undo_last(false);
    EXPECT_EQ(document->current_layer, floater);
}
