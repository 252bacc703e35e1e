#include "tavolin/brushes/brush_selection.h"

#include "platform/screen/answers.h"
#include "platform/screen/memory_screen.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/windows/controls.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "riplib/picture_database.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/content/damaged_contents.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/brushes/brush_folders.h"
#include "tavolin/brushes/brush_images.h"
#include "tavolin/brushes/brush_tracker.h"
#include "tavolin/brushes/brush_values.h"
#include "tavolin/brushes/captured_dab.h"
#include "tavolin/brushes/library_changes.h"
#include "tavolin/brushes/variant_fields.h"
#include "tavolin/brushes/variant_files.h"
#include "tavolin/brushes/variant_script.h"
#include "tavolin/cloning/auto_painting.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/framework/widgets/palette.h"
#include "tavolin/painting/recorded_stroke.h"
#include "tavolin/scripts/body_commands.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_session.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/touch/media_buttons.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/quitting.h"
#include "tavolin/views/document_input.h"
#include "tavolin/views/tools/own_brush_tools.h"
#include "tests/tavolin/framework/layout_windows.h"
#include "tests/tavolin/materials/contents.h"
#include "tests/tavolin/painting/painter.h"

#include <fstream>
#include <set>

namespace
{

// A shipped library with a category of two brushes.
class BrushLibrary : public Painter
{
protected:
    void SetUp() override
    {
        contents.SetUp();
        Feature::Instance().Add("Drafton-UI"); // questions that cannot be shown are answered by their first button
        AddBrush("Pencils", "Hard", 1);
        AddBrush("Pencils", "Soft", 0.25f);
        contents_start_check(false);
        open_main_contents();
        forget_variant_changes(current_brush()); // of the test before
    }
    void TearDown() override
    {
        GetContentsManager().Record(ContentName::MainResourceFile).Close();
        GetContentsManager().Record(ContentName::SupportResourceFile).Close();
        Feature::Instance().UseCompiledNames();
        contents.TearDown();
    }

    static void AddBrush(const std::string& category, const std::string& name, float opacity)
    {
        BrushVariant brush = PlainBrush();
        brush.opacity = opacity;
        const BrushName place = {"Daubery Brushes", category, name};
        fs::create_directories(category_folder(place.library, place.category, BrushRoot::Program));
        write_variant_definition(brush, variant_file(place, VariantFile::Definition, BrushRoot::Program));
        AddIcon(category);
    }
    static void AddIcon(const std::string& category)
    {
        constexpr int side = 30;
        write_jpeg_file(category_icon_file("Daubery Brushes", category, BrushRoot::Program),
                        {side, side, std::vector<uint32_t>(side * side)});
    }

    std::set<fs::path> FilesOutsideOfTheBrushes() const
    {
        std::set<fs::path> files;
        for (auto entry = fs::recursive_directory_iterator(contents.top); entry != end(entry); ++entry) {
            if (entry->path() == brushes_folder(BrushRoot::User))
                entry.disable_recursion_pending();
            files.insert(entry->path());
        }
        return files;
    }

    struct Folders : Contents {
        void TestBody() override {}
        using Contents::Read;
        using Contents::SetUp;
        using Contents::TearDown;
        using Contents::top;
    } contents;
};

} // namespace

TEST_F(BrushLibrary, BringsBackWhatThePainterChanged)
{
    ASSERT_TRUE(select_start_brush());
    ASSERT_TRUE(select_brush_variant("Pencils", "Soft"));
    EXPECT_FLOAT_EQ(current_variant().opacity, 0.25f);
    current_variant().opacity = 0.75f;
    save_last_brush(current_brush());

    ASSERT_TRUE(select_brush_variant("Pencils", "Hard"));
    EXPECT_FLOAT_EQ(current_variant().opacity, 1);
    ASSERT_TRUE(select_brush_variant("Pencils", "Soft"));
    EXPECT_FLOAT_EQ(current_variant().opacity, 0.75f);
    ASSERT_TRUE(restore_default_variant());
    EXPECT_FLOAT_EQ(current_variant().opacity, 0.25f);
}

TEST_F(BrushLibrary, ReadsThePaintersBrushesWithoutTheSettings)
{
    BrushVariant brush = PlainBrush();
    brush.opacity = 0.125f;
    const BrushName own = {"Daubery Brushes", "Pencils", "Own"};
    fs::create_directories(category_folder(own.library, own.category, BrushRoot::User));
    ASSERT_TRUE(write_variant_definition(brush, variant_file(own, VariantFile::Definition, BrushRoot::User)));
    DauberyContents& settings = GetContentsManager().Record(ContentName::MainResourceFile);
    const fs::path file = to_path(settings.GetPath());
    settings.Close();
    fs::remove(file);
    BrushVariant read;
    ASSERT_TRUE(read_variant_definition(own, read));
    EXPECT_FLOAT_EQ(read.opacity, 0.125f);
}

TEST_F(BrushLibrary, LeavesThePaintersHandAlone)
{
    BrushVariant brush = PlainBrush();
    brush.dab_flags |= DabFlags::SaveRestoreMouseParams;
    brush.mouse_pressure = 0.25f;
    write_variant_definition(
        brush, variant_file({"Daubery Brushes", "Pencils", "Soft"}, VariantFile::Definition, BrushRoot::Program));
    ASSERT_TRUE(select_start_brush());
    current_variant().mouse_pressure = 0.5f;
    ASSERT_TRUE(select_brush_variant("Pencils", "Hard"));
    EXPECT_FLOAT_EQ(current_variant().mouse_pressure, 0.5f);
    ASSERT_TRUE(select_brush_variant("Pencils", "Soft"));
    EXPECT_FLOAT_EQ(current_variant().mouse_pressure, 0.25f);
}

TEST_F(BrushLibrary, KeepsBrushesAsTheyWereWhenTheProgramPaintsWithThem)
{
    AddBrush("Chalks", "Blunt", 1);
    AddBrush("Chalks", "Sharp", 1);
    ASSERT_TRUE(select_start_brush());
    ASSERT_TRUE(select_brush_variant("Chalks", "Sharp"));
    ASSERT_TRUE(select_brush_variant("Pencils", "Hard"));
    set_brush_radius(3 * brush_radius());
    commit_brush_radius();
    AutoPaintingSettings settings;
    settings.mode = AutoStrokeMode::Custom;
    settings.brush_category = "Chalks";
    settings.brush_variant = "Blunt";
    settings.shape = 0;
    settings.number_of_strokes = 0;
    recorded_stroke().list.Append(At(0, 0));
    set_auto_painting_settings(settings);
    const float radius = brush_radius();
    const std::vector<uint32_t> blank = Pixels(*document);
    session_init();
    const std::unique_ptr<ScriptSession> recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    recorded->live = true;
    record_start_random(); // as in every recording
    paint_automatically();
    recorded->live = false;
    session_finish(*recorded);
    recorded_stroke() = {};
    const std::vector<uint32_t> painted = Pixels(*document);
    EXPECT_NE(painted, blank);
    EXPECT_EQ(current_brush().variant, "Hard");
    EXPECT_EQ(brush_radius(), radius);
    EXPECT_FALSE(variant_is_changed({"Daubery Brushes", "Chalks", "Blunt"}));
    EXPECT_EQ(read_category_data("Daubery Brushes", "Chalks"), "Sharp");

    undo_last(false);
    ASSERT_EQ(Pixels(*document), blank);
    play_script_now(session_reopen(*recorded), PlaybackMode::Script);
    EXPECT_TRUE(Pixels(*document) == painted);
}

TEST_F(BrushLibrary, ChoosesTheFirstBrushInPlaceOfAMissingOne)
{
    ASSERT_TRUE(select_start_brush());
    EXPECT_FALSE(select_brush_variant("Pencils", "Gone"));
    EXPECT_EQ(current_brush().variant, "Hard");
    EXPECT_FALSE(select_brush_variant("Nowhere"));
    EXPECT_EQ(current_brush().category, "Pencils");
}

TEST_F(BrushLibrary, ComesBackAfterAStartWithoutIt)
{
    const fs::path own = library_folder("Own", BrushRoot::Program), away = contents.top / "away";
    ASSERT_TRUE(select_start_brush());
    fs::copy(library_folder("Daubery Brushes", BrushRoot::Program), own, fs::copy_options::recursive);
    ASSERT_TRUE(select_library_category_variant({"Own", "Pencils", "Soft"}, false));
    fs::rename(own, away);
    fs::remove_all(library_folder("Own", BrushRoot::User));
    ASSERT_TRUE(select_start_brush());
    EXPECT_EQ(current_brush().library, "Daubery Brushes");
    fs::rename(away, own);
    ASSERT_TRUE(select_start_brush());
    EXPECT_EQ(current_brush().library, "Own");
    EXPECT_TRUE(select_library_category_variant({"Daubery Brushes", "Pencils", "Soft"}, false));
}

TEST_F(BrushLibrary, IsMissedOnlyUntilThePainterChoosesTheOneInUse)
{
    const fs::path own = library_folder("Own", BrushRoot::Program);
    ASSERT_TRUE(select_start_brush());
    fs::copy(library_folder("Daubery Brushes", BrushRoot::Program), own, fs::copy_options::recursive);
    ASSERT_TRUE(select_library_category_variant({"Own", "Pencils", "Soft"}, false));
    fs::remove_all(own);
    fs::remove_all(library_folder("Own", BrushRoot::User));
    missing_libraries().clear();
    ASSERT_TRUE(select_start_brush());
    EXPECT_EQ(std::exchange(missing_libraries(), {}).size(), 1u);
    choose_current_brush_library();
    ASSERT_TRUE(select_start_brush());
    EXPECT_TRUE(missing_libraries().empty());
}

TEST_F(BrushLibrary, OpensACategoryWhoseFirstBrushIsDamaged)
{
    const BrushName broken = {"Daubery Brushes", "Pencils", "Damaged"};
    std::ofstream(variant_file(broken, VariantFile::Definition, BrushRoot::Program)) << "<daubery-brush-definition";
    ASSERT_TRUE(select_start_brush());
    EXPECT_TRUE(select_brush_variant("Pencils"));
    EXPECT_EQ(current_brush().variant, "Hard");
    EXPECT_FALSE(can_use_brush(broken));
    EXPECT_FALSE(select_brush_variant("Pencils", "Damaged"));
    EXPECT_EQ(current_brush().variant, "Hard");
}

TEST_F(BrushLibrary, GoesOnWithTheBrushThatWasWhenAnotherLibraryCannotBeRead)
{
    ASSERT_TRUE(select_start_brush());
    const BrushName before = current_brush(), broken = {"Broken", "Pencils", "Hard"};
    fs::create_directories(category_folder(broken.library, broken.category, BrushRoot::Program));
    std::ofstream(variant_file(broken, VariantFile::Definition, BrushRoot::Program)) << "<daubery-brush-definition";
    fs::copy_file(category_icon_file(before.library, "Pencils", BrushRoot::Program),
                  category_icon_file(broken.library, "Pencils", BrushRoot::Program));
    EXPECT_FALSE(select_library_category_variant(broken, true));
    EXPECT_EQ(current_brush(), before);
}

TEST_F(BrushLibrary, KeepsWhatThePainterSaves)
{
    ASSERT_TRUE(select_start_brush());
    ASSERT_TRUE(select_brush_variant("Pencils", "Soft"));
    current_variant().opacity = 0.5f;
    ASSERT_TRUE(save_variant_as("My Own", false));
    EXPECT_EQ(current_brush().variant, "My Own");
    EXPECT_TRUE(fs::exists(variant_file(current_brush(), VariantFile::StrokePreview, BrushRoot::User)));

    ASSERT_TRUE(select_brush_variant("Pencils", "Hard")); // leaves it unchanged
    EXPECT_FALSE(variant_is_changed({"Daubery Brushes", "Pencils", "My Own"}));
    ASSERT_TRUE(select_brush_variant("Pencils", "My Own"));
    EXPECT_FLOAT_EQ(current_variant().opacity, 0.5f);

    ASSERT_TRUE(delete_current_variant());
    EXPECT_EQ(current_brush_variants().size(), 2u);
    EXPECT_FALSE(delete_current_variant()); // shipped ones stay
    EXPECT_EQ(current_brush_variants().size(), 2u);
    EXPECT_FALSE(save_variant_as("..", false));
}

// Libraries that begin with an empty category don't open.
TEST_F(BrushLibrary, GetsNoCategoryForABrushThatCannotBeSaved)
{
    ASSERT_TRUE(select_start_brush());
    make_rectangle_selection(document, {10, 10, 60, 60}, SelectionMode::Replace);
    const BrushName brush = {"Daubery Brushes", "Ahead", "Ahead"};
    fs::create_directories(variant_file(brush, VariantFile::Definition, BrushRoot::User)); // lies in the way
    EXPECT_FALSE(capture_brush_category(brush.category));
    EXPECT_TRUE(select_start_brush());
    EXPECT_EQ(list_brush_categories(brush.library), std::vector<std::string>{"Pencils"});
}

TEST_F(BrushLibrary, IsThereAfterARestart)
{
    ASSERT_TRUE(select_start_brush());
    current_variant().opacity = 0.5f;
    ASSERT_TRUE(save_variant_as("My Own", false));
    current_variant().bleed = 0.75f; // a change that nobody saved
    save_last_brush(current_brush());
    GetContentsManager().Record(ContentName::MainResourceFile).Close();
    GetContentsManager().Record(ContentName::SupportResourceFile).Close();
    Use(PlainBrush());

    open_main_contents();
    ASSERT_TRUE(select_start_brush());
    EXPECT_EQ(current_brush().variant, "My Own");
    EXPECT_FLOAT_EQ(current_variant().opacity, 0.5f);
    EXPECT_FLOAT_EQ(current_variant().bleed, 0.75f);
}

TEST_F(BrushLibrary, RestoresABrushToItsNewDefault)
{
    ASSERT_TRUE(select_start_brush());
    ASSERT_TRUE(select_brush_variant("Pencils", "Soft"));
    current_variant().opacity = 0.5f;
    ASSERT_TRUE(set_default_variant());
    current_variant().opacity = 1;
    ASSERT_TRUE(restore_default_variant());
    EXPECT_FLOAT_EQ(current_variant().opacity, 0.5f);
    ASSERT_TRUE(delete_current_variant());
    EXPECT_FLOAT_EQ(current_variant().opacity, 0.25f); // as shipped
}

TEST_F(BrushLibrary, NeverUnpacksAnIconThatIsFarTooLarge)
{
    fs::create_directories(category_folder("Daubery Brushes", "Oils", BrushRoot::Program));
    const fs::path icon = category_icon_file("Daubery Brushes", "Oils", BrushRoot::Program);
    ASSERT_TRUE(write_jpeg_file(icon, {2001, 2000, std::vector<uint32_t>(2001 * 2000)}));
    EXPECT_THAT(list_brush_categories("Daubery Brushes"), testing::ElementsAre("Pencils"));
    EXPECT_FALSE(brush_picture(icon));
}

TEST_F(BrushLibrary, CopiesABrushWithItsChanges)
{
    fs::create_directories(category_folder("Daubery Brushes", "Pens", BrushRoot::Program));
    AddIcon("Pens");
    ASSERT_TRUE(select_start_brush());
    ASSERT_TRUE(select_brush_variant("Pencils", "Soft"));
    current_variant().opacity = 0.75f;
    ASSERT_TRUE(copy_variant_to("Pens"));
    ASSERT_TRUE(select_brush_variant("Pens", "Soft"));
    EXPECT_FLOAT_EQ(current_variant().opacity, 0.75f);
    ASSERT_TRUE(restore_default_variant());
    EXPECT_FLOAT_EQ(current_variant().opacity, 0.25f);
}

TEST_F(BrushLibrary, SaysWhenTheChangesOfABrushWouldComeBack)
{
    ASSERT_TRUE(select_start_brush());
    fs::create_directories(custom_variant_xml(current_brush()) / "cannot be removed");
    set_alerts_silenced(false);
    queue_answer(Question::Alert, {});
    EXPECT_TRUE(restore_default_variant());
    set_alerts_silenced(true);
    EXPECT_FALSE(has_queued_answer(Question::Alert));
    clear_queued_answers();
}

TEST_F(BrushLibrary, KeepsTheDabThatWasCaptured)
{
    ASSERT_TRUE(select_start_brush());
    ASSERT_TRUE(select_brush_variant("Pencils", "Soft"));
    const std::vector<uint32_t> black(8, 0);
    for (int v = 20; v < 30; ++v)
        document->pixels->pb_put(v, 40, 8, black.data());
    document->selection_active = document->selection_is_rect = true;
    document->op_rect = {20, 40, 30, 56};
    capture_dab();
    ASSERT_EQ(current_variant().dab_type, DabType::Captured);
    const auto looks_captured = [] {
        const CapturedDab& dab = engine_state().captured_dab;
        return dab.height == 10 && dab.width == 16 && dab.pixels[0] > 240 && dab.pixels[15] < 15;
    };
    EXPECT_TRUE(looks_captured());

    ASSERT_TRUE(select_brush_variant("Pencils", "Hard"));
    EXPECT_FALSE(looks_captured());
    ASSERT_TRUE(select_brush_variant("Pencils", "Soft"));
    EXPECT_TRUE(looks_captured());
    ASSERT_TRUE(restore_default_variant());
    EXPECT_EQ(current_variant().dab_type, DabType::Circular);
    EXPECT_FALSE(fs::exists(custom_captured_dab(current_brush())));
}

TEST_F(BrushLibrary, IsTrackedWithEachDabThatWasCaptured)
{
    ASSERT_TRUE(select_start_brush());
    ASSERT_TRUE(select_brush_variant("Pencils", "Soft"));
    BLTrackerBuddy tracker("", L"");
    const auto image = [](uint8_t left, uint8_t right) {
        CapturedDab dab = {std::vector<uint8_t>(256, left), 16, 16};
        for (size_t i = 0; i < 256; ++i)
            if (i % 16 >= 8)
                dab.pixels[i] = right;
        return dab;
    };
    const CapturedDab first = image(255, 0), second = image(0, 255);
    for (const CapturedDab* const dab : {&first, &second}) {
        ASSERT_TRUE(paint_with_dab(*dab));
        tracker.AddCurrent();
        ASSERT_TRUE(select_brush_variant("Pencils", "Hard"));
        ASSERT_TRUE(select_brush_variant("Pencils", "Soft"));
        tracker.AddCurrent(); // its image came from a file
    }
    ASSERT_EQ(tracker.Count(), 2u);
    EXPECT_NE(tracker.Item(1)->Picture(30, 30).pixels, tracker.Item(2)->Picture(30, 30).pixels);
    for (const auto& [index, dab] : {std::pair(2, &first), {1, &second}}) {
        ASSERT_TRUE(tracker.Select(index));
        EXPECT_TRUE(is_same_dab(engine_state().captured_dab, *dab)) << index;
    }
}

TEST_F(BrushLibrary, IsTrackedOnceThoughAnotherBrushWasInHand)
{
    ASSERT_TRUE(select_start_brush());
    ASSERT_TRUE(select_brush_variant("Pencils", "Soft"));
    BLTrackerBuddy tracker("", L"");
    for (const float radius : {5.3951f, 5.42f}) {
        current_variant().radius = radius;
        tracker.AddCurrent();
        ASSERT_TRUE(select_brush_variant("Pencils", "Hard"));
        ASSERT_TRUE(select_brush_variant("Pencils", "Soft"));
        tracker.AddCurrent();
    }
    EXPECT_EQ(tracker.Count(), 2u);
}

TEST_F(BrushLibrary, ComesBackWithTheScriptThatUsedIt)
{
    session_init();
    ASSERT_TRUE(select_start_brush());
    ASSERT_TRUE(select_brush_variant("Pencils", "Soft"));
    current_variant().bleed = 0.5f;
    const auto session = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    record_current_variant(session.get());
    ASSERT_TRUE(select_brush_variant("Pencils", "Hard"));
    forget_variant_changes({"Daubery Brushes", "Pencils", "Soft"});

    ASSERT_TRUE(play_script_now(session_reopen(*session), PlaybackMode::Script));
    EXPECT_EQ(current_brush().variant, "Soft");
    EXPECT_FLOAT_EQ(current_variant().bleed, 0.5f);
    ASSERT_TRUE(reload_current_variant());
    EXPECT_FLOAT_EQ(current_variant().bleed, PlainBrush().bleed);
}

TEST_F(BrushLibrary, KeepsChangesWhenTheSameBrushIsChosenAgain)
{
    ASSERT_TRUE(select_start_brush());
    ASSERT_TRUE(select_brush_variant("Pencils", "Soft"));
    current_variant().opacity = 0.75f;
    ASSERT_TRUE(select_brush_variant("Pencils", "Soft"));
    EXPECT_FLOAT_EQ(current_variant().opacity, 0.75f);
}

TEST_F(BrushLibrary, PaintsWithTheDefinitionInScripts)
{
    session_init();
    ASSERT_TRUE(select_start_brush());
    ASSERT_TRUE(select_brush_variant("Pencils", "Soft"));
    const auto plain = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    record_current_variant(plain.get());
    current_variant().opacity = 0.75f; // the painter's, from now on

    ASSERT_TRUE(play_script_now(session_reopen(*plain), PlaybackMode::Script));
    EXPECT_FLOAT_EQ(current_variant().opacity, 0.25f);
    current_variant().bleed = 0.5f;
    ASSERT_TRUE(select_brush_variant("Pencils", "Soft"));
    EXPECT_FLOAT_EQ(current_variant().opacity, 0.75f);
    EXPECT_FLOAT_EQ(current_variant().bleed, 0.5f);
}

TEST_F(BrushLibrary, PaintsInScriptsAsThePainterSavedItWhereOthersHaveTheShippedOne)
{
    session_init();
    ASSERT_TRUE(select_start_brush());
    ASSERT_TRUE(select_brush_variant("Pencils", "Soft"));
    current_variant().opacity = 0.75f;
    const fs::path own = variant_file(current_brush(), VariantFile::Definition, BrushRoot::User);
    ASSERT_TRUE(write_variant_definition(current_variant(), own));
    const auto recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    record_current_variant(recorded.get());
    ASSERT_TRUE(select_brush_variant("Pencils", "Hard"));
    forget_variant_changes({"Daubery Brushes", "Pencils", "Soft"});
    fs::remove(own);
    ASSERT_TRUE(play_script_now(session_reopen(*recorded), PlaybackMode::Script));
    EXPECT_FLOAT_EQ(current_variant().opacity, 0.75f);
}

TEST_F(BrushLibrary, ReadsBrushesThatWereCopiedIn)
{
    Feature::Instance().Add("Hashing");
    ASSERT_TRUE(select_start_brush());
    const BrushName copied = {"Daubery Brushes", "Pencils", "From a Friend"};
    fs::create_directories(category_folder(copied.library, copied.category, BrushRoot::User));
    fs::copy_file(variant_file({"Daubery Brushes", "Pencils", "Soft"}, VariantFile::Definition, BrushRoot::Program),
                  variant_file(copied, VariantFile::Definition, BrushRoot::User));
    EXPECT_TRUE(select_brush_variant("Pencils", "From a Friend"));
}

TEST_F(BrushLibrary, RemembersTheLastBrushInEveryLanguage)
{
    fs::create_directories(category_folder("Daubery Brushes", "Pencils", BrushRoot::User));
    for (const char* const name : {"Weiß", "Κάρβουνο", "筆"}) {
        ASSERT_TRUE(write_category_data("Daubery Brushes", "Pencils", name));
        EXPECT_EQ(read_category_data("Daubery Brushes", "Pencils"), name);
    }
}

TEST_F(BrushLibrary, ShowsNamesInThePaintersLanguage)
{
    BrushVariant brush = PlainBrush();
    brush.substitution_table = 9871;
    brush.substitution_index = 2;
    write_variant_definition(
        brush, variant_file({"Daubery Brushes", "Pencils", "Soft"}, VariantFile::Definition, BrushRoot::Program));
    std::ofstream(contents.top / "names.xml")
        << R"(<strings><category key="Str#"><string key="9871_2" value="Weich"/></category></strings>)";
    ASSERT_TRUE(StringTable::Instance().LoadFile((contents.top / "names.xml").wstring(), false));
    ASSERT_TRUE(select_start_brush());
    ASSERT_TRUE(select_brush_variant("Pencils", "Soft"));
    EXPECT_EQ(current_brush_label(), "Weich");
    EXPECT_EQ(current_brush_variants().back().label, "Weich");
    ASSERT_TRUE(save_variant_as("My Own", false));
    EXPECT_EQ(current_brush_label(), "My Own");
}

TEST_F(BrushLibrary, TakesWhatScriptsBringIntoItsFoldersOnly)
{
    session_init();
    ASSERT_TRUE(select_start_brush());
    const std::string outside = contents.top / "outside", up = "../../../../../../outside";
    const std::string definition = Folders::Read(
        variant_file({"Daubery Brushes", "Pencils", "Soft"}, VariantFile::Definition, BrushRoot::Program));
    const std::set<fs::path> before = FilesOutsideOfTheBrushes();
    const BrushName names[] = {{outside, "Pens", "Nib"},
                               {up, "Pens", "Nib"},
                               {"New", outside, "Nib"},
                               {"New", up, "Nib"},
                               {"New", "Pens", outside},
                               {"New", "Pens", up},
                               {"..", "..", ".."},
                               {"..\\..\\outside", "Pens", "Nib"},
                               {"", "", ""},
                               {"Öl 筆.v1.2", "Кисти", "a:b*?<>|%s $(id)"},
                               {std::string(200, 'x'), std::string(200, 'y'), std::string(200, 'z')}};
    for (const BrushName& name : names) {
        const ScriptBody body = {{name.library, name.category, name.variant}, {definition.begin(), definition.end()}};
        const auto script = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        session_put_body(*script, {"variant_body", 164, 3}, body);
        session_finish(*script);
        play_script_now(session_reopen(*script), PlaybackMode::Script);
        EXPECT_EQ(FilesOutsideOfTheBrushes(), before) << name.library << ' ' << name.category << ' ' << name.variant;
    }
    for (const auto& entry : fs::recursive_directory_iterator(brushes_folder(BrushRoot::User)))
        EXPECT_FALSE(entry.path().filename().string().starts_with('.')) << entry.path();
    EXPECT_TRUE(select_library_category_variant({"Öl 筆.v1.2", "Кисти", "a:b*?<>|%s $(id)"}, false));
}

TEST_F(BrushLibrary, ShowsCapturedDabsWhateverIsInHand)
{
    const BrushName stamp = {"Daubery Brushes", "Pencils", "Stamp"};
    AddBrush(stamp.category, stamp.variant, 1);
    BrushVariant brush = PlainBrush();
    brush.dab_type = DabType::Captured;
    write_variant_definition(brush, variant_file(stamp, VariantFile::Definition, BrushRoot::Program));
    BrushImage bar = {16, 16, std::vector<uint32_t>(256)};
    std::fill_n(bar.pixels.begin(), 128, 0xFFFFFF);
    write_jpeg_file(variant_file(stamp, VariantFile::CapturedDab, BrushRoot::Program), bar);
    const auto preview = [&stamp] {
        const fs::path file = variant_preview(stamp, VariantFile::DabPreview);
        const std::string bytes = Folders::Read(file);
        fs::remove(file);
        return bytes;
    };
    ASSERT_TRUE(select_start_brush());
    ASSERT_TRUE(select_brush_variant("Pencils", "Stamp"));
    const std::string in_hand = preview();
    ASSERT_TRUE(select_brush_variant("Pencils", "Soft"));
    const std::string plain =
        Folders::Read(variant_preview({"Daubery Brushes", "Pencils", "Soft"}, VariantFile::DabPreview));
    EXPECT_NE(in_hand, plain);
    EXPECT_EQ(preview(), in_hand);
    EXPECT_EQ(current_variant().dab_type, DabType::Circular);
}

TEST_F(BrushLibrary, TellsScriptsOfValuesThatCameFromAList)
{
    session_init();
    ASSERT_TRUE(select_start_brush());
    ASSERT_TRUE(select_brush_variant("Pencils", "Soft"));
    BLTrackerBuddy tracker("", L"");
    current_variant().radius = 12.3f;
    current_variant().bleed = 0.3f;
    tracker.AddCurrent();
    ASSERT_TRUE(restore_default_variant());

    const auto recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    recorded->live = true;
    ASSERT_TRUE(tracker.Select(1));
    recorded->live = false;
    session_finish(*recorded);
    const BrushVariant chosen = current_variant();
    EXPECT_NEAR(chosen.radius, 12.3f, 0.001f);
    ASSERT_TRUE(restore_default_variant());
    play_script_now(session_reopen(*recorded), PlaybackMode::Script);
    EXPECT_FALSE(variant_differs(current_variant(), chosen));
}

TEST(BrushNames, StayInTheirFolder)
{
    EXPECT_EQ(library_folder_name("Oils.brushes"), "Oils Brushes");
    EXPECT_EQ(library_folder_name("Oils"), "Oils");
    EXPECT_EQ(library_folder_name("/home/ann"), "-home-ann");
    for (const char* name : {"../../x", "..", "", ".hidden"})
        EXPECT_EQ(library_folder_name(name), "") << name;
    EXPECT_EQ(brush_file_name("a/b\\c"), "a-b-c");
    for (const char* name : {"..", "", ".hidden", "c_Flat", "CategoryData"})
        EXPECT_EQ(brush_file_name(name), "") << name;
}

TEST_F(BrushLibrary, ShowsTheMediumThatIsInUse)
{
    AddBrush("Sketch_Pad", "Oil", 0.5f);
    ASSERT_TRUE(select_start_brush());
    auto& medium = get_current_sketch_pad_brush_source();
    medium.SetValue(int16_t(Medium::Oil));
    EXPECT_EQ(current_brush().variant, "Oil");
    EXPECT_FLOAT_EQ(current_variant().opacity, 0.5f);

    ASSERT_TRUE(select_brush_variant("Pencils", "Soft"));
    EXPECT_EQ(medium.GetValue(), int16_t(Medium::None));
    medium.SetValue(int16_t(Medium::Oil));
    EXPECT_EQ(current_brush().variant, "Oil");

    ASSERT_TRUE(select_brush_variant("Pencils", "Soft"));
    ASSERT_TRUE(select_brush_variant("Sketch_Pad", "Oil"));
    EXPECT_EQ(medium.GetValue(), int16_t(Medium::Oil));
}

// Libraries of others have no media, and no brushes that clone.
TEST_F(BrushLibrary, LendsItsBrushesWhileAnotherOneIsOpen)
{
    const std::string shipped = "Daubery Brushes";
    fs::copy(library_folder(shipped, BrushRoot::Program), library_folder("Own", BrushRoot::Program),
             fs::copy_options::recursive);
    AddBrush("Sketch_Pad", "Oil", 0.5f);
    AddBrush("Cloners", "Soft Cloner", 1);
    const BrushName own = {"Own", "Pencils", "Soft"};
    ASSERT_TRUE(select_start_brush());
    ASSERT_TRUE(select_library_category_variant(own, false));
    get_current_sketch_pad_brush_source().SetValue(int16_t(Medium::Oil));
    EXPECT_EQ(current_brush(), (BrushName{shipped, "Sketch_Pad", "Oil"}));

    ASSERT_TRUE(select_library_category_variant(own, false));
    new_tool(ToolKind::Cloner);
    EXPECT_EQ(current_brush(), (BrushName{shipped, "Cloners", "Soft Cloner"}));
    save_last_brush(Tools::painters_brush()); // the program may end now
    ASSERT_TRUE(select_start_brush());
    EXPECT_EQ(current_brush(), own);

    ASSERT_TRUE(select_library_category_variant({shipped, "Cloners", "Soft Cloner"}, false));
    new_tool(ToolKind::Brush);
    EXPECT_EQ(current_brush(), own);
    EXPECT_TRUE(select_library_category_variant({shipped, "Pencils", "Soft"}, false));
}

TEST_F(BrushLibrary, KeepsThePaintersBrushWhenTheProgramEndsDuringAScript)
{
    session_init();
    AddBrush("Oils", "Camel", 1);
    const BrushName own = {"Daubery Brushes", "Pencils", "Soft"}, recorded = {"Daubery Brushes", "Oils", "Camel"};
    ASSERT_TRUE(select_start_brush());
    const std::unique_ptr<ScriptSession> recording = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    recording->live = true;
    record_start_random();
    ASSERT_TRUE(select_library_category_variant(recorded, false));
    record_current_variant();
    recording->live = false;
    session_finish(*recording);
    ASSERT_TRUE(select_library_category_variant(own, false));
    ASSERT_TRUE(playback_start(session_reopen(*recording), PlaybackMode::Script));
    while (is_script_playing() && current_brush() != recorded)
        playback_idle_step();
    ASSERT_TRUE(is_script_playing());
    keep_settings_at_end();
    ASSERT_TRUE(select_start_brush());
    EXPECT_EQ(current_brush(), own);
}

TEST_F(BrushLibrary, EndsAStrokeWithTheBrushThatBeganIt)
{
    ASSERT_TRUE(select_start_brush());
    MemoryScreen screen{1024, 768};
    InitGraf(nullptr);
    set_current_document(nullptr);
    ASSERT_TRUE(open_document_window(document));
    screen.RunUntilIdle();
    screen.MoveMouse(500, 300);
    screen.PressButton(VK_LBUTTON);
    screen.MoveMouse(600, 350);
    screen.RunUntilIdle();
    ASSERT_TRUE(is_document_busy());
    ASSERT_TRUE(select_brush_variant("Pencils", "Soft"));
    EXPECT_FALSE(is_document_busy());
    EXPECT_EQ(document->history.undo.size(), 1u);
    screen.ReleaseButton(VK_LBUTTON);
    screen.RunUntilIdle();
    close_all_documents(false);
    document = nullptr;
}

TEST_F(BrushLibrary, ShowsNewBrushesInTheDrawer)
{
    struct Windows : LayoutWindows {
        void TestBody() override {}
    } windows;
    DataBinding::DataSource<int16_t> category("category", 0);
    ASSERT_TRUE(select_start_brush());
    const auto palette = windows.Load<Framework::Palette>(
        R"(<palette><brushlist data-source="category" tool-tip="brushes" width="200" height="200"/></palette>)");
    palette->Show();
    Framework::Object* const list = palette->FindDescendantByToolTip(L"brushes");
    ASSERT_TRUE(list);
    const auto count = [&] { return SendMessage(list->GetInnerWindow(), LB_GETCOUNT, 0, 0); };
    EXPECT_EQ(count(), 2);
    ASSERT_TRUE(save_variant_as("My Own", false));
    EXPECT_EQ(count(), 3);
}
