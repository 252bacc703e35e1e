#include "platform/toolbox/files.h"

#include "platform/toolbox/text.h"
#include "temporary_folder.h"

#include <fstream>

TEST(FileSpecifications, AreFilledForAFileThatIsAboutToBeMade)
{
    const TemporaryFolder folder;
    int16_t volume = 0;
    int32_t node = 0;
    number_folder(utf8_to_wide(folder.Path()) + L"/", &volume, &node);
    FSSpec spec;
    const auto* name = reinterpret_cast<ConstPascal>("\7new.txt");
    EXPECT_EQ(FSMakeFSSpec(volume, node, name, &spec), kFileNotFound);
    EXPECT_EQ(numbered_path(spec.vRefNum, spec.parID, spec.name), utf8_to_wide(folder / "new.txt"));

    std::ofstream(folder / "new.txt") << "text";
    FSRef file;
    EXPECT_EQ(FSpMakeFSRef(spec, &file), 0);
    CatalogInfo info = {};
    std::wstring found_name;
    FSRef parent;
    EXPECT_EQ(FSGetCatalogInfo(file, kCatalogFlags, &info, &found_name, nullptr, &parent), 0);
    EXPECT_EQ(info.flags & kCatalogIsFolder, 0);
    EXPECT_EQ(found_name, L"new.txt");
    EXPECT_EQ(parent.path, folder.Path());
}

TEST(FileSpecifications, TheRootHasNodeTwo)
{
    FSRef root;
    bool is_folder = false;
    ASSERT_EQ(FSPathMakeRef(L"/", &root, &is_folder), 0);
    EXPECT_TRUE(is_folder);
    CatalogInfo info = {};
    EXPECT_EQ(FSGetCatalogInfo(root, kCatalogNode, &info, nullptr, nullptr, nullptr), 0);
    EXPECT_EQ(info.node, 2);
}

TEST(FileSpecifications, AFileNamedAsAFolderIsMissing)
{
    const TemporaryFolder folder;
    std::ofstream(folder / "file") << "text";
    FSRef file;
    EXPECT_EQ(FSPathMakeRef(utf8_to_wide(folder / "file/"), &file, nullptr), kFileNotFound);
}
