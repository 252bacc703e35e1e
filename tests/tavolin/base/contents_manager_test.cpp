#include "tavolin/base/content/contents_manager.h"

#include "platform/toolbox/paths.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/content/damaged_contents.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tests/tavolin/materials/contents.h"

TEST_F(Contents, KeepsWhatTheUserChangedOfAShippedFile)
{
    Write(Shipped("colors.COLORS"), "shipped");
    DauberyContents first(ContentName::ColourSet);
    ASSERT_EQ(first.Open(), 0);
    EXPECT_EQ(Read(first.GetPath()), "shipped");

    Write(first.GetPath(), "mine");
    DauberyContents second(ContentName::ColourSet);
    ASSERT_EQ(second.Open(), 0);
    EXPECT_EQ(Read(second.GetPath()), "mine");
    EXPECT_EQ(Read(Shipped("colors.COLORS")), "shipped");
}

TEST_F(Contents, AnswersThatAFileIsMissing)
{
    DauberyContents papers(ContentName::PaperLibrary);
    EXPECT_EQ(papers.Open(), -43);
    EXPECT_EQ(papers.GetRefNum(), -1);
    EXPECT_TRUE(papers.GetPath().empty());
}

TEST_F(Contents, MakesTheSettingsOnTheFirstStart)
{
    EXPECT_FALSE(contents_start_check(false));
    EXPECT_EQ(main_resource_file(), -1);
    EXPECT_TRUE(open_main_contents());
    EXPECT_NE(main_resource_file(), -1);

    EXPECT_FALSE(contents_start_check(true)); // set aside, not erased
    EXPECT_EQ(main_resource_file(), -1);
    int settings = 0;
    for (const auto& entry : fs::recursive_directory_iterator(top / "data"))
        settings += entry.path().filename() == "Settings.rsr";
    EXPECT_EQ(settings, 1);
}

TEST_F(Contents, SetsDamagedSettingsAsideAndBeginsNewOnes)
{
    DauberyContents settings(ContentName::MainResourceFile);
    ASSERT_EQ(settings.Open(), 0);
    const std::wstring path = settings.GetPath();
    settings.Close();
    Write(path, std::string(300, 'x'));
    damaged_contents().clear();
    ASSERT_EQ(settings.Open(), 0);
    EXPECT_NE(settings.GetRefNum(), -1);
    EXPECT_EQ(Read(path + L".damaged"), std::string(300, 'x'));
    EXPECT_EQ(std::exchange(damaged_contents(), {}).size(), 1u);
}

TEST_F(Contents, ALibraryThatLostItsItemsGivesWayToTheShippedOne)
{
    constexpr OSType type = 'GRAD';
    const std::wstring shipped = to_wide(Shipped("Gradients.GRD"));
    CreateResFileW(shipped);
    const int16_t file = open_res_file_once(shipped, true);
    int16_t id = 1;
    ASSERT_TRUE(write_resource_bytes(file, std::vector<uint8_t>(1000, 7), type, id, "Sky", true));
    CloseResFile(file);

    DauberyContents gradients(ContentName::GradientLibrary);
    ASSERT_EQ(gradients.Open(), 0);
    const std::wstring path = gradients.GetPath();
    const std::string whole = Read(path);
    damaged_contents().clear();
    for (const std::string& damaged : {std::string(), whole.substr(0, 600) + std::string(whole.size() - 600, '\0')}) {
        gradients.Close();
        Write(path, damaged);
        ASSERT_EQ(gradients.Open(), 0);
        EXPECT_EQ(count_resources_in(gradients.GetRefNum(), type), 1) << damaged.size();
    }
    EXPECT_EQ(std::exchange(damaged_contents(), {}).size(), 2u);
}
