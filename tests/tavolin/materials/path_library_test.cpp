#include "tavolin/materials/path_library.h"

#include "platform/toolbox/paths.h"
#include "platform/toolbox/resources.h"
#include "riplib/picture_database.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/document/selection.h"
#include "tavolin/materials/path_library_script.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/selection/feathering.h"
#include "tavolin/selection/selection_commands.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/shapes/frisket_block.h"
#include "tavolin/undo/undo_commands.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/materials/contents.h"
#include "tests/tavolin/scripts/script_texts.h"

namespace
{

constexpr Fixed one = 0x10000;

class PathLibrary : public Contents
{
protected:
    void SetUp() override
    {
        Contents::SetUp();
        session_init();
        CreateResFileW(to_wide(Shipped("Paths.selections")));
        ASSERT_TRUE(open_last_path_library());
        frisket_list triangle;
        auto* const path = new frisket;
        path->points = {{0, 0}, {100 * one, 0}, {0, 100 * one}, {0, 0}};
        list_append(&triangle, path);
        ASSERT_TRUE(add_library_path("Corner", build_frisket_block(triangle, 0)));
        document.reset(new_document(300, 400, L"", 0x00FFFFFF, false));
        set_current_document(document.get());
    }
    void TearDown() override
    {
        document.reset();
        GetContentsManager().CloseAll();
        Contents::TearDown();
    }

    bool IsSelected(int16_t h, int16_t v) const { return point_in_selection(document.get(), {v, h}); }

    Owned<canvas> document;
};

TEST_F(PathLibrary, PathsBecomeTheSelection)
{
    make_rectangle_selection(document.get(), {200, 300, 250, 350}, SelectionMode::Replace);
    EXPECT_FALSE(place_library_path(document.get(), "Missing", {0, 0}));
    EXPECT_TRUE(IsSelected(310, 210));
    ASSERT_TRUE(place_library_path(document.get(), "Corner", {50 * one, 20 * one}));
    EXPECT_TRUE(IsSelected(55, 25) && IsSelected(140, 22));
    EXPECT_FALSE(IsSelected(310, 210) || IsSelected(140, 100) || IsSelected(45, 25));
    undo_last(false);
    EXPECT_TRUE(IsSelected(310, 210));
}

TEST_F(PathLibrary, PathsGrowInScriptsThatArePlayedLarger)
{
    make_rectangle_selection(document.get(), document->Whole(), SelectionMode::Replace);
    play_text("playback_reference_rectangle top 0 left 0 bottom 150 right 200\nplace_path \"Corner\" x 10 y 20");
    EXPECT_TRUE(IsSelected(25, 45) && IsSelected(200, 45) && IsSelected(25, 220));
    EXPECT_FALSE(IsSelected(15, 45) || IsSelected(25, 35) || IsSelected(225, 45));
}

TEST_F(PathLibrary, KeepsOnePathOfEachNameAcrossStarts)
{
    ASSERT_TRUE(add_library_path("Corner", library_path_record("Corner")));
    ASSERT_TRUE(add_library_path("Other", library_path_record("Corner")));
    GetContentsManager().CloseAll();
    ASSERT_TRUE(open_last_path_library());
    EXPECT_EQ(library_path_names(), (std::vector<std::string>{"Corner", "Other"}));
    frisket_list paths;
    EXPECT_TRUE(load_library_path("Other", paths));
}

TEST_F(PathLibrary, OlderPathsAreBarePoints)
{
    const std::vector<uint32_t> points = {0, 0, 100 * one, 0, 100 * one, 100 * one, 0, 0};
    ASSERT_TRUE(add_library_path("Old", points));
    ASSERT_TRUE(place_library_path(document.get(), "Old", {0, 0}));
    EXPECT_TRUE(IsSelected(80, 20));
    EXPECT_FALSE(IsSelected(20, 80));
    ASSERT_TRUE(add_library_path("Damaged", {1, 2, 3}));
    EXPECT_FALSE(place_library_path(document.get(), "Damaged", {0, 0}));
    EXPECT_TRUE(IsSelected(80, 20));
}

TEST_F(PathLibrary, KeepsSelectionsWithoutPaths)
{
    const auto keep = [this](const char* name) {
        frisket_list paths;
        collect_paths_to_keep(*document, paths);
        return !list_is_empty(&paths) && add_library_path(name, build_frisket_block(paths, frisket_flag::picked));
    };
    EXPECT_FALSE(keep("Nothing"));
    select_all();
    EXPECT_TRUE(keep("All"));
    const auto frame = [](int row, int column, int count, uint8_t* coverage) {
        for (int i = 0; i < count; i++)
            coverage[i] = row >= 40 && row < 60 && column + i >= 40 && column + i < 60 ? 0 : 0xFF;
    };
    ASSERT_TRUE(select_covered(document.get(), {20, 20, 80, 80}, frame, SelectionMode::Replace));
    ASSERT_TRUE(keep("Frame"));

    ASSERT_TRUE(place_library_path(document.get(), "All", {0, 0}));
    EXPECT_TRUE(IsSelected(2, 2) && IsSelected(297, 397));
    ASSERT_TRUE(place_library_path(document.get(), "Frame", {100 * one, 0}));
    EXPECT_TRUE(IsSelected(130, 30) && IsSelected(170, 70));
    EXPECT_FALSE(IsSelected(150, 50) || IsSelected(30, 30) || IsSelected(190, 50));
}

TEST_F(PathLibrary, KeepsSoftSelectionsSoft)
{
    make_rectangle_selection(document.get(), {100, 100, 200, 200}, SelectionMode::Replace);
    feather_selection(document.get(), 20 * one);
    frisket_list paths;
    collect_paths_to_keep(*document, paths);
    ASSERT_TRUE(add_library_path("Soft", build_frisket_block(paths, frisket_flag::picked)));
    ASSERT_TRUE(place_library_path(document.get(), "Soft", {0, 0}));
    EXPECT_NEAR(document->pixels->GetPixel(150, 90) >> 24, 210, 20);
}

TEST_F(PathLibrary, ScriptsBringTheirPathsAlong)
{
    const auto recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    recorded->live = true;
    ASSERT_TRUE(place_library_path(document.get(), "Corner", {50 * one, 20 * one}));
    recorded->live = false;
    select_nothing(document.get());

    CreateResFileW(GetContentsManager().GetFolderPath(FolderKind::User) + L"Empty.selections");
    ASSERT_TRUE(use_path_library("Empty.selections"));
    EXPECT_TRUE(library_path_names().empty());
    const auto session = session_reopen(*recorded);
    ScriptRecordHeader header;
    while (session_get_header(*session, header) == ScriptRead::Done)
        EXPECT_TRUE(script_opcode(header.opcode)
                        .proc({.mode = ScriptMode::PlayBack, .session = session.get(), .header = header}));
    EXPECT_TRUE(IsSelected(55, 25));
    EXPECT_FALSE(IsSelected(45, 25));
    ASSERT_TRUE(open_last_path_library()); // the shipped one again
}

} // namespace
