#include "tests/tavolin/dialogs/dialog_fixture.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/materials/contents.h"
#include "tests/tavolin/scripts/script_texts.h"

#include "platform/toolbox/paths.h"
#include "riplib/picture_database.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/materials/current_gradation.h"
#include "tavolin/materials/current_pattern.h"
#include "tavolin/materials/fill_source.h"
#include "tavolin/materials/kept_materials.h"
#include "tavolin/materials/library_items.h"
#include "tavolin/materials/material_libraries.h"
#include "tavolin/materials/mover_library.h"
#include "tavolin/materials/pattern_capture.h"
#include "tavolin/painting/brush_engine_host.h"
#include "tavolin/selection/selection_shapes.h"

namespace
{

struct Patterns : Contents {
    void SetUp() override
    {
        Contents::SetUp();
        session_init();
        init_brush_engine(); // which repeats them
        fs::create_directories(Shipped("Patterns"));
        const std::wstring path = to_wide(Shipped("Patterns") / "Patterns.patterns");
        ASSERT_TRUE(AttrLibrary::Create(path, AttrLibrary::pattern_type));
        Owned<layer> tile(new_layer(100, 300, 0x00336699));
        tile->bounds = {0, 0, 100, 300};
        set_wrap_shift(*tile, WrapKind::ShiftedRows, 0x4000);
        ASSERT_TRUE(save_library_item(*AttrLibrary::Open(path), *tile, "Stone"));
        ASSERT_TRUE(use_default_material_library(MaterialKind::Patterns));
    }
    void TearDown() override
    {
        forget_pattern();
        close_material_libraries();
        set_fill_source(FillSource::Colour);
        Contents::TearDown();
    }
};

} // namespace

TEST_F(Patterns, BecomeTheCloneSourceAndKeepTheirShiftAtEverySize)
{
    EXPECT_FALSE(select_pattern_by_name("Wood"));
    ASSERT_TRUE(select_pattern_by_name("Stone"));
    EXPECT_EQ(clone_points().clone_source, get_current_pattern());
    EXPECT_EQ(fill_source(), FillSource::CloneSource);
    EXPECT_EQ(get_pattern_offset_fraction(), 0x4000);

    set_pattern_scale(0x20000);
    const picture& larger = *get_current_pattern();
    EXPECT_EQ(clone_points().clone_source, &larger);
    EXPECT_EQ(larger.width, 600);
    EXPECT_EQ(larger.wrap_shift, 150);
    EXPECT_EQ(larger.pixels->GetPixel(150, 450) & 0xFFFFFF, 0x336699u);
    set_pattern_type(WrapKind::ShiftedColumns);
    EXPECT_EQ(larger.wrap_shift, 50);
    set_pattern_type(WrapKind::Plain);
    EXPECT_EQ(get_pattern_offset_fraction(), 0);
}

// Whoever plays it may have another one in hand.
TEST_F(Patterns, AreToldWhenTheyBecomeTheCloneSourceAgain)
{
    ASSERT_TRUE(select_pattern_by_name("Stone"));
    set_pattern_scale(0x20000);
    forget_clone_source(get_current_pattern());
    const auto recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    {
        const RecordInto only(*recorded);
        clone_from_pattern();
    }
    session_finish(*recorded);
    forget_pattern();
    play_script_now(session_reopen(*recorded), PlaybackMode::Script);
    ASSERT_TRUE(get_current_pattern());
    EXPECT_EQ(clone_points().clone_source, get_current_pattern());
    EXPECT_EQ(get_current_pattern()->width, 600);
}

TEST_F(Patterns, AreCapturedFromTheSelection)
{
    const Owned<canvas> document(new_document(400, 600, "", 0x00FFFFFF, false));
    set_current_document(document.get());
    const ShownPixels view(*document);
    fill_picture_rect(document.get(), {100, 100, 140, 160}, 0x00FF0000, true, false);
    make_rectangle_selection(document.get(), {100, 100, 140, 220}, SelectionMode::Replace);
    play_text("capture_pattern wrap_around 1 half_drop_offset 0.5 name \"Flag\"");
    EXPECT_EQ(pattern_names(), (std::vector<std::string>{"Flag", "Stone"}));
    ASSERT_EQ(get_current_pattern_name(), "Flag");
    const picture& flag = *get_current_pattern();
    EXPECT_EQ(flag.width, 120);
    EXPECT_EQ(flag.height, 40);
    EXPECT_EQ(flag.wrap_shift, 60);
    EXPECT_EQ(flag.pixels->GetPixel(20, 30), 0x00FF0000u);
    EXPECT_EQ(flag.pixels->GetPixel(20, 90), 0x00FFFFFFu);

    play_text("toggle_pattern");
    EXPECT_EQ(clone_points().clone_source, document.get());
    EXPECT_TRUE(document->wrap_on);
    set_pattern_type(WrapKind::ShiftedRows);
    set_pattern_offset(0x8000);
    EXPECT_EQ(document->wrap_shift, 300) << "what is seen in the palette";
    EXPECT_EQ(get_current_pattern()->wrap_shift, 60) << "not what lies behind it";
    forget_clone_source(document.get());
}

// Else the cloth that is filled with it doesn't meet.
TEST_F(Patterns, AreCapturedWithAnOffsetOfWholePercents)
{
    constexpr int16_t columns = 6, slider = 7;
    const Owned<canvas> document(new_document(600, 100, "", 0x00FFFFFF, false));
    set_current_document(document.get());
    const ShownPixels view(*document);
    ShippedDialogs dialogs;
    dialogs.Answer({columns, slider}, VK_RETURN, 120);
    run_capture_pattern();
    ASSERT_EQ(get_current_pattern()->height, 600);
    EXPECT_GT(get_current_pattern()->wrap_shift, 0);
    EXPECT_EQ(get_current_pattern()->wrap_shift % 6, 0);
}

TEST_F(Patterns, AreShiftedByScriptsAsSoonAsTheyAreDefined)
{
    const Owned<canvas> document(new_document(400, 600, "", 0x00FFFFFF, false));
    set_current_document(document.get());
    const ShownPixels view(*document);
    play_text("define_pattern\npattern_options pattern_type 2 offset 0.500\n");
    EXPECT_EQ(document->wrap_kind, WrapKind::ShiftedColumns);
    EXPECT_EQ(document->wrap_shift, 200);
    play_text("pattern_options pattern_type 0 offset 0.500\n");
    EXPECT_EQ(document->wrap_shift, 0);
    forget_clone_source(document.get());
}

TEST_F(Patterns, LeaveOutWhatALayersMaskHides)
{
    const Owned<canvas> document(new_document(400, 600, "", 0x00FFFFFF, false));
    set_current_document(document.get());
    const ShownPixels view(*document);
    layer* const masked = new_layer_in_rect(document.get(), {100, 100, 140, 160}, {.with_undo = false});
    fill_picture_rect(masked, masked->Whole(), 0x00FF0000, true, false);
    ASSERT_TRUE(create_layer_mask_covering(masked, document->bounds, 255));
    const std::vector<uint8_t> hidden(130);
    for (int v = 0; v < 400; ++v)
        masked->layer_mask->database->pb_put_mask_packed(v, 0, int(hidden.size()), hidden.data());
    make_rectangle_selection(document.get(), {100, 100, 140, 160}, SelectionMode::Replace);
    play_text("capture_pattern wrap_around 0 half_drop_offset 0 name \"Half\"");
    const picture& half = *get_current_pattern();
    ASSERT_EQ(half.width, 60);
    EXPECT_EQ(half.pixels->GetPixel(20, 29) >> 24, 0xFFu);
    EXPECT_EQ(half.pixels->GetPixel(20, 30), 0x00FF0000u);
}

TEST_F(Patterns, OfOneNameInTwoLibrariesAreToldApart)
{
    Owned<layer> tile(new_layer(10, 10, 0x00112233));
    tile->bounds = {0, 0, 10, 10};
    ASSERT_TRUE(save_library_item(*material_libraries(MaterialKind::Patterns).user, *tile, "Stone"));
    ASSERT_TRUE(select_pattern_entry(own_material_item(MaterialKind::Patterns, "Stone")));
    const std::unique_ptr<MoverLibrary> mover = current_mover_library(LibraryKind::Patterns);
    const std::vector<MoverItem> items = mover->Items();
    ASSERT_EQ(items.size(), 2u);
    EXPECT_TRUE(mover->MayChange(items[0]));
    EXPECT_FALSE(mover->MayChange(items[1])) << "it came with the program";
    ASSERT_TRUE(mover->Delete(items[0]));
    current_library_changed(LibraryKind::Patterns, "Stone", {});
    EXPECT_EQ(get_current_pattern()->width, 300) << "the other one follows";
}

// A shipped pattern is checked out, painted on, and added under the name that is proposed.
TEST_F(Patterns, OfOneNamePlayAsTheyWereRecorded)
{
    const LibraryItemPlace own = own_material_item(MaterialKind::Patterns, "Stone");
    const auto recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    recorded->live = true;
    ASSERT_TRUE(select_pattern_by_name("Stone"));
    Owned<layer> tile(new_layer(10, 10, 0x00112233));
    tile->bounds = {0, 0, 10, 10};
    ASSERT_TRUE(save_library_item(*own.library, *tile, "Stone"));
    ASSERT_TRUE(select_pattern_entry(own));
    recorded->live = false;

    ASSERT_TRUE(select_pattern_by_name("Stone"));
    ASSERT_TRUE(play_script_now(session_reopen(*recorded), PlaybackMode::Script));
    EXPECT_EQ(get_current_pattern()->width, 10);
    delete_item_by_name(*own.library, "Stone"); // as on another computer
    ASSERT_TRUE(select_pattern_by_name("Stone"));
    ASSERT_TRUE(play_script_now(session_reopen(*recorded), PlaybackMode::Script));
    EXPECT_EQ(get_current_pattern()->width, 10);
}

TEST_F(Patterns, OfThePaintersOwnGoAlongWithScripts)
{
    AttrLibrary& own = *material_libraries(MaterialKind::Patterns).user;
    Owned<layer> tile(new_layer(10, 20, 0x00112233));
    tile->bounds = {0, 0, 10, 20};
    set_wrap_shift(*tile, WrapKind::ShiftedRows, 0x8000);
    ASSERT_TRUE(save_library_item(own, *tile, "Brick"));
    const auto recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    recorded->live = true;
    ASSERT_TRUE(select_pattern_by_name("Stone") && select_pattern_by_name("Brick") && select_pattern_by_name("Stone") &&
                select_pattern_by_name("Brick"));
    recorded->live = false;
    const std::string text = text_of(*session_reopen(*recorded));
    const size_t body = text.find("\"Brick\" size ");
    EXPECT_NE(body, text.npos);
    EXPECT_EQ(text.find("\"Brick\" size ", body + 1), text.npos) << "once";
    EXPECT_NE(text.find("\"Stone\" size 0"), text.npos) << "it ships";

    const auto play = [&recorded] {
        ASSERT_TRUE(select_pattern_by_name("Stone"));
        ASSERT_TRUE(play_script_now(session_reopen(*recorded), PlaybackMode::Script));
        EXPECT_EQ(get_current_pattern()->wrap_shift, 10);
        EXPECT_EQ(get_current_pattern()->pixels->GetPixel(5, 5) & 0xFFFFFF, 0x112233u);
    };
    delete_item_by_name(own, "Brick");
    play();
    EXPECT_EQ(get_current_pattern_name(), "Brick");

    fill_picture_rect(tile.get(), tile->Whole(), 0x00445566, true, false); // another painter's
    ASSERT_TRUE(save_library_item(own, *tile, "Brick"));
    play();
    play();
    EXPECT_EQ(pattern_names().size(), 3u) << "the script's beside it, once";
}

TEST_F(Patterns, OfALibraryThatAScriptNamesLeaveThePaintersOpen)
{
    const std::wstring trees = GetContentsManager().GetFolderPath(FolderKind::User) +
                               ContentsManager::GetContentName(ContentName::PatternFolder) + L"/Trees.patterns";
    ASSERT_TRUE(AttrLibrary::Create(trees, AttrLibrary::pattern_type));
    Owned<layer> tile(new_layer(10, 20, 0x00112233));
    tile->bounds = {0, 0, 10, 20};
    ASSERT_TRUE(save_library_item(*AttrLibrary::Open(trees), *tile, "Oak"));
    ASSERT_TRUE(save_library_item(*AttrLibrary::Open(trees), *tile, "Stone"));
    const std::shared_ptr<AttrLibrary> own = material_libraries(MaterialKind::Patterns).user;
    ASSERT_TRUE(save_library_item(*own, *tile, "Brick"));

    play_text("pattern_change \"Trees.patterns\" \"Oak\"");
    EXPECT_EQ(get_current_pattern_name(), "Oak");
    play_text("pattern_change \"Trees.patterns\" \"Stone\"");
    EXPECT_EQ(get_current_pattern()->width, 20) << "the shipped one has 300";
    EXPECT_EQ(library_in_scripts(MaterialKind::Patterns, current_pattern_place()), "Trees.patterns");
    EXPECT_EQ(material_libraries(MaterialKind::Patterns).user, own) << "which takes what is added";
    play_text("pattern_change \"Patterns.patterns\" \"Brick\"");
    EXPECT_EQ(current_pattern_place().library, own);
    EXPECT_EQ(pattern_names(), (std::vector<std::string>{"Brick", "Stone"}));
}

TEST_F(Patterns, StayInThePaintersLibraryWhateverOthersLieBesideIt)
{
    Owned<layer> tile(new_layer(10, 10, 0x00112233));
    tile->bounds = {0, 0, 10, 10};
    const std::wstring own = material_libraries(MaterialKind::Patterns).user->GetPath();
    ASSERT_TRUE(save_library_item(*AttrLibrary::Open(own), *tile, "Brick"));
    ASSERT_TRUE(
        AttrLibrary::Create(to_wide(to_path(own).parent_path() / "Apples.patterns"), AttrLibrary::pattern_type));
    ASSERT_TRUE(use_default_material_library(MaterialKind::Patterns));
    EXPECT_EQ(pattern_names(), (std::vector<std::string>{"Brick", "Stone"}));
}

TEST_F(Patterns, ArePouredAgainOnceThePhotographIsClosed)
{
    ASSERT_TRUE(select_pattern_by_name("Stone"));
    Owned<canvas> photograph(new_document(40, 60, "", 0x00FFFFFF, false));
    clone_points().clone_source = photograph.get();
    photograph.reset();
    ASSERT_EQ(clone_points().clone_source, nullptr);
    EXPECT_TRUE(FillPaint::Prepare(FillSource::CloneSource, {}));
    EXPECT_EQ(clone_points().clone_source, get_current_pattern());
}

TEST_F(Patterns, LeaveTheClonedPhotographWhenTheyAreDeleted)
{
    Owned<layer> tile(new_layer(10, 10, 0x00112233));
    tile->bounds = {0, 0, 10, 10};
    const LibraryItemPlace own = own_material_item(MaterialKind::Patterns, "Brick");
    ASSERT_TRUE(save_library_item(*own.library, *tile, "Brick"));
    ASSERT_TRUE(select_pattern_entry(own));
    const Owned<canvas> photograph(new_document(40, 60, "", 0x00FFFFFF, false));
    clone_points().clone_source = photograph.get();
    ASSERT_TRUE(delete_item_by_name(*own.library, "Brick"));
    current_library_changed(LibraryKind::Patterns, "Brick", {});
    EXPECT_EQ(get_current_pattern_name(), "Stone");
    EXPECT_EQ(clone_points().clone_source, photograph.get());
}

TEST_F(Patterns, ThatWereOnlyTriedLeaveTheClonedPhotograph)
{
    ASSERT_TRUE(select_pattern_by_name("Stone"));
    set_pattern_scale(0x8000);
    const Owned<canvas> photograph(new_document(40, 60, "", 0x00FFFFFF, false));
    clone_points().clone_source = photograph.get();
    set_clone_type(uint8_t(CloneType::NormalClone1), true, true);
    add_clone_point({20, 10});
    set_next_clone_destination({20, 3});
    ASSERT_EQ(clone_points().offset_h, 7);
    set_fill_source(FillSource::Colour);
    const Gradation gradation = current_gradation();

    const FillMaterials before;
    ASSERT_TRUE(select_pattern_by_name("Stone"));
    Gradation tried;
    tried.colours = {0, 0xFF0000};
    set_current_gradation(tried);
    before.BringBack();
    EXPECT_EQ(clone_points().clone_source, photograph.get());
    EXPECT_EQ(clone_points().offset_h, 7);
    set_clone_type(0, true, true);
    EXPECT_EQ(get_current_pattern()->width, 150);
    EXPECT_EQ(current_gradation(), gradation);
    EXPECT_EQ(fill_source(), FillSource::Colour);
}
