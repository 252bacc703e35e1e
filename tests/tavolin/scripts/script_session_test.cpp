#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_values.h"

namespace
{

std::unique_ptr<ScriptSession> new_memory_session()
{
    return session_create(ScriptStorageKind::Memory, ScriptContent::Script);
}

} // namespace

TEST(ScriptValues, DoublesHaveTwelveBytes)
{
    struct Case {
        double value;
        std::array<uint8_t, 12> stored;
    };
    const Case cases[] = {
        {1.0, {0x3F, 0xFF, 0x3F, 0xFF, 0x80}},
        {-2.0, {0xC0, 0x00, 0xC0, 0x00, 0x80}},
        {0.0, {}},
    };
    for (const Case& example : cases) {
        std::array<uint8_t, 12> stored;
        encode_extended(example.value, stored.data());
        EXPECT_EQ(stored, example.stored) << example.value;
        stored[2] = stored[3] = 0x55; // not read
        EXPECT_EQ(decode_extended(stored.data()), example.value);
    }
    for (const double value : {0.1, -1e300, 1e-300, 12345.678}) {
        std::array<uint8_t, 12> stored;
        encode_extended(value, stored.data());
        EXPECT_EQ(decode_extended(stored.data()), value);
    }
    const std::array<uint8_t, 12> too_large = {0x7F, 0x00, 0, 0, 0x80};
    EXPECT_TRUE(std::isinf(decode_extended(too_large.data())));
}

TEST(ScriptSessions, GiveBackWhatWasWritten)
{
    const auto written = new_memory_session();
    session_put_pstring(*written, 9, "ab");
    session_put_control_long(*written, 12, -70000);
    session_put_double(*written, 0.25);
    session_finish(*written);

    const auto session = session_reopen(*written);
    ScriptRecordHeader header;
    ASSERT_EQ(session_get_header(*session, header), ScriptRead::Done);
    EXPECT_EQ(header.opcode, 9);
    EXPECT_EQ(header.length, 12);
    std::string text;
    ASSERT_TRUE(session_get_text(*session, text));
    EXPECT_EQ(text, "ab");

    ASSERT_EQ(session_get_header(*session, header), ScriptRead::Done);
    EXPECT_EQ(header.word2, 12);
    int32_t value = 0;
    double number = 0;
    EXPECT_TRUE(session_get_long(*session, value) && session_get_double(*session, number));
    EXPECT_EQ(value, -70000);
    EXPECT_EQ(number, 0.25);
    EXPECT_EQ(session_get_header(*session, header), ScriptRead::End);
}

TEST(ScriptSessions, RefuseHeadersThatCannotBe)
{
    for (const ScriptRecordHeader bad :
         {ScriptRecordHeader{script_opcode_count, 0, 8}, {1, 0, 11}, {1, 0, 6}, {1, 0, 0x1000008}}) {
        const auto written = new_memory_session();
        session_put_header(*written, bad);
        const auto session = session_reopen(*written);
        ScriptRecordHeader header;
        EXPECT_EQ(session_get_header(*session, header), ScriptRead::BadHeader) << bad.opcode << " " << bad.length;
    }
}

TEST(ScriptRecording, ReachesLiveSessionsUnlessSuppressed)
{
    const auto live = new_memory_session();
    live->live = true;
    const auto import = new_memory_session();

    record_script_opcode(35);
    {
        const ScriptRecordingPause pause;
        record_script_opcode(154);
    }
    record_control_short(7, 3);

    const auto session = session_reopen(*live);
    ScriptRecordHeader header;
    ASSERT_EQ(session_get_header(*session, header), ScriptRead::Done);
    EXPECT_EQ(header.opcode, 35);
    ASSERT_EQ(session_get_header(*session, header), ScriptRead::Done);
    EXPECT_EQ(header.word2, 7);
    EXPECT_EQ(session_get_header(*session_reopen(*import), header), ScriptRead::End);
}
