#include "tavolin/cloning/auto_painting.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/painting/recorded_stroke.h"
#include "tavolin/scripts/recordings.h"
#include "tavolin/selection/selection_shapes.h"

#include "bristlon/shared/random.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/binding/data_source.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/brushes/brush_images.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/brush_values.h"
#include "tavolin/brushes/captured_dab.h"
#include "tavolin/brushes/variant_files.h"
#include "tavolin/brushes/variant_script.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/colour/colour_set.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/colour/mixer_pickup.h"
#include "tavolin/document/selection_edges.h"
#include "tavolin/engine/paper_grain.h"
#include "tavolin/materials/looks.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/materials/paper_settings.h"
#include "tavolin/painting/sample_painting.h"
#include "tavolin/scripts/painters_scripts.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_files.h"
#include "tavolin/scripts/script_items.h"
#include "tavolin/scripts/script_library.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_storage.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/undo/undo_stack_entry.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/selections.h"
#include "tests/tavolin/dialogs/dialog_fixture.h"
#include "tests/tavolin/materials/contents.h"
#include "tests/tavolin/painting/painter.h"
#include "tests/tavolin/scripts/script_texts.h"

namespace
{

// A painter with a library of scripts, and one of brushes.
class Recordings : public Painter
{
protected:
    void SetUp() override
    {
        session_init();
        contents.SetUp();
        for (const BrushVariant& brush : Brushes()) {
            const BrushName place = NameOf(brush);
            fs::create_directories(category_folder(place.library, place.category, BrushRoot::Program));
            write_variant_definition(brush, variant_file(place, VariantFile::Definition, BrushRoot::Program));
        }
        constexpr int side = 30;
        const BrushName first = NameOf(Brushes().front());
        write_jpeg_file(category_icon_file(first.library, first.category, BrushRoot::Program),
                        {side, side, std::vector<uint32_t>(side * side)});
        if (!current_brush().variant.empty())
            reload_current_variant(); // or what a test before left in hand would count as a change of this library's
                                      // brush
        contents_start_check(false);
        open_main_contents();
        current_script_library() = ScriptLibrary::Open((contents.top / "Test.scripts").wstring());
        ASSERT_TRUE(current_script_library());
    }
    void TearDown() override
    {
        close_script_library();
        GetContentsManager().CloseAll();
        contents.TearDown();
    }

    // Ends the recording, takes back all that was painted, and plays it.
    void PlaysToTheSamePicture(ScriptSession& recording)
    {
        session_finish(recording);
        const std::vector<uint32_t> painted = Pixels(*document);
        while (document->history.LastUndoEntry())
            undo_last(false);
        ASSERT_TRUE(play_script_now(open_script(recording.storage->Stored()), PlaybackMode::Script));
        EXPECT_EQ(Pixels(*document), painted);
    }

    static BrushName NameOf(const BrushVariant& brush)
    {
        return {"Test Brushes", "All", "Dab " + std::to_string(int(brush.dab_type))};
    }

    // What scatters, what mixes, and what goes on from stroke to stroke.
    static std::vector<BrushVariant> Brushes()
    {
        std::vector<BrushVariant> brushes(5, PlainBrush());
        brushes[0].jitter = 2;
        brushes[0].h_jitter = brushes[0].v_jitter = 0.5f;
        for (BrushVariant& brush : brushes) {
            brush.feature_size = 2;
            brush.spread = 0.8f;
            brush.flow = 200;
            brush.oil_load = brush.dm_length = 1;
        }
        brushes[1].dab_type = DabType::Airbrush;
        brushes[2].dab_type = DabType::BlendCamelHair;
        brushes[3].dab_type = DabType::DigitalOilTool;
        brushes[4].dab_type = DabType::StaticBristle;
        brushes[4].pen_type = PaintMethod::Subtractive;
        brushes[4].opacity = 0.02f; // less than one level at a time, by lot
        return brushes;
    }

    static void PaintTwice()
    {
        Stroke({At(60, 60, 0.4), At(240, 180, 0.9), At(500, 90, 0.6)});
        Stroke({At(500, 250, 0.8), At(80, 200, 0.5)});
    }

    struct Folders : Contents {
        void TestBody() override {}
        using Contents::SetUp;
        using Contents::Shipped;
        using Contents::TearDown;
        using Contents::top;
    } contents;
};

} // namespace

TEST_F(Recordings, PlayToTheSamePixels)
{
    const std::vector<uint32_t> blank = Pixels(*document);
    for (const BrushVariant& brush : Brushes()) {
        ASSERT_TRUE(select_library_category_variant(NameOf(brush), false));
        set_brush_radius(14.5f);
        commit_brush_radius();
        set_main_and_additional_colors(0x2040C0, 0xFFE080);
        PaintTwice(); // brushes remember what they did before
        while (document->history.LastUndoEntry())
            undo_last(false);

        const std::unique_ptr<ScriptSession> recording = record_script_start(true);
        ASSERT_TRUE(recording);
        PaintTwice();
        session_finish(*recording);
        const std::vector<uint32_t> painted = Pixels(*document);
        ASSERT_NE(painted, blank);

        while (document->history.LastUndoEntry())
            undo_last(false);
        ASSERT_EQ(Pixels(*document), blank);
        set_main_and_additional_colors(0, 0);
        set_brush_radius(3);
        ASSERT_TRUE(play_script_now(open_script(recording->storage->Stored()), PlaybackMode::Script));
        EXPECT_EQ(Pixels(*document), painted) << int(brush.dab_type);
    }
}

TEST_F(Recordings, PlayAutomaticPaintingToTheSamePixels)
{
    AutoPaintingSettings settings;
    settings.mode = AutoStrokeMode::Custom;
    settings.number_of_strokes = 0x10000 / 50;
    set_auto_painting_settings(settings);
    for (const BrushVariant& brush : Brushes()) {
        ASSERT_TRUE(select_library_category_variant(NameOf(brush), false));
        recorded_stroke().list.Append(At(0, 0));
        recorded_stroke().list.Append(At(40, 10));
        recorded_stroke().list.Center();

        const std::unique_ptr<ScriptSession> recording = record_script_start(true);
        ASSERT_TRUE(recording);
        paint_automatically();
        session_finish(*recording);
        const std::vector<uint32_t> painted = Pixels(*document);
        undo_last(false);
        recorded_stroke() = {};
        ASSERT_NE(Pixels(*document), painted);
        ASSERT_TRUE(play_script_now(open_script(recording->storage->Stored()), PlaybackMode::Script));
        EXPECT_EQ(Pixels(*document), painted) << int(brush.dab_type);
        undo_last(false);
    }
}

// Lists draw previews of brushes when they need them, wherever that is.
TEST_F(Recordings, ArePlayedWithoutThePreviewsInBetween)
{
    for (const BrushVariant& brush : Brushes()) {
        ASSERT_TRUE(select_library_category_variant(NameOf(brush), false));
        const std::unique_ptr<ScriptSession> recording = record_script_start(true);
        PaintTwice();
        {
            SamplePainting preview(brush, 60, 40, 0xFFFFFF, 0xFFFFFF, 0);
            preview.Stroke(sample_stroke(5, 5, 50, 30));
        }
        PaintTwice();
        SCOPED_TRACE(int(brush.dab_type));
        PlaysToTheSamePicture(*recording);
        while (document->history.LastUndoEntry())
            undo_last(false);
    }
}

// The painter's own brush, with the image that it paints with, is unknown elsewhere.
TEST_F(Recordings, BringTheirBrushes)
{
    const BrushName own = {"Ann's Brushes", "Leaves", "Oak"};
    BrushVariant brush = PlainBrush();
    brush.dab_type = DabType::Captured;
    fs::create_directories(category_folder(own.library, own.category, BrushRoot::User));
    write_variant_definition(brush, variant_file(own, VariantFile::Definition, BrushRoot::User));
    constexpr int side = 30; // as icons have it
    BrushImage leaf = {side, side, std::vector<uint32_t>(side * side, 0xFFFFFF)};
    std::fill_n(leaf.pixels.begin() + side * 8, side * 6, 0u);
    write_jpeg_file(variant_file(own, VariantFile::CapturedDab, BrushRoot::User), leaf, PictureQuality::ToPaintWith);
    write_jpeg_file(category_icon_file(own.library, own.category, BrushRoot::User), leaf);

    ASSERT_TRUE(select_library_category_variant(own, false));
    const std::vector<uint32_t> blank = Pixels(*document);
    const std::unique_ptr<ScriptSession> recording = record_script_start(true);
    PaintTwice();
    session_finish(*recording);
    const std::vector<uint32_t> painted = Pixels(*document);
    ASSERT_NE(painted, blank);

    while (document->history.LastUndoEntry())
        undo_last(false);
    ASSERT_TRUE(select_library_category_variant(NameOf(Brushes().front()), false));
    fs::remove_all(library_folder(own.library, BrushRoot::User));
    ASSERT_TRUE(play_script_now(open_script(recording->storage->Stored()), PlaybackMode::Script));
    EXPECT_EQ(Pixels(*document), painted);
    EXPECT_TRUE(select_library_category_variant(own, false));
}

TEST_F(Recordings, RoundPaintAlikeWhenAnotherBegins)
{
    ASSERT_TRUE(select_library_category_variant(NameOf(Brushes().front()), false));
    const std::unique_ptr<ScriptSession> recording = record_script_start(true);
    PaintTwice();
    random_u16(); // a brush takes some
    session_discard(*record_script_start(true));
    PaintTwice();
    session_finish(*recording);
    const std::vector<uint32_t> painted = Pixels(*document);
    while (document->history.LastUndoEntry())
        undo_last(false);
    ASSERT_TRUE(play_script_now(open_script(recording->storage->Stored()), PlaybackMode::Script));
    EXPECT_EQ(Pixels(*document), painted);
}

// Whoever plays a recording may have saved another brush over a shipped one; so may whoever made it.
TEST_F(Recordings, PaintWithTheBrushThatWasMeant)
{
    const BrushName shipped = NameOf(Brushes()[0]), other = NameOf(Brushes()[1]);
    const auto record = [&](const BrushName& brush) {
        EXPECT_TRUE(select_library_category_variant(brush, false));
        std::unique_ptr<ScriptSession> recording = record_script_start(true);
        PaintTwice();
        session_finish(*recording);
        return recording;
    };
    const auto replace_by = [&](const BrushVariant& brush) {
        ASSERT_TRUE(select_library_category_variant(other, false));
        ASSERT_TRUE(write_variant_definition(brush, variant_file(shipped, VariantFile::Definition, BrushRoot::User)));
    };
    BrushVariant thin = PlainBrush(), broad = PlainBrush();
    thin.radius = 2;
    broad.radius = 20;
    broad.velocity_bias = 0.5f; // for which there is no control
    const auto take_back = [this] {
        while (document->history.LastUndoEntry())
            undo_last(false);
    };

    const std::unique_ptr<ScriptSession> with_shipped = record(shipped);
    const std::vector<uint32_t> painted = Pixels(*document);
    take_back();
    replace_by(broad);
    const std::unique_ptr<ScriptSession> with_own = record(shipped);
    const std::vector<uint32_t> painted_broad = Pixels(*document);
    ASSERT_NE(painted_broad, painted);
    for (const BrushVariant& present : {broad, thin}) {
        replace_by(present);
        for (const auto& [recording, expected] : {std::pair(&with_shipped, &painted), {&with_own, &painted_broad}}) {
            take_back();
            ASSERT_TRUE(play_script_now(open_script((*recording)->storage->Stored()), PlaybackMode::Script));
            EXPECT_EQ(Pixels(*document), *expected);
        }
    }
    ASSERT_TRUE(select_library_category_variant(shipped, false));
    EXPECT_FLOAT_EQ(current_variant().radius, 2) << "the painter's own stays";
}

// So is an image that was captured on a brush that everybody has.
TEST_F(Recordings, BringTheDabsThatWereCaptured)
{
    const BrushName shipped = NameOf(Brushes().front());
    ASSERT_TRUE(select_library_category_variant(shipped, false));
    CapturedDab leaf = {std::vector<uint8_t>(21 * 9), 21, 9};
    std::fill_n(leaf.pixels.begin() + 60, 70, uint8_t(255));
    ASSERT_TRUE(paint_with_dab(leaf));
    const std::unique_ptr<ScriptSession> recording = record_script_start(true);
    PaintTwice();
    session_finish(*recording);
    const std::vector<uint32_t> painted = Pixels(*document);
    while (document->history.LastUndoEntry())
        undo_last(false);

    std::fill_n(leaf.pixels.begin(), 60, uint8_t(255)); // the painter's next one
    ASSERT_TRUE(paint_with_dab(leaf));
    ASSERT_TRUE(select_library_category_variant(NameOf(Brushes().back()), false));
    ASSERT_TRUE(play_script_now(open_script(recording->storage->Stored()), PlaybackMode::Script));
    EXPECT_EQ(Pixels(*document), painted);
    current_variant().opacity = 0.125f; // which is kept, and not the script's image
    ASSERT_TRUE(select_library_category_variant(NameOf(Brushes().back()), false));
    ASSERT_TRUE(select_library_category_variant(shipped, false));
    EXPECT_GT(engine_state().captured_dab.pixels.at(10), 200);
}

TEST_F(Recordings, GoThroughTextFiles)
{
    const std::unique_ptr<ScriptSession> recording = record_script_start(true);
    PaintTwice();
    session_finish(*recording);
    const StoredScript stored = recording->storage->Stored();
    const std::wstring file = (contents.top / "Script.txt").wstring();
    ASSERT_TRUE(script_export_text(*open_script(stored), 0, file));

    const auto imported = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    ASSERT_TRUE(script_import_text(*imported, file));
    const auto commands = [](ScriptSession& script) {
        std::vector<uint16_t> opcodes;
        ScriptRecordHeader header;
        while (session_get_header(script, header) == ScriptRead::Done && session_skip_record(script, header))
            opcodes.push_back(header.opcode);
        return opcodes;
    };
    EXPECT_EQ(commands(*session_reopen(*imported)), commands(*open_script(stored)));
}

// Whoever plays a recording goes on with what was in hand; a script of single commands is played to change that.
TEST_F(Recordings, LeaveThePaintersMaterialsAsTheyWere)
{
    const auto commands = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    for (const bool with_opening_state : {true, false}) {
        const std::unique_ptr<ScriptSession> recording = record_script_start(with_opening_state);
        ASSERT_TRUE(select_library_category_variant(NameOf(Brushes()[0]), false));
        set_main_and_additional_colors(0x123456, 0x654321);
        record_current_colors();
        PaintTwice();
        session_finish(*recording);

        ASSERT_TRUE(select_library_category_variant(NameOf(Brushes()[1]), false));
        set_main_and_additional_colors(0x2040C0, 0xFFE080);
        set_brush_radius(14.5f);
        if (with_opening_state)
            record_current_variant(commands.get());
        ASSERT_TRUE(play_script_now(open_script(recording->storage->Stored()), PlaybackMode::Script));
        EXPECT_EQ(current_brush(), NameOf(Brushes()[1])) << with_opening_state;
        EXPECT_FLOAT_EQ(brush_radius(), 14.5f);
        EXPECT_EQ(current_colors().main.rgb, 0x2040C0u);
    }

    ASSERT_TRUE(select_library_category_variant(NameOf(Brushes()[2]), false));
    ASSERT_TRUE(play_script_now(session_reopen(*commands), PlaybackMode::Script));
    EXPECT_EQ(current_brush(), NameOf(Brushes()[1]));
}

TEST_F(Recordings, LeaveThePaintersMaterialsAsTheyWereWhenAScriptPlaysThem)
{
    ASSERT_TRUE(select_library_category_variant(NameOf(Brushes()[0]), false));
    const std::unique_ptr<ScriptSession> recording = record_script_start(true);
    session_finish(*recording);
    ASSERT_TRUE(rename_script(recording->storage->Stored(), "Retouch"));
    ASSERT_TRUE(select_library_category_variant(NameOf(Brushes()[1]), false));
    play_text("script_version_number version 1\nplayback_session \"Retouch\"\n");
    EXPECT_EQ(current_brush(), NameOf(Brushes()[1]));
}

// It puts its own brush in place of that of the brush tool, the painter's and that of the recording.
TEST_F(Recordings, TakeUpTheClonerApartFromThePainters)
{
    std::ofstream(contents.top / "names.xml")
        << R"(<strings><category key="Str#"><string key="1004_3" value="Cloners"/></category></strings>)";
    ASSERT_TRUE(StringTable::Instance().LoadFile((contents.top / "names.xml").wstring(), false));
    const BrushName soft = {"Test Brushes", "Cloners", "Soft"}, other = NameOf(Brushes()[1]);
    BrushVariant wide = PlainBrush();
    wide.radius *= 4;
    fs::create_directories(category_folder(soft.library, soft.category, BrushRoot::Program));
    write_variant_definition(wide, variant_file(soft, VariantFile::Definition, BrushRoot::Program));
    write_jpeg_file(category_icon_file(soft.library, soft.category, BrushRoot::Program),
                    {30, 30, std::vector<uint32_t>(900)});
    ASSERT_TRUE(select_library_category_variant(NameOf(Brushes()[2]), false));
    new_tool(ToolKind::LayerAdjuster);
    const std::unique_ptr<ScriptSession> recording = record_script_start(true);
    {
        const ScriptRecordingPause pause; // as where it follows from another command
        new_tool(ToolKind::Cloner);
    }
    record_current_tool();
    PaintTwice();
    session_finish(*recording);
    const std::vector<uint32_t> painted = Pixels(*document);
    while (document->history.LastUndoEntry())
        undo_last(false);
    new_tool(ToolKind::Brush);
    ASSERT_TRUE(select_library_category_variant(other, false));
    new_tool(ToolKind::Cloner);
    ASSERT_EQ(current_tool_kind(), ToolKind::Cloner);
    ASSERT_EQ(current_brush(), soft);
    ASSERT_TRUE(play_script_now(open_script(recording->storage->Stored()), PlaybackMode::Script));
    EXPECT_EQ(Pixels(*document), painted);
    EXPECT_EQ(current_tool_kind(), ToolKind::Cloner);
    EXPECT_EQ(current_brush().variant, soft.variant);
    new_tool(ToolKind::Brush);
    EXPECT_EQ(current_brush(), other);
}

TEST_F(Recordings, ChooseBrushesWhoseHairsGrowWithThePicture)
{
    BrushVariant hairs = Brushes()[0];
    hairs.dab_type = DabType::CamelHair;
    const BrushName name = NameOf(hairs);
    write_variant_definition(hairs, variant_file(name, VariantFile::Definition, BrushRoot::Program));
    const auto width_of_stroke = [this] {
        int width = 0;
        for (int v = 0; v < document->height; ++v)
            width += Pixel(300, v) != 0xFFFFFF;
        undo_last(false);
        return width;
    };
    ASSERT_TRUE(select_library_category_variant(name, false));
    set_brush_radius(2 * brush_radius());
    commit_brush_radius();
    Stroke({At(100, 150), At(500, 150)});
    const int expected = width_of_stroke();

    ASSERT_TRUE(select_library_category_variant(NameOf(Brushes()[0]), false));
    make_rectangle_selection(document, document->Whole(), SelectionMode::Replace);
    play_text("playback_reference_rectangle top 0 left 0 bottom 150 right 300\n"
              "variant \"Test Brushes\" \"All\" \"" +
              name.variant +
              "\"\n"
              "stroke_start\npnt x 50 y 75 time 0\npnt x 250 y 75 time 9\nstroke_end");
    EXPECT_NEAR(width_of_stroke(), expected, 10); // hairs grow by lot
}

// Looks begin like them, but are chosen for another painting.
TEST_F(Recordings, TellWhatIsClonedAndLooksDoNot)
{
    ShippedDialogs dialogs;
    set_current_document(nullptr);
    ASSERT_TRUE(open_document_window(document));
    ASSERT_TRUE(open_last_look_library());
    document->SetFileName("photo.jpg");
    clone_points().clone_source = document;
    make_rectangle_selection(document, {10, 10, 90, 90}, SelectionMode::Replace);
    dialogs.screen.TypeText(L"Mine");
    dialogs.screen.TypeKey(VK_RETURN);
    save_look_command();
    EXPECT_EQ(clone_points().clone_source, document);
    ASSERT_EQ(look_names(), std::vector<std::string>{"Mine"});
    const ResFileScope library(look_library_refnum());
    int16_t id = 0;
    GetResInfo(Get1IndResource('BLKS', 1), &id, nullptr, nullptr);
    EXPECT_EQ(text_of(*session_open_look(id)).find("set_clone_source \"photo"), std::string::npos);

    const std::unique_ptr<ScriptSession> recording = record_script_start(true);
    session_finish(*recording);
    EXPECT_NE(text_of(*open_script(recording->storage->Stored())).find("set_clone_source \"photo"), std::string::npos);
    clone_points() = {};
    close_all_documents(false);
    document = nullptr;
}

// Papers that a recording chose on its way keep the painter's settings.
TEST_F(Recordings, LeaveOtherPapersAsThePainterSetThem)
{
    CreateResFileW(to_wide(contents.Shipped("Papers.papers")));
    ASSERT_TRUE(open_last_paper_library());
    for (const char* const name : {"Smooth", "Rough"})
        ASSERT_TRUE(add_paper_to_library({8, 8, false, std::vector<uint8_t>(64, 100)}, name, false));
    ASSERT_TRUE(select_library_category_variant(NameOf(Brushes()[0]), false));
    ASSERT_TRUE(select_paper("Smooth"));
    const std::unique_ptr<ScriptSession> recording = record_script_start(true);
    PaintTwice();
    session_finish(*recording);

    set_paper_contrast(0x20000);
    ASSERT_TRUE(select_paper("Rough"));
    ASSERT_TRUE(play_script_now(open_script(recording->storage->Stored()), PlaybackMode::Script));
    EXPECT_EQ(get_current_paper().name, "Rough");
    ASSERT_TRUE(select_paper("Smooth"));
    EXPECT_EQ(get_current_paper().contrast, 0x20000);
    forget_grain_states();
    get_current_paper() = {};
}

// The last line may go without its end, and a bad one is told by its number.
TEST_F(Recordings, StopAtTheFirstBadLine)
{
    const auto import = [&](const std::string& text) {
        std::ofstream(contents.top / "Text.txt") << text;
        const auto session = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        const bool whole = script_import_text(*session, (contents.top / "Text.txt").wstring());
        return std::pair(whole, all_bytes_of(*session_reopen(*session)).size());
    };
    EXPECT_EQ(import("\r\nundo\r\n\r\nredo"), std::pair(true, size_t(16)));
    EXPECT_EQ(import("undo\nno_such_command\nredo\n"), std::pair(false, size_t(8)));
    EXPECT_EQ(import("undo twice\n"), std::pair(false, size_t(0)));
}

// Whoever plays a recording may have another eraser, and may have it in hand.
TEST_F(Recordings, PaintAndEraseWithTheirOwnBrushes)
{
    const BrushName brush = NameOf(Brushes().front());
    const auto erase = [] {
        get_variant_swap().SwapIn();
        Stroke({At(300, 20), At(300, 280)});
        get_variant_swap().SwapOut();
    };
    ASSERT_TRUE(select_library_category_variant(brush, false));
    set_brush_radius(14.5f);
    commit_brush_radius();
    new_tool(ToolKind::Eraser);
    set_brush_radius(40);
    new_tool(ToolKind::Brush);
    const std::unique_ptr<ScriptSession> recording = record_script_start(true);
    PaintTwice();
    new_tool(ToolKind::Eraser);
    erase();
    session_finish(*recording);
    const std::vector<uint32_t> painted = Pixels(*document);

    while (document->history.LastUndoEntry())
        undo_last(false);
    set_brush_radius(5);
    for (const ToolKind in_hand : {ToolKind::Eraser, ToolKind::Brush}) {
        new_tool(in_hand);
        ASSERT_TRUE(play_script_now(open_script(recording->storage->Stored()), PlaybackMode::Script));
        EXPECT_EQ(Pixels(*document), painted);
        EXPECT_EQ(current_tool_kind(), in_hand);
        new_tool(ToolKind::Eraser);
        EXPECT_NEAR(brush_radius(), 5, 0.01) << "the painter's eraser";
        EXPECT_NEAR(current_variant().radius, 14.5, 0.01) << "the painter's brush";
        while (document->history.LastUndoEntry())
            undo_last(false);
    }
    reset_current_tool();
    new_tool(ToolKind::Brush);
}

// The painter may take up anything meanwhile.
TEST_F(Recordings, GoOnAfterAPauseWithWhatTheyHadInHand)
{
    const auto erase = [] {
        get_variant_swap().SwapIn();
        PaintTwice();
        get_variant_swap().SwapOut();
    };
    const auto play = [] {
        while (is_script_playing())
            playback_idle_step();
    };
    for (const ToolKind tool : {ToolKind::Brush, ToolKind::Eraser}) {
        for (const BrushVariant& brush : Brushes()) {
            new_tool(ToolKind::Brush);
            ASSERT_TRUE(select_library_category_variant(NameOf(brush), false));
            set_brush_radius(14.5f);
            commit_brush_radius();
            set_main_and_additional_colors(0x2040C0, 0xFFE080);
            const std::unique_ptr<ScriptSession> recording = record_script_start(true);
            PaintTwice();
            new_tool(tool);
            tool == ToolKind::Brush ? PaintTwice() : erase();
            session_finish(*recording);
            const std::vector<uint32_t> painted = Pixels(*document);
            while (document->history.LastUndoEntry())
                undo_last(false);

            new_tool(ToolKind::Brush);
            playback_start(open_script(recording->storage->Stored()), PlaybackMode::Script);
            while (document->history.undo.size() < 3)
                playback_idle_step();
            pause_playback();
            play();
            ASSERT_TRUE(is_playback_paused());
            set_brush_radius(40);
            new_tool(ToolKind::Brush);
            ASSERT_TRUE(select_library_category_variant(NameOf(Brushes().back()), false));
            set_main_and_additional_colors(0xFF0000, 0);
            AddLayer();
            resume_playback();
            play();
            EXPECT_EQ(Pixels(*document), painted) << int(brush.dab_type) << ' ' << int(tool);
            while (document->history.LastUndoEntry())
                undo_last(false);
        }
    }
}

// Beside the painter's two: the open set, and what the mixer gave.
TEST_F(Recordings, PaintWithAllColoursThatTheyHad)
{
    BrushVariant from_set = Brushes()[0];
    from_set.color_variability_type = ColorVariabilityType::ColorSet;
    const BrushName name = {"Test Brushes", "All", "Colours of the Set"};
    write_variant_definition(from_set, variant_file(name, VariantFile::Definition, BrushRoot::Program));
    const auto open_set = [](uint32_t first, uint32_t second) {
        ColorSet set;
        set.squares.resize(2);
        set.squares[0].rgb = first;
        set.squares[1].rgb = second;
        use_color_set(set);
    };
    MixerPaint mixed;
    mixed.has_strip = true;
    for (size_t i = 0; i < mixed.strip.size(); ++i)
        mixed.strip[i] = i % 2 ? 0xFF20A040 : 0xFFC02040;
    for (const BrushName& brush : {name, NameOf(Brushes()[3])}) {
        ASSERT_TRUE(select_library_category_variant(brush, false));
        set_mixer_paint({});
        PaintTwice();
        const std::vector<uint32_t> without = Pixels(*document);
        while (document->history.LastUndoEntry())
            undo_last(false);

        const std::unique_ptr<ScriptSession> recording = record_script_start(true);
        open_set(0x2040C0, 0xFFE080);
        set_mixer_paint(mixed);
        PaintTwice();
        session_finish(*recording);
        const std::vector<uint32_t> painted = Pixels(*document);
        ASSERT_NE(painted, without);
        while (document->history.LastUndoEntry())
            undo_last(false);

        open_set(0x808080, 0);
        set_mixer_paint({});
        ASSERT_TRUE(play_script_now(open_script(recording->storage->Stored()), PlaybackMode::Script));
        EXPECT_EQ(Pixels(*document), painted) << brush.variant;
        EXPECT_EQ(color_set().squares[0].rgb, 0x808080u);
        EXPECT_FALSE(mixer_paint().has_strip);
        while (document->history.LastUndoEntry())
            undo_last(false);
    }
    use_color_set({});
}

// Auto-Painting makes thousands, which are undone together.
TEST_F(Recordings, StrokesOfOneStepKeepThePictureOnce)
{
    const std::vector<uint32_t> blank = Pixels(*document);
    begin_undo_group(document, 72);
    PaintTwice();
    end_undo_group_keep(document);
    const std::vector<uint32_t> painted = Pixels(*document);
    const auto& group = dynamic_cast<group_undo_stack_entry&>(*document->history.undo.front());
    EXPECT_EQ(group.members.size(), 1u);
    undo_last(false);
    EXPECT_EQ(Pixels(*document), blank);
    redo_last();
    EXPECT_EQ(Pixels(*document), painted);
}

// Colours that vary begin with the tone of the wheel, which red, green and blue do not tell exactly.
TEST_F(Recordings, VaryTheToneOfTheWheel)
{
    BrushVariant varied = PlainBrush();
    varied.s_jitter = 0.8f;
    const BrushName name = {"Test Brushes", "All", "Varied"};
    write_variant_definition(varied, variant_file(name, VariantFile::Definition, BrushRoot::Program));
    ASSERT_TRUE(select_library_category_variant(name, false));
    constexpr uint32_t grey_among_greens = 0x50008000;
    set_selected_color_hls(grey_among_greens);
    const std::unique_ptr<ScriptSession> recording = record_script_start(true);
    PaintTwice();
    PlaysToTheSamePicture(*recording);
    EXPECT_EQ(current_colors().main.hls, grey_among_greens); // and is the painter's again
}

// A brush that was saved with its colours remembers those that it painted with last.
TEST_F(Recordings, ChooseBrushesWithTheColoursThatTheyHad)
{
    BrushVariant brush = PlainBrush();
    brush.pen_control_flags |= PenControlFlags::SaveColors;
    set_main_and_additional_colors(0x20A040, 0xFFFFFF);
    const BrushName name = {"Test Brushes", "All", "Own Colours"};
    write_variant_definition(brush, variant_file(name, VariantFile::Definition, BrushRoot::Program));
    ASSERT_TRUE(select_library_category_variant(name, false));
    EXPECT_EQ(current_colors().main.rgb, 0x20A040u);
    set_main_and_additional_colors(0x2040C0, 0xFFE080);
    ASSERT_TRUE(select_library_category_variant(NameOf(Brushes().front()), false));
    set_main_and_additional_colors(0, 0xFFFFFF);

    const std::unique_ptr<ScriptSession> recording = record_script_start(true);
    ASSERT_TRUE(select_library_category_variant(name, false));
    EXPECT_EQ(current_colors().main.rgb, 0x2040C0u);
    PaintTwice();
    PlaysToTheSamePicture(*recording);
}

TEST_F(Recordings, PaintOutsideOfTheSelectionWhereThePainterDid)
{
    ASSERT_TRUE(select_library_category_variant(NameOf(Brushes().front()), false));
    set_main_and_additional_colors(0x2040C0, 0xFFE080);
    make_rectangle_selection(document, {50, 100, 200, 400}, SelectionMode::Replace);
    set_and_record_frisket_draw_mode(1);
    const std::unique_ptr<ScriptSession> recording = record_script_start(true);
    PaintTwice();
    session_finish(*recording);
    const std::vector<uint32_t> painted = Pixels(*document);
    undo_last(false);
    undo_last(false);
    set_and_record_frisket_draw_mode(2);
    ASSERT_TRUE(play_script_now(open_script(recording->storage->Stored()), PlaybackMode::Script));
    EXPECT_EQ(Pixels(*document), painted);
}

// Opened pictures take it, too, and erasers paint with it.
TEST_F(Recordings, TellThePaperOfNewPictures)
{
    DataBinding::DataSource<uint32_t> paper("current-paper-color", 0xE0C080);
    const std::unique_ptr<ScriptSession> recording = record_script_start(true);
    session_finish(*recording);
    const std::string text = text_of(*open_script(recording->storage->Stored()));
    EXPECT_NE(text.find("new_paper_color red 224 green 192 blue 128"), text.npos);
    paper.SetValue(0xFFFFFF);
    play_text(text);
    EXPECT_EQ(paper.GetValue(), 0xFFFFFFu);
}

// The other one tells it its own settings, but the painter works on with those of before.
TEST_F(Recordings, GoOnWithThePaintersSettingsAfterAnotherWasPlayed)
{
    DataBinding::DataSource<uint32_t> paper("current-paper-color", 0xE0C080);
    ASSERT_TRUE(select_library_category_variant(NameOf(Brushes()[0]), false));
    set_selection_edges_smooth(false);
    clone_points().offset_h = 40;
    const std::unique_ptr<ScriptSession> other = record_script_start(true);
    session_finish(*other);

    set_selection_edges_smooth(true);
    paper.SetValue(0xFFFFFF);
    clone_points().offset_h = 0;
    const std::unique_ptr<ScriptSession> recording = record_script_start(true);
    ASSERT_TRUE(play_script_now(open_script(other->storage->Stored()), PlaybackMode::Script));
    session_finish(*recording);
    const std::string text = text_of(*open_script(recording->storage->Stored()));
    const auto line_at = [&text](size_t at) { return text.substr(at, text.find('\n', at) - at); };
    for (const char* const setting : {"selection_edges ", "new_paper_color ", "clone_points ", "stroke_options "}) {
        ASSERT_NE(text.find(setting), text.npos) << setting;
        EXPECT_EQ(line_at(text.rfind(setting)), line_at(text.find(setting)));
    }
}
