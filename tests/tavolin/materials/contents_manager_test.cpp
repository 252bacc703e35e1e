#include "tavolin/materials/contents_manager.h"

#include "platform/toolbox/resources.h"

#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;

namespace
{

// A program folder and a home of its own.
class Contents : public testing::Test
{
protected:
    void SetUp() override
    {
        top = fs::temp_directory_path() / ("contents-" + std::to_string(getpid()));
        fs::create_directories(top / "program" / "Resources" / "11.2" / "Brushes");
        setenv("TAVOLIN_PROGRAM_FOLDER", (top / "program").c_str(), 1);
        setenv("XDG_DATA_HOME", (top / "data").c_str(), 1);
        setenv("XDG_CONFIG_HOME", (top / "config").c_str(), 1);
    }
    void TearDown() override
    {
        for (const char* name : {"TAVOLIN_PROGRAM_FOLDER", "XDG_DATA_HOME", "XDG_CONFIG_HOME"})
            unsetenv(name);
        fs::remove_all(top);
    }

    fs::path Shipped(const std::string& name) const { return top / "program" / "Resources" / "11.2" / name; }
    static void Write(const fs::path& path, const std::string& text) { std::ofstream(path) << text; }
    static std::string Read(const fs::path& path)
    {
        std::ifstream file(path);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    fs::path top;
};

} // namespace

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
