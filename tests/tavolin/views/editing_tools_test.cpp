#include "platform/screen/answers.h"
#include "platform/screen/back_end.h"
#include "platform/screen/clock.h"
#include "tests/tavolin/colour/exchanged_profile.h"
#include "tests/tavolin/views/document_window_fixture.h"

#include "bristlon/host/functions.h"
#include "riplib/picture_database.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/pixels/picture_sampling.h"
#include "tavolin/document/selection.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/fills/paint_bucket.h"
#include "tavolin/layers/layer_transfer.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/materials/fill_source.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/selection/deletion.h"
#include "tavolin/selection/magic_wand.h"
#include "tavolin/selection/selection_commands.h"
#include "tavolin/selection/selection_moves.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/transforms/canvas_size.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/selections.h"
#include "tavolin/views/document_input.h"
#include "tavolin/views/tools/tool_holder.h"
#include "tavolin/views/view_zoom.h"

#include <cstring>
#include <sstream>

namespace
{

struct EditingTools : DocumentOnScreen {
    EditingTools() { session_init(); }
    ~EditingTools() override { new_tool(ToolKind::Brush); }

    void Click(Point place)
    {
        const POINT point = OnScreen(place.h, place.v);
        screen.Click(point.x, point.y);
        screen.RunUntilIdle();
    }

    bool IsSelected(int16_t h, int16_t v) { return point_in_selection(document, {v, h}); }

    // What `act` records, as text.
    template <class Act>
    static std::string Recorded(const Act& act)
    {
        const auto session = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        session->live = true;
        act();
        session->live = false;
        std::string printed;
        set_script_text_sink([&](std::string_view text) { printed += text; });
        EXPECT_TRUE(Run(*session, ScriptMode::PrintText));
        set_script_text_sink(nullptr);
        return printed;
    }

    static void Play(const std::string& script)
    {
        const auto session = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        std::istringstream lines(script);
        const auto next = [&](std::string& line) { return bool(std::getline(lines, line)); };
        for (std::string line; next(line);) {
            ScriptTextCursor text(line, next);
            std::string word;
            ASSERT_TRUE(text.ScanWord(word)) << line;
            const ScriptKeyword* const keyword = find_script_keyword(word);
            ASSERT_TRUE(keyword) << word;
            ASSERT_TRUE(keyword->proc(
                {.mode = ScriptMode::ParseText, .session = session.get(), .text = &text, .first_mark = keyword->mark}))
                << line;
        }
        EXPECT_TRUE(Run(*session, ScriptMode::PlayBack));
    }

private:
    static bool Run(const ScriptSession& recorded, ScriptMode mode)
    {
        const auto session = session_reopen(recorded);
        ScriptRecordHeader header;
        while (session_get_header(*session, header) == ScriptRead::Done) {
            const bool is_control = header.opcode == control_long_opcode || header.opcode == control_short_opcode;
            const auto proc = is_control ? script_control(header.word2).proc : script_opcode(header.opcode).proc;
            if (!proc || !proc({.mode = mode, .session = session.get(), .header = header})) {
                ADD_FAILURE() << header.opcode;
                return false;
            }
        }
        return true;
    }
};

} // namespace

TEST_F(EditingTools, CropToARectangleAndBack)
{
    Drag({100, 200}, {100, 300});
    layer* const above = new_layer_for_rect(document, {50, 150, 90, 250}, 0xFF000000);
    above->bounds = {50, 150, 90, 250};
    above->origin_h = int16_t(150 - above->content_h);
    above->origin_v = int16_t(50 - above->content_v);
    put_layer(*above, top_of(*document));

    new_tool(ToolKind::Crop);
    Drag({40, 120}, {199, 419});
    EXPECT_NEAR(document->crop_rect.right, 420, 1);
    document->crop_rect = {40, 120, 200, 420}; // the drag may be a pixel off
    const std::string script = Recorded([this] { Click({120, 200}); });
    EXPECT_EQ(script, "crop cut_top 40 cut_left 120 cut_bottom 100 cut_right 180\n");
    EXPECT_EQ(document->height, 160);
    EXPECT_EQ(document->width, 300);
    EXPECT_EQ(Pixel(130, 60), 0u) << "the stroke stays where it is on the picture";
    EXPECT_EQ(above->bounds.left, 30);

    undo_last(false);
    EXPECT_EQ(document->width, 600);
    EXPECT_EQ(Pixel(250, 100), 0u);
    EXPECT_EQ(above->bounds.left, 150);
    redo_last();
    EXPECT_EQ(document->width, 300);
    EXPECT_EQ(above->bounds.left, 30);
}

TEST_F(EditingTools, CropByKeys)
{
    new_tool(ToolKind::Crop);
    EXPECT_FALSE(Tools::current_tool().EnterKey()) << "there is no rectangle";
    document->crop_rect = {40, 120, 200, 420};
    EXPECT_TRUE(Tools::current_tool().EscapeKey());
    EXPECT_EQ(document->crop_rect, Rect{});
    document->crop_rect = {40, 120, 200, 420};
    EXPECT_TRUE(Tools::current_tool().EnterKey());
    EXPECT_EQ(document->width, 300);
}

// Nobody sees a rectangle of two pixels, and Return would cut the picture down to it.
TEST_F(EditingTools, ATapWithTheCropToolLeavesNoRectangle)
{
    new_tool(ToolKind::Crop);
    for (const Fixed scale : {0x4000, 0x10000}) {
        set_view_scale(scale, Area());
        document->crop_rect = {40, 120, 200, 420};
        const int16_t slip = int16_t(2 * 0x10000 / scale);
        Drag({20, 20}, {int16_t(20 + slip), int16_t(20 - slip)});
        EXPECT_EQ(document->crop_rect, Rect{}) << scale;
        EXPECT_FALSE(Tools::current_tool().EnterKey());
    }
    EXPECT_EQ(document->width, 600);
}

TEST_F(EditingTools, EdgesOfACropRectangleThatNobodyDragsStayInReducedViews)
{
    new_tool(ToolKind::Crop);
    set_view_scale(0x4000, Area());
    document->crop_rect = {40, 120, 200, 420};
    Drag({40, 270}, {80, 270});
    EXPECT_EQ(document->crop_rect.left, 120);
    EXPECT_EQ(document->crop_rect.right, 420);
    EXPECT_EQ(document->crop_rect.bottom, 200);
    EXPECT_NEAR(document->crop_rect.top, 80, 4);
}

TEST_F(EditingTools, KeepTheCropRectangleInsideAPictureThatShrinks)
{
    new_tool(ToolKind::Crop);
    document->crop_rect = {40, 120, 200, 420};
    set_canvas_area(document, {0, 0, 100, 200});
    EXPECT_EQ(document->crop_rect, (Rect{40, 120, 100, 200}));
    set_canvas_area(document, {0, 0, 30, 200});
    EXPECT_EQ(document->crop_rect, Rect{});
}

TEST_F(EditingTools, RefuseACanvasWithoutPixels)
{
    const AlertSilence silence;
    EXPECT_FALSE(set_canvas_area(document, {0, 0, 0, 0}));
    EXPECT_FALSE(set_canvas_area(document, {0, 0, 300, 17000}));
    EXPECT_EQ(document->width, 600);
    EXPECT_TRUE(document->history.undo.empty());
}

TEST_F(EditingTools, StampWhatStandsElsewhere)
{
    Feature::Instance().Remove("NoContextMenus");
    Drag({100, 100}, {100, 200});
    new_tool(ToolKind::RubberStamp);
    const POINT source = OnScreen(150, 100);
    screen.MoveMouse(source.x, source.y);
    queue_answer(Question::PopUpMenu, {1, {}}); // copy from here
    screen.PressButton(VK_RBUTTON);
    screen.ReleaseButton(VK_RBUTTON);
    screen.RunUntilIdle();
    Drag({200, 400}, {200, 420});
    EXPECT_EQ(Pixel(410, 200), 0u);
    EXPECT_EQ(Pixel(410, 180), 0xFFFFFFu);
}

TEST_F(EditingTools, TheStampLeavesNoMarksOfWhereItTookItsPaint)
{
    Drag({100, 50}, {100, 400});
    new_tool(ToolKind::RubberStamp);
    set_clone_source_at_click({document, {85, 100}});
    for (int16_t h = 100; h <= 300; h += 5) {
        const POINT place = OnScreen(h, 100);
        screen.MoveMouse(place.x, place.y);
        if (h == 100)
            screen.PressButton(VK_LBUTTON);
        screen.Advance(50);
        screen.RunUntilIdle(); // what was painted is shown while the pen moves on
    }
    screen.ReleaseButton(VK_LBUTTON);
    screen.RunUntilIdle();
    for (int16_t v = 80; v < 120; ++v)
        for (int16_t h = 60; h < 320; ++h)
            ASSERT_EQ(Shown(h, v) & 0xFFFFFF, Pixel(h, v)) << h << ' ' << v;
}

// It clones from the picture it stands on, whatever others clone from: played elsewhere, a name would change that.
TEST_F(EditingTools, TheStampNamesNoCloneSource)
{
    document->file_name = "Sea";
    choose_clone_source(*document);
    const auto click = [this] { set_clone_source_at_click({document, {100, 150}}); };
    EXPECT_NE(Recorded(click).find("set_clone_source"), std::string::npos);
    new_tool(ToolKind::RubberStamp);
    clone_points().source_index = 0;
    const std::string recorded = Recorded(click);
    EXPECT_EQ(recorded.find("set_clone_source"), std::string::npos) << recorded;
    EXPECT_NE(recorded.find("clone_src_add"), std::string::npos) << recorded;
}

TEST_F(EditingTools, DeleteWhatIsSelected)
{
    Drag({100, 100}, {100, 400});
    make_rectangle_selection(document, {50, 200, 150, 300}, SelectionMode::Replace);
    EXPECT_EQ(Recorded(delete_selection), "delete\n");
    EXPECT_EQ(Pixel(250, 100), 0xFFFFFFu);
    EXPECT_EQ(Pixel(350, 100), 0u);
    EXPECT_FALSE(picture_has_selection(document));
    undo_last(false);
    EXPECT_EQ(Pixel(250, 100), 0u);
    EXPECT_TRUE(IsSelected(250, 100));
}

TEST_F(EditingTools, MoveTheOutlineOfASelection)
{
    make_rectangle_selection(document, {50, 200, 100, 300}, SelectionMode::Replace);
    EXPECT_TRUE(translate_selection(document, 60, -20));
    EXPECT_TRUE(IsSelected(260, 30) && IsSelected(359, 79));
    EXPECT_FALSE(IsSelected(259, 30) || IsSelected(300, 80));
    EXPECT_FALSE(translate_selection(document, 2000, 0));
    undo_last(false);
    EXPECT_TRUE(IsSelected(200, 99));
    EXPECT_FALSE(IsSelected(310, 60));
}

TEST_F(EditingTools, UndoTheFirstSelection)
{
    make_rectangle_selection(document, {50, 200, 100, 300}, SelectionMode::Replace);
    undo_last(false);
    EXPECT_FALSE(picture_has_selection(document));
}

TEST_F(EditingTools, AreRecordedWithWhatTheySelect)
{
    Drag({250, 400}, {250, 560});
    const std::string script = Recorded([this] {
        new_tool(ToolKind::MagicWand);
        Click({250, 500});
        new_tool(ToolKind::RectangularSelection);
        screen.PressKey(VK_SHIFT);
        Drag({50, 100}, {150, 300});
        screen.ReleaseKey(VK_SHIFT);
        new_tool(ToolKind::OvalSelection);
        screen.PressKey(VK_MENU);
        Drag({60, 120}, {140, 280});
        screen.ReleaseKey(VK_MENU);
    });
    const auto selected = [this] {
        return std::vector{IsSelected(105, 55), IsSelected(200, 100), IsSelected(125, 65), IsSelected(500, 250)};
    };
    const std::vector<bool> before = selected();
    EXPECT_FALSE(before[1]);
    EXPECT_TRUE(before[2] && before[3]);
    select_nothing(document);
    Play(script);
    EXPECT_EQ(selected(), before);
}

TEST_F(EditingTools, PaintOutsideASelectionOnlyWhereThereIsOne)
{
    make_rectangle_selection(document, {10, 10, 60, 60}, SelectionMode::Replace);
    EXPECT_EQ(Recorded([] { set_and_record_frisket_draw_mode(1); }), "frisket_draw_mode 1\n");
    EXPECT_TRUE(document->path_mode);
    clear_selection(document);
    Play("frisket_draw_mode 1\n");
    EXPECT_FALSE(document->selection_active);
}

TEST_F(EditingTools, PaintBesideTheSelectionAfterShiftAnd2UnlessThatTypes2)
{
    make_rectangle_selection(document, {10, 10, 60, 60}, SelectionMode::Replace);
    const auto paints_inside_after = [&](char typed) {
        EventRecord key = {};
        key.what = keyDown;
        key.message = 19 << 8 | typed;
        key.modifiers = shiftKey;
        document_key_down(key);
        return bool(document->path_mode_alt);
    };
    EXPECT_TRUE(paints_inside_after('2'));
    EXPECT_FALSE(paints_inside_after('@'));
}

TEST_F(EditingTools, KeepTheWandInsideItsRectangle)
{
    new_tool(ToolKind::MagicWand);
    magic_wand_begin(document, {100, 100});
    magic_wand_limit(document, Rect{50, 50, 150, 150});
    magic_wand_select(document, SelectionMode::Replace);
    EXPECT_TRUE(IsSelected(51, 51));
    EXPECT_FALSE(IsSelected(200, 100));
}

TEST_F(EditingTools, FillInsideADraggedRectangle)
{
    set_selected_color_rgb(0xFF0000);
    new_tool(ToolKind::PaintBucket);
    const std::string script = Recorded([this] { Drag({100, 300}, {140, 360}); });
    const auto painted = [this] {
        return std::vector{Pixel(300, 100), Pixel(245, 65), Pixel(230, 100), Pixel(300, 150)};
    };
    const std::vector<uint32_t> expected = {0xFF0000, 0xFF0000, 0xFFFFFF, 0xFFFFFF};
    EXPECT_EQ(painted(), expected);
    undo_last(false);
    Play(script);
    EXPECT_EQ(painted(), expected);
}

TEST_F(EditingTools, FillBelowSoftEdges)
{
    Drag({150, 100}, {150, 500}); // a soft stroke
    set_selected_color_rgb(0xFF0000);
    new_tool(ToolKind::PaintBucket);
    Click({50, 300});
    for (int16_t v = 100; v < 150; ++v)
        EXPECT_LT(Pixel(300, v) & 0xFF, 0xE0u) << v << ": no white rim is left";
}

TEST_F(EditingTools, GiveALayerToAnotherDocument)
{
    layer* const given = new_layer_for_rect(document, {50, 150, 90, 250}, 0x00FF0000);
    given->bounds = {50, 150, 90, 250};
    given->origin_h = int16_t(150 - given->content_h);
    given->origin_v = int16_t(50 - given->content_v);
    put_layer(*given, top_of(*document));

    canvas* const other = new_document(200, 400, "", 0xFFFFFFFF, false);
    ASSERT_TRUE(open_document_window(other));
    colours_of(*document).OpenProfileFromMemory(make_srgb_profile());
    colours_of(*other).OpenProfileFromMemory(exchanged_profile());
    set_current_document(document);
    screen.RunUntilIdle();
    const Point middle = other->PictureToWindowPoint({100, 200});
    POINT pointer = {middle.h, middle.v};
    ClientToScreen(other->window->native, &pointer);
    screen.MoveMouse(pointer.x, pointer.y);
    screen.RunUntilIdle();

    ASSERT_TRUE(transfer_layer_to_document(other, given));
    EXPECT_EQ(current_document(), document);
    ASSERT_EQ(list_count(&other->members), 1);
    const auto& copy = dynamic_cast<const layer&>(*static_cast<cruiser*>(other->members.next));
    EXPECT_NEAR(copy.bounds.left, 150, 1);
    EXPECT_EQ(copy.pixels->GetPixel(100 - copy.origin_v, 200 - copy.origin_h), 0x000000FFu) << "it looks the same";
    EXPECT_EQ(other->history.undo.size(), 1u);
    EXPECT_TRUE(document->history.undo.empty());
}

TEST_F(EditingTools, LeaveThePictureWholeWhileAChannelIsShown)
{
    const char* const keys[] = {"MenuEdit|Cut", "MenuSelect|Float", "MenuOther|Float_Copy"};
    make_rectangle_selection(document, {90, 90, 110, 110}, SelectionMode::Replace);
    for (const char* key : keys)
        EXPECT_TRUE(is_command_key_enabled(key)) << key;
    mask_channel* const channel = new_mask_channel(document, document, "Mask");
    TNxStringUTF8 name = channel->name;
    select_channel_item(document, new_channel_item(document, nullptr, ChannelKind::DocumentChannel, name, channel));
    for (const char* key : keys)
        EXPECT_FALSE(is_command_key_enabled(key)) << key;
    new_tool(ToolKind::LayerAdjuster);
    Drag({100, 100}, {100, 200});
    EXPECT_TRUE(list_is_empty(&document->members));
}

TEST_F(EditingTools, FillAndClearTheMaskThatIsEdited)
{
    mask_channel* const channel = new_mask_channel(document, document, "Mask");
    TNxStringUTF8 name = channel->name;
    select_channel_item(document, new_channel_item(document, nullptr, ChannelKind::DocumentChannel, name, channel));
    set_selected_color_rgb(0x808080);
    set_fill_source(FillSource::Colour);
    fill_from_point(document, {100, 100}, Rect{50, 50, 150, 150});
    const auto value = [&](int row, int column) {
        uint8_t at = 0;
        channel_get_mask_packed(channel, row, column, 1, &at);
        return int(at);
    };
    EXPECT_EQ(value(100, 100), 0x80);
    EXPECT_EQ(value(200, 200), 0);
    EXPECT_EQ(Pixel(100, 100), 0xFFFFFFu) << "the picture stays";

    make_rectangle_selection(document, {90, 90, 110, 110}, SelectionMode::Replace);
    delete_selection();
    EXPECT_EQ(value(100, 100), 255);
    EXPECT_EQ(value(60, 60), 0x80);
    undo_last(false);
    EXPECT_EQ(value(100, 100), 0x80);
    undo_last(false); // the selection
    undo_last(false);
    EXPECT_EQ(value(100, 100), 0);
}

// --- The selection adjuster

struct SelectionAdjuster : EditingTools {
    SelectionAdjuster()
    {
        make_rectangle_selection(document, {100, 100, 150, 200}, SelectionMode::Replace);
        new_tool(ToolKind::PathAdjuster);
    }

    void DragWith(int key, Point from, Point to)
    {
        screen.PressKey(key);
        Drag(from, to);
        screen.ReleaseKey(key);
    }
};

TEST_F(SelectionAdjuster, MovesAndCopiesPaths)
{
    Drag({120, 150}, {220, 350});
    EXPECT_TRUE(IsSelected(350, 220));
    EXPECT_FALSE(IsSelected(150, 120));
    DragWith(VK_MENU, {220, 350}, {120, 150});
    EXPECT_TRUE(IsSelected(350, 220) && IsSelected(150, 120));
    undo_last(false);
    undo_last(false);
    EXPECT_TRUE(IsSelected(150, 120));
    EXPECT_FALSE(IsSelected(350, 220));
}

TEST_F(SelectionAdjuster, ScalesByAHandle)
{
    Drag({150, 200}, {250, 400});
    EXPECT_TRUE(IsSelected(390, 240) && IsSelected(101, 101));
    EXPECT_FALSE(IsSelected(410, 240));
    EXPECT_TRUE(document->selection_is_rect);
}

TEST_F(SelectionAdjuster, TurnsByACornerWithCommand)
{
    DragWith(VK_CONTROL, {100, 100}, {75, 175}); // a quarter about (150, 125)
    EXPECT_TRUE(IsSelected(150, 85) && IsSelected(150, 165));
    EXPECT_FALSE(IsSelected(110, 125) || IsSelected(190, 125));
}

TEST_F(SelectionAdjuster, PicksWithARectangle)
{
    make_rectangle_selection(document, {200, 400, 220, 420}, SelectionMode::Add);
    Click({250, 250});
    EXPECT_FALSE(any_selection_path_on(document));
    Drag({180, 380}, {230, 430});
    Drag({210, 410}, {110, 410});
    EXPECT_TRUE(IsSelected(150, 120) && IsSelected(410, 110));
    EXPECT_FALSE(IsSelected(410, 210));
}

TEST_F(SelectionAdjuster, IsThereForTheOutlineInOtherTools)
{
    new_tool(ToolKind::Lasso);
    Drag({120, 150}, {220, 350});
    EXPECT_TRUE(IsSelected(350, 220));
    EXPECT_FALSE(IsSelected(150, 120));
}

// Of several moves a busy program gets the last one only, but all the samples.
TEST_F(EditingTools, LassoGoesWhereTheHandWent)
{
    new_tool(ToolKind::Lasso);
    const POINT start = OnScreen(100, 100), corner = OnScreen(400, 100), end = OnScreen(400, 250);
    screen.MoveMouse(start.x, start.y);
    screen.PressButton(VK_LBUTTON);
    screen.RunUntilIdle();
    screen.Advance(10);
    PenSample passed;
    passed.time = uint32_t(clock_milliseconds());
    passed.x = corner.x;
    passed.y = corner.y;
    passed.buttons = passed.down = true;
    post_pen_sample(passed);
    screen.Advance(10);
    screen.MoveMouse(end.x, end.y);
    screen.ReleaseButton(VK_LBUTTON);
    screen.RunUntilIdle();
    EXPECT_TRUE(IsSelected(380, 120));
    EXPECT_FALSE(IsSelected(120, 200));
}

// A record without the group that names its step, as older programs wrote it.
static std::string without_group(std::string script)
{
    script.erase(0, script.find('\n') + 1);
    return script.erase(script.rfind("end_undo_group"));
}

// What scripts say about selection paths comes back as it was said.
TEST_F(EditingTools, KeepPathsInTheTextOfScripts)
{
    const std::string script = Recorded([this] {
        make_rectangle_selection(document, {50, 200, 100, 300}, SelectionMode::Replace);
        make_oval_selection(document, {60, 210, 90, 240}, SelectionMode::Subtract);
        new_tool(ToolKind::PathAdjuster);
        Drag({75, 280}, {175, 380});
    });
    const auto selected = [this] {
        return std::vector{IsSelected(305, 155), IsSelected(325, 175), IsSelected(205, 55), IsSelected(395, 195)};
    };
    const std::vector<bool> before = selected();
    EXPECT_EQ(before, (std::vector{true, false, false, true}));
    EXPECT_NE(script.find("frisket_selection create_undo"), std::string::npos);
    new_tool(ToolKind::Brush);
    select_nothing(document);
    Play(script);
    EXPECT_EQ(selected(), before);

    const std::string with_step = without_group(Recorded([this] {
        make_oval_selection(document, {60, 210, 90, 240}, SelectionMode::Add);
    }));
    std::string without_step = with_step;
    without_step.replace(with_step.find(" create_undo"), std::strlen(" create_undo"), "");
    const undo_stack_entry* const newest = newest_undo_entry(document);
    EXPECT_EQ(Recorded([&] { Play(without_step); }), without_step);
    EXPECT_EQ(newest_undo_entry(document), newest);
    EXPECT_EQ(Recorded([&] { Play(with_step); }), with_step);
    EXPECT_NE(newest_undo_entry(document), newest);
    EXPECT_EQ(Recorded([] { Play("mask_color red 255 green 0 blue 128\n"); }), "mask_color red 255 green 0 blue 128\n");
}

TEST_F(EditingTools, PlayTheLastOfSeveralPathSelectionsInARow)
{
    make_rectangle_selection(document, {50, 200, 100, 300}, SelectionMode::Replace);
    std::string script;
    for (int i = 0; i < 3; ++i)
        script += without_group(Recorded([this] {
            reshape_picked_paths(
                document, [](TNxPoint& point) { point.x += 100 * 65536; }, PathStep::Moved);
        }));
    select_nothing(document);
    const size_t steps = document->history.undo.size();
    Play(script);
    EXPECT_EQ(document->history.undo.size(), steps + 1);
    EXPECT_TRUE(IsSelected(550, 75));
    EXPECT_FALSE(IsSelected(450, 75));
}

TEST_F(EditingTools, RecordWhatSelectionsShare)
{
    make_rectangle_selection(document, {50, 200, 100, 300}, SelectionMode::Replace);
    const std::string script = Recorded([this] {
        make_rectangle_selection(document, {0, 0, 300, 250}, SelectionMode::Intersect);
    });
    EXPECT_FALSE(IsSelected(260, 75));
    undo_last(false);
    Play(script);
    EXPECT_TRUE(IsSelected(240, 75));
    EXPECT_FALSE(IsSelected(260, 75) || IsSelected(100, 75));
}

TEST_F(EditingTools, TakeAColourAlongADragAsOneChange)
{
    std::vector<bool> follows;
    const int listener = listen_to_colors([&] { follows.push_back(current_colors().tracking); });
    new_tool(ToolKind::Dropper);
    Drag({100, 100}, {100, 200});
    stop_listening_to_colors(listener);
    EXPECT_EQ(current_colors().main.rgb, 0xFFFFFFu);
    ASSERT_GT(follows.size(), 2u);
    EXPECT_EQ(std::ranges::count(follows, false), 1) << "texts and shapes would keep a step for each";
    EXPECT_FALSE(follows.back());
}

TEST_F(EditingTools, TakeTheValueOfALayersTransparencyWhereTheLayerLies)
{
    layer* const moved = AddLayer();
    moved->origin_h = 50;
    for (const int x : {99, 100})
        for (const int y : {59, 60})
            picture_set_database_pixel(moved, kPixelDatabase, x, y, 0x80000000);
    channel_item transparency;
    transparency.kind = ChannelKind::LayerTransparency;
    transparency.layer = moved;
    new_tool(ToolKind::Dropper);
    document->current_channel_item = &transparency;
    screen.PressKey(VK_SHIFT);
    Click({60, 150});
    screen.ReleaseKey(VK_SHIFT);
    document->current_channel_item = nullptr;
    EXPECT_EQ(current_colors().main.rgb, 0x808080u);
}
