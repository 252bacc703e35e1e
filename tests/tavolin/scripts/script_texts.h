#pragma once

#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <sstream>
#include <string>

// Commands as text, and as the records that they make. `session_init` comes first.

inline std::unique_ptr<ScriptSession> script_of(const std::string& text)
{
    auto lines = std::make_shared<std::istringstream>(text);
    const auto written = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    for (std::string first; std::getline(*lines, first);) {
        const size_t blank = std::min(first.find(' '), first.size());
        const ScriptKeyword* const keyword = find_script_keyword(first.substr(0, blank));
        ScriptTextCursor cursor(first.substr(blank),
                                [lines](std::string& line) { return bool(std::getline(*lines, line)); });
        EXPECT_TRUE(keyword && keyword->proc({.mode = ScriptMode::ParseText,
                                              .session = written.get(),
                                              .text = &cursor,
                                              .first_mark = keyword->mark}))
            << text << int(cursor.Error());
    }
    session_finish(*written);
    return session_reopen(*written);
}

inline std::string text_of(ScriptSession& session)
{
    std::string text;
    set_script_text_sink([&text](std::string_view part) { text += part; });
    ScriptRecordHeader header;
    while (session_get_header(session, header) == ScriptRead::Done) {
        EXPECT_EQ(header.length % 2, 0);
        EXPECT_TRUE(print_script_record(session, header)) << header.opcode;
    }
    set_script_text_sink(nullptr);
    return text;
}

inline void play_text(const std::string& text)
{
    play_script_now(script_of(text), PlaybackMode::Script);
}
