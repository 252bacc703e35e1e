#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/content/damaged_contents.h"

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
