#include "tavolin/document/stored_presets.h"

#include "tests/tavolin/app/short_files.h"
#include "tests/tavolin/materials/contents.h"

using StoredPresets = Contents;

TEST_F(StoredPresets, StandBesideThoseOfAnotherProgram)
{
    constexpr OSType type = 'GGPS';
    constexpr uint8_t record[] = {1, 2, 3};
    contents_start_check(false);
    ASSERT_TRUE(open_main_contents());
    const fs::path settings = GetContentsManager().Record(ContentName::MainResourceFile).GetPath();
    ASSERT_TRUE(write_preset(type, "Theirs", record));
    fs::copy_file(settings, top / "theirs");
    ASSERT_TRUE(delete_preset(type, "Theirs"));

    fs::rename(top / "theirs", settings); // as another program writes it
    EXPECT_TRUE(write_preset(type, "Ours", record));
    EXPECT_EQ(preset_names(type), (std::vector<std::string>{"Ours", "Theirs"}));
    GetContentsManager().CloseAll();
    ASSERT_TRUE(open_main_contents());
    EXPECT_EQ(preset_names(type), (std::vector<std::string>{"Ours", "Theirs"}));
}

// New keys and palette layouts wait in the same file.
TEST_F(StoredPresets, WaitWithAllElseUntilTheDiskHasRoom)
{
    constexpr OSType type = 'GGPS';
    constexpr uint8_t record[] = {1, 2, 3};
    contents_start_check(false);
    ASSERT_TRUE(open_main_contents());
    {
        const ShortFiles disk(0);
        EXPECT_FALSE(write_preset(type, "First", record));
        EXPECT_FALSE(write_preset(type, "Second", record));
    }
    EXPECT_TRUE(write_preset(type, "Third", record));
    GetContentsManager().CloseAll();
    ASSERT_TRUE(open_main_contents());
    EXPECT_EQ(preset_names(type), (std::vector<std::string>{"First", "Second", "Third"}));
}
