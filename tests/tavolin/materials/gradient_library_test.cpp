#include "tavolin/materials/gradient_library.h"

#include "platform/toolbox/paths.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/binding/open_library.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/materials/current_gradation.h"
#include "tavolin/materials/mover_library.h"
#include "tavolin/materials/resource_library.h"
#include "tavolin/selection/selection_shapes.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/materials/contents.h"
#include "tests/tavolin/scripts/script_texts.h"

namespace
{

class GradientLibrary : public Contents
{
protected:
    void SetUp() override
    {
        Contents::SetUp();
        session_init();
        CreateResFileW(to_wide(Shipped("Gradients.GRD")));
        open_last_gradient_library();
        document.reset(new_document(20, 4, L"", 0x00336699, false));
        set_current_document(document.get());
        make_rectangle_selection(document.get(), {0, 0, 4, 20}, SelectionMode::Replace);
        play_text("capture_gradation \"Sky\"");
        ASSERT_EQ(current_gradation_name(), "Sky");
    }
    void TearDown() override
    {
        set_current_gradation(before);
        document.reset();
        GetContentsManager().CloseAll();
        Contents::TearDown();
    }

    const Gradation before = current_gradation();
    Owned<canvas> document;
};

} // namespace

TEST_F(GradientLibrary, ScriptsBringAGradientAsItWasEdited)
{
    Gradation edited = current_gradation();
    edited.colours.front() = 0x112233;
    set_current_gradation(edited);
    const auto recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    recorded->live = true;
    record_current_gradation();
    recorded->live = false;

    ASSERT_TRUE(select_gradation_by_name("Sky"));
    EXPECT_EQ(current_gradation().colours.front(), 0x336699u);
    ASSERT_TRUE(play_script_now(session_reopen(*recorded), PlaybackMode::Script));
    EXPECT_EQ(current_gradation().colours.front(), 0x112233u);
    ASSERT_TRUE(select_gradation_by_name("Sky"));
    EXPECT_EQ(current_gradation().colours.front(), 0x336699u) << "the painter's own stays";
}

TEST_F(GradientLibrary, ScriptsThatCaptureLeaveWhatHasTheName)
{
    document.reset(new_document(20, 4, L"", 0x00112233, false));
    set_current_document(document.get());
    make_rectangle_selection(document.get(), {0, 0, 4, 20}, SelectionMode::Replace);
    for (int time = 0; time < 2; ++time) {
        play_text("capture_gradation \"Sky\"");
        EXPECT_EQ(current_gradation().colours.front(), 0x112233u);
    }
    EXPECT_EQ(gradient_names().size(), 2u);
    ASSERT_TRUE(select_gradation_by_name("Sky"));
    EXPECT_EQ(current_gradation().colours.front(), 0x336699u);
}

TEST_F(GradientLibrary, ItsItemsStayInTheDocumentsWhenTheShippedOneComesBack)
{
    auto* const library = const_cast<ResourceLibrary*>(ResourceLibrary::Find(LibraryKind::Gradients));
    CreateResFileW(to_wide(top / "other"));
    ASSERT_TRUE(library->Open(to_wide(top / "other")));
    GetContentsManager().CloseAll();
    ASSERT_TRUE(library->OpenLast()) << "the other one";
    for (int time = 0; time < 2; ++time) {
        ASSERT_TRUE(library->OpenDefault());
        EXPECT_TRUE(gradient_names().empty());
    }
    ASSERT_TRUE(library->Use(to_wide(top / "Документы" / "Gradients.GRD")));
    EXPECT_EQ(gradient_names(), std::vector<std::string>{"Sky"});
    library->OpenLast();
}

TEST_F(GradientLibrary, WhatIsInUseIsTakenUpWhenTheMoverReplacesIt)
{
    Gradation other = current_gradation();
    other.colours.front() = 0x112233;
    ASSERT_TRUE(ResourceLibrary::Find(LibraryKind::Gradients)->Write("Sky", write_gradation(other)));
    current_item_replaced(LibraryKind::Gradients, "Sky");
    EXPECT_EQ(current_gradation().colours.front(), 0x112233u);
}

TEST_F(GradientLibrary, KeepsOneThatFollowsTheCurrentColours)
{
    Gradation following;
    following.of_current_colours = true;
    following.colours = {0, 0};
    for (const char* name : {"Current Colors", "Mine"})
        ASSERT_TRUE(ResourceLibrary::Find(LibraryKind::Gradients)->Write(name, write_gradation(following)));
    const std::unique_ptr<MoverLibrary> library = current_mover_library(LibraryKind::Gradients);
    EXPECT_TRUE(library->Delete("Sky"));
    EXPECT_TRUE(library->Delete("Mine"));
    EXPECT_FALSE(library->Delete("Current Colors"));
    EXPECT_EQ(library->ItemNames(), std::vector<std::string>{"Current Colors"});
}

TEST_F(GradientLibrary, OfAScriptStaysOnceThePainterKeepsSomethingInIt)
{
    const std::wstring folder = GetContentsManager().GetFolderPath(FolderKind::User);
    CreateResFileW(folder + L"Dawn");
    auto* const library = const_cast<ResourceLibrary*>(ResourceLibrary::Find(LibraryKind::Gradients));
    ASSERT_TRUE(library->Use(folder + L"Dawn"));
    ASSERT_TRUE(library->OpenLast());
    EXPECT_EQ(library->Name(), "Gradients.GRD") << "nothing was kept";

    ASSERT_TRUE(library->Use(folder + L"Dawn"));
    ASSERT_TRUE(library->Write("Rose", write_gradation(current_gradation())));
    ASSERT_TRUE(library->OpenLast());
    EXPECT_EQ(library->ItemNames(), std::vector<std::string>{"Rose"});

    ASSERT_TRUE(library->Open(folder + L"Gradients.GRD"));
    ASSERT_TRUE(library->OpenLast());
    EXPECT_EQ(library->ItemNames(), std::vector<std::string>{"Sky"});
}

TEST_F(GradientLibrary, OfAWorkspaceGoesAlongWithACopyOfIt)
{
    const ContentsManager& contents = GetContentsManager();
    const std::wstring folder = contents.GetFolderPath(FolderKind::User);
    CreateResFileW(folder + L"Dawn");
    EXPECT_EQ(library_path_to_keep(folder + L"Dawn"), L"Dawn");
    const std::wstring elsewhere = to_wide(top / "Dawn");
    for (const std::wstring& kept :
         {std::wstring(L"Dawn"), contents.GetFolderPath(FolderKind::Workspaces) + L"Old/Dawn"})
        EXPECT_EQ(kept_library_path(kept), folder + L"Dawn");
    for (const std::wstring& other : {elsewhere, contents.GetFolderPath(FolderKind::Workspaces) + L"Old/Dusk"})
        EXPECT_EQ(kept_library_path(library_path_to_keep(other)), other);
}

TEST_F(GradientLibrary, InTheDocumentsMovesAlongToAHomeOfAnotherName)
{
    const std::string home = std::getenv("HOME") ? std::getenv("HOME") : "";
    setenv("HOME", (top / "ann").c_str(), 1);
    const std::wstring kept = to_wide(top / "anna/Documents/Dawn"), own = to_wide(top / "ann/Documents/Dawn");
    EXPECT_EQ(kept_library_path(kept), kept) << "it is nowhere";
    fs::create_directories(to_path(own));
    EXPECT_EQ(kept_library_path(kept), own);
    fs::create_directories(top / "anna");
    EXPECT_EQ(kept_library_path(kept), kept) << "of somebody else, who is there";
    setenv("HOME", home.c_str(), 1);
}

// As a painter does who copies a backup over it: the file stays the same, what is in it does not.
TEST_F(GradientLibrary, GoesOnWithWhatWasWrittenIntoItsFile)
{
    auto* const library = const_cast<ResourceLibrary*>(ResourceLibrary::Find(LibraryKind::Gradients));
    const fs::path file = to_path(library->Path());
    const std::string backup = Read(file);
    const std::vector<uint8_t> sky = library->Read("Sky");
    for (const char* const name : {"Dawn", "Dusk"})
        ASSERT_TRUE(library->Write(name, write_gradation(current_gradation())));
    Write(file, backup);
    ASSERT_TRUE(library->Write("Rose", write_gradation(current_gradation())));
    EXPECT_EQ(library->ItemNames(), (std::vector<std::string>{"Sky", "Rose"}));
    ASSERT_TRUE(library->OpenLast());
    EXPECT_EQ(library->Read("Sky"), sky);
}

TEST_F(GradientLibrary, ThatCannotBeReadAnyMoreIsNotWrittenEither)
{
    auto* const library = const_cast<ResourceLibrary*>(ResourceLibrary::Find(LibraryKind::Gradients));
    const fs::path file = to_path(library->Path());
    const std::string whole = Read(file);
    Write(file, whole.substr(0, 100));
    EXPECT_FALSE(library->Write("Rose", write_gradation(current_gradation())));
    EXPECT_FALSE(library->Write("Rose", write_gradation(current_gradation())));
    Write(file, whole);
    ASSERT_TRUE(library->Write("Rose", write_gradation(current_gradation())));
    EXPECT_EQ(library->ItemNames(), (std::vector<std::string>{"Sky", "Rose"}));
}
