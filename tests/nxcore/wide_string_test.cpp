#include "nxcore/strings/byte_string.h"
#include "nxcore/strings/wide_string.h"

namespace
{

TEST(WideString, PascalTextMayBeMacRoman)
{
    const unsigned char pascal[] = {3, 0x80, 0x41, 0x8E};
    EXPECT_EQ(TNxStringUTF8(pascal), L"ÄAé");
}

TEST(WideString, PascalTextComesBackWhole)
{
    for (const wchar_t* text : {L"", L"Öl & Wasser", L"油絵"}) {
        unsigned char pascal[256];
        TNxStringUTF8(text).ToPPtr(pascal);
        EXPECT_EQ(TNxStringUTF8(pascal), text);
    }
}

TEST(WideString, BuffersThatAreTooSmallGetAnEmptyText)
{
    char buffer[4] = "xyz";
    TNxStringUTF8("abcd").ToCPtr(buffer, sizeof buffer);
    EXPECT_STREQ(buffer, "");
    TNxStringUTF8("abc").ToCPtr(buffer, sizeof buffer);
    EXPECT_STREQ(buffer, "abc");
}

TEST(WideString, SearchesFromBothEnds)
{
    const TNxStringUTF8 text(L"a/b/c");
    EXPECT_EQ(text.FindCharPos('/', 2), 3u);
    EXPECT_EQ(text.FindCharPosFromRight('/'), 3u);
    EXPECT_EQ(text.FindCharPosFromRight('/', 2), 1u);
    EXPECT_EQ(text.Find(L"x"), TNxStringUTF8::kNotFound);
    EXPECT_EQ(text.Find(L"", 9), TNxStringUTF8::kNotFound);
    EXPECT_EQ(text.FindFirstOf("cb"), 2u);
    EXPECT_EQ(text.FindFirstNot('a'), 1u);
}

TEST(WideString, ReplacingGoesOnBehindWhatItInserted)
{
    TNxStringUTF8 text(L"aXbX");
    text.Replace(L"X", L"XX", 0);
    EXPECT_EQ(text, L"aXXbXX");
    text.Replace(L"", L"y", 0);
    EXPECT_EQ(text, L"aXXbXX");
}

TEST(WideString, ReadsAndWritesNumbers)
{
    EXPECT_EQ(TNxStringUTF8(L"-42abc").ToInt32(), -42);
    EXPECT_EQ(TNxStringUTF8(L"99999999999").ToInt32(), 0);
    EXPECT_EQ(TNxStringUTF8().FromInt(-7), L"-7");
    const unsigned char bytes[] = {0x00, 0xAB, 0x10};
    EXPECT_EQ(TNxStringUTF8().FromBinary(bytes, 3), L"00ab10");
}

TEST(WideString, TakesPathsApart)
{
    EXPECT_EQ(TNxStringUTF8(L"/a/b.txt").GetPathFromPathName(), L"/a/");
    EXPECT_EQ(TNxStringUTF8(L"/a/b.txt").GetFileNameFromPathName(), L"b.txt");
    EXPECT_EQ(TNxStringUTF8(L"b.txt").GetPathFromPathName(), L"b.txt");
}

TEST(WideString, KnowsNamesThatFoldersCannotHave)
{
    for (const wchar_t* name : {L"", L"   ", L"...", L"a ", L" a", L"a.", L"a/b", L"a:b", L"what?"})
        EXPECT_FALSE(TNxStringUTF8(name).IsFolderNameCompliant()) << TNxStringUTF8(name).GetUTF8();
    EXPECT_TRUE(TNxStringUTF8(L"Folder 1").IsFolderNameCompliant());
}

TEST(WideString, SortsByCodePointAndFoldsLatinLettersOnly)
{
    EXPECT_TRUE(TNxStringUTF8(L"z") < TNxStringUTF8(L"é"));
    EXPECT_TRUE(TNxStringUTF8(L"Brush").IsEqualNotCaseSensitive(L"bRUSH"));
    EXPECT_FALSE(TNxStringUTF8(L"É").IsEqualNotCaseSensitive(L"é"));
}

} // namespace
