#include "nxcore/files/file.h"
#include "nxcore/files/file_iterator.h"
#include "nxcore/files/file_type.h"
#include "nxcore/files/platform_utilities.h"
#include "nxcore/files/volume.h"
#include "tests/nxcore/temporary_folder.h"

namespace
{

namespace fs = std::filesystem;

std::string text_of(void (INxFile::*get)(TNxStringUTF8&) const, const NxRef<INxFile>& file)
{
    TNxStringUTF8 text;
    ((*file).*get)(text);
    return text;
}

TEST(FilePath, ComesApart)
{
    EXPECT_EQ(text_of(&INxFile::GetName, nx_file("/A/B/", true)), "B");
    EXPECT_EQ(text_of(&INxFile::GetFolderPath, nx_file("/A/b.txt")), "/A/");
    EXPECT_EQ(text_of(&INxFile::GetBaseName, nx_file("/A/b.tar.gz")), "b.tar");
    EXPECT_EQ(text_of(&INxFile::GetPath, nx_file("/Docs", true)), "/Docs/");
    EXPECT_EQ(text_of(&INxFile::GetPath, nx_file("x.txt")), fs::current_path().string() + "/x.txt");
}

TEST(FilePath, KnowsItsExtension)
{
    const struct {
        const char* path;
        const char* extension;
        uint32_t type;
    } cases[] = {{"/a/b.PNG", "PNG", 0x706E6700},
                 {"/a/b.jpeg", "jpeg", 0x6A706567},
                 {"/a.b/c", "", 0},
                 {"/a/b.", "", 0},
                 {"/a/.svn", "svn", 0}};
    for (const auto& each : cases) {
        TNxStringUTF8 extension;
        uint32_t type = 1;
        nx_file(each.path)->GetExtension(extension);
        nx_file(each.path)->GetTypeCode(type);
        EXPECT_EQ(std::string(extension), each.extension) << each.path;
        EXPECT_EQ(type, each.type) << each.path;
    }
    const NxRef<INxFile> file = nx_file("/a.d/b");
    file->SetExtension("png");
    EXPECT_EQ(text_of(&INxFile::GetPath, file), "/a.d/b.png");
    file->SetBaseName("c.d");
    EXPECT_EQ(text_of(&INxFile::GetPath, file), "/a.d/c.d.png");
}

TEST(FilePath, IsKeptRelativeToALibrary)
{
    TNxStringUTF8 relative;
    nx_file("/Lib/Papers/x.pap")->MakeRelativePath(relative, "/lib/");
    EXPECT_EQ(std::string(relative), "/Papers/x.pap");
    nx_file("/Lib/x.pap")->MakeRelativePath(relative, "");
    EXPECT_EQ(std::string(relative), "/Lib/x.pap");

    const NxRef<INxFile> file = nx_file("/");
    file->SetRelativePath("\\Papers\\x.pap", "/Lib/", false);
    EXPECT_EQ(text_of(&INxFile::GetPath, file), "/Lib/Papers/x.pap");
}

class Files : public testing::Test
{
protected:
    NxRef<INxFile> At(const std::string& name, bool folder = false) { return nx_file(place / name, folder); }

    TemporaryFolder place;
};

TEST_F(Files, AreNeverCreatedOverOthers)
{
    place.Write("a", "old");
    EXPECT_EQ(At("a")->CreateOnDisk(), kNxIoFailure);
    EXPECT_EQ(place.Read(place / "a"), "old");
    EXPECT_EQ(At("b")->CreateOnDisk(), kNxGood);
    EXPECT_EQ(At("c", true)->CreateOnDisk(), kNxGood);
    EXPECT_TRUE(At("c", true)->Exists());
    EXPECT_FALSE(At("b", true)->Exists()) << "a file is no folder";
}

TEST_F(Files, AreNeverRenamedOverOthers)
{
    place.Write("a", "first");
    place.Write("b", "second");
    const NxRef<INxFile> file = At("a");
    EXPECT_EQ(file->Rename("b"), kNxIoFailure);
    EXPECT_EQ(place.Read(place / "b"), "second");
    EXPECT_EQ(file->Rename("c"), kNxGood);
    EXPECT_EQ(text_of(&INxFile::GetName, file), "c");
    EXPECT_TRUE(file->Exists());
}

TEST_F(Files, AreReadAndWrittenInPieces)
{
    place.Write("a", std::string(100, 'a'));
    const NxRef<INxFile> file = At("a");
    char buffer[100];
    uint32_t count = 0;
    EXPECT_EQ(file->Read(buffer, 100, &count), kNxIoFailure) << "not open";
    ASSERT_EQ(file->Open(), kNxGood);
    EXPECT_EQ(file->Seek(-40, NxSeekOrigin::End), kNxGood);
    EXPECT_EQ(file->Read(buffer, 100, &count), kNxEnd);
    EXPECT_EQ(count, 40u);
    EXPECT_EQ(file->SetEOF(2), kNxGood);
    EXPECT_EQ(file->Write("bc", 2), kNxGood);
    EXPECT_EQ(file->GetSize(count), kNxGood);
    EXPECT_EQ(count, 4u);
    EXPECT_EQ(file->Close(), kNxGood);
    EXPECT_EQ(place.Read(place / "a"), "aabc");
    EXPECT_EQ(At("missing")->Open(), kNxCannotOpen);
    EXPECT_EQ(nx_file(place.path.string())->Open(), kNxCannotOpen) << "a folder";
}

TEST_F(Files, DeletingDoesNotFollowLinks)
{
    place.Write("kept/a");
    place.Write("doomed/b");
    fs::create_directory_symlink(place / "kept", place / "doomed/link");
    EXPECT_EQ(At("doomed", true)->Delete(false), kNxIoFailure) << "not empty";
    EXPECT_EQ(At("doomed", true)->Delete(true), kNxGood);
    EXPECT_FALSE(fs::exists(place / "doomed"));
    EXPECT_TRUE(fs::exists(place / "kept/a"));

    fs::create_directory_symlink(place / "kept", place / "link");
    EXPECT_EQ(At("link", true)->Delete(true), kNxGood);
    EXPECT_TRUE(fs::exists(place / "kept/a"));
}

TEST_F(Files, WithVeryLongPathsAreTheirOwn)
{
    std::string name;
    for (int i = 0; i < 3; i++)
        name.append(150, 'x') += '/';
    place.Write(name + "a");
    EXPECT_EQ(At(name + "ab")->Delete(true), kNxIoFailure);
    EXPECT_TRUE(fs::exists(place / (name + "a")));
    EXPECT_EQ(At(name + "a")->Delete(false), kNxGood);
    EXPECT_TRUE(fs::exists(place / name));
}

TEST_F(Files, AreCopiedButNeverOntoThemselves)
{
    place.Write("a", "content");
    place.Write("b", "old");
    EXPECT_EQ(At("a")->CopyTo(At("b").get()), 0);
    EXPECT_EQ(place.Read(place / "b"), "content");
    fs::create_symlink(place / "a", place / "link");
    EXPECT_NE(At("a")->CopyTo(At("link").get()), 0);
    EXPECT_EQ(place.Read(place / "a"), "content");
}

TEST_F(Files, MovingReplacesTheTargetOrLeavesItAlone)
{
    place.Write("a", "new");
    place.Write("b", "old");
    EXPECT_NE(At("missing")->MoveTo(At("b").get()), 0);
    EXPECT_EQ(place.Read(place / "b"), "old");
    EXPECT_EQ(At("a")->MoveTo(At("b").get()), 0);
    EXPECT_EQ(place.Read(place / "b"), "new");
    EXPECT_FALSE(fs::exists(place / "a"));
}

TEST_F(Files, TreesAreCopiedOnce)
{
    place.Write("tree/deep/a", "content");
    fs::create_directory_symlink(place / "tree", place / "tree/deep/up");
    EXPECT_EQ(At("tree", true)->CopyTree(At("copy", true).get()), 0);
    EXPECT_EQ(place.Read(place / "copy/deep/a"), "content");
    EXPECT_TRUE(fs::is_symlink(place / "copy/deep/up"));
    EXPECT_NE(At("tree", true)->CopyTree(At("tree/deep/copy", true).get()), 0) << "into itself";
    fs::create_directory_symlink(place / "tree", place / "link");
    EXPECT_NE(At("link", true)->CopyTree(At("tree/deep/copy", true).get()), 0) << "into itself, by a link";
    EXPECT_FALSE(fs::exists(place / "tree/deep/copy"));
    EXPECT_EQ(At("tree", true)->CopyTree(At("x").get()), kNxTreeMismatch);
}

TEST_F(Files, TellAndTakeDatesAndLocks)
{
    place.Write("a", "12345");
    const NxRef<INxFile> file = At("a");
    TNxCatalogInfo info;
    ASSERT_EQ(file->ReadCatalogInfo(info), 0);
    EXPECT_EQ(info.dataSize, 5u);
    EXPECT_FALSE(info.isLocked);
    info.isLocked = true;
    info.modificationDate = TNxSystemTime::FromTimespec({978307200, 0});
    EXPECT_EQ(file->SetCatalogInfo(info), 0);
    TNxCatalogInfo changed;
    ASSERT_EQ(file->ReadCatalogInfo(changed), 0);
    EXPECT_TRUE(changed.isLocked);
    EXPECT_EQ(changed.modificationDate, info.modificationDate);
    EXPECT_EQ(At("missing")->ReadCatalogInfo(info), ENOENT);
}

TEST_F(Files, GoToTheTrashWithTheirOrigin)
{
    setenv("XDG_DATA_HOME", place.path.c_str(), 1);
    place.Write("a b", "first");
    EXPECT_EQ(At("a b")->MoveToTrash(), kNxGood);
    place.Write("a b", "second");
    EXPECT_EQ(At("a b")->MoveToTrash(), kNxGood);
    unsetenv("XDG_DATA_HOME");
    EXPECT_FALSE(fs::exists(place / "a b"));
    EXPECT_EQ(place.Read(place / "Trash/files/a b"), "first");
    EXPECT_EQ(place.Read(place / "Trash/files/a b.2"), "second");
    EXPECT_THAT(place.Read(place / "Trash/info/a b.trashinfo"),
                testing::HasSubstr("\nPath=" + place.path.string() + "/a%20b\n"));
}

std::vector<std::string> entries(const std::string& folder, const TNxFileType* filter = nullptr, bool resolve = false)
{
    std::vector<std::string> names;
    const NxRef<INxFile> file = nx_file("");
    const auto iterator = TNxFileIterator::Create(folder, filter, resolve);
    for (iterator->Start(file.get()); iterator->HasEntry(); iterator->Next(file.get()))
        names.push_back(text_of(&INxFile::GetName, file) + (file->IsFolder() ? "/" : ""));
    return names;
}

TEST_F(Files, AreWalkedByNameWithoutRegardToCase)
{
    for (const char* name : {"b.art", "A.arp", "c.txt", "B2", "folder/inner"})
        place.Write(name);
    EXPECT_THAT(entries(place.path), testing::ElementsAre("A.arp", "b.art", "B2", "c.txt", "folder/"));
    TNxFileType plugins;
    plugins.AddPlatformType(0x61727000);
    plugins.AddPlatformType(0x61727400);
    EXPECT_THAT(entries(place.path, &plugins), testing::ElementsAre("A.arp", "b.art", "folder/"));
    EXPECT_THAT(entries(place / "missing"), testing::IsEmpty());
}

TEST_F(Files, OneWalkAtATimeSeesAFolder)
{
    place.Write("a");
    auto first = TNxFileIterator::Create(place.path.string(), nullptr, false);
    EXPECT_THAT(entries(place.path), testing::IsEmpty());
    EXPECT_THAT(entries(place / ""), testing::SizeIs(1)) << "another text";
    first.reset();
    EXPECT_THAT(entries(place.path), testing::SizeIs(1));
}

TEST_F(Files, LinksAreReplacedByTheirTargets)
{
    place.Write("target/file.txt");
    fs::create_directory(place / "walk");
    fs::create_symlink(place / "target/file.txt", place / "walk/1");
    fs::create_symlink(place / "target", place / "walk/2");
    fs::create_symlink(place.path, place / "walk/3");
    fs::create_symlink(place / "nowhere", place / "walk/4");
    EXPECT_THAT(entries(place / "walk", nullptr, true), testing::ElementsAre("file.txt", "target/"));
    EXPECT_THAT(entries(place / "walk"), testing::ElementsAre("1", "2/", "3/"));
}

TEST_F(Files, LieOnAVolume)
{
    TNxVolume volume;
    EXPECT_EQ(volume.SetFromPath(place.path.string()), kNxGood);
    EXPECT_GT(volume.totalBytes, 0u);
    EXPECT_EQ(volume.name.GetChar(0), L'/');
    EXPECT_EQ(volume.SetFromPath(place / "missing"), kNxCannotOpen);

    const auto volumes = TNxVolumeIterator::Create();
    EXPECT_TRUE(volumes->HasMore());
    while (volumes->HasMore())
        EXPECT_EQ(volumes->Next(&volume), kNxGood);
    EXPECT_EQ(volumes->Next(&volume), kNxEnd);
}

TEST(Browser, OpensNoPrograms)
{
    for (const char* url : {"/bin/true", "file:///bin/true", "javascript:1", "ftp://x", "http", ""})
        EXPECT_EQ(TNxPlatformUtilities::OpenURLInBrowser(url), kNxCannotOpen) << url;
}

} // namespace
