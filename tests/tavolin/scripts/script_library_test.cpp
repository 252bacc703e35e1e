#include "tavolin/scripts/script_library.h"

#include "tavolin/scripts/script_session.h"
#include "tests/tavolin/materials/contents.h"

namespace
{

class ScriptLibraries : public testing::Test
{
protected:
    void SetUp() override
    {
        path = fs::temp_directory_path() / ("scripts-" + std::to_string(getpid()) + ".scripts");
        fs::remove(path);
        current_script_library() = ScriptLibrary::Open(path.wstring());
        ASSERT_TRUE(current_script_library());
    }
    void TearDown() override
    {
        current_script_library().reset();
        fs::remove(path);
    }
    void Reopen()
    {
        current_script_library().reset();
        current_script_library() = ScriptLibrary::Open(path.wstring());
        ASSERT_TRUE(current_script_library());
    }

    static int32_t SumOf(ScriptSession& session)
    {
        int32_t sum = 0;
        ScriptRecordHeader header;
        while (session_get_header(session, header) == ScriptRead::Done) {
            int32_t value = 0;
            EXPECT_TRUE(session_get_long(session, value));
            sum += value;
        }
        return sum;
    }

    static constexpr int records = 20000; // several pages
    static std::unique_ptr<ScriptSession> NewScript()
    {
        auto session = session_create(ScriptStorageKind::Library, ScriptContent::Script);
        for (int i = 0; i < records; ++i)
            session_put_control_long(*session, 1, 3);
        return session;
    }

    fs::path path;
};

} // namespace

TEST_F(ScriptLibraries, KeepScriptsAcrossPagesAndSessions)
{
    session_finish(*NewScript());
    Reopen();
    const std::vector<int> entries = current_script_library()->Entries();
    ASSERT_EQ(entries.size(), 1u);
    const auto script = session_open(ScriptStorageKind::Library, entries.front(), ScriptContent::Script);
    EXPECT_EQ(SumOf(*script), 3 * records);
    EXPECT_TRUE(session_seek(*script, 65528 - 4));
    EXPECT_FALSE(script->storage == nullptr);
}

TEST_F(ScriptLibraries, ReuseTheRoomOfDeletedScripts)
{
    session_finish(*NewScript());
    const auto size = fs::file_size(path);
    const auto recording = NewScript();
    const int first = current_script_library()->Entries().front();
    const int second = current_script_library()->Entries().back();
    EXPECT_TRUE(current_script_library()->Delete(first));
    EXPECT_FALSE(current_script_library()->Delete(second)); // still written
    session_finish(*recording);
    const auto both = fs::file_size(path);
    session_finish(*NewScript());
    EXPECT_LE(fs::file_size(path), both + 65536);
    EXPECT_GT(both, size);
    const auto script = session_open(ScriptStorageKind::Library, second, ScriptContent::Script);
    EXPECT_EQ(SumOf(*script), 3 * records);
}

TEST_F(ScriptLibraries, LetTheRunningScriptBeRead)
{
    const auto recording = NewScript();
    const auto reader = session_open_live(*recording);
    EXPECT_EQ(SumOf(*reader), 3 * records);
    session_put_control_long(*recording, 1, 5);
    EXPECT_EQ(SumOf(*reader), 5);
}
