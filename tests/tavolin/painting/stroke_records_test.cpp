#include "tavolin/painting/stroke_records.h"

namespace
{

std::vector<BrushSavePnt> written_and_read(const std::vector<BrushSavePnt>& points, ScriptRecordHeader& header)
{
    const auto written = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    write_point_record(points, [&](const void* data, int32_t byte_count, ScriptValueType type) {
        session_put_bytes(*written, data, byte_count, type);
    });
    const auto session = session_reopen(*written);
    std::vector<BrushSavePnt> read;
    EXPECT_EQ(session_get_header(*session, header), ScriptRead::Done);
    EXPECT_TRUE(read_point_record(*session, header, read));
    ScriptRecordHeader next;
    EXPECT_EQ(session_get_header(*session, next), ScriptRead::End);
    return read;
}

} // namespace

TEST(StrokeRecords, KeepEveryPointOfARun)
{
    std::vector<BrushSavePnt> points = {{.x = 100 << 16, .y = 50 << 16, .pressure = 0x8000, .tilt = 0x1234}};
    points.push_back({.x = (100 << 16) + 0x7FFFFE, .y = 40 << 16, .time = 300, .pressure = 0x10000, .tilt = 0x10000});
    points.push_back({.x = points[1].x + 300, .y = (40 << 16) + 200, .time = 302, .pressure = 0x8044, .tilt = 0x1234});
    ScriptRecordHeader header;
    const std::vector<BrushSavePnt> read = written_and_read(points, header);
    ASSERT_EQ(read.size(), 3u);
    EXPECT_EQ(header.opcode, 335);
    EXPECT_EQ(header.word2, 0x04);
    for (size_t i = 0; i < 3; ++i) {
        EXPECT_NEAR(read[i].x, points[i].x, 255);
        EXPECT_NEAR(read[i].y, points[i].y, 255);
        EXPECT_EQ(read[i].tilt, points[i].tilt);
    }
    EXPECT_EQ(read[1].time, 255);
    EXPECT_EQ(read[1].pressure, 0x10000);
    EXPECT_EQ(read[2].pressure, 0x8000);
}

TEST(StrokeRecords, UseLongStepsWhereShortOnesDoNotReach)
{
    const std::vector<BrushSavePnt> points = {{.x = 0}, {.x = 0x7FFFFF}, {.x = -500 * 65536}};
    ScriptRecordHeader header;
    const std::vector<BrushSavePnt> read = written_and_read(points, header);
    EXPECT_EQ(header.word2, 0x01);
    EXPECT_EQ(read[1].x, points[1].x);
    EXPECT_EQ(read[2].x, points[2].x);

    EXPECT_EQ(written_and_read({points[1]}, header).front().x, points[1].x);
    EXPECT_EQ(header.length, 40);
}
