#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <regex>
#include <set>

namespace
{

std::set<std::string> linked_pages(const std::filesystem::path& page)
{
    std::ifstream file(page);
    const std::string text{std::istreambuf_iterator<char>(file), {}};
    const std::regex link("href=\"([^\"]+)\"");
    std::set<std::string> pages;
    for (std::sregex_iterator found(text.begin(), text.end(), link), end; found != end; ++found)
        pages.insert(found->str(1));
    return pages;
}

TEST(HelpPages, AreAllFoundFromTheFirst)
{
    const auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    std::set<std::string> others;
    for (const auto& page : std::filesystem::directory_iterator(program / "Resources/11.2/EN/Help")) {
        const std::string name = page.path().filename();
        if (name == "index.html")
            continue;
        others.insert(name);
        EXPECT_THAT(linked_pages(page), testing::ElementsAre("index.html")) << name;
    }
    EXPECT_EQ(linked_pages(program / "Resources/11.2/EN/Help/index.html"), others);
}

} // namespace
