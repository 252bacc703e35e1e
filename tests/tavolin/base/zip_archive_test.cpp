#include "tavolin/base/content/zip_archive.h"
#include "tests/tavolin/app/scratch_folder.h"
#include "tests/tavolin/app/short_files.h"

namespace
{

struct ZipArchive : testing::Test {
    ZipArchive()
    {
        folder.Write("packed/Brushes/Ölfarben/Größe.xml", std::string(100000, 'x'));
        folder.Write("packed/empty", "");
        std::filesystem::create_directories(unpacked);
    }

    bool Unpack() const { return zip_unpack_archive(archive, unpacked) == Unpacking::Done; }

    bool UnpackChanged(const std::string& from, const std::string& to)
    {
        EXPECT_TRUE(zip_pack_folder(folder.path / "packed", archive));
        std::string bytes = folder.Read("archive");
        for (size_t place = 0; (place = bytes.find(from, place)) != std::string::npos; place += to.size())
            bytes.replace(place, from.size(), to);
        folder.Write("archive", bytes);
        return Unpack();
    }

    ScratchFolder folder;
    const std::filesystem::path archive = folder.path / "archive", unpacked = folder.path / "unpacked";
};

TEST_F(ZipArchive, GivesBackWhatWasPacked)
{
    ASSERT_TRUE(zip_pack_folder(folder.path / "packed", archive));
    EXPECT_LT(std::filesystem::file_size(archive), 2000u);
    ASSERT_TRUE(Unpack());
    EXPECT_EQ(folder.Read("unpacked/Brushes/Ölfarben/Größe.xml"), std::string(100000, 'x'));
    EXPECT_TRUE(std::filesystem::exists(unpacked / "empty"));
}

TEST_F(ZipArchive, WritesNowhereElse)
{
    EXPECT_FALSE(UnpackChanged("empty", "../ab"));
    EXPECT_FALSE(std::filesystem::exists(folder.path / "ab"));
    EXPECT_FALSE(UnpackChanged("empty", "/tmp/"));
}

TEST_F(ZipArchive, RefusesWhatWouldFillTheDisk)
{
    ASSERT_TRUE(zip_pack_folder(folder.path / "packed", archive));
    std::string bytes = folder.Read("archive");
    const std::string size("\xA0\x86\x01\0", 4); // 100,000
    for (size_t place = 0; (place = bytes.find(size, place)) != std::string::npos;)
        bytes.replace(place, size.size(), "\xFF\xFF\xFF\x7F");
    folder.Write("archive", bytes);
    EXPECT_FALSE(Unpack());
    EXPECT_TRUE(std::filesystem::is_empty(unpacked));
}

TEST_F(ZipArchive, UnpacksNothingTwice)
{
    folder.Write("one/a", std::string(100000, 'x'));
    ASSERT_TRUE(zip_pack_folder(folder.path / "one", archive));
    std::string bytes = folder.Read("archive");
    const size_t directory = bytes.find("PK\x01\x02"), end = bytes.find("PK\x05\x06");
    constexpr int times = 100;
    bytes[end + 10] = char(times);
    for (int i = 1; i < times; ++i)
        bytes.insert(directory, bytes.substr(directory, end - directory));
    folder.Write("archive", bytes);
    EXPECT_FALSE(Unpack());
}

TEST_F(ZipArchive, IsNotToBlameForAFullDisk)
{
    ASSERT_TRUE(zip_pack_folder(folder.path / "packed", archive));
    const ShortFiles disk(50000);
    EXPECT_EQ(zip_unpack_archive(archive, unpacked), Unpacking::NoRoom);
}

TEST_F(ZipArchive, RefusesDamagedFiles)
{
    ASSERT_TRUE(zip_pack_folder(folder.path / "packed", archive));
    const std::string sound = folder.Read("archive");
    for (size_t length = 0; length < sound.size(); ++length) {
        folder.Write("archive", sound.substr(0, length));
        EXPECT_FALSE(Unpack()) << length;
    }
    for (size_t place = 0; place < sound.size(); ++place) {
        std::string damaged = sound;
        damaged[place] = char(~damaged[place]);
        folder.Write("archive", damaged);
        Unpack(); // whatever it makes of it
    }
}

} // namespace
