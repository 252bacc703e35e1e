#include "platform/toolbox/events.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/resources.h"
#include "platform/windows/messages.h"
#include "riplib/picture_database.h"
#include "tavolin/document/canvas_grid.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/shape.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/masks/layer_mask_commands.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/shapes/shape_creation.h"
#include "tavolin/text/text_editing.h"
#include "tavolin/text/text_layers.h"
#include "tavolin/text/text_object.h"
#include "tavolin/text/text_settings.h"
#include "tavolin/text/text_typing.h"
#include "tavolin/transforms/flipping.h"
#include "tavolin/transforms/rotation.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/window_procedures.h"
#include "tavolin/views/document_input.h"
#include "tests/tavolin/scripts/script_texts.h"
#include "tests/tavolin/views/document_window_fixture.h"

#include <filesystem>
#include <unistd.h>

namespace
{

struct TextsOnScreen : DocumentOnScreen {
    TextsOnScreen() { FlushEvents(everyEvent, 0); } // no loop has taken what other tests left
    ~TextsOnScreen() override { new_tool(ToolKind::Brush); }

    static void TakeBrushAndRemoveText()
    {
        const std::filesystem::path file =
            std::filesystem::temp_directory_path() / ("alert_" + std::to_string(getpid()));
        CreateResFileW(file.wstring());
        const int16_t resources = OpenResFileW(file.wstring(), kChangeResources);
        const uint8_t no_name[1] = {0};
        AddResource(NewHandle(16), 'ALRT', 309, no_name); // silenced, it is answered with "Remove"
        new_tool(ToolKind::Brush);
        CloseResFile(resources);
        std::filesystem::remove(file);
    }
};

} // namespace

TEST_F(TextsOnScreen, AloneLeaveKeysToInputMethods)
{
    const auto text_is_typed = [&] {
        return DocumentWindowProc(document->window->native, WM_GETDLGCODE, 0, 0) & DLGC_WANTCHARS &&
               MainWindowProc(nullptr, WM_GETDLGCODE, 0, 0) & DLGC_WANTCHARS;
    };
    EXPECT_FALSE(text_is_typed()) << "letters choose tools";
    add_text_layer(*document, {200 << 16, 150 << 16});
    new_tool(ToolKind::Text);
    EXPECT_TRUE(text_is_typed());
}

TEST_F(TextsOnScreen, TurnTheCurveAndBack)
{
    text_cruiser* const layer = add_text_layer(*document, {200 << 16, 150 << 16});
    for (const wchar_t letter : std::wstring(L"Turning"))
        text_layer_insert(document, letter);
    change_text_style([](LetterStyle& style) { style.curve_mode = CurveMode::Turning; });
    new_tool(ToolKind::LayerAdjuster);
    screen.RunUntilIdle();

    const auto end = [&] { return layer->text->curve.Nodes().back().end; };
    const PlanePoint before = end();
    const Rect bounds = layer->bounds;
    screen.PressKey(VK_CONTROL);
    Drag({bounds.bottom, bounds.right}, {int16_t(bounds.bottom + 60), bounds.right});
    screen.ReleaseKey(VK_CONTROL);
    EXPECT_GT((end() - before).Length(), 5);
    undo_last(false);
    EXPECT_LT((end() - before).Length(), 0.01);
    EXPECT_EQ(layer->bounds, bounds);
}

TEST_F(TextsOnScreen, GrowWithTheirCurveFromTheOppositeCorner)
{
    text_cruiser* const layer = add_text_layer(*document, {200 << 16, 150 << 16});
    for (const wchar_t letter : std::wstring(L"12 June"))
        text_layer_insert(document, letter);
    new_tool(ToolKind::LayerAdjuster);
    for (const CurveMode mode : {CurveMode::Upright, CurveMode::Turning}) {
        change_text_style([=](LetterStyle& style) {
            style.curve_mode = mode;
            style.Justify(int32_t(TextJustification::Centre));
        });
        screen.RunUntilIdle();
        const Rect before = layer->bounds;
        const double length = (layer->text->curve.Nodes().back().end - layer->text->curve.Origin()).Length();
        Drag({before.bottom, before.right},
             {int16_t((before.top + before.bottom) / 2), int16_t((before.left + before.right) / 2)});
        EXPECT_NEAR(layer->bounds.left, before.left, 3);
        EXPECT_NEAR(layer->bounds.top, before.top, 3);
        EXPECT_NEAR(rect_width(layer->bounds), rect_width(before) / 2, 4);
        undo_last(false);
        EXPECT_EQ(layer->bounds, before);
        EXPECT_NEAR((layer->text->curve.Nodes().back().end - layer->text->curve.Origin()).Length(), length, 0.01);
    }
}

TEST_F(TextsOnScreen, TakeWholeLettersFromTheKeyboard)
{
    new_tool(ToolKind::Text);
    text_cruiser* const layer = add_text_layer(*document, {200 << 16, 150 << 16});
    screen.TypeText(L"A😀");
    EventRecord first = {};
    ASSERT_TRUE(GetNextEvent(keyDownMask, &first));
    EXPECT_TRUE(text_key_down(first)); // and those that wait behind it
    EXPECT_EQ(layer->text->placement.Text(), L"A😀");

    PPostEvent(mouseDown, 0, 0); // on a tool, perhaps
    screen.TypeText(L"l");
    EXPECT_TRUE(text_key_down(first));
    EXPECT_EQ(layer->text->placement.Text(), L"A😀A");
    FlushEvents(everyEvent, 0);
    screen.RunUntilIdle();
}

TEST_F(TextsOnScreen, LeaveNoMarksBesideThePicture)
{
    new_tool(ToolKind::Text);
    const auto beside = [&] {
        screen.RunUntilIdle();
        std::vector<uint32_t> shown;
        for (int16_t v = 100; v < 180; v += 3)
            for (int16_t h = 625; h < 700; ++h)
                shown.push_back(Shown(h, v));
        return shown;
    };
    const std::vector<uint32_t> before = beside();
    add_text_layer(*document, {595 << 16, 150 << 16});
    change_text_style([](LetterStyle& style) { // as it was before other tests
        TNxFont* const font = style.font;
        style = LetterStyle();
        style.font = font;
    });
    for (int i = 0; i < 3; ++i)
        text_layer_insert(document, L'W');
    EXPECT_NE(beside(), before);
    change_text_style([](LetterStyle& style) { style.point_size = 4; });
    EXPECT_EQ(beside(), before);
    undo_last(false);
    EXPECT_NE(beside(), before);
    redo_last();
    EXPECT_EQ(beside(), before);
}

TEST_F(TextsOnScreen, LettersThatOpenMenusAreNotTyped)
{
    new_tool(ToolKind::Text);
    text_cruiser* const layer = add_text_layer(*document, {200 << 16, 150 << 16});
    EventRecord event = {};
    event.what = keyDown;
    event.message = 'f' << 16 | 'f';
    event.modifiers = optionKey;
    EXPECT_FALSE(text_key_down(event));
    event.modifiers = 0;
    EXPECT_TRUE(text_key_down(event));
    EXPECT_EQ(layer->text->placement.Text(), L"f");
}

TEST_F(TextsOnScreen, KeysGoByWordsWithCtrl)
{
    new_tool(ToolKind::Text);
    text_cruiser* const layer = add_text_layer(*document, {200 << 16, 150 << 16});
    paste_text_string(*layer, L"one two\rthree four");
    const CTextPlacement& placement = layer->text->placement;
    const auto press = [](uint32_t key, int further = 0) {
        EventRecord event = {};
        event.what = keyDown;
        event.message = key;
        event.modifiers = uint16_t(cmdKey | further);
        return text_key_down(event);
    };
    using Selection = CTextPlacement::Selection;
    EXPECT_TRUE(press(kLeftArrowCharacter));
    EXPECT_EQ(placement.Selected(), (Selection{14, 14}));
    press(kHomeCharacter);
    press(kRightArrowCharacter);
    EXPECT_EQ(placement.Selected(), (Selection{4, 4}));
    press(kRightArrowCharacter, shiftKey);
    EXPECT_EQ(placement.Selected(), (Selection{4, 8}));
    press(kBackspaceCharacter);
    press(kDeleteCharacter);
    EXPECT_EQ(placement.Text(), L"one four");
    press(kBackspaceCharacter);
    EXPECT_EQ(placement.Text(), L"four");
    press(kEndCharacter);
    EXPECT_EQ(placement.Selected(), (Selection{4, 4}));
    EXPECT_FALSE(press('c' << 16 | 'c')) << "a command";
}

TEST_F(TextsOnScreen, NoMessageComesBetweenTwoKeys)
{
    new_tool(ToolKind::Text);
    text_cruiser* const layer = add_text_layer(*document, {200 << 16, 150 << 16});
    text_layer_insert(document, wchar_t(0xE123)); // which no font has
    EXPECT_FALSE(typing_has_paused(*layer));
    layer->text->message_due = TickCount();
    document_idle_step();
    EXPECT_FALSE(typing_has_paused(*layer)) << "it was not told";
    EXPECT_FALSE(layer->text->placement.TellMissingLetter());
}

// It stays current, so that the painter can choose another font for it.
TEST_F(TextsOnScreen, ClicksElsewhereTellOfLettersThatCannotBeSeenFirst)
{
    new_tool(ToolKind::Text);
    text_cruiser* const layer = add_text_layer(*document, {200 << 16, 150 << 16});
    text_layer_insert(document, wchar_t(0xE123));
    Drag({50, 50}, {50, 50});
    EXPECT_EQ(document->current_layer, layer);
    Drag({50, 50}, {50, 50});
    EXPECT_EQ(list_count(&document->members), 2);
}

TEST_F(TextsOnScreen, AnEmptyTextGoesAlone)
{
    new_tool(ToolKind::Text);
    layer* const paint = new_layer_in_rect(document, {0, 0, 50, 50}, {.with_undo = false});
    add_text_layer(*document, {200 << 16, 150 << 16});
    paint->selected = true;
    TakeBrushAndRemoveText();
    EXPECT_EQ(list_count(&document->members), 1);
    EXPECT_EQ(document->members.next, static_cast<cruiser*>(paint));
}

TEST_F(TextsOnScreen, AClickByMistakeLeavesTheLayerInHand)
{
    for (int i = 0; i < 3; ++i)
        new_layer_in_rect(document, {0, 0, 50, 50}, {.with_undo = false});
    for (cruiser* const chosen : {static_cast<cruiser*>(document->members.next->next), static_cast<cruiser*>(nullptr)})
        for (const bool removes : {true, false}) {
            chosen ? choose_layer(document, chosen) : clear_current_layer(document, true);
            new_tool(ToolKind::Text);
            add_text_layer(*document, {200 << 16, 150 << 16});
            removes ? TakeBrushAndRemoveText() : new_tool(ToolKind::Brush);
            EXPECT_EQ(document->current_layer, chosen) << removes;
        }
    EXPECT_EQ(list_count(&document->members), 3 + 2) << "two were kept";

    cruiser* const chosen = static_cast<cruiser*>(document->members.next->next);
    choose_layer(document, chosen);
    new_tool(ToolKind::Text);
    for (const int h : {100, 200}) {
        add_text_layer(*document, {h << 16, 150 << 16});
        text_layer_insert(document, L'b'); // meant to choose the brush
        text_layer_delete(document);
    }
    TakeBrushAndRemoveText();
    EXPECT_EQ(document->current_layer, chosen);
}

TEST_F(TextsOnScreen, EmptyOnesAreLeftWithoutATrace)
{
    for (int h : {100, 200, 300})
        add_text_layer(*document, {h << 16, 150 << 16});
    EXPECT_EQ(list_count(&document->members), 1);
    text_layer_insert(document, 'a');
    add_text_layer(*document, {100 << 16, 50 << 16});
    EXPECT_EQ(list_count(&document->members), 2);
    clear_current_layer(document, true);
    EXPECT_EQ(list_count(&document->members), 1);
    add_text_layer(*document, {100 << 16, 50 << 16});
    choose_layer(document, static_cast<cruiser*>(document->members.next));
    EXPECT_EQ(list_count(&document->members), 1);
    EXPECT_EQ(document->current_layer, document->members.next);
    new_tool(ToolKind::ShapeSelection);
    add_text_layer(*document, {100 << 16, 50 << 16});
    Drag({200, 200}, {250, 300});
    EXPECT_EQ(list_count(&document->members), 1);
    undo_last(false); // the letter
    undo_last(false);
    EXPECT_EQ(list_count(&document->members), 0);
}

TEST_F(TextsOnScreen, UndoLeadsBackToTheLayerThatWasLeft)
{
    layer* const paint = new_layer_in_rect(document, {0, 0, 50, 50}, {.with_undo = false});
    add_text_layer(*document, {200 << 16, 150 << 16});
    undo_last(false);
    EXPECT_EQ(document->current_layer, paint);
    screen.SetPace(10); // a hand's: quick curves go by all its samples
    for (const ToolKind tool : {ToolKind::ShapeRectangle, ToolKind::QuickCurve, ToolKind::ShapePen}) {
        new_tool(tool);
        screen.RunUntilIdle();
        Drag({100, 100}, {160, 180});
        EXPECT_EQ(list_count(&document->members), 2);
        undo_last(false);
        EXPECT_EQ(document->current_layer, paint) << int(tool);
    }

    layer* const second = new_layer_in_rect(document, {0, 0, 50, 50}, {.with_undo = false});
    choose_layer(document, paint);
    choose_layer(document, second, true);
    move_selected_layers(*document, 5, 5);
    undo_last(false);
    EXPECT_TRUE(paint->selected);
    EXPECT_TRUE(second->selected);
}

// Of two letters, the first is hidden, wherever the handles bring them, and where their recording does.
TEST_F(TextsOnScreen, MasksGoAlongWithHandles)
{
    session_init();
    new_tool(ToolKind::LayerAdjuster);
    text_cruiser* const layer = add_text_layer(*document, {200 << 16, 150 << 16});
    for (const wchar_t letter : std::wstring(L"HH"))
        text_layer_insert(document, letter);
    const text_block& text = *layer->text;
    const auto mask_at = [&](size_t letter) {
        const PlanePoint middle = text.drawn.at(letter).bounds.Middle();
        uint8_t value = 1;
        sync_layer_mask_geometry(layer, document->bounds, false);
        read_layer_mask_block(*layer->layer_mask, TextRect{middle.x, middle.y, middle.x, middle.y}.Pixels(), &value);
        return int(value);
    };
    const auto hides_the_first = [&] { return mask_at(0) == 0 && mask_at(1) == 255; };
    const struct {
        int16_t from_side, to_h, to_v; // from the right end of the bottom line or of its middle, by so much
        bool command;
    } drags[] = {
        {1, 150, 90, false},
        {1, -170, 30, false}, // larger, and mirrored
        {1, -60, -45, true},
        {0, 30, 40, true}, // turned, and slanted
    };
    for (const CurveMode mode : {CurveMode::Straight, CurveMode::Turning})
        for (const auto& drag : drags) {
            SCOPED_TRACE(testing::Message() << int(mode) << ' ' << drag.to_h << ' ' << drag.to_v);
            change_text_style([=](LetterStyle& style) {
                const TNxFont* const font = style.font;
                style = LetterStyle();
                style.font = const_cast<TNxFont*>(font);
                style.point_size = 80;
                style.curve_mode = mode;
            });
            free_layer_mask(layer);
            ASSERT_TRUE(create_layer_mask_covering(layer, document->bounds, 255));
            const Rect covered = text.drawn[0].bounds.Pixels(), place = mask_channel_get_bounds(*layer->layer_mask);
            const std::vector<uint8_t> hidden(size_t(rect_width(covered)), 0);
            for (int v = covered.top; v < covered.bottom; ++v)
                layer->layer_mask->database->pb_put_mask_packed(v - place.top, covered.left - place.left,
                                                                int(hidden.size()), hidden.data());
            ASSERT_TRUE(hides_the_first());
            refresh_channels_palette();
            select_channel_item(document, find_channel_item(*document, ChannelKind::LayerMask, 1));
            screen.RunUntilIdle();

            const Rect bounds = layer->bounds;
            const Point start = {bounds.bottom,
                                 drag.from_side ? bounds.right : int16_t((bounds.left + bounds.right) / 2)};
            const auto recording = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
            {
                const RecordInto only(*recording);
                if (drag.command)
                    screen.PressKey(VK_CONTROL);
                Drag(start, {int16_t(start.v + drag.to_v), int16_t(start.h + drag.to_h)});
                if (drag.command)
                    screen.ReleaseKey(VK_CONTROL);
            }
            session_finish(*recording);
            const Rect dragged = layer->bounds;
            ASSERT_NE(dragged, bounds);
            EXPECT_TRUE(hides_the_first());
            EXPECT_TRUE(current_item_is_layer_mask(layer, document)); // painting goes on in it
            undo_last(false);
            ASSERT_EQ(layer->bounds, bounds);
            EXPECT_TRUE(hides_the_first());
            EXPECT_TRUE(play_script_now(session_reopen(*recording), PlaybackMode::Script));
            EXPECT_EQ(layer->bounds, dragged);
            EXPECT_TRUE(hides_the_first());
            undo_last(false);
            EXPECT_EQ(layer->bounds, bounds);
            EXPECT_TRUE(hides_the_first());
            play_text(text_of(*session_reopen(*recording)));
            EXPECT_NE(layer->bounds, bounds);
            EXPECT_TRUE(hides_the_first());
            undo_last(false);
            EXPECT_EQ(layer->bounds, bounds);
        }
}

TEST_F(TextsOnScreen, WhatNeedsPixelsIsOneStep)
{
    session_init();
    text_cruiser* const layer = add_text_layer(*document, {200 << 16, 150 << 16});
    text_layer_insert(document, L'F');
    create_layer_mask(*document);
    const size_t steps = document->history.undo.size();
    const std::pair<void (*)(), std::string> commands[] = {
        {flip_horizontal, "flip_horizontal\n"},
        {flip_canvas_vertical, "flip_canvas_vertical\n"},
        {[] { rotate_canvas(90); }, "canvas_rotate 90\n"},
        {[] { apply_layer_mask(*current_document()); }, "apply_layer_mask\n"}};
    for (const auto& [command, line] : commands) {
        const auto recording = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        {
            const RecordInto only(*recording);
            command();
        }
        session_finish(*recording);
        ASSERT_EQ(document->history.undo.size(), steps + 1);
        undo_last(false);
        ASSERT_EQ(document->current_layer, layer);
        redo_last();
        EXPECT_EQ(static_cast<cruiser*>(document->members.next)->type, CruiserType::Image);
        undo_last(false);
        EXPECT_TRUE(play_script_now(session_reopen(*recording), PlaybackMode::Script));
        EXPECT_EQ(document->history.undo.size(), steps + 1);
        undo_last(false);
        EXPECT_EQ(document->members.next, layer);
        // Recordings from before count two steps.
        play_text(line + "undo\nundo\n");
        EXPECT_EQ(document->members.next, layer);
    }
}

TEST_F(TextsOnScreen, MarksGoAlongWithTheirLayer)
{
    new_tool(ToolKind::ShapeSelection);
    add_text_layer(*document, {200 << 16, 150 << 16});
    text_layer_insert(document, L'o');
    change_text_style([](LetterStyle& style) { style.curve_mode = CurveMode::Turning; });
    const auto seen = [&] {
        screen.RunUntilIdle();
        std::vector<uint32_t> pixels;
        for (int16_t v = 50; v < 250; ++v)
            for (int16_t h = 150; h < 500; ++h)
                pixels.push_back(Shown(h, v));
        return pixels;
    };
    seen();
    move_selected_layers(*document, 0, 40);
    const std::vector<uint32_t> moved = seen();
    Area().Invalidate();
    EXPECT_EQ(moved, seen());
}

TEST_F(TextsOnScreen, KeysGoToTextsThatAreSeenUntilEscape)
{
    new_tool(ToolKind::Text);
    text_cruiser* const layer = add_text_layer(*document, {200 << 16, 150 << 16});
    EventRecord event = {};
    event.what = keyDown;
    event.message = 'a' << 16 | 'a';
    EXPECT_TRUE(text_key_down(event));
    show_layer(*document, *layer, false);
    EXPECT_FALSE(text_key_down(event));
    show_layer(*document, *layer, true);
    EXPECT_TRUE(text_key_down(event));

    EventRecord escape = event;
    escape.message = kEscapeCharacter;
    document_key_down(escape);
    EXPECT_FALSE(text_key_down(event));
    const Point letter = {int16_t((layer->bounds.top + layer->bounds.bottom) / 2), int16_t(layer->bounds.left + 2)};
    Drag(letter, letter);
    EXPECT_TRUE(text_key_down(event));
    EXPECT_EQ(layer->text->placement.Text(), L"aaa");

    document_key_down(escape);
    choose_layer(document, layer);
    EXPECT_FALSE(text_key_down(event));
    add_text_layer(*document, {100 << 16, 50 << 16});
    choose_layer(document, layer);
    EXPECT_TRUE(text_key_down(event)) << "it was left for another one";

    const std::pair<const char*, void (*)()> ways_back[] = {
        {"its tool",
         [] {
             new_tool(ToolKind::ShapeSelection);
             new_tool(ToolKind::Text);
         }},
        {"Undo of another text",
         [] {
             add_text_layer(*current_document(), {100 << 16, 50 << 16});
             undo_last(false);
         }},
        {"Undo of a new layer",
         [] {
             new_layer_in_rect(current_document(), {0, 0, 20, 20}, {});
             undo_last(false);
         }},
    };
    for (const auto& [name, go_and_return] : ways_back) {
        document_key_down(escape);
        undo_last(false);
        EXPECT_FALSE(text_key_down(event)) << "a letter less, and still left";
        go_and_return();
        ASSERT_EQ(document->current_layer, layer);
        EXPECT_TRUE(text_key_down(event)) << name;
    }
}

// Small letters can still be selected by a short way, if it takes a while.
TEST_F(TextsOnScreen, HandsThatSlipSelectNothing)
{
    new_tool(ToolKind::Text);
    text_cruiser* const layer = add_text_layer(*document, {200 << 16, 150 << 16});
    for (int i = 0; i < 8; ++i)
        text_layer_insert(document, L'W');
    change_text_style([](LetterStyle& style) { style.point_size = 3; });
    const POINT pressed = OnScreen(int16_t((layer->bounds.left + layer->bounds.right) / 2),
                                   int16_t((layer->bounds.top + layer->bounds.bottom) / 2));
    for (const uint32_t held : {0, 600}) {
        screen.MoveMouse(pressed.x, pressed.y);
        screen.PressButton(VK_LBUTTON);
        screen.RunUntilIdle();
        screen.Advance(held);
        screen.MoveMouse(pressed.x + 4, pressed.y);
        screen.ReleaseButton(VK_LBUTTON);
        screen.RunUntilIdle();
        EXPECT_EQ(layer->text->placement.Selected().IsCaret(), held == 0);
    }
}

TEST_F(TextsOnScreen, KeysGoOnFromWhereTheMouseBeganToSelect)
{
    new_tool(ToolKind::Text);
    text_cruiser* const layer = add_text_layer(*document, {200 << 16, 150 << 16});
    for (int i = 0; i < 8; ++i)
        text_layer_insert(document, L'W');
    const Rect& bounds = layer->bounds;
    const auto letter = [&](int index) {
        const int width = bounds.right - bounds.left;
        return Point{int16_t((bounds.top + bounds.bottom) / 2), int16_t(bounds.left + width * index / 8)};
    };
    Drag(letter(6), letter(3));
    const CTextPlacement::Selection& selected = layer->text->placement.Selected();
    ASSERT_EQ(selected, (CTextPlacement::Selection{3, 6}));
    text_layer_extend_selection(document, CaretKey::Left);
    EXPECT_EQ(selected, (CTextPlacement::Selection{2, 6}));
}

TEST_F(TextsOnScreen, AreEditedWhereTheyArePressedAlsoBesideTheGrid)
{
    new_tool(ToolKind::Text);
    text_cruiser* const layer = add_text_layer(*document, {200 << 16, 150 << 16});
    for (int i = 0; i < 3; ++i)
        text_layer_insert(document, L'W');
    current_grid() = {};
    current_grid().lines.spacing_x = current_grid().lines.spacing_y = 100;
    toggle_grid();
    const Rect& bounds = layer->bounds;
    const POINT last = OnScreen(int16_t(bounds.right - 4), int16_t((bounds.top + bounds.bottom) / 2));
    screen.Click(last.x, last.y);
    screen.RunUntilIdle();
    toggle_grid();
    current_grid() = {};
    EXPECT_EQ(list_count(&document->members), 1);
}

TEST_F(TextsOnScreen, CommandReachesShapesBesideThem)
{
    new_shape_from_rect(*document, {100, 100, 200, 300}, ShapeKind::Rectangle);
    clear_current_layer(document, true);
    new_tool(ToolKind::Text);
    screen.RunUntilIdle();
    screen.PressKey(VK_CONTROL);
    Drag({100, 100}, {60, 80});
    screen.ReleaseKey(VK_CONTROL);
    screen.RunUntilIdle();
    ASSERT_EQ(list_count(&document->members), 1);
    const Rect& bounds = static_cast<cruiser*>(document->members.next)->bounds;
    EXPECT_NEAR(bounds.top, 60, 2);
    EXPECT_NEAR(bounds.left, 80, 2);
    EXPECT_EQ(bounds.right, 300);
}

TEST_F(TextsOnScreen, PointsOfShapesGoAlongToo)
{
    new_tool(ToolKind::ShapeSelection);
    shape& drawn = new_shape_from_rect(*document, {100, 200, 150, 260}, ShapeKind::Oval);
    for (ShapePoint& point : drawn.points)
        point.flags |= point_flag::any_selection;
    drawn.points[0].c1 = {320 << 16, 60 << 16};
    refresh_shape(drawn);
    Area().Invalidate();
    const auto seen = [&] {
        screen.RunUntilIdle();
        std::vector<uint32_t> pixels;
        for (int16_t v = 20; v < 250; ++v)
            for (int16_t h = 150; h < 500; ++h)
                pixels.push_back(Shown(h, v));
        return pixels;
    };
    seen();
    move_selected_layers(*document, 0, 40);
    const std::vector<uint32_t> moved = seen();
    Area().Invalidate();
    EXPECT_EQ(moved, seen());
}
