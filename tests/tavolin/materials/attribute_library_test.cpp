#include <gtest/gtest.h>

#include "tavolin/materials/attribute_library.h"

#include "tests/tavolin/app/short_files.h"

#include <filesystem>
#include <fstream>
#include <unistd.h>

namespace fs = std::filesystem;

namespace
{

constexpr OSType record_type = 'TEST';

struct AttributeLibrary : testing::Test {
    AttributeLibrary() : path(fs::temp_directory_path() / ("library-" + std::to_string(getpid())))
    {
        EXPECT_TRUE(AttrLibrary::Create(path.wstring(), AttrLibrary::portfolio_type));
        library = AttrLibrary::Open(path.wstring());
    }
    ~AttributeLibrary() override
    {
        library.reset();
        fs::remove(path);
    }

    void Reopen()
    {
        library.reset();
        library = AttrLibrary::Open(path.wstring());
    }
    AttrLibrary::Location Add(size_t size, uint8_t value = 1)
    {
        return library->AddRecord(record_type, std::vector<uint8_t>(size, value));
    }
    bool Holds(AttrLibrary::Location location, size_t size, uint8_t value) const
    {
        const auto record = library->ReadRecord(location);
        return record && record->type == record_type && record->payload == std::vector<uint8_t>(size, value);
    }
    void Damage(int64_t place, int32_t value) const
    {
        std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
        file.seekp(place);
        for (int shift = 24; shift >= 0; shift -= 8)
            file.put(char(value >> shift));
    }

    const fs::path path;
    std::shared_ptr<AttrLibrary> library;
};

} // namespace

TEST_F(AttributeLibrary, KeepsRecordsOfAnyLength)
{
    EXPECT_EQ(fs::file_size(path), 57856u);
    // Around the lengths at which a page is too small to be shared.
    const size_t sizes[] = {0, 500, 57000, 57791, 57792, 57800, 57815, 57816, 57817, 200000, 3};
    std::vector<AttrLibrary::Location> locations;
    for (const size_t size : sizes)
        locations.push_back(Add(size, uint8_t(size)));
    Reopen();
    ASSERT_NE(library, nullptr);
    for (size_t i = 0; i < std::size(sizes); ++i)
        EXPECT_TRUE(Holds(locations[i], sizes[i], uint8_t(sizes[i]))) << sizes[i];
    EXPECT_EQ(library->FindRecords(record_type).size(), std::size(sizes));
    EXPECT_EQ(fs::file_size(path) % 57856, 0u);
}

TEST_F(AttributeLibrary, UsesFreedRoomAgain)
{
    const AttrLibrary::Location first = Add(100), large = Add(200000);
    Add(100);
    const uintmax_t size = fs::file_size(path);
    library->FreeRecord(first);
    library->FreeRecord(large);
    Add(100);
    for (int i = 0; i < 4; ++i)
        Add(50000, uint8_t(i));
    EXPECT_EQ(fs::file_size(path), size);
    EXPECT_EQ(library->FindRecords(record_type).size(), 6u);
}

TEST_F(AttributeLibrary, IsOneObjectForAFileThatIsOpenedTwice)
{
    EXPECT_EQ(AttrLibrary::Open(path.wstring()), library);
    EXPECT_EQ(AttrLibrary::Open((path.parent_path() / "." / path.filename()).wstring()), library);
}

// As a backup does, or a program that keeps folders of two computers alike.
TEST_F(AttributeLibrary, GoesOnWithTheFileThatTookItsPlace)
{
    const fs::path backup = path.string() + ".backup";
    fs::copy_file(path, backup);
    Add(500);
    fs::rename(backup, path);
    EXPECT_TRUE(library->FindRecords(record_type).empty());
    const AttrLibrary::Location added = Add(300, 2);
    Reopen();
    EXPECT_TRUE(Holds(added, 300, 2));
    EXPECT_EQ(library->FindRecords(record_type).size(), 1u);
}

TEST_F(AttributeLibrary, IsThereAgainWhenSomethingIsAddedToADeletedOne)
{
    const AttrLibrary::Location before = Add(500);
    const fs::path trash = path.string() + ".trash";
    for (const bool is_moved : {false, true}) {
        is_moved ? fs::rename(path, trash) : void(fs::remove(path));
        const AttrLibrary::Location added = Add(300, 2);
        Reopen();
        ASSERT_TRUE(library) << is_moved;
        EXPECT_TRUE(Holds(before, 500, 1)) << is_moved;
        EXPECT_TRUE(Holds(added, 300, 2)) << is_moved;
    }
    fs::remove(trash);
}

TEST_F(AttributeLibrary, KeepsWhatItHoldsWhenTheDiskFails)
{
    const AttrLibrary::Location before = Add(500);
    {
        const ShortFiles disk(AttrLibrary::page_size / 2); // records are added at the end of a page
        EXPECT_FALSE(Add(300, 2));
    }
    EXPECT_EQ(library->FindRecords(record_type), std::vector{before});
    EXPECT_TRUE(Holds(Add(300, 2), 300, 2) && Holds(before, 500, 1));
}

TEST_F(AttributeLibrary, TakesNothingOnceItsFolderIsGone)
{
    const fs::path folder = path.string() + ".folder";
    fs::create_directory(folder);
    ASSERT_TRUE(AttrLibrary::Create((folder / "a").wstring(), AttrLibrary::portfolio_type));
    library = AttrLibrary::Open((folder / "a").wstring());
    fs::remove_all(folder);
    EXPECT_FALSE(Add(500)) << "it would be gone with the program";
}

TEST_F(AttributeLibrary, SurvivesWhatADamagedFileSays)
{
    const AttrLibrary::Location location = Add(100);
    const int64_t start = location.offset;
    for (const int32_t length : {0, -5, 15, 1 << 30}) {
        Damage(start, length);
        EXPECT_FALSE(library->ReadRecord(location));
        EXPECT_LE(library->FindRecords(record_type).size(), 1u);
    }
    Damage(12, 0);  // the next page is the first one again
    Damage(16, 77); // the list of free records begins nowhere
    Reopen();
    EXPECT_EQ(library->FindRecords(record_type).size(), 0u);
    EXPECT_TRUE(Holds(Add(100, 7), 100, 7));
    Damage(0, 0);
    Reopen();
    EXPECT_EQ(library, nullptr);
}
