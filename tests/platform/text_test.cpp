#include "platform/toolbox/paths.h"
#include "platform/toolbox/port.h"
#include "platform/toolbox/text.h"

namespace
{

struct Pascal {
    uint8_t bytes[256] = {};

    explicit Pascal(std::string_view text = {})
    {
        bytes[0] = uint8_t(text.copy(reinterpret_cast<char*>(bytes + 1), 255));
    }
    operator uint8_t*() { return bytes; }
    std::string Text() const { return {reinterpret_cast<const char*>(bytes + 1), bytes[0]}; }
};

} // namespace

TEST(PascalText, ReadsLooseBytesAsMacRoman)
{
    EXPECT_EQ(pascal_to_wide(Pascal("Caf\x8E \xC3\xA9\xC9")), L"Café é…");
}

TEST(FileNames, KeepBytesThatAreNoText)
{
    const std::string name = "/home/Caf\xE9 \xC3\xA9\xFF.png"; // from an old archive
    const std::wstring wide = to_wide(name);
    EXPECT_EQ(to_path(wide), name);
    EXPECT_EQ(without_broken_bytes(wide), L"/home/Caf\uFFFD é\uFFFD.png");
}

TEST(PascalText, IsCutAtACharacter)
{
    Pascal text;
    wide_to_pascal(std::wstring(254, L'x') + L"é", text);
    EXPECT_EQ(text.bytes[0], 254);
}

TEST(PascalText, TheMacintoshCharacterSetGoesBothWays)
{
    for (int byte = 0; byte < 256; ++byte)
        EXPECT_EQ(mac_roman_byte(mac_roman_character(uint8_t(byte))), byte);
    char text[256] = "\x8E";
    const int32_t length = Qmw_MacToAnsiBuf(text, 1);
    EXPECT_EQ(std::string(text, size_t(length)), "é");
    EXPECT_EQ(Qmw_AnsiToMacBuf(text, length), 1);
    EXPECT_EQ(text[0], '\x8E');
}

TEST(PascalText, NumbersAllowSignsAndBlanks)
{
    const std::pair<const char*, int32_t> cases[] = {
        {" -12 ", -12}, {"+7", 7}, {"12px", 0}, {"", 0}, {"99999999999", 2147483647}, {"-2147483648", INT32_MIN}};
    for (const auto& [text, expected] : cases) {
        int32_t number = 1;
        StringToNum(Pascal(text), &number);
        EXPECT_EQ(number, expected) << text;
    }
}

TEST(PascalText, ComparesWithoutCaseAndAccents)
{
    EXPECT_EQ(IUEqualString(Pascal("Été"), Pascal("ete")), 0);
    EXPECT_LT(CompareText(Pascal("Éclair"), Pascal("fan")), 0);
}

TEST(Dates, ReadWhatTheyWrite)
{
    const DateParts christmas = {2026, 12, 24, 18, 5, 9, 5};
    const uint32_t seconds = DateToSeconds(&christmas);
    for (const int8_t form : {kShortDate, kLongDate, kAbbreviatedDate}) {
        Pascal date;
        Pascal time;
        IUDateString(seconds, form, date);
        IUTimeString(seconds, true, time);
        DateParts read = {};
        ASSERT_TRUE(ParseDate(date, &read)) << date.Text();
        ASSERT_TRUE(ParseTime(time, &read)) << time.Text();
        EXPECT_EQ(DateToSeconds(&read), seconds);
        SecondsToDate(seconds, &read);
        EXPECT_EQ(read.weekday, christmas.weekday);
    }
    DateParts untouched = {};
    EXPECT_FALSE(ParseDate(Pascal("31 Feb 2026"), &untouched));
}
