#include "platform/toolbox/replace_file.h"

#include "temporary_folder.h"

#include <csignal>
#include <filesystem>
#include <fstream>
#include <string_view>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

namespace
{

std::vector<ino_t> flushed;

}

// In place of the system's own, also for the library.
int fsync(int file)
{
    struct stat status = {};
    if (fstat(file, &status) == 0)
        flushed.push_back(status.st_ino);
    return int(syscall(SYS_fsync, file));
}

namespace
{

std::span<const uint8_t> bytes_of(std::string_view text)
{
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

int files_in(const TemporaryFolder& folder)
{
    return int(std::distance(std::filesystem::directory_iterator(folder.Path()), {}));
}

std::string content_of(const std::string& path)
{
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
}

} // namespace

TEST(FileReplacement, LeavesNothingBehindWhenTheProgramIsKilled)
{
    const TemporaryFolder folder;
    std::ofstream(folder / "picture.rif") << "old";
    const pid_t other = fork();
    if (other == 0) {
        FileReplacement file(folder / "picture.rif");
        file.Write(bytes_of(std::string(3 << 20, 'x')));
        raise(SIGKILL);
    }
    int status = 0;
    waitpid(other, &status, 0);
    // Where files need names the next writer removes the other's, but no file that is somebody's.
    std::ofstream(folder / ".picture.rif.unfinished-123456") << "half";
    std::ofstream(folder / "picture.rif.backup") << "mine";
    FileReplacement file(folder / "picture.rif");
    file.Write(bytes_of("new"));
    EXPECT_EQ(content_of(folder / "picture.rif"), "old");
    EXPECT_TRUE(file.Finish());
    EXPECT_EQ(content_of(folder / "picture.rif"), "new");
    EXPECT_EQ(files_in(folder), 2);
}

TEST(FileReplacement, IsOnTheDiskWithItsNameOnceItIsFinished)
{
    const TemporaryFolder folder;
    FileReplacement file(folder / "picture.rif");
    file.Write(bytes_of("new"));
    flushed.clear();
    ASSERT_TRUE(file.Finish());
    const auto number_of = [](const std::string& path) {
        struct stat status = {};
        stat(path.c_str(), &status);
        return status.st_ino;
    };
    EXPECT_EQ(flushed, (std::vector{number_of(folder / "picture.rif"), number_of(folder.Path())}));
}

TEST(FileReplacement, LeavesOfKilledProgramsGoFromAWholeTree)
{
    const TemporaryFolder folder;
    std::filesystem::create_directories(folder / "Brushes/Oils");
    for (const char* name :
         {"Brushes/Oils/.CategoryData.xml.unfinished-123456", ".unfinished-123456", "a.unfinished-123456"})
        std::ofstream(folder / name) << "half";
    remove_abandoned_replacements(folder.Path());
    EXPECT_TRUE(std::filesystem::is_empty(folder / "Brushes/Oils"));
    EXPECT_EQ(files_in(folder), 3); // others may call theirs so
}

TEST(FileReplacement, StaysWithTheGroupThatSharesTheFile)
{
    std::vector<gid_t> groups(size_t(getgroups(0, nullptr)));
    groups.resize(size_t(std::max(0, getgroups(int(groups.size()), groups.data()))));
    if (geteuid() == 0)
        groups.push_back(getegid() + 1);
    const auto other = std::ranges::find_if(groups, [](gid_t group) { return group != getegid(); });
    if (other == groups.end())
        GTEST_SKIP() << "needs somebody who is in two groups";
    const TemporaryFolder folder;
    const std::string path = folder.Path() + "/shared";
    std::ofstream(path) << "old";
    ASSERT_EQ(chown(path.c_str(), uid_t(-1), *other), 0);
    ASSERT_EQ(chmod(path.c_str(), 0660), 0);
    FileReplacement replacement(path);
    replacement.Write(bytes_of("new"));
    ASSERT_TRUE(replacement.Finish());
    struct stat status = {};
    ASSERT_EQ(stat(path.c_str(), &status), 0);
    EXPECT_EQ(status.st_gid, *other);
    EXPECT_EQ(status.st_mode & 0777, 0660u);
}

TEST(FileReplacement, TakesTheLongestNames)
{
    const TemporaryFolder folder;
    std::string name(255, 'n');
    name.replace(251, 4, ".rif");
    const std::string path = folder / name;
    FileReplacement file(path);
    file.Write(bytes_of("new"));
    EXPECT_TRUE(file.Finish());
    EXPECT_EQ(content_of(path), "new");
}
