#include "tavolin/layers/layer_removal.h"
#include "tavolin/selection/selection_floating.h"
#include "tavolin/views/tools/layer_dragging.h"

#include "tests/platform/toolbox/toolbox_session.h"
#include "tests/tavolin/document/document_fixture.h"

#include "platform/drawing/graphics.h"
#include "platform/screen/back_end.h"
#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/compositing_passes.h"
#include "tavolin/document/compositing/drawn_items.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/effects/effect_target.h"
#include "tavolin/fills/fill_selection.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/layers/layer_options.h"
#include "tavolin/layers/layer_order.h"
#include "tavolin/layers/layer_picking.h"
#include "tavolin/masks/layer_mask_commands.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_session.h"
#include "tavolin/selection/deletion.h"
#include "tavolin/selection/selection_moves.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/transforms/flipping.h"
#include "tavolin/transforms/rotation.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/command_request.h"

#include <numbers>

namespace
{

constexpr Rect window_content = {100, 100, 400, 500};

// A document in a window on a screen in memory, with one layer.
struct LayerDragging : DocumentTest, ToolboxSession {
    LayerDragging() : view(*document)
    {
        document->window = Open(window_content, kDocumentWindow);
        moved = add_layer({20, 20, 120, 120});
        set_current_layer(document.get(), moved);
        view.Show(0x10000);
        screen.Click(1, 1); // outside, or a press where the test before clicked would belong to that one
        Settle();
        MacSetPort(document->window);
    }
    ~LayerDragging() override
    {
        DisposeWindow(document->window);
        document->window = nullptr;
    }

    // From one picture point to another. A busy program sees it all only after the release.
    void Drag(Point from, Point to, bool is_busy = false, const LayerDragOptions& options = {})
    {
        screen.Drag({window_content.left + from.h, window_content.top + from.v},
                    {window_content.left + to.h, window_content.top + to.v});
        EventRecord press;
        ASSERT_TRUE(GetNextEvent(mDownMask, &press));
        static uint32_t time = 0;
        press.when = time += 1000; // no double click
        for (int inputs = is_busy ? 10 : 0; inputs > 0; --inputs)
            screen_back_end().FetchInput();
        drag_layers(document.get(), press, options);
        GetNextEvent(mUpMask, &press);
    }

    void DrawBand(Point from, Point to)
    {
        screen.Drag({window_content.left + from.h, window_content.top + from.v},
                    {window_content.left + to.h, window_content.top + to.v});
        EventRecord press;
        ASSERT_TRUE(GetNextEvent(mDownMask, &press));
        track_layer_marquee(document.get(), press);
    }

    static std::vector<uint32_t> Pixels(const layer& object)
    {
        std::vector<uint32_t> pixels(size_t(object.width) * size_t(object.height));
        for (int v = 0; v < object.height; ++v)
            object.pixels->pb_get(v, 0, object.width, &pixels[size_t(v) * size_t(object.width)]);
        return pixels;
    }

    ShownPixels view;
    layer* moved;
};

TEST_F(LayerDragging, MovesTheLayerWithThePointer)
{
    Drag({50, 50}, {90, 60});
    EXPECT_EQ(moved->bounds.top, 60);
    EXPECT_EQ(moved->bounds.left, 30);
}

TEST_F(LayerDragging, GoesToTheReleaseHoweverBusyTheProgramIs)
{
    Drag({50, 50}, {90, 60}, true);
    EXPECT_EQ(moved->bounds.top, 60);
    EXPECT_EQ(moved->bounds.left, 30);
}

TEST_F(LayerDragging, AClickMovesNothing)
{
    Drag({50, 50}, {53, 52});
    EXPECT_EQ(moved->bounds.top, 20);
    EXPECT_EQ(newest_undo_entry(document.get()), nullptr);
}

TEST_F(LayerDragging, ACopyComesAndGoesInOneStep)
{
    Drag({50, 50}, {53, 52}, false, {.copy = true});
    EXPECT_EQ(list_count(&document->members), 1) << "a click copies nothing";
    Drag({50, 50}, {90, 60});
    undo_last(false);
    Drag({50, 50}, {500, 50}, false, {.copy = true});
    EXPECT_EQ(list_count(&document->members), 1) << "dropped outside";
    EXPECT_TRUE(document->history.undo.empty());
    redo_last();
    EXPECT_EQ(list_count(&document->members), 1) << "Redo brings no copy";
    EXPECT_EQ(moved->bounds.top, 60) << "but what was undone before";
    undo_last(false);
    for (const bool is_busy : {false, true}) {
        Drag({50, 50}, {90, 60}, is_busy, {.copy = true});
        ASSERT_EQ(list_count(&document->members), 2);
        EXPECT_EQ(document->current_layer->bounds.top, 60);
        undo_last(false);
        EXPECT_EQ(list_count(&document->members), 1);
        EXPECT_EQ(moved->bounds.top, 20);
    }
}

TEST_F(LayerDragging, ACopyForAnotherDocumentLeavesUndoAndSelectionAsTheyWere)
{
    const Owned<canvas> other(new_document(200, 200, "", white, false));
    ShownPixels other_view(*other);
    other->window = Open({100, 600, 300, 800}, kDocumentWindow);
    other_view.Show(0x10000);
    Settle();
    MacSetPort(document->window);
    Drag({50, 50}, {70, 50});
    Drag({70, 50}, {90, 50});
    undo_last(false);
    for (const bool is_selection : {false, true}) {
        SCOPED_TRACE(is_selection);
        if (is_selection)
            make_rectangle_selection(document.get(), {50, 50, 100, 100}, SelectionMode::Replace);
        const size_t steps = document->history.undo.size(), undone = document->history.redo.size();
        Drag({70, 70}, {70, 550}, false, {.copy = true});
        EXPECT_EQ(list_count(&other->members), is_selection ? 2 : 1);
        EXPECT_EQ(list_count(&document->members), 1);
        EXPECT_EQ(document->current_layer, moved);
        EXPECT_EQ(document->history.undo.size(), steps);
        EXPECT_EQ(document->history.redo.size(), undone);
        EXPECT_EQ(picture_has_selection(document.get()), is_selection);
    }
    DisposeWindow(other->window);
    other->window = nullptr;
}

TEST_F(LayerDragging, OutsideEveryDocumentItMovesNothing)
{
    Drag({50, 50}, {500, 50});
    EXPECT_EQ(moved->bounds.top, 20);
    EXPECT_EQ(view.At(50, 50), 0x00FF0000u);
}

TEST_F(LayerDragging, TheBandSelectsWhatItTouches)
{
    layer* far = add_layer({200, 200, 250, 250});
    unselect_all_layers(document.get());
    DrawBand({150, 150}, {230, 230});
    EXPECT_TRUE(far->selected);
    EXPECT_FALSE(moved->selected);
}

TEST_F(LayerDragging, ScriptsSelectAllThatWasSelected)
{
    const layer* const far = add_layer({200, 200, 250, 250});
    session_init();
    const auto are_selected_by_script = [&](const auto& select) {
        const auto script = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        {
            const RecordInto recording(*script);
            select();
        }
        session_finish(*script);
        unselect_all_layers(document.get());
        play_script_now(session_reopen(*script), PlaybackMode::Script);
        return far->selected && moved->selected;
    };
    EXPECT_TRUE(are_selected_by_script([this] { DrawBand({110, 110}, {230, 230}); }));
    EXPECT_TRUE(are_selected_by_script(select_all_layers));
}

TEST_F(LayerDragging, ScriptsDeleteWhatWentElsewhere)
{
    layer* const other = add_layer({200, 200, 250, 250});
    session_init();
    create_layer_mask(*document);
    refresh_channels_palette();
    select_channel_item(document.get(), channel_item_at_row(document.get(), 1)); // the mask
    ASSERT_TRUE(current_item_is_layer_mask(moved, document.get()));
    other->selected = true;
    const auto script = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    {
        const RecordInto recording(*script);
        remove_given_layer(*document, *moved);
    }
    session_finish(*script);
    undo_last(false);
    ASSERT_EQ(document->members.next, moved);
    set_current_layer(document.get(), moved);
    select_channel_item(document.get(), channel_item_at_row(document.get(), 1)); // the mask
    ASSERT_TRUE(play_script_now(session_reopen(*script), PlaybackMode::Script));
    EXPECT_EQ(document->members.next, other);
    EXPECT_EQ(other->next, &document->members);
}

TEST_F(LayerDragging, LockedLayersStayWhereverTheyAreToGo)
{
    const AlertSilence silence;
    layer* const free = add_layer({200, 200, 250, 250});
    moved->flags |= cruiser_flag::locked;
    moved->selected = free->selected = true;
    move_selected_layers(*document, 10, 20);
    EXPECT_EQ(moved->bounds.left, 20);
    EXPECT_EQ(free->bounds.left, 210);

    const std::vector<uint32_t> before = Pixels(*moved);
    set_current_layer(document.get(), moved);
    make_rectangle_selection(document.get(), {30, 30, 60, 60}, SelectionMode::Replace);
    delete_selection();
    clear_selection_contents();
    EXPECT_FALSE(float_selection_to_layer(document.get(), moved, {.rectangular = true}));
    fill_selection();
    rotate_selected_layers(30);
    flip_horizontal();
    EXPECT_FALSE(EffectTarget::Find());
    EXPECT_EQ(document->current_layer, moved);
    EXPECT_EQ(Pixels(*moved), before);
    EXPECT_TRUE(picture_has_selection(document.get()));
}

TEST_F(LayerDragging, ALayerGoesWithThePaintThatFloatsOnIt)
{
    make_rectangle_selection(document.get(), {20, 20, 120, 120}, SelectionMode::Replace);
    ASSERT_TRUE(float_selection_to_layer(document.get(), moved, {.rectangular = true}));
    ASSERT_FALSE(list_is_empty(&moved->members));
    ASSERT_FALSE(content_area(*moved)) << "all of it floats";
    cruiser& floater = *list_members<cruiser>(moved->members).begin();
    select_layer(document.get(), moved, false);
    const Rect before = painted_bounds(*document, floater);
    EXPECT_EQ(before, (Rect{20, 20, 120, 120}));
    EXPECT_EQ(painted_bounds(*document, *moved), before);
    move_selected_layers(*document, 10, 0);
    EXPECT_EQ(painted_bounds(*document, floater), moved_rect(before, 10, 0));
}

TEST_F(LayerDragging, NoMoveEndsBeyondTheRangeOfPlaces)
{
    move_selected_layers(*document, 32700, 0);
    move_selected_layers(*document, 200, 0);
    EXPECT_EQ(moved->bounds.right, 32767);
    undo_last(false);
    undo_last(false);
    EXPECT_EQ(moved->bounds, (Rect{20, 20, 120, 120}));
}

TEST_F(LayerDragging, ShowsAllThatMovesAtThePointer)
{
    layer* const floater = add_layer({130, 20, 150, 60});
    put_layer(*floater, top_of(*moved));
    cruiser_group* const group = new_cruiser_group();
    put_layer(*group, top_of(*document));
    layer* const member = add_layer({200, 20, 250, 60});
    put_layer(*member, top_of(*group));
    group->open = true;
    const Point place = {5, 7};
    const auto shown_at_pointer = [&] {
        std::vector<const cruiser*> found;
        view.layer_drag_offset = place;
        for (const DrawnItem& item : drawn_items(*document))
            if (item.dragged == place)
                found.push_back(item.item);
        view.layer_drag_offset = {};
        return found;
    };
    unselect_all_layers(document.get());
    floater->selected = true;
    EXPECT_EQ(shown_at_pointer(), (std::vector<const cruiser*>{floater}));
    floater->selected = false;
    group->selected = true;
    EXPECT_EQ(shown_at_pointer(), (std::vector<const cruiser*>{member}));
}

TEST_F(LayerDragging, BesideAllLayersItDrawsTheBand)
{
    set_auto_select_layer(true);
    Drag({180, 180}, {100, 100});
    EXPECT_TRUE(moved->selected);
    EXPECT_EQ(moved->bounds.top, 20);
    unselect_all_layers(document.get());
    Drag({180, 180}, {150, 150});
    EXPECT_FALSE(moved->selected);
    set_auto_select_layer(false);
}

} // namespace

TEST_F(LayerDragging, ArrowKeysFollowTheScreenInTurnedViews)
{
    constexpr Point right[] = {{0, 10}, {10, 0}, {0, -10}, {-10, 0}};
    for (int quarter = 0; quarter < 4; ++quarter) {
        document->view_state.rotation = Fixed(quarter * std::numbers::pi / 2 * 65536);
        const Rect before = moved->bounds;
        move_selection({}, 10, 0);
        EXPECT_EQ(moved->bounds, moved_rect(before, right[quarter].h, right[quarter].v)) << quarter;
    }
}

TEST_F(LayerDragging, RecordingsUndoAHeldArrowKeyAtOnce)
{
    session_init();
    select_shape(document.get(), Path().Rectangle({50, 60, 100, 80}), SelectionMode::Replace);
    for (cruiser* const current : {static_cast<cruiser*>(moved), static_cast<cruiser*>(nullptr)}) {
        set_current_layer(document.get(), current);
        const Rect layer_before = moved->bounds, selection_before = document->mask_bounds;
        const std::unique_ptr<ScriptSession> recorded =
            session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        recorded->live = true;
        CommandRequest request;
        for (const uint16_t what : {keyDown, autoKey, autoKey, keyDown, autoKey}) {
            request.key.what = what;
            move_selection(request, 10, 0);
        }
        undo_last(false);
        undo_last(false);
        session_finish(*recorded);
        ASSERT_TRUE(play_script_now(session_reopen(*recorded), PlaybackMode::Script));
        EXPECT_EQ(moved->bounds, layer_before);
        EXPECT_EQ(document->mask_bounds, selection_before);
    }
}
