#include "tests/tavolin/scripts/script_texts.h"
#include "tests/tavolin/views/document_window_fixture.h"

#include "tavolin/brushes/brush_values.h"
#include "tavolin/commands/command_items.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_dropping.h"
#include "tavolin/layers/layer_order.h"
#include "tavolin/masks/channel_commands.h"
#include "tavolin/masks/layer_mask_commands.h"
#include "tavolin/shapes/shape_conversion.h"
#include "tavolin/shapes/shape_creation.h"
#include "tavolin/transforms/flipping.h"
#include "tavolin/transforms/resize_image.h"
#include "tavolin/transforms/rotation.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/undo/undo_history.h"
#include "tavolin/views/document_input.h"
#include "tavolin/views/tools/crop_tool.h"
#include "tavolin/views/tools/tool_holder.h"

#include <functional>

namespace
{

// What was chosen before a command is chosen afterwards.
struct InHand : DocumentOnScreen {
    InHand()
    {
        session_init();
        EXPECT_TRUE(ReloadCommandTables());
        for (const char* const name : {"below", "between", "above"})
            AddLayer()->name = name;
        create_layer_mask(*document);
        Choose("between");
        create_layer_mask(*document);
        ChooseItem(ChannelKind::Composite);
        mark_document_modified(document, false);
    }
    ~InHand() override { new_tool(ToolKind::Brush); }

    void Choose(const std::string& name)
    {
        clear_current_layer(document, false);
        for_each_layer_and_group_in(*document, [&](cruiser& item) {
            if (item.name == name.c_str())
                select_layer(document, &item);
        });
    }
    void ChooseItem(ChannelKind kind)
    {
        select_channel_item(document, kind == ChannelKind::Composite ? channel_item_at_row(document, 0)
                                                                     : find_channel_item(*document, kind, 1));
    }

    std::string Chosen() const
    {
        const cruiser* const current = document->current_layer;
        if (!current)
            return "the canvas";
        return std::string(current->name) + (current_item_is_layer_mask(current, document) ? ", its mask" : "");
    }

    void Press(char character)
    {
        EventRecord key = {};
        key.what = keyDown;
        key.message = uint8_t(character);
        if (character == kDeleteCharacter)
            key.message |= 0x7500;
        if (character == kBackspaceCharacter)
            key.message |= 0x3300;
        document_key_down(key);
    }
};

struct CanvasCommand {
    const char* what;
    std::function<void(canvas& document)> run;
};
const CanvasCommand canvas_commands[] = {
    {"turned", [](canvas&) { rotate_canvas(90); }},
    {"resized", [](canvas& document) { resize_document(document, 0.5); }},
    {"cropped",
     [](canvas& document) {
         document.crop_rect = {10, 10, 200, 400};
         crop_to_rect(document);
     }},
    {"flipped", [](canvas&) { flip_canvas_horizontal(); }},
    {"a layer flipped", [](canvas&) { flip_horizontal(); }},
};

} // namespace

TEST_F(InHand, LayersAndTheirMasksStayWhenTheCanvasChanges)
{
    for (const CanvasCommand& command : canvas_commands)
        for (const char* const chosen : {"between", "between, its mask"}) {
            SCOPED_TRACE(std::string(command.what) + " with " + chosen);
            Choose("between");
            ChooseItem(chosen == std::string("between") ? ChannelKind::Composite : ChannelKind::LayerMask);
            ASSERT_EQ(Chosen(), chosen);
            const auto recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
            recorded->live = true;
            command.run(*document);
            recorded->live = false;
            session_finish(*recorded);
            EXPECT_EQ(Chosen(), chosen);
            undo_last(false);
            EXPECT_EQ(Chosen(), chosen);
            redo_last();
            EXPECT_EQ(Chosen(), chosen);
            undo_last(false);
            const size_t steps = document->history.undo.size();
            play_script_now(session_reopen(*recorded), PlaybackMode::Script);
            EXPECT_EQ(document->history.undo.size(), steps + 1);
            EXPECT_EQ(Chosen(), chosen);
            EXPECT_FALSE(picture_has_shown_mask(document)) << "it is painted on without being seen";
            undo_last(false);
        }
}

TEST_F(InHand, ScriptsGoOnWithTheLayerAfterTheyTookACanvasCommandBack)
{
    for (const CanvasCommand& command : canvas_commands)
        for (const char* const chosen : {"between", "between, its mask"})
            for (const bool again : {false, true}) {
                SCOPED_TRACE(std::string(command.what) + " with " + chosen + (again ? ", done again" : ""));
                Choose("between");
                ChooseItem(chosen == std::string("between") ? ChannelKind::Composite : ChannelKind::LayerMask);
                const auto recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
                recorded->live = true;
                command.run(*document);
                undo_last(false);
                if (again) {
                    redo_last();
                    undo_last(false);
                }
                recorded->live = false;
                session_finish(*recorded);
                ASSERT_EQ(Chosen(), chosen);
                play_script_now(session_reopen(*recorded), PlaybackMode::Script);
                EXPECT_EQ(Chosen(), chosen);
            }
}

TEST_F(InHand, SeveralLayersStayTogether)
{
    Choose("below");
    for_each_layer_and_group_in(*document, [&](cruiser& item) {
        if (item.name == "above")
            select_layer(document, &item, true);
    });
    ASSERT_EQ(Chosen(), "above");
    rotate_canvas(90);
    EXPECT_EQ(count_selected_layers(*document), 2);
    EXPECT_EQ(Chosen(), "above");
}

// Scripts go on in a picture that has no such layer.
TEST_F(InHand, ScriptsOfCanvasCommandsPlayInFlatPictures)
{
    for (const bool in_group : {false, true}) {
        SCOPED_TRACE(in_group);
        AddLayer()->name = "alone";
        Choose("alone");
        if (in_group)
            group_selected_layers();
        const auto recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        recorded->live = true;
        rotate_canvas(90);
        resize_document(*document, 0.5);
        recorded->live = false;
        session_finish(*recorded);
        undo_last(false);
        undo_last(false);
        drop_all_layers(document, false);
        ASSERT_TRUE(list_is_empty(&document->members));
        play_script_now(session_reopen(*recorded), PlaybackMode::Script);
        EXPECT_EQ(document->width, 150);
        EXPECT_EQ(document->height, 300);
        undo_last(false);
        undo_last(false);
    }
}

TEST_F(InHand, UndoAndDeleteTakeBackCornersWhileTheyAreDrawn)
{
    Choose("between");
    const size_t steps = document->history.undo.size();
    new_tool(ToolKind::PolygonSelection);
    const auto click = [this](int16_t h, int16_t v) {
        const POINT place = OnScreen(h, v);
        screen.Advance(1000);
        screen.Click(place.x, place.y);
        screen.RunUntilIdle();
    };
    const std::function<void()> ways[] = {[] { ExecuteCommandByKey("MenuEdit|Undo"); },
                                          [this] { Press(kBackspaceCharacter); }, [this] { Press(kDeleteCharacter); }};
    for (const auto& take_back : ways) {
        click(100, 100);
        click(200, 100);
        click(500, 280);
        take_back();
        click(200, 200);
        Press(kReturnCharacter);
        EXPECT_TRUE(point_in_selection(document, {120, 180}));
        EXPECT_FALSE(point_in_selection(document, {200, 350}));
        undo_last(false);
    }
    click(100, 100);
    for (int held = 0; held < 5; ++held)
        Press(kBackspaceCharacter);
    EXPECT_EQ(Chosen(), "between");
    EXPECT_EQ(document->history.undo.size(), steps);
    Press(kEscapeCharacter);
    Press(kDeleteCharacter);
    EXPECT_NE(Chosen(), "between") << "the keys are for the layer again";
}

TEST_F(InHand, DeleteTakesTheCropRectangleBeforeTheLayer)
{
    Choose("between");
    new_tool(ToolKind::Crop);
    Drag({20, 20}, {200, 300});
    EXPECT_EQ(Chosen(), "between");
    ASSERT_NE(document->crop_rect, Rect{});
    Press(kDeleteCharacter);
    EXPECT_EQ(document->crop_rect, Rect{});
    EXPECT_EQ(Chosen(), "between");
}

TEST_F(InHand, DeleteGivesUpWhatIsDraggedAndNotTheLayer)
{
    using enum ToolKind;
    for (const ToolKind tool : {Crop, RectangularSelection, OvalSelection, Lasso, MagicWand, ShapeRectangle, ShapePen})
        for (const char key : {kDeleteCharacter, kBackspaceCharacter}) {
            SCOPED_TRACE(std::to_string(int(tool)) + ", key " + std::to_string(int(key)));
            Choose("between");
            new_tool(tool);
            const POINT from = OnScreen(20, 20), to = OnScreen(300, 200);
            screen.Advance(1000);
            screen.MoveMouse(from.x, from.y);
            screen.PressButton(VK_LBUTTON);
            screen.MoveMouse(to.x, to.y);
            screen.RunUntilIdle();
            Press(key);
            Press(key); // some press twice, to be sure
            screen.MoveMouse(from.x, to.y);
            screen.ReleaseButton(VK_LBUTTON);
            screen.RunUntilIdle();
            EXPECT_EQ(Chosen(), "between");
            EXPECT_EQ(list_count(&document->members), 3);
            EXPECT_FALSE(picture_has_selection(document));
            EXPECT_EQ(document->crop_rect, Rect{});
        }
}

TEST_F(InHand, DigitsAreForBrushesAlone)
{
    const float before = brush_opacity();
    new_tool(ToolKind::LayerAdjuster);
    Press('3');
    EXPECT_EQ(brush_opacity(), before);
    new_tool(ToolKind::Brush);
    Press('3');
    EXPECT_NEAR(brush_opacity(), 0.3, 0.001);
}

TEST_F(InHand, APathForASelectionLeavesTheLayerChosen)
{
    for (const char* const chosen : {"between", "between, its mask", "the canvas"}) {
        SCOPED_TRACE(chosen);
        Choose("between");
        ChooseItem(chosen == std::string("between, its mask") ? ChannelKind::LayerMask : ChannelKind::Composite);
        if (chosen == std::string("the canvas"))
            clear_current_layer(document, false);
        new_shape_from_rect(*document, {20, 20, 100, 100}, ShapeKind::Rectangle);
        new_shape_from_rect(*document, {120, 120, 200, 200}, ShapeKind::Oval);
        for_each_layer_and_group_in(*document, [&](cruiser& item) { item.selected = item.type == CruiserType::Shape; });
        convert_shapes_to_selection();
        EXPECT_TRUE(point_in_selection(document, {50, 50}));
        EXPECT_EQ(Chosen(), chosen);
    }
}

TEST_F(InHand, AnOlderPathForASelectionLeavesWhatWasPaintedOnSince)
{
    for (const char* const painted : {"the canvas", "above", "between, its mask"}) {
        SCOPED_TRACE(painted);
        Choose("below");
        shape& path = new_shape_from_rect(*document, {20, 20, 100, 100}, ShapeKind::Rectangle);
        Choose(painted == std::string("between, its mask") ? "between" : painted);
        ChooseItem(painted == std::string("between, its mask") ? ChannelKind::LayerMask : ChannelKind::Composite);
        Use(PlainBrush());
        Stroke({At(200, 150), At(300, 150)});
        ASSERT_EQ(Chosen(), painted);
        select_layer(document, &path);
        convert_shapes_to_selection();
        EXPECT_EQ(Chosen(), painted);
        clear_selection(document);
    }
}

TEST_F(InHand, UndoOfAnAppliedMaskLeadsBackToIt)
{
    Choose("between");
    ChooseItem(ChannelKind::LayerMask);
    for (int time = 0; time < 2; ++time) {
        time ? redo_last() : apply_layer_mask(*document);
        EXPECT_EQ(Chosen(), "between");
        undo_last(false);
        EXPECT_EQ(Chosen(), "between, its mask");
    }
}

TEST_F(InHand, APictureStaysWhenAChannelGoes)
{
    Choose("between");
    new_alpha_channel(*document);
    delete_current_channel(*document);
    EXPECT_EQ(Chosen(), "between");

    new_alpha_channel(*document);
    ChooseItem(ChannelKind::LayerMask);
    delete_channel(*document, find_channel_item(*document, ChannelKind::DocumentChannel, 1));
    EXPECT_EQ(Chosen(), "between, its mask") << "it was not the channel that was painted on";
}

TEST_F(InHand, ScriptsGoOnWhereTheyPausedWhateverThePainterChoseMeanwhile)
{
    for (const char* const chosen : {"between", "between, its mask"})
        for (const char* const meanwhile : {"between", "above"}) {
            SCOPED_TRACE(std::string(chosen) + ", meanwhile " + meanwhile);
            const bool on_mask = chosen != std::string("between");
            Choose("between");
            ChooseItem(on_mask ? ChannelKind::LayerMask : ChannelKind::Composite);
            playback_start(script_of("start_random 1\nstart_random 2\n"), PlaybackMode::Script);
            pause_playback();
            playback_idle_step();
            ASSERT_TRUE(is_playback_paused());
            Choose(meanwhile);
            refresh_channels_palette();
            ChooseItem(on_mask ? ChannelKind::Composite : ChannelKind::LayerMask);
            ASSERT_NE(Chosen(), chosen);
            resume_playback();
            EXPECT_EQ(Chosen(), chosen);
            while (is_script_playing())
                playback_idle_step();
        }
}

TEST_F(InHand, ScriptsGoOnWithWhatIsSeenAgain)
{
    const auto item = [this](int row) { return channel_item_at_row(document, row); }; // the picture, mask and channel
    Choose("between");
    new_alpha_channel(*document);
    click_channel_item(*document, item(2), true); // its eye: from now on either the picture or the channel is seen
    for (const int painted : {0, 1, 2})
        for (const int meanwhile : {0, 2}) {
            SCOPED_TRACE(std::to_string(painted) + ", meanwhile " + std::to_string(meanwhile));
            click_channel_item(*document, item(painted == 2 ? 2 : 0), false);
            select_channel_item(document, item(painted));
            playback_start(script_of("start_random 1\nstart_random 2\n"), PlaybackMode::Script);
            pause_playback();
            playback_idle_step();
            click_channel_item(*document, item(meanwhile), false);
            if (painted == 2 && meanwhile == 2)
                click_channel_item(*document, item(2), true);
            resume_playback();
            EXPECT_TRUE(item(painted)->selected);
            EXPECT_TRUE(channel_item_is_shown(*document, *item(painted == 2 ? 2 : 0)));
            while (is_script_playing())
                playback_idle_step();
        }
}
