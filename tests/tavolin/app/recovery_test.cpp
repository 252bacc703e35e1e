#include "scratch_folder.h"

#include "platform/settings/folders.h"
#include "tavolin/app/recovery/recovery.h"
#include "tavolin/app/recovery/recovery_folder.h"
#include "tavolin/base/content/features.h"
#include "tavolin/scripts/script_library.h"
#include "tavolin/scripts/script_session.h"
#include "tavolin/scripts/script_storage.h"
#include "tests/tavolin/views/document_window_fixture.h"

#include <fstream>

namespace fs = std::filesystem;

namespace
{

void write(const fs::path& file)
{
    std::ofstream(file) << "document";
}

std::vector<std::string> names_behind_time(const std::vector<fs::path>& files)
{
    constexpr size_t stamp = sizeof "2026-03-03 14-05 " - 1;
    std::vector<std::string> names;
    for (const fs::path& file : files)
        names.push_back(file.filename().string().substr(stamp));
    std::ranges::sort(names);
    return names;
}

struct Recovery : testing::Test {
    ScratchFolder scratch;
    const fs::path copies = scratch.path / "copies";
    const fs::path documents = scratch.path / "documents";
};

TEST_F(Recovery, FindsTheCopiesOfALostProgramUnderTheirNames)
{
    {
        const RecoveryFolder lost({copies});
        write(lost.Path() / copy_name(1, "Harbour.png"));
        write(lost.Path() / copy_name(2, "Harbour.png"));
        write(lost.Path() / copy_name(3, "a/b"));
    }
    const auto found = collect_lost_copies(copies, documents).moved;
    EXPECT_EQ(names_behind_time(found), (std::vector<std::string>{"Harbour.png 2.rif", "Harbour.png.rif", "a-b.rif"}));
    EXPECT_TRUE(fs::is_empty(copies));
}

TEST_F(Recovery, LeavesTheCopiesOfARunningProgram)
{
    RecoveryFolder running({copies});
    write(running.Path() / copy_name(1, "Harbour"));
    EXPECT_TRUE(collect_lost_copies(copies, documents).moved.empty());
    running.Remove();
    EXPECT_TRUE(fs::is_empty(copies));
}

TEST_F(Recovery, KeepsCopiesWhereItCan)
{
    write(scratch.path / "file");
    const fs::path no_place = scratch.path / "file" / "copies", other_copies = scratch.path / "other";
    RecoveryFolder folder({no_place, copies, fs::path(), other_copies});
    EXPECT_EQ(folder.Path().parent_path(), copies);
    EXPECT_TRUE(folder.MoveOn());
    EXPECT_EQ(folder.Path().parent_path(), other_copies);
    EXPECT_FALSE(folder.MoveOn());
    EXPECT_TRUE(folder.Path().empty());
    EXPECT_TRUE(folder.MoveOn());
    EXPECT_EQ(folder.Path().parent_path(), copies);
    folder.Remove();
    EXPECT_TRUE(fs::is_empty(copies) && fs::is_empty(other_copies));
}

TEST_F(Recovery, LeavesCopiesThatDocumentsDoNotTake)
{
    write(scratch.path / "file");
    fs::path copy;
    {
        const RecoveryFolder lost({copies});
        copy = lost.Path() / copy_name(1, "Harbour");
        write(copy);
    }
    for (const fs::path& no_place : {fs::path(), scratch.path / "file" / "documents"}) {
        const LostCopies found = collect_lost_copies(copies, no_place);
        EXPECT_TRUE(found.moved.empty());
        EXPECT_EQ(found.left, std::vector{copy});
    }
    EXPECT_EQ(collect_lost_copies(copies, documents).moved.size(), 1u);
}

TEST_F(Recovery, GivesEachHomeItsOwnCopies)
{
    const std::string usual = home_folder();
    const auto live_in = [](const fs::path& home) {
        fs::create_directories(home);
        setenv("HOME", home.c_str(), 1);
    };
    const auto names_here = [&] {
        return names_behind_time(collect_lost_copies(copies, documents, CopiesOf::this_home).moved);
    };
    for (const char* name : {"first", "second", "gone"}) {
        live_in(scratch.path / name);
        const RecoveryFolder lost({copies});
        write(lost.Path() / copy_name(1, name));
    }
    fs::remove(scratch.path / "gone");
    live_in(scratch.path / "second");
    EXPECT_EQ(names_here(), std::vector<std::string>{"second.rif"});
    setenv("HOME", home_of_account().c_str(), 1);
    EXPECT_EQ(names_here(), std::vector<std::string>{"gone.rif"});
    live_in(scratch.path / "first");
    EXPECT_EQ(names_here(), std::vector<std::string>{"first.rif"});
    EXPECT_TRUE(fs::is_empty(copies));
    setenv("HOME", usual.c_str(), 1);
}

TEST(RecoveryCopies, AreNamedLikeTheDocumentHoweverOftenItWasRescued)
{
    EXPECT_EQ(copy_name(1, "2026-03-03 14-05 2026-03-02 10-00 tree.rif"), "1 tree.rif");
    EXPECT_EQ(copy_name(1, "2026-03-03 14-05 "), "1 2026-03-03 14-05 .rif");
}

TEST(RecoveryCopies, CutLongNamesAtACharacter)
{
    std::string name = "x";
    while (name.size() < 400)
        name += "é";
    const std::string copy = copy_name(1, name).string();
    EXPECT_LE(copy.size(), 255u);
    EXPECT_EQ(copy.substr(copy.size() - 6), "é.rif");
}

struct CopiesWhilePainting : DocumentOnScreen {
    CopiesWhilePainting()
    {
        Feature::Instance().Add("DocumentsRecovery");
        register_documents_recovery();
    }
    ~CopiesWhilePainting() override { forget_recovery_copies(); }

    size_t CountCopies() const
    {
        size_t count = 0;
        for (const auto& file : fs::recursive_directory_iterator(scratch.path / "data"))
            count += file.path().extension() == ".rif";
        return count;
    }

    ScratchFolder scratch;
};

TEST_F(CopiesWhilePainting, AreMadeAfterAMinuteAlsoWithoutARest)
{
    constexpr int pause = 200, patience = 60000; // milliseconds
    Drag({100, 100}, {200, 200});
    ASSERT_TRUE(document->modified);
    for (int passed = 0; passed < patience; passed += pause) {
        screen.TypeKey(VK_SPACE);
        screen.RunUntilIdle();
        ASSERT_FALSE(write_recovery_copy()) << passed;
        screen.Advance(pause);
    }
    EXPECT_EQ(CountCopies(), 0u);
    EXPECT_TRUE(write_recovery_copy());
    EXPECT_EQ(CountCopies(), 1u);
}

TEST_F(CopiesWhilePainting, KeepWhatWasRecordedUntilThen)
{
    const std::shared_ptr<ScriptLibrary> before =
        std::exchange(current_script_library(), ScriptLibrary::Open((scratch.path / "Test.scripts").wstring()));
    const auto recording = session_create(ScriptStorageKind::Library, ScriptContent::Script);
    Drag({100, 100}, {200, 200});
    session_put_control_long(*recording, 1, 5);
    EXPECT_EQ(current_script_library()->Find(recording->storage->Id())->size, 0u);
    EXPECT_FALSE(write_recovery_copy()) << "right after a stroke";
    screen.Advance(300000);
    EXPECT_TRUE(write_recovery_copy());
    EXPECT_GT(current_script_library()->Find(recording->storage->Id())->size, 0u);
    session_discard(*recording);
    current_script_library() = before;
}

TEST_F(CopiesWhilePainting, OfALostProgramGoWhereTheTouchModeShowsPictures)
{
    const std::string usual = home_folder();
    setenv("HOME", scratch.path.c_str(), 1);
    {
        const RecoveryFolder lost({scratch.path / "data/tavolin/Recovery"});
        write(lost.Path() / copy_name(1, "Harbour"));
    }
    Feature::Instance().Add("Chromeless-Mode");
    open_recovered_documents();
    Feature::Instance().Remove("Chromeless-Mode");
    setenv("HOME", usual.c_str(), 1);
    EXPECT_TRUE(fs::exists(scratch.path / "Pictures"));
    EXPECT_FALSE(fs::exists(scratch.path / "Documents"));
}

} // namespace
