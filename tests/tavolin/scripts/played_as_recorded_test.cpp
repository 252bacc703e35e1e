#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/cloning/source_image.h"
#include "tavolin/colour/colour_set.h"
#include "tavolin/colour/colour_set_commands.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/selection_edges.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/fills/paint_bucket.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_options.h"
#include "tavolin/layers/layer_order.h"
#include "tavolin/layers/layer_removal.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/layers/operation_target.h"
#include "tavolin/layers/wet/liquid_ink_layer.h"
#include "tavolin/painting/path_strokes.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_storage.h"
#include "tavolin/selection/content_selection.h"
#include "tavolin/selection/deletion.h"
#include "tavolin/selection/magic_wand.h"
#include "tavolin/selection/path_conversion.h"
#include "tavolin/selection/selection_paths.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/shapes/pen_path.h"
#include "tavolin/shapes/point_deletion.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/shapes/shape_attributes.h"
#include "tavolin/shapes/shape_creation.h"
#include "tavolin/shapes/shape_duplicates.h"
#include "tavolin/shapes/shape_preferences.h"
#include "tavolin/text/text_fonts.h"
#include "tavolin/text/text_layers.h"
#include "tavolin/text/text_object.h"
#include "tavolin/text/text_settings.h"
#include "tavolin/text/text_typing.h"
#include "tavolin/transforms/flipping.h"
#include "tavolin/transforms/reference_layers.h"
#include "tavolin/transforms/resize_dialog.h"
#include "tavolin/transforms/rotation.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/last_effects.h"
#include "tavolin/upcalls/scripted_work.h"
#include "tests/tavolin/views/document_window_fixture.h"

#include "riplib/picture_database.h"

namespace
{

// What is recorded here plays after the painter has chosen otherwise.
struct PlayedAsRecorded : DocumentOnScreen {
    PlayedAsRecorded()
    {
        session_init();
        recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        recorded->live = true;
        record_start_random();
    }

    ~PlayedAsRecorded() override
    {
        new_tool(ToolKind::Brush);
        set_wand_options(wand);
        set_style_of_new_texts(font, texts);
        give_look(default_shape(), shapes, ~only(ShapeAttribute::Name));
    }

    void TakeEverythingBack()
    {
        recorded->live = false;
        session_finish(*recorded);
        while (!document->history.undo.empty())
            undo_last(false);
    }

    void Play() { play_script_now(session_reopen(*recorded), PlaybackMode::Script); }

    std::unique_ptr<ScriptSession> recorded;
    const WandOptions wand = wand_options();
    TNxFont* const font = current_font_entry();
    const LetterStyle texts = text_tool_style();
    const ShapeLook shapes = look_of_shape(default_shape());
};

TEST_F(PlayedAsRecorded, TheWandFindsAllColoursThatItWasDraggedOver)
{
    for (int v = 0; v < document->height; ++v) {
        std::vector<uint32_t> row(size_t(document->width), 0xFFFFFF);
        std::fill(row.begin() + 100, row.begin() + 200, 0xFF0000);
        std::fill(row.begin() + 200, row.begin() + 300, 0x0000FF);
        document->pixels->pb_put(v, 0, document->width, row.data());
    }
    new_tool(ToolKind::MagicWand);
    Drag({150, 150}, {150, 250});
    const Rect selected = document->mask_bounds;
    ASSERT_GE(selected.right - selected.left, 199);
    TakeEverythingBack();

    const WandOptions painters = {.tolerance = 3, .feather = 7, .smooth_edges = false, .contiguous = false};
    set_wand_options(painters);
    new_tool(ToolKind::Lasso);
    Play();
    EXPECT_EQ(document->mask_bounds, selected);
    EXPECT_EQ(wand_options().tolerance, painters.tolerance);
    EXPECT_EQ(wand_options().contiguous, painters.contiguous);
    EXPECT_EQ(current_tool_kind(), ToolKind::Lasso);
}

// From outside of the picture it has nothing to begin with.
TEST_F(PlayedAsRecorded, TheWandSelectsNothingFromOutside)
{
    new_tool(ToolKind::MagicWand);
    Drag({100, -20}, {100, 100});
    EXPECT_FALSE(picture_has_selection(document));
}

TEST_F(PlayedAsRecorded, SelectionsAreMovedStepByStepWithTheEdgesThatTheyHad)
{
    set_selection_edges_smooth(false);
    new_tool(ToolKind::OvalSelection);
    Drag({50, 50}, {101, 133});
    const auto move = [this] {
        reshape_picked_paths(
            document,
            [](TNxPoint point) {
                return TNxPoint{point.x + 0x54000, point.y};
            },
            PathStep::Moved);
    };
    move();
    move();
    undo_last(false);
    const std::vector<uint32_t> selected = Pixels(*document);
    const int16_t name = document->history.LastUndoEntry()->name_id;
    TakeEverythingBack();

    set_selection_edges_smooth(true);
    Play();
    EXPECT_EQ(Pixels(*document), selected);
    EXPECT_EQ(document->history.LastUndoEntry()->name_id, name);
    EXPECT_TRUE(selection_edges_are_smooth());
}

// Flipping lifts other selections off the canvas.
TEST_F(PlayedAsRecorded, MovedRectanglesAreRectangles)
{
    make_rectangle_selection(document, {40, 40, 120, 200}, SelectionMode::Replace);
    reshape_picked_paths(
        document, [](TNxPoint& point) { point.x += 30 * 65536; }, PathStep::Moved);
    ASSERT_TRUE(document->selection_is_rect);
    const Rect moved = document->op_rect;
    TakeEverythingBack();
    Play();
    EXPECT_TRUE(document->selection_is_rect);
    EXPECT_EQ(document->op_rect.left, moved.left);
}

TEST_F(PlayedAsRecorded, WhatAnOpaqueLayerCoversIsARectangle)
{
    layer* const opaque = new_layer_in_rect(document, {40, 50, 60, 80}, {.with_undo = false});
    const std::vector<uint32_t> row(size_t(opaque->width), 0x123456);
    for (int v = 0; v < opaque->height; ++v)
        opaque->pixels->pb_put(v, 0, opaque->width, row.data());
    select_layer_content_command();
    ASSERT_TRUE(document->selection_is_rect);
    const Rect selected = document->op_rect;
    TakeEverythingBack();
    Play();
    EXPECT_TRUE(document->selection_is_rect);
    EXPECT_EQ(document->op_rect, selected);
}

TEST_F(PlayedAsRecorded, OnlyPickedPathsBecomeShapes)
{
    new_tool(ToolKind::RectangularSelection);
    Drag({50, 50}, {100, 100});
    usual_selection_mode() = SelectionMode::Add;
    Drag({50, 150}, {100, 200});
    usual_selection_mode() = SelectionMode::Replace;
    static_cast<frisket&>(*document->friskets.next).flags &= uint16_t(~frisket_flag::picked);
    convert_paths_to_shapes();
    ASSERT_EQ(list_count(&document->members), 1);
    TakeEverythingBack();
    Play();
    EXPECT_EQ(list_count(&document->members), 1);
}

TEST_F(PlayedAsRecorded, WhatSeveralLayersCoverIsSelectedInOneStep)
{
    const std::vector<uint32_t> half_clear(10, 0x80123456);
    for (const int place : {20, 25}) {
        layer* const painted = AddLayer();
        painted->pixels->pb_put(20 - painted->origin_v, place - painted->origin_h, 10, half_clear.data());
        painted->selected = true;
    }
    static_cast<cruiser&>(*document->members.next).selected = true;
    make_rectangle_selection(document, {0, 0, 100, 100}, SelectionMode::Replace);
    select_layer_content(document, document->current_layer, SelectionMode::Intersect);
    ASSERT_EQ(document->history.undo.size(), 2u);
    const std::vector<uint32_t> selected = Pixels(*document);
    const int16_t name = document->history.LastUndoEntry()->name_id;
    TakeEverythingBack();
    Play();
    EXPECT_EQ(Pixels(*document), selected);
    EXPECT_EQ(document->history.undo.size(), 2u);
    EXPECT_EQ(document->history.LastUndoEntry()->name_id, name);
}

// Else Delete finds others.
// An effect drops it before its dialog opens, which may be given up.
TEST_F(PlayedAsRecorded, WhatFloatsIsDroppedWithoutAnEffect)
{
    for (const bool holder_is_current : {true, false}) {
        layer* const holder = AddLayer();
        layer* const floater = AddLayer();
        put_layer(*floater, top_of(*holder));
        document->current_layer = holder_is_current ? holder : floater;
        recorded->live = true;
        get_operation_target(document);
        ASSERT_EQ(document->history.undo.size(), 1u);
        TakeEverythingBack();
        ASSERT_EQ(list_count(&holder->members), 1);
        Play();
        EXPECT_EQ(document->history.undo.size(), 1u);
        EXPECT_TRUE(list_is_empty(&holder->members));
        undo_last(false);
        recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    }
}

TEST_F(PlayedAsRecorded, PointsOfSeveralLayersAreSelectedWithThem)
{
    for (const int16_t left : {0, 50, 100})
        new_shape_from_rect(*document, {0, left, 20, int16_t(left + 20)}, ShapeKind::Rectangle);
    new_tool(ToolKind::ShapeSelection);
    auto* const lowest = static_cast<cruiser*>(document->members.next);
    for (const bool extend : {false, true}) {
        cruiser& chosen = extend ? *static_cast<cruiser*>(lowest->next) : *lowest;
        choose_layer(document, &chosen, extend);
        select_points_with_layer(*document, chosen);
        record_chosen_layers(*document);
    }
    delete_selected_points(*document, true);
    ASSERT_EQ(list_count(&document->members), 1);
    TakeEverythingBack();
    new_tool(ToolKind::Brush);
    Play();
    EXPECT_EQ(list_count(&document->members), 1);
}

// The row of a closed group stands for all that it holds: commands would change more than the painter took hold of.
TEST_F(PlayedAsRecorded, ShapeToolsOpenTheGroupsOfWhichTheySelectAPart)
{
    for (const int16_t left : {50, 100, 150})
        new_shape_from_rect(*document, {left, left, int16_t(left + 20), int16_t(left + 20)}, ShapeKind::Rectangle);
    select_all_layers();
    group_layers_command();
    new_tool(ToolKind::ShapeSelection);
    const auto members = [this] {
        auto& group = dynamic_cast<cruiser_group&>(static_cast<cruiser&>(*document->members.next));
        EXPECT_TRUE(group.open);
        EXPECT_FALSE(group.selected);
        return list_count(&group.members);
    };
    Drag({100, 110}, {100, 110});
    EXPECT_EQ(members(), 3);
    EXPECT_EQ(document->current_layer->bounds.left, 100);
    EXPECT_EQ(count_selected_layers(*document), 1);
    delete_selected_layers(*document);
    EXPECT_EQ(members(), 2);
    TakeEverythingBack();
    Play();
    EXPECT_EQ(members(), 2);
}

TEST_F(PlayedAsRecorded, TextsWithoutLettersAreLeftBehind)
{
    for (const int16_t left : {0, 50})
        new_shape_from_rect(*document, {0, left, 20, int16_t(left + 20)}, ShapeKind::Rectangle);
    clear_current_layer(document, true);
    add_text_layer(*document, {0x500000, 0x500000});
    choose_layer(document, static_cast<cruiser*>(document->members.next));
    record_chosen_layers(*document);
    delete_selected_layers(*document);
    TakeEverythingBack();
    Play();
    ASSERT_EQ(list_count(&document->members), 1);
    EXPECT_EQ(static_cast<cruiser*>(document->members.next)->bounds.left, 50);
}

TEST_F(PlayedAsRecorded, ShapesAndTextsLookAsTheyDid)
{
    ShapeLook look = look_of_shape(default_shape());
    look.filled = true;
    look.fill_colour = 0x00FF00;
    give_look(default_shape(), look, only(ShapeAttribute::Filled) | only(ShapeAttribute::FillColour));
    new_tool(ToolKind::ShapeRectangle);
    Drag({100, 100}, {200, 200});
    add_text_layer(*document, {300 * 65536, 100 * 65536});
    const float size = static_cast<text_cruiser*>(document->current_layer)->text->style.LetterSize();
    TakeEverythingBack();

    give_look(default_shape(), {.filled = true, .fill_colour = 0x0000FF, .name = {}},
              only(ShapeAttribute::Filled) | only(ShapeAttribute::FillColour));
    LetterStyle style = text_tool_style();
    style.SetLetterSize(size * 3);
    set_style_of_new_texts(current_font_entry(), style);
    Play();
    auto& text = dynamic_cast<text_cruiser&>(*document->current_layer);
    auto& drawn = dynamic_cast<shape&>(static_cast<cruiser&>(*document->members.next));
    EXPECT_FLOAT_EQ(text.text->style.LetterSize(), size);
    EXPECT_EQ(drawn.fill_color, 0x00FF00u);
    EXPECT_EQ(default_shape().fill_color, 0x0000FFu);
    EXPECT_FLOAT_EQ(text_tool_style().LetterSize(), size * 3);
    undo_last(false); // and Undo returns to the shape, as when it was drawn
    EXPECT_EQ(document->current_layer, &drawn);
}

TEST_F(PlayedAsRecorded, ControlsShowTheTextThatIsCurrentAfterwards)
{
    recorded->live = false;
    for (const float size : {8, 40}) {
        add_text_layer(*document, {0x500000, 0x500000});
        text_layer_insert(document, L'A');
        change_text_style([=](LetterStyle& style) { style.SetLetterSize(size); });
    }
    cruiser* const title = document->current_layer;
    recorded->live = true;
    choose_layer(document, static_cast<cruiser*>(document->members.next));
    record_chosen_layers(*document);
    recorded->live = false;
    session_finish(*recorded);
    choose_layer(document, title);
    Play();
    ASSERT_NE(document->current_layer, title);
    EXPECT_FLOAT_EQ(text_tool_style().LetterSize(), 8);
}

// Letters count in points.
TEST_F(PlayedAsRecorded, ANewResolutionIsPlayedToo)
{
    new_tool(ToolKind::RectangularSelection);
    Drag({50, 50}, {100, 100});
    apply_image_size(*document, 1, 200);
    undo_last(false);
    EXPECT_TRUE(picture_has_selection(document));
    apply_image_size(*document, 1, 144);
    apply_image_size(*document, 0.5, 300);
    add_text_layer(*document, {0x500000, 0x500000});
    text_layer_insert(document, L'A');
    const Rect letter = document->current_layer->bounds;
    const size_t steps = document->history.undo.size();
    TakeEverythingBack();
    EXPECT_NE(document->resolution, 300);

    Play();
    EXPECT_EQ(document->resolution, 300);
    EXPECT_EQ(document->current_layer->bounds, letter);
    EXPECT_EQ(document->history.undo.size(), steps);
}

TEST_F(PlayedAsRecorded, AClearedPictureIsClearedAgain)
{
    recorded->live = false;
    fill_picture_rect(document, document->Whole(), 0x204060, true, false);
    finish_painting(*document);
    recorded->live = true;
    ASSERT_TRUE(clear_picture());
    const auto corner = [this] {
        uint32_t pixel = 0;
        document->pixels->pb_get(5, 5, 1, &pixel);
        return pixel & 0xFFFFFF;
    };
    EXPECT_EQ(corner(), 0xFFFFFFu);
    recorded->live = false;
    session_finish(*recorded);
    undo_last(false);
    ASSERT_EQ(corner(), 0x204060u);
    Play();
    EXPECT_EQ(corner(), 0xFFFFFFu);
}

// Other tools leave no point selected, and playing takes some up.
TEST_F(PlayedAsRecorded, APathGoesOnThatWasBegunBefore)
{
    recorded->live = false;
    new_tool(ToolKind::ShapePen);
    const auto click = [this](Point place) { Drag(place, place, 1); };
    click({100, 100});
    click({120, 200});
    recorded->live = true;
    note_selected_points();
    click({200, 250});
    recorded->live = false;
    session_finish(*recorded);
    const auto points = [this] { return dynamic_cast<shape&>(*document->current_layer).points.size(); };
    ASSERT_EQ(points(), 3u);
    undo_last(false);
    new_tool(ToolKind::Brush);
    Play();
    EXPECT_EQ(points(), 3u);
    EXPECT_EQ(document->history.undo.size(), 3u);

    while (!document->history.undo.empty())
        undo_last(false);
    Play();
    EXPECT_EQ(points(), 1u) << "a new one where there is none";
}

TEST_F(PlayedAsRecorded, KeysGoFromPointToPoint)
{
    new_tool(ToolKind::ShapePen);
    for (const Point place : {Point{100, 100}, Point{120, 200}, Point{200, 250}})
        Drag(place, place, 1);
    step_selected_point(*document, PointStep::Previous);
    delete_selected_points(*document, false);
    TakeEverythingBack();
    Play();
    const auto& path = dynamic_cast<shape&>(*document->current_layer);
    ASSERT_EQ(path.points.size(), 2u);
    EXPECT_EQ(path.points.back().anchor, (TNxPoint{250 << 16, 200 << 16}));
}

// How near counts as on a point depends on the view.
TEST_F(PlayedAsRecorded, PathsAreClosedInWhateverView)
{
    const auto drawn = [this] {
        std::vector<int32_t> places;
        for_each_shape_in(*document, [&](const shape& path) {
            places.push_back(path.IsOpen());
            for (const ShapePoint& point : path.points)
                places.insert(places.end(), {point.anchor.x, point.anchor.y});
        });
        return places;
    };
    constexpr Fixed one = 0x10000;
    const Fixed zoom = std::exchange(document->view_state.zoom, one / 2);
    for (const TNxPoint place : {TNxPoint(20 * one, 20 * one), TNxPoint(80 * one, 20 * one),
                                 TNxPoint(80 * one, 80 * one), TNxPoint(27 * one, 26 * one)})
        begin_pen_drag(*document, place)->End();
    const std::vector<int32_t> recorded_path = drawn();
    ASSERT_EQ(recorded_path.size(), 7u);
    ASSERT_FALSE(recorded_path.front());
    TakeEverythingBack();
    for (const Fixed other : {one / 8, one * 4}) {
        document->view_state.zoom = other;
        Play();
        EXPECT_EQ(drawn(), recorded_path) << other;
        while (!document->history.undo.empty())
            undo_last(false);
    }
    document->view_state.zoom = zoom;
}

TEST_F(PlayedAsRecorded, FillsPourOnColoursThatAreKeptNow)
{
    set_bucket_options({});
    fill_from_point(document, {20, 20}, {});
    const uint32_t filled = document->pixels->GetPixel(20, 20);
    TakeEverythingBack();
    const uint32_t paper = document->pixels->GetPixel(20, 20);
    ASSERT_NE(paper, filled);
    set_bucket_options({.kept_colour = paper & 0xFFFFFF});
    Play();
    EXPECT_EQ(document->pixels->GetPixel(20, 20), filled);
    EXPECT_TRUE(bucket_options().kept_colour);
    set_bucket_options({});
}

TEST_F(PlayedAsRecorded, WhatThePainterChoseStays)
{
    const std::string last = "MenuFocus|Soften";
    store_last_effect(last);
    set_auto_select_layer(true);
    set_auto_select_layer(false);
    add_current_color_to_set();
    Stroke({At(60, 60, 0.5), At(90, 80, 0.9)});
    flip_horizontal();
    EXPECT_EQ(last_effect(), "MenuOrientation|Flip_Horizontal");
    TakeEverythingBack();
    store_last_effect(last);
    set_auto_select_layer(true);
    ColorSet colours;
    colours.squares.resize(3);
    use_color_set(colours);
    Play();
    EXPECT_EQ(color_set().squares.size(), 3u);
    use_color_set({});
    EXPECT_EQ(last_effect(), last);
    EXPECT_TRUE(auto_select_layer());
    set_auto_select_layer(false);
}

TEST_F(PlayedAsRecorded, PlacedPicturesAreResizedInOneStep)
{
    const AlertSilence agrees;
    for (const Fixed place : {0x500000, 0xA00000}) {
        add_text_layer(*document, {place, place});
        text_layer_insert(document, L'A');
        free_transform_current_layer();
    }
    const size_t steps = document->history.undo.size();
    apply_image_size(*document, 0.5, document->resolution);
    EXPECT_EQ(document->history.undo.size(), steps + 1);
    TakeEverythingBack();
    Play();
    EXPECT_EQ(document->history.undo.size(), steps + 1);
    EXPECT_EQ(document->width, 300);
}

TEST_F(PlayedAsRecorded, LayersBecomePicturesInTheSameOrder)
{
    const AlertSilence agrees;
    ASSERT_TRUE(new_liquid_ink_layer(false));
    add_text_layer(*document, {0x500000, 0x500000});
    text_layer_insert(document, L'A');
    ASSERT_TRUE(new_liquid_ink_layer(false));
    rotate_canvas(30);
    const auto steps = [this] {
        std::vector<int> names;
        for (const auto& step : document->history.undo)
            names.push_back(step->name_id);
        return names;
    };
    const std::vector<int> recorded_steps = steps();
    TakeEverythingBack();
    Play();
    EXPECT_EQ(steps(), recorded_steps);
}

// Taking up the crop tool ends a selection. One that comes back after a script does not.
TEST_F(PlayedAsRecorded, SelectionsStayWhenTheToolComesBack)
{
    record_start_time();
    new_tool(ToolKind::OvalSelection);
    Drag({50, 50}, {101, 133});
    const Rect selected = document->mask_bounds;
    TakeEverythingBack();
    new_tool(ToolKind::Crop);
    Play();
    EXPECT_EQ(current_tool_kind(), ToolKind::Crop);
    EXPECT_TRUE(picture_has_selection(document));
    EXPECT_EQ(document->mask_bounds, selected);
    new_tool(ToolKind::Brush);
}

// The angle has more digits than scripts keep.
TEST_F(PlayedAsRecorded, ShapesTurnToTheSamePoints)
{
    new_tool(ToolKind::ShapeRectangle);
    Drag({100, 100}, {200, 200});
    const auto places = [this] {
        std::vector<Fixed> all;
        for (const ShapePoint& point : dynamic_cast<shape&>(static_cast<cruiser&>(*document->members.next)).points)
            all.insert(all.end(), {point.anchor.x, point.anchor.y});
        return all;
    };
    rotate_canvas(64.39712345678);
    const std::vector<Fixed> turned = places();
    TakeEverythingBack();
    Play();
    EXPECT_EQ(places(), turned);
}

TEST_F(PlayedAsRecorded, DuplicatedShapesLieAsFarFromTheirOriginals)
{
    recorded->live = false;
    set_duplicate_transform({.h_offset = 30, .v_offset = 40});
    recorded->live = true;
    new_shape_from_rect(*document, {10, 10, 60, 60}, ShapeKind::Rectangle);
    duplicate_shapes(*document);
    const Rect duplicated = document->current_layer->bounds;
    TakeEverythingBack();

    set_duplicate_transform({.h_offset = 5});
    Play();
    ASSERT_TRUE(document->current_layer);
    EXPECT_EQ(document->current_layer->bounds, duplicated);
    EXPECT_EQ(duplicate_transform().dest_x, 5 * 0x10000) << "which is the painter's";
    set_duplicate_transform({});
}

TEST_F(PlayedAsRecorded, SeveralShapesAreSelectedTogether)
{
    new_tool(ToolKind::ShapeSelection);
    recorded->live = false;
    for (const int16_t from : {100, 300})
        new_shape_from_rect(*document, {100, from, 200, int16_t(from + 120)}, ShapeKind::Oval);
    recorded->live = true;
    for (cruiser& one : list_members<cruiser>(document->members))
        one.selected = true;
    const size_t steps = document->history.undo.size();
    select_layer_content_command();
    const Rect selected = document->mask_bounds;
    recorded->live = false;
    session_finish(*recorded);
    while (document->history.undo.size() > steps)
        undo_last(false);
    Play();
    EXPECT_EQ(document->mask_bounds, selected);
    EXPECT_EQ(count_selected_layers(*document), 2);
    EXPECT_EQ(document->history.undo.size(), steps + 1);
}

// The photograph itself is in the picture, and no strokes come upon it.
TEST_F(PlayedAsRecorded, APhotographBecomesItsPainting)
{
    fill_picture_rect(document, document->Whole(), 0x80A0E0, true, false);
    use_open_image();
    const std::vector<uint32_t> empty = Pixels(*document);
    TakeEverythingBack();
    ASSERT_NE(Pixels(*document), empty);
    Play();
    EXPECT_EQ(Pixels(*document), empty);
    EXPECT_TRUE(has_source_image(*document));
    EXPECT_EQ(document->history.undo.size(), 1u);
}

TEST_F(PlayedAsRecorded, DeleteErasesWhatIsSelectedWhenNoPathIsPicked)
{
    fill_picture_rect(document, document->Whole(), 0x80A0E0, true, false);
    new_tool(ToolKind::RectangularSelection);
    Drag({50, 50}, {100, 100});
    new_tool(ToolKind::PathAdjuster);
    Drag({300, 200}, {300, 200}); // beside it
    delete_selection();
    const std::vector<uint32_t> erased = Pixels(*document);
    ASSERT_EQ(erased[60 * size_t(document->width) + 60] & 0xFFFFFF, 0xFFFFFFu);
    TakeEverythingBack();
    Play();
    EXPECT_EQ(Pixels(*document), erased);
}

TEST_F(PlayedAsRecorded, AStrokeAlongTheSelectionEndsWhereEscapeEndedIt)
{
    new_tool(ToolKind::RectangularSelection);
    Drag({50, 50}, {300, 200});
    new_tool(ToolKind::Brush);
    screen.PressKey(VK_ESCAPE);
    stroke_selection();
    screen.ReleaseKey(VK_ESCAPE);
    screen.RunUntilIdle();
    const std::vector<uint32_t> painted = Pixels(*document);
    TakeEverythingBack();
    Play();
    EXPECT_EQ(Pixels(*document), painted);
}

TEST_F(PlayedAsRecorded, EscapeEndsAllStrokesAlongASelection)
{
    const std::vector<uint32_t> blank = Pixels(*document);
    make_rectangle_selection(document, {50, 50, 100, 100}, SelectionMode::Replace);
    make_rectangle_selection(document, {150, 150, 200, 200}, SelectionMode::Add);
    new_tool(ToolKind::Brush);
    screen.PressKey(VK_ESCAPE);
    stroke_selection();
    screen.ReleaseKey(VK_ESCAPE);
    const std::vector<uint32_t> painted = Pixels(*document);
    const auto has_paint = [&](int top) { // at the upper left corner, where an outline begins
        const size_t place = size_t(top) * size_t(document->width) + size_t(top);
        return (painted[place] ^ blank[place]) << 8 != 0;
    };
    EXPECT_NE(has_paint(50), has_paint(150));
}

} // namespace
