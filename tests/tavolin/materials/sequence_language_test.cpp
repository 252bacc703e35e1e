#include <gtest/gtest.h>

#include "tavolin/materials/sequence_language.h"

TEST(SequenceLanguage, WritesSequencesInShort)
{
    const SequenceLanguage threads(".1234567890ABCDEFGHIJKLMNOPQRSTUVWXYZ");
    const std::pair<const char*, const char*> cases[] = {
        {"1-8", "12345678"},
        {"8-1", "87654321"},
        {"1<1", "123456781"},
        {"1-8 -> 20", "12345678123456781234"},
        {"123|", "1232"},
        {"12`", "21"},
        {"12,34", "1234"},
        {"12~345", "132415"},
        {"1234 # 1", "4123"},
        {"1234 # 5", "4123"},
        {"1234 rot 9 -> 6", "412341"},
        {"[1 3 2 2]", "11122"},
        {"[1 1 2 2 3 1|]", "122322"},
        {"12 : 13", "1324"},
        {"12 * 3", "121212"},
        {"1>3", "1876543"},
        {"1<>3", "123"},
        {"(1-4)| , 5", "12343 2 5"},
        {"1234 perm 21", "2143"},
    };
    for (const auto& [text, sequence] : cases) {
        std::string expected = sequence;
        std::erase(expected, ' ');
        EXPECT_EQ(threads.Evaluate(text), expected) << text;
    }
    for (const char* wrong :
         {"", "1-1", "12 * 0", "12 * 3x", "(12", "12)", "()", "12 34", ", 1", "[1]", "[1 200]", "1?2", "|"})
        EXPECT_EQ(threads.Evaluate(wrong), std::nullopt) << wrong;
    EXPECT_EQ(threads.Evaluate("12 * 1000")->size(), SequenceLanguage::longest);
}
