#include <gtest/gtest.h>

#include "tavolin/materials/mover_library.h"

#include "platform/toolbox/paths.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/materials/library_items.h"
#include "tavolin/scripts/script_library.h"
#include "tavolin/scripts/script_storage.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/materials/contents.h"

namespace
{

using Names = std::vector<std::string>;

class LibraryMover : public Contents
{
protected:
    void SetUp() override
    {
        Contents::SetUp();
        first = to_wide(top / "first");
        second = to_wide(top / "second");
    }

    void OpenLooks()
    {
        CreateResFileW(first);
        CreateResFileW(second);
        from = open_mover_library(LibraryKind::Looks, first);
        to = open_mover_library(LibraryKind::Looks, second);
    }

    static void AddLook(const std::wstring& path, int16_t id, const std::string& name, std::vector<uint8_t> pages)
    {
        const int16_t file = ResourceFileAlreadyOpenW(path);
        for (size_t i = 0; i < pages.size(); ++i) {
            auto page = int16_t(id + int16_t(i));
            write_resource_bytes(file, std::vector{pages[i]}, i ? 'BLKC' : 'BLKS', page, i ? "" : name, false);
        }
        int16_t picture = -1;
        write_resource_bytes(file, std::vector{pages[0]}, 'PIKT', picture, name, false);
    }

    static int Count(const std::wstring& path, OSType type)
    {
        return count_resources_in(ResourceFileAlreadyOpenW(path), type);
    }

    std::wstring first, second;
    std::unique_ptr<MoverLibrary> from, to;
};

} // namespace

TEST_F(LibraryMover, CopiesALookWithAllItsPages)
{
    OpenLooks();
    AddLook(first, 4, "Sunset", {1, 2, 3, 4});
    AddLook(second, 1, "Sunset", {8, 9});
    AddLook(second, 5, "Dawn", {7});
    ASSERT_TRUE(to->Copy(*from, "Sunset"));
    EXPECT_EQ(to->ItemNames().size(), 2u);
    EXPECT_EQ(Count(second, 'BLKC'), 3) << "those of the replaced look are gone";
    EXPECT_EQ(Count(second, 'PIKT'), 2);
    const int16_t file = ResourceFileAlreadyOpenW(second);
    EXPECT_EQ(read_resource_bytes(file, 'BLKS', 6), std::vector<uint8_t>{1}) << "behind all that stay";
    EXPECT_EQ(read_resource_bytes(file, 'BLKC', 9), std::vector<uint8_t>{4});

    ASSERT_TRUE(to->Delete("Sunset"));
    EXPECT_EQ(to->ItemNames(), Names{"Dawn"});
    EXPECT_EQ(Count(second, 'BLKC'), 0);
    EXPECT_EQ(Count(second, 'PIKT'), 1);
    EXPECT_FALSE(to->Copy(*from, "Missing"));
    EXPECT_TRUE(to->Rename("Dawn", "Dusk"));
    EXPECT_EQ(to->ItemNames(), Names{"Dusk"});
}

// The next change that can be written would take along what failed before.
TEST_F(LibraryMover, LosesNothingWhileTheDiskIsFull)
{
    const fs::path folder = top / "mine", away = top / "away"; // nothing can be written where there is no folder
    fs::create_directory(folder);
    second = to_wide(folder / "second");
    OpenLooks();
    AddLook(first, 4, "Sunset", {1, 2, 3, 4});
    AddLook(first, 9, "Noon", {5});
    AddLook(second, 1, "Sunset", {8, 9});
    AddLook(second, 5, "Dawn", {7});
    const Names all = to->ItemNames();
    fs::rename(folder, away);
    EXPECT_FALSE(to->Copy(*from, "Sunset"));
    EXPECT_FALSE(to->Copy(*from, "Noon"));
    EXPECT_FALSE(to->Delete("Dawn"));
    EXPECT_FALSE(to->Rename("Dawn", "Dusk"));
    EXPECT_EQ(to->ItemNames(), all);
    fs::rename(away, folder);
    ASSERT_TRUE(to->Copy(*from, "Noon"));
    EXPECT_EQ(read_resource_bytes(ResourceFileAlreadyOpenW(second), 'BLKC', 2), std::vector<uint8_t>{9});
    EXPECT_EQ(to->ItemNames(), (Names{"Sunset", "Dawn", "Noon"}));
}

TEST_F(LibraryMover, TellsItemsOfOneNameApart)
{
    OpenLooks();
    AddLook(first, 4, "Sunset", {1});
    AddLook(first, 8, "Sunset", {2});
    AddLook(first, 12, {}, {3});
    from.reset();
    from = open_mover_library(LibraryKind::Looks, first);
    ASSERT_EQ(from->ItemNames().size(), 3u);
    ASSERT_TRUE(from->Delete("Sunset 2") && from->Delete(from->ItemNames()[1]));
    EXPECT_EQ(read_resource_bytes(ResourceFileAlreadyOpenW(first), 'BLKS', 4), std::vector<uint8_t>{1});
}

TEST_F(LibraryMover, RefusesLibrariesOfOtherKinds)
{
    OpenLooks();
    EXPECT_NE(open_mover_library(LibraryKind::Weaves, first), nullptr) << "an empty file may become any";
    AddLook(first, 4, "Sunset", {1});
    EXPECT_EQ(open_mover_library(LibraryKind::Weaves, first), nullptr);
    EXPECT_EQ(from->ItemNames(), Names{"Sunset"}) << "still open";
}

TEST_F(LibraryMover, ClosesOnlyWhatItOpened)
{
    OpenLooks();
    {
        const std::unique_ptr<MoverLibrary> again = open_mover_library(LibraryKind::Looks, first);
        EXPECT_TRUE(again->SharesFile(*from));
        EXPECT_FALSE(again->SharesFile(*to));
    }
    EXPECT_NE(ResourceFileAlreadyOpenW(first), -1);
    from.reset();
    EXPECT_EQ(ResourceFileAlreadyOpenW(first), -1);
}

TEST_F(LibraryMover, CopiesScripts)
{
    from = open_mover_library(LibraryKind::Scripts, first);
    to = open_mover_library(LibraryKind::Scripts, second);
    const std::vector<uint8_t> script(100000, 7); // two pages
    for (const std::wstring& path : {first, second}) {
        const std::unique_ptr<ScriptStorage> written = ScriptLibrary::Open(path)->WriteNew("Trees");
        ASSERT_TRUE(written->Write(path == first ? script : std::vector<uint8_t>{1, 2}) && written->Finish());
    }
    ASSERT_TRUE(to->Copy(*from, "Trees"));
    EXPECT_EQ(to->ItemNames(), Names{"Trees"});
    const std::shared_ptr<ScriptLibrary> library = ScriptLibrary::Open(second);
    std::vector<uint8_t> copied(script.size());
    EXPECT_TRUE(library->Read(library->FindNamed("Trees"))->Read(copied));
    EXPECT_EQ(copied, script);
}

TEST_F(LibraryMover, TakesScriptsOutOfFilesOfOlderPrograms)
{
    first += L".SSK";
    CreateResFileW(first);
    const std::vector<uint8_t> script = {0, 77, 0, 0, 0, 0, 0, 10, 1, 2};
    int16_t id = 1;
    ASSERT_TRUE(write_resource_bytes(OpenResFileW(first, kChangeResources), script, 'RECS', id, "Trees", false));
    CloseResFile(CurResFile());
    from = open_mover_library(LibraryKind::Scripts, first);
    to = open_mover_library(LibraryKind::Scripts, second);
    ASSERT_TRUE(from && to);
    ASSERT_TRUE(to->Copy(*from, "Trees") && to->Rename("Trees", "Woods") && from->Copy(*to, "Woods"));
    EXPECT_EQ(from->ItemNames(), (Names{"Trees", "Woods"}));
    const std::shared_ptr<ScriptLibrary> library = ScriptLibrary::Open(second);
    std::vector<uint8_t> copied(script.size());
    EXPECT_TRUE(library->Read(library->FindNamed("Woods"))->Read(copied));
    EXPECT_EQ(copied, script);
}

// As those are that the program records by itself within one minute.
TEST_F(LibraryMover, TellsScriptsOfOneNameApart)
{
    from = open_mover_library(LibraryKind::Scripts, first);
    to = open_mover_library(LibraryKind::Scripts, second);
    const std::shared_ptr<ScriptLibrary> library = ScriptLibrary::Open(first);
    for (const uint8_t content : {1, 2}) {
        const std::unique_ptr<ScriptStorage> written = library->WriteNew("Noon");
        ASSERT_TRUE(written->Write(std::vector{content}) && written->Finish());
    }
    const MoverItem later = from->Items().back();
    ASSERT_TRUE(to->Copy(*from, later) && from->Delete(later));
    std::vector<uint8_t> left(1), copied(1);
    EXPECT_TRUE(library->Read(library->FindNamed("Noon"))->Read(left));
    EXPECT_TRUE(ScriptLibrary::Open(second)->Read(1)->Read(copied));
    EXPECT_EQ(left.front(), 1);
    EXPECT_EQ(copied.front(), 2);
}

TEST_F(LibraryMover, CopiesNozzlesWithTheirCells)
{
    AttrLibrary::Create(first, AttrLibrary::nozzle_type);
    AttrLibrary::Create(second, AttrLibrary::nozzle_type);
    const Owned<layer> picture(new_layer(60, 90, 0x123456));
    picture->bounds = {0, 0, 60, 90};
    const StructuredCloneParams cells = {
        .columns = 3, .width = 30, .height = 20, .rank_counts = {3, 2, 1}, .rank_dimensions = 2};
    ASSERT_TRUE(save_library_item(*AttrLibrary::Open(first), *picture, "Leaves", &cells));
    from = open_mover_library(LibraryKind::Nozzles, first);
    to = open_mover_library(LibraryKind::Nozzles, second);
    EXPECT_EQ(open_mover_library(LibraryKind::Patterns, first), nullptr);
    ASSERT_TRUE(to->Copy(*from, "Leaves") && to->Rename("Leaves", "Petals"));

    StructuredCloneParams copied;
    const Owned<cruiser> loaded(load_library_item(*AttrLibrary::Open(second), "Petals", {}, &copied));
    ASSERT_TRUE(loaded);
    EXPECT_EQ(copied.width, 30);
    EXPECT_EQ(copied.rank_counts[1], 2);
    EXPECT_EQ(copied.rank_dimensions, 2);
}
