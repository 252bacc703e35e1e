#include <gtest/gtest.h>

#include "platform/toolbox/paths.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/binding/string_preference.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/pictures/native_picture.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/colour/colour_set.h"
#include "tavolin/commands/workspace_menu.h"
#include "tavolin/effects/surface/applied_textures.h"
#include "tavolin/engine/paper_grain.h"
#include "tavolin/materials/document_paper.h"
#include "tavolin/materials/mover_library.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/materials/paper_settings.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/materials/contents.h"

namespace
{

PaperTexture even_paper(uint8_t grey)
{
    return {8, 8, false, std::vector<uint8_t>(64, grey)};
}

// A shipped library with two papers.
class PaperLibrary : public Contents
{
protected:
    void SetUp() override
    {
        Contents::SetUp();
        CreateResFileW(to_wide(Shipped("Papers.papers")));
        ASSERT_TRUE(open_last_paper_library());
        ASSERT_TRUE(add_paper_to_library(even_paper(100), "Smooth", false));
        ASSERT_TRUE(add_paper_to_library(even_paper(200), "Rough", false));
    }
    void TearDown() override
    {
        forget_grain_states();
        get_current_paper() = {};
        GetContentsManager().CloseAll();
        Contents::TearDown();
    }

    static uint8_t Grain()
    {
        uint32_t grain = 0;
        get_grain_run_words(0, 0, 1, &grain);
        return uint8_t(grain);
    }
};

} // namespace

TEST_F(PaperLibrary, ADocumentBringsItsPaperBack)
{
    const Owned<canvas> first(new canvas), second(new canvas), foreign(new canvas);
    ASSERT_TRUE(select_paper("Smooth"));
    use_paper_of(*first);
    ASSERT_TRUE(select_paper("Rough"));
    use_paper_of(*second);
    use_paper_of(*first);
    EXPECT_EQ(get_current_paper().name, "Smooth");

    ASSERT_TRUE(select_paper(even_paper(50))) << "one that the library does not have";
    use_paper_of(*foreign);
    use_paper_of(*second);
    EXPECT_EQ(Grain(), 200);
    use_paper_of(*foreign);
    set_paper_brightness(0x9000);
    ASSERT_TRUE(reload_paper());
    EXPECT_EQ(Grain(), 66);
}

TEST_F(PaperLibrary, BringsEachPaperBackAsItWasSet)
{
    ASSERT_TRUE(select_paper("Smooth"));
    set_paper_brightness(0x9000);
    ASSERT_TRUE(reload_paper());
    EXPECT_EQ(Grain(), 116);
    ASSERT_TRUE(select_paper("Rough"));
    EXPECT_EQ(Grain(), 200);

    save_grain_states();
    forget_grain_states();
    ASSERT_TRUE(select_paper("Smooth"));
    EXPECT_EQ(Grain(), 116);
}

TEST_F(PaperLibrary, GoesOnWithTheLastPaper)
{
    ASSERT_TRUE(select_paper("Rough"));
    get_current_paper() = {};
    ASSERT_TRUE(select_start_paper());
    EXPECT_EQ(get_current_paper().name, "Rough");
    DataBinding::string_preference("current_paper").Set(L"Gone");
    ASSERT_TRUE(select_start_paper()) << "any other one";
    DataBinding::release_string_preferences();
}

TEST_F(PaperLibrary, StaysInTheDocumentsWhenAnotherOneTakesItsPlace)
{
    using Names = std::vector<std::string>;
    DataBinding::release_string_preferences();
    const fs::path other = top / "Other.papers", kept = top / "Документы" / "Papers.papers";
    fs::copy_file(to_path(GetContentsManager().GetFolderPath(FolderKind::User)) / "Papers.papers", other);
    ASSERT_TRUE(add_paper_to_library(even_paper(50), "Mine", false));
    CreateResFileW(to_wide(top / "alerts"));
    int16_t question = 1545; // whether another library may take the place
    ASSERT_TRUE(put_resource_bytes(OpenResFileW(to_wide(top / "alerts"), kChangeResources), std::vector<uint8_t>(20),
                                   'ALRT', question, {}, false));
    ASSERT_TRUE(select_paper("Smooth"));
    set_paper_brightness(0x9000);
    for (int time = 0; time < 2; ++time) {
        ASSERT_TRUE(open_paper_library(to_wide(other)));
        EXPECT_EQ(paper_names(), (Names{"Smooth", "Rough"}));
        EXPECT_EQ(Grain(), 100) << "the other library's Smooth, as it was set there";
        GetContentsManager().CloseAll();
        ASSERT_TRUE(open_last_paper_library());
        EXPECT_EQ(get_paper_library_name(), "Other.papers") << "also at the next start";
    }
    ASSERT_TRUE(open_paper_library(to_wide(kept)));
    EXPECT_EQ(paper_names(), (Names{"Smooth", "Rough", "Mine"}));
    CloseResFile(ResourceFileAlreadyOpenW(to_wide(top / "alerts")));
    DataBinding::release_string_preferences();
}

TEST_F(PaperLibrary, StaysInTheDocumentsWhenItCameWithAnImportedWorkspace)
{
    DataBinding::release_string_preferences();
    CreateResFileW(to_wide(top / "alerts"));
    const int16_t alerts = OpenResFileW(to_wide(top / "alerts"), kChangeResources);
    int16_t question = 1545; // whether another library may take the place
    ASSERT_TRUE(put_resource_bytes(alerts, std::vector<uint8_t>(20), 'ALRT', question, {}, false));
    for (const char* const name : {"Mine", "Other"}) {
        const std::wstring path = to_wide(top / (std::string(name) + ".papers"));
        CreateResFileW(path);
        const int16_t file = OpenResFileW(path, kChangeResources);
        int16_t id = -1;
        ASSERT_TRUE(write_resource_bytes(file, write_paper_texture(even_paper(50)), 'QWPG', id, name, false));
        CloseResFile(file);
    }
    ASSERT_TRUE(open_paper_library(to_wide(top / "Mine.papers")));
    color_set().modified = false;
    mark_imported_materials();
    EXPECT_TRUE(color_set().modified) << "none are shipped here";
    ASSERT_TRUE(open_paper_library(to_wide(top / "Other.papers")));
    EXPECT_TRUE(fs::exists(top / "Документы" / "Mine.papers"));
    color_set().modified = false;
    CloseResFile(alerts);
    DataBinding::release_string_preferences();
}

TEST_F(PaperLibrary, HidesNoColouredPaperBehindAGreyOne)
{
    int16_t id = 1;
    ASSERT_TRUE(write_resource_bytes(paper_library_refnum(), write_paper_texture(in_colour(even_paper(100))), 'QWFP',
                                     id, "Red", false));
    const fs::path other = top / "Other.papers";
    fs::copy_file(to_path(GetContentsManager().GetFolderPath(FolderKind::User)) / "Papers.papers", other);
    for (const char* const grey : {"Smooth", "Rough"})
        ASSERT_TRUE(current_mover_library(LibraryKind::Papers)->Delete({grey}));
    EXPECT_FALSE(current_mover_library(LibraryKind::Papers)
                     ->Copy(*open_mover_library(LibraryKind::Papers, to_wide(other)), {"Smooth"}));
    ASSERT_TRUE(add_paper_to_library(even_paper(50), "Mine", false));
    EXPECT_EQ(paper_names(), (std::vector<std::string>{"Red", "Mine"}));
}

TEST_F(PaperLibrary, KeepsItsPapersWhenAnotherOneIsNone)
{
    const fs::path other = top / "Other.papers";
    Write(other, "no papers");
    EXPECT_FALSE(open_paper_library(to_wide(other)));
    EXPECT_FALSE(open_paper_library(to_wide(top / "missing")));
    EXPECT_EQ(paper_names(), (std::vector<std::string>{"Smooth", "Rough"}));
}

TEST_F(PaperLibrary, ScriptsBringPapersAlongThatDidNotShip)
{
    session_init();
    for (const bool is_listed : {true, false}) {
        const auto session = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        session->live = true;
        ASSERT_TRUE(is_listed ? select_paper("Rough") : select_paper(even_paper(50)));
        session->live = false;
        select_paper("Smooth");
        current_mover_library(LibraryKind::Papers)->Delete("Rough");
        ASSERT_TRUE(play_script_now(session_reopen(*session), PlaybackMode::Script));
        EXPECT_EQ(Grain(), is_listed ? 200 : 50);
    }
    EXPECT_EQ(paper_names().size(), 2u) << "Smooth, and that of a document";
}

TEST_F(PaperLibrary, ScriptsBringTheirPaperWhereAnotherHasItsName)
{
    session_init();
    const auto recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    recorded->live = true;
    ASSERT_TRUE(select_paper("Rough"));
    recorded->live = false;
    ASSERT_TRUE(add_paper_to_library(even_paper(50), "Rough", true));
    ASSERT_TRUE(select_paper("Smooth"));
    for (int time = 0; time < 2; ++time) {
        ASSERT_TRUE(play_script_now(session_reopen(*recorded), PlaybackMode::Script));
        EXPECT_EQ(Grain(), 200);
    }
    EXPECT_EQ(paper_names().size(), 3u) << "brought once";
    ASSERT_TRUE(select_paper("Rough"));
    EXPECT_EQ(Grain(), 50) << "the library's own stays";
}

TEST_F(PaperLibrary, ScriptsTellHowThePaperWasSetLongBefore)
{
    session_init();
    ASSERT_TRUE(select_paper("Smooth"));
    set_paper_brightness(0x9000);
    ASSERT_TRUE(select_paper("Rough"));
    const auto recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    recorded->live = true;
    ASSERT_TRUE(select_paper("Smooth"));
    recorded->live = false;
    ASSERT_TRUE(select_paper("Rough"));
    forget_grain_states(); // as somebody else has none
    ASSERT_TRUE(play_script_now(session_reopen(*recorded), PlaybackMode::Script));
    EXPECT_EQ(Grain(), 116);
}

// While something is recorded, another paper takes the name; and whoever plays it replaced a shipped one.
TEST_F(PaperLibrary, ScriptsTellPapersOfOneNameApart)
{
    session_init();
    fs::copy_file(to_path(GetContentsManager().GetFolderPath(FolderKind::User)) / "Papers.papers",
                  Shipped("Papers.papers"), fs::copy_options::overwrite_existing);
    const auto record = [](ScriptSession& session) {
        session.live = true;
        EXPECT_TRUE(select_paper("Smooth") && select_paper("Rough"));
        session.live = false;
    };
    const auto first = session_create(ScriptStorageKind::Memory, ScriptContent::Script),
               second = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    record(*first);
    record(*second);
    ASSERT_TRUE(add_paper_to_library(even_paper(50), "Rough", true));
    record(*second);
    ASSERT_TRUE(add_paper_to_library(even_paper(60), "Rough", true));

    ASSERT_TRUE(play_script_now(session_reopen(*first), PlaybackMode::Script));
    EXPECT_EQ(Grain(), 200);
    static std::vector<uint8_t> grains; // listeners stay
    listen_to_papers([] { grains.push_back(Grain()); });
    ASSERT_TRUE(play_script_now(session_reopen(*second), PlaybackMode::Script));
    const auto shipped = std::ranges::find(grains, 200), own = std::ranges::find(grains, 50);
    EXPECT_TRUE(shipped < own && own != grains.end());
    EXPECT_EQ(Grain(), 50);
    EXPECT_EQ(load_paper_texture("Rough"), even_paper(60)) << "the library's own stays";
}

TEST_F(PaperLibrary, GoesOnWithAPaperUnderItsNewNameAlsoAtTheNextStart)
{
    const auto rename = [](const char* before, const char* now) {
        ASSERT_TRUE(current_mover_library(LibraryKind::Papers)->Rename(before, now));
        current_library_changed(LibraryKind::Papers, before, now);
    };
    ASSERT_TRUE(select_paper("Rough"));
    set_paper_scale(0x20000);
    rename("Rough", "Coarse");
    EXPECT_EQ(get_current_paper().name, "Coarse");
    ASSERT_TRUE(select_paper("Smooth") && select_paper("Coarse"));
    EXPECT_EQ(get_current_paper().scale, 0x20000);
    rename("Smooth", "Even");
    get_current_paper().name.clear();
    ASSERT_TRUE(select_start_paper());
    EXPECT_EQ(get_current_paper().name, "Coarse") << "not the first";
}

TEST_F(PaperLibrary, ShowsPapersAsTextures)
{
    ASSERT_TRUE(select_paper("Rough"));
    std::vector<NativePicturePromise> papers = get_applied_texture_previews().All();
    ASSERT_EQ(papers.size(), 2u);
    EXPECT_EQ(papers[0].GetDisplayName(), L"Smooth");
    const NativePicture* const picture = papers[0].Get();
    ASSERT_TRUE(picture);
    EXPECT_EQ(picture->Width(), 256);
    EXPECT_EQ(get_current_paper().name, "Rough");
}
