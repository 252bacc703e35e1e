#include "nxcore/memory/exception.h"
#include "nxcore/memory/result.h"
#include "nxcore/resources/stream.h"
#include "nxcore/resources/token.h"

namespace
{

std::string written(TNxstrstream& stream)
{
    std::string text(size_t(stream.Tell()), '\0');
    stream.Seek(0, 0);
    stream.Read(text.data(), uint32_t(text.size()));
    return text;
}

TEST(MemoryStream, ReadsWhatRemains)
{
    char bytes[] = "0123456789";
    TNxstrstream stream(bytes, 10);
    stream.Seek(10, 0);
    EXPECT_EQ(stream.state, TNxiostream::kEnd);
    stream.Seek(11, 0);
    EXPECT_EQ(stream.state, TNxiostream::kFailed);
    EXPECT_EQ(stream.Tell(), 10);
    stream.Seek(6, 0);
    char buffer[8];
    stream.Read(buffer, 8);
    EXPECT_EQ(stream.lastCount, 4u);
    EXPECT_EQ(stream.state, TNxiostream::kEnd);
    stream.Write("abc", 3);
    EXPECT_EQ(stream.state, TNxiostream::kFailed) << "no room";
}

TEST(TextStream, ReadsWordsAndNumbers)
{
    std::string text = "  \"a b\" word -12 1.25e1 1e10 7-8 x";
    TNxstrstream stream(text.data(), int32_t(text.size()));
    TNxString31 quoted;
    char word[5];
    int32_t number = 0;
    double real = 0;
    double tooLarge = 1;
    stream >> quoted;
    stream.ReadWord(word, sizeof word);
    stream >> number >> real >> tooLarge;
    EXPECT_STREQ(quoted.StrGet(), "a b");
    EXPECT_STREQ(word, "word");
    EXPECT_EQ(number, -12);
    EXPECT_EQ(real, 12.5);
    EXPECT_EQ(tooLarge, 0);
    int32_t next = 0;
    stream >> number >> next;
    EXPECT_EQ(number, 7);
    EXPECT_EQ(next, -8) << "a sign begins a number";
    stream >> number;
    EXPECT_TRUE(stream.state & TNxiostream::kFailed);
}

TEST(TextStream, RefusesAWordThatDoesNotFit)
{
    std::string text = "longer";
    TNxstrstream stream(text.data(), int32_t(text.size()));
    char word[4];
    stream.ReadWord(word, sizeof word);
    EXPECT_STREQ(word, "");
    EXPECT_TRUE(stream.state & TNxiostream::kFailed);
}

TEST(TextStream, WritesNumbersAndQuotes)
{
    TNxstrstream stream;
    stream << 3.14159265358 << ' ' << -0.5 << ' ' << int32_t(-7) << TNxString15("a\"b") << endl;
    EXPECT_EQ(written(stream), "3.14159265 -0.5 -7\"a\\\"b\"\r\n");
}

TEST(BinaryStream, IsBigEndianAndCountsItsTexts)
{
    TNxByteSwapStream stream;
    stream << int32_t(258) << 1.0f << TNxString255("abc") << TNxString1023("abc");
    EXPECT_EQ(written(stream), std::string("\0\0\1\2\x3F\x80\0\0\3abc\0\0\0\3abc", 19));
    stream.Seek(0, 0);
    int32_t number = 0;
    float real = 0;
    TNxString255 shorter;
    TNxString1023 longer;
    stream >> number >> real >> shorter >> longer;
    EXPECT_EQ(number, 258);
    EXPECT_EQ(real, 1);
    EXPECT_STREQ(shorter.StrGet(), "abc");
    EXPECT_STREQ(longer.StrGet(), "abc");
}

TEST(BinaryStream, RefusesATextThatCannotBeSoLong)
{
    char bytes[] = "\x7F\xFF\xFF\xFFxyz";
    TNxByteSwapStream stream(bytes, 7);
    TNxString1023 text("old");
    stream >> text;
    EXPECT_EQ(stream.state, TNxiostream::kFailed);
    EXPECT_STREQ(text.StrGet(), "");
}

TEST(Tokens, AreWordsOfFourCharacters)
{
    const std::pair<uint32_t, const char*> cases[] = {{0x54455854, "TEXT"}, {0x61620000, "ab''"}, {0x61206263, "a"}};
    for (const auto& [code, text] : cases) {
        TNxstrstream stream;
        NxToken::PutToken(stream, code);
        EXPECT_EQ(written(stream), text);
    }
    TNxstrstream stream;
    NxToken::IndentToken(stream);
    stream.tokenIndent.depth = 3;
    NxToken::IndentToken(stream);
    EXPECT_EQ(written(stream), "   ");
    EXPECT_THROW(NxToken::FailReadFile(), TNxException);
}

} // namespace
