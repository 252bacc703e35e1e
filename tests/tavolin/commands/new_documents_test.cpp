#include "tavolin/commands/new_documents.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_text.h"

#include <gtest/gtest.h>

namespace
{

struct NewLine {
    const char* keyword;
    std::string arguments;
    int32_t record_size;
};

// The text of a script becomes a record and comes back.
TEST(NewDocuments, KeepTheirScriptLine)
{
    session_init();
    const std::string sizes = "width 640 height 480 resolution   72.00000 width_unit 1 height_unit 1 resolution_unit 1 "
                              "paper_color red 255 green 250 blue 0";
    const NewLine lines[] = {{"new", sizes, 34},
                             {"new_3", "\"Five5\" " + sizes + " movie 0 frames 1", 44},
                             {"new_3", "\"Four\" " + sizes + " movie 1 frames 9", 44}};
    std::string printed;
    set_script_text_sink([&](std::string_view text) { printed += text; });
    for (const NewLine& line : lines) {
        const ScriptKeyword* keyword = find_script_keyword(line.keyword);
        ASSERT_TRUE(keyword);
        const auto written = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        ScriptTextCursor text(" " + line.arguments);
        ASSERT_TRUE(keyword->proc({.mode = ScriptMode::ParseText, .session = written.get(), .text = &text}));

        const auto read = session_reopen(*written);
        ScriptRecordHeader header;
        ASSERT_EQ(session_get_header(*read, header), ScriptRead::Done);
        EXPECT_EQ(header.length, line.record_size);
        printed.clear();
        EXPECT_TRUE(keyword->proc({.mode = ScriptMode::PrintText, .session = read.get(), .header = header}));
        EXPECT_EQ(printed, line.keyword + (" " + line.arguments) + "\n");
    }
    set_script_text_sink(nullptr);
}

} // namespace
