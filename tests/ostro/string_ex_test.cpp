#include "ostro/util/string_ex.h"

#include <climits>

TEST(WideText, CutsWithinItsLength)
{
    const WStringEx text = L"abcd";
    EXPECT_STREQ(text.Left(10), L"abcd");
    EXPECT_STREQ(text.Right(2), L"cd");
    EXPECT_STREQ(text.Mid(2, 10), L"cd");
    EXPECT_STREQ(text.Mid(2, INT_MAX), L"cd");
    EXPECT_STREQ(text.Mid(5, 1), L"");
    EXPECT_STREQ(text.Mid(-1, 1), L"a");
    EXPECT_EQ(text.Find(L'a', 4), -1);
    EXPECT_EQ(text.Find(L"cd", 1), 2);
}

TEST(WideText, TrimsBlanksButNoCarriageReturn)
{
    WStringEx text = L"\t \nword\r\n";
    text.Trim();
    EXPECT_STREQ(text, L"word\r");
    WStringEx blank = L" \t";
    blank.Trim();
    EXPECT_TRUE(blank.IsEmpty());
}

TEST(WideText, DoesNotSearchWhatItPutIn)
{
    WStringEx text = L"aaa";
    EXPECT_EQ(text.Replace(L"a", L"aa"), 3);
    EXPECT_STREQ(text, L"aaaaaa");
    EXPECT_EQ(text.Replace(L"", L"b"), 0);
    EXPECT_EQ(text.Insert(-3, L"x"), 7);
    EXPECT_EQ(text.Remove(L'a'), 6);
    EXPECT_STREQ(text, L"x");
}

TEST(WideText, EndsAtTheFirstZero)
{
    WStringEx text(L"ab\0cd", 5);
    EXPECT_EQ(text.GetLength(), 2);
    text.Append(L'e');
    EXPECT_STREQ(text, L"abe");
    std::wcscpy(text.GetBuffer(10), L"written");
    text.Append(text);
    EXPECT_STREQ(text, L"writtenwritten");
}

TEST(WideText, FormatsLongArgumentsAndItself)
{
    WStringEx text = std::wstring(5000, L'é');
    text.Format(L"<%ls|%d>", static_cast<const wchar_t*>(text), 7);
    EXPECT_EQ(text.GetLength(), 5004);
    EXPECT_STREQ(text.Right(3), L"|7>");
}
