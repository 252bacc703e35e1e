#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/files/dialog_locations.h"
#include "tavolin/base/files/file_paths.h"
#include "tavolin/base/files/string_map.h"
#include "tavolin/io/recent_documents.h"
#include "tests/tavolin/app/scratch_folder.h"

#include <gtest/gtest.h>

using Policy = DataBinding::ConversionPolicy<StringMap>;

TEST(StringMaps, HaveTheirLengthsInTheirText)
{
    const StringMap map = {{L"path", L"/a<5>/b/"}, {L"clean", L"true"}};
    EXPECT_EQ(Policy::ToText(map), L"<5>clean<4>true<4>path<8>/a<5>/b/");
    EXPECT_EQ(Policy::FromText(Policy::ToText(map)), map);
    for (const wchar_t* wrong : {L"5>clean", L"<x>a", L"<5>abc", L"<-1>a", L"<1>a", L"<1"})
        EXPECT_THROW(Policy::FromText(wrong), DataBinding::BadConversion) << w_to_utf8(wrong);
}

TEST(DialogLocations, RememberOneFolderForEachKind)
{
    const ScratchFolder folder;
    dialog_location("FileOpen").SetPath(L"/pictures/");
    get_library_location(9).SetPath(L"/patterns/");
    EXPECT_EQ(dialog_location("FileOpen").GetPath(), L"/pictures/");
    EXPECT_EQ(dialog_location("Patterns").GetPath(), L"/patterns/");
    EXPECT_NE(dialog_location("FileSaveAs").GetPath(), L"/pictures/");
    EXPECT_STREQ(get_library_location(77).kind, "Papers");
}

TEST(DialogLocations, ForgetWhereATemplateWasPut)
{
    const ScratchFolder folder;
    const std::wstring templates = GetContentsManager().GetFolderPath(FolderKind::Support) + L"Templates/";
    for (const char* const kind : {"FileSaveAs", "Papers"}) {
        dialog_location(kind).SetPath(L"/before/");
        dialog_location(kind).SetPath(templates);
    }
    EXPECT_EQ(dialog_location("FileSaveAs").GetPath(), L"/before/");
    EXPECT_EQ(dialog_location("Papers").GetPath(), templates);
}

TEST(RecentDocuments, HaveTheNewestFirstUnlessAskedOtherwise)
{
    const ScratchFolder folder;
    while (!recent_documents().empty())
        remove_recent_document(recent_documents().front().path);
    for (int i = 0; i < 17; i++)
        add_recent_document(L"/" + std::to_wstring(i), i == 16 ? L"Title" : L"", L"1 2 3 4");
    ASSERT_EQ(recent_documents().size(), 15u);
    EXPECT_EQ(recent_documents()[0].title, L"Title");
    EXPECT_EQ(recent_documents()[1].title, L"/15");

    add_recent_document(L"/10", L"", L"5 6 7 8", false);
    EXPECT_EQ(recent_documents()[6].window_bounds, L"5 6 7 8");
    add_recent_document(L"/10", L"", L"5 6 7 8");
    EXPECT_EQ(recent_documents()[0].path, L"/10");
    EXPECT_EQ(recent_documents()[1].path, L"/16");

    set_recent_document_frame(L"/10", L"9 9 9 9");
    EXPECT_FALSE(recent_documents()[0].open);
    EXPECT_EQ(recent_documents()[0].window_bounds, L"9 9 9 9");
}

TEST(FilePaths, GoThroughSpecificationsAndBack)
{
    const ScratchFolder folder;
    folder.Write("folder/file.png", "x");
    const TNxStringUTF8 file = (folder.path / "folder/file.png").string();
    const TNxStringUTF8 parent = (folder.path / "folder/").string();
    EXPECT_EQ(fsspec_to_path(path_to_fsspec(file)), file);
    EXPECT_EQ(fsspec_to_path(path_to_fsspec(parent)), parent);

    FSSpec planned = path_to_fsspec(file); // a file that will be made
    ASSERT_TRUE(delete_file_at_path(file));
    EXPECT_FALSE(delete_file_at_path(file));
    EXPECT_EQ(fsspec_to_path(planned), file);
    std::filesystem::remove_all(folder.path / "folder");
    EXPECT_EQ(fsspec_to_path(planned), TNxStringUTF8());
}

TEST(FilePaths, MayHoldAnyLetter)
{
    const ScratchFolder folder;
    const std::string home = folder.path.string() + "/Jos\xC3\xA9 \xE6\x97\xA5";
    setenv("XDG_DATA_HOME", home.c_str(), 1);
    const std::wstring support = GetContentsManager().GetFolderPath(FolderKind::Support);
    EXPECT_TRUE(w_to_utf8(support).starts_with(home));
    EXPECT_TRUE(file_path_exists(support));
}
