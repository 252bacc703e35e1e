#include "nxcore/strings/ascii_translation.h"
#include "nxcore/strings/byte_string.h"

namespace
{

TEST(ByteString, FixedKindsCutWhatDoesNotFit)
{
    EXPECT_STREQ(TNxString15("12345678901234567890").StrGet(), "123456789012345");
    EXPECT_STREQ(TNxString15("12345678901234é").StrGet(), "12345678901234") << "never within a character";

    TNxString15 text("ABCDEFGHIJKLMN");
    text.InsertStr(TNxString15("XYZ"), 2);
    EXPECT_STREQ(text.StrGet(), "ABXYZCDEFGHIJKL");
}

TEST(ByteString, MissingTextIsEmpty)
{
    const char* missing = nullptr;
    EXPECT_STREQ(TNxString15(missing).StrGet(), "");
    EXPECT_STREQ(TNxDynamicString(missing).StrGet(), "");
}

TEST(ByteString, DynamicKindGrowsEvenWithItself)
{
    TNxDynamicString text("ab");
    for (int i = 0; i < 10; i++)
        text += text;
    EXPECT_EQ(text.ByteLength(), 2048u);
    text.InsertStr(text, 1);
    EXPECT_EQ(text.ByteLength(), 4096u);
    EXPECT_EQ(text.GetCharAt(1), 'a');
    TNxDynamicString copy(text, 4094, 0);
    EXPECT_STREQ(copy.StrGet(), "ab");
}

TEST(ByteString, PascalLengthIsCountedModulo256)
{
    const TNxString1023 text(std::string(300, 'x'));
    unsigned char pascal[256];
    text.ToPPtr(pascal);
    EXPECT_EQ(pascal[0], 44);
}

TEST(ByteString, IndicesCountCharacters)
{
    TNxString31 text("Zoë & Éa");
    EXPECT_EQ(text.Length(), 8u);
    EXPECT_EQ(text.GetCharAt(2), 0xEB);
    EXPECT_EQ(text.FindCharPos(0xC9, 0), 6);
    EXPECT_EQ(text.FindCharPosFromRight('Z', 7), 0);
    text.SetCharAt('e', 2);
    EXPECT_STREQ(text.StrGet(), "Zoe & Éa");
    EXPECT_TRUE(text.EraseStr(6, 100));
    EXPECT_STREQ(text.StrGet(), "Zoe & ");
    EXPECT_FALSE(text.EraseStr(6, 1));
}

TEST(ByteString, SearchBeginsAtTheGivenCharacter)
{
    EXPECT_EQ(TNxString15("abcdcd").SearchStr(TNxString15("cd"), 3), 4);
    EXPECT_EQ(TNxString15("abcdcd").SearchStr(TNxString15("cd"), 5), -1);
    EXPECT_EQ(TNxString15("abcdcd").SearchStr(TNxString15("x"), -1), -1);
}

TEST(ByteString, ReadsNumbersAsPeopleWriteThem)
{
    EXPECT_EQ(TNxString15("12,345").ToInt32(), 12345);
    EXPECT_EQ(TNxString15("  -7x").ToInt32(), -7);
    EXPECT_EQ(TNxString15("99999999999").ToInt32(), INT32_MAX);
    EXPECT_EQ(TNxString15("").ToInt32(), 0);
}

TEST(ByteString, WritesRoundedNumbers)
{
    const struct {
        float value;
        uint8_t digits;
        const char* text;
    } cases[] = {{3.14159f, 2, "3.14"}, {2.5f, 3, "2.500"}, {-1.005f, 1, "-1.0"}, {0.29f, 2, "0.29"},
                 {0.7f, 1, "0.7"},      {-0.3f, 0, "0"},    {-0.0001f, 2, "0.00"}};
    for (const auto& each : cases) {
        TNxString31 text;
        text.FromReal32(each.value, each.digits);
        EXPECT_STREQ(text.StrGet(), each.text);
    }
}

TEST(ByteString, OrderIgnoresCaseAndEqualityDoesNot)
{
    EXPECT_TRUE(TNxString15("apple") < TNxString15("Banana"));
    EXPECT_FALSE(TNxString15("abc") == TNxString15("ABC"));
    EXPECT_TRUE(TNxString15("Émile").IsEqualNotCaseSensitive(TNxString15("éMILE")));
}

TEST(ByteString, FourCharacterCodesBecomeText)
{
    TNxString15 text("a ");
    text += uint32_t(0x54455854);
    EXPECT_STREQ(text.StrGet(), "a TEXT");
    text.FromOSType(0x706E6700, false);
    EXPECT_STREQ(text.StrGet(), "png");
    text.FromOSType(31, false);
    EXPECT_STREQ(text.StrGet(), "31");
}

// The table stays for the whole process, so this test leaves one that changes nothing.
TEST(AsciiTranslation, DropsReplacesAndRefusesDamagedTables)
{
    std::vector<uint8_t> block(512);
    for (size_t code = 0; code < 256; code++)
        block[16 * (code % 16) + code / 16] = block[256 + 16 * (code % 16) + code / 16] = uint8_t(code);
    std::vector<uint8_t> identity = block;
    identity.insert(identity.end(), {0, 0});
    const auto put = [&](char code, uint8_t to) { block[size_t(16 * (code % 16) + code / 16)] = to; };
    put('a', 0);
    put('b', 27);
    put('c', 27);
    put('d', 'D');
    block.insert(block.end(), {5, 'b', 'x', 'y', 0, 'z', 0});

    InitAsciiTranslationTable(block.data(), uint32_t(block.size()));
    TNxString31 text("abcde");
    text.TranslateAscii(false);
    EXPECT_STREQ(text.StrGet(), "xyDe");
    EXPECT_EQ(TranslateCharacter('d', true), 'd');

    TNxString31 variant("@Mmac@Wdad@");
    variant.FromResourceText();
    EXPECT_STREQ(variant.StrGet(), "DD");

    InitAsciiTranslationTable(identity.data(), uint32_t(identity.size()));
    InitAsciiTranslationTable(block.data(), uint32_t(block.size() - 3));
    EXPECT_EQ(TranslateCharacter('d', false), 'd') << "a list that ends early";
}

} // namespace
