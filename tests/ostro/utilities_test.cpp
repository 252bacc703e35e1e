#include "ostro/util/utilities.h"
#include "scratch_settings.h"

#include "platform/toolbox/text.h"

#include <sys/stat.h>

class Utilities : public ScratchSettings
{
protected:
    std::wstring Path(const std::string& name) { return utf8_to_wide(folder / name); }
};

TEST_F(Utilities, SettingsKeepTheirKinds)
{
    const std::vector<uint8_t> four{1, 2, 0, 0}, eight(8);
    WriteBinary(HKEY_CURRENT_USER, L"Maker", L"four", four);
    WriteBinary(HKEY_CURRENT_USER, L"Maker", L"eight", eight);
    WriteString(HKEY_CURRENT_USER, L"Maker", L"text", L" \tfive5\n");
    EXPECT_EQ(ReadDword(HKEY_CURRENT_USER, L"Maker", L"four"), 513u);
    EXPECT_EQ(ReadDword(HKEY_CURRENT_USER, L"Maker", L"eight"), std::nullopt);
    EXPECT_EQ(ReadString(HKEY_CURRENT_USER, L"Maker", L"eight"), L"");
    EXPECT_FALSE(WriteBinary(HKEY_CURRENT_USER, L"Maker", L"none", {}));
    wchar_t buffer[6];
    EXPECT_FALSE(ReadStringInto(HKEY_CURRENT_USER, L"Maker", L"text", std::span(buffer, 5)));
    EXPECT_FALSE(ReadStringInto(HKEY_CURRENT_USER, L"Maker", L"text", std::span(buffer, 0)));
    wchar_t enough[7];
    EXPECT_TRUE(ReadStringInto(HKEY_CURRENT_USER, L"Maker", L"text", enough));
    EXPECT_STREQ(enough, L"five5");
    EXPECT_FALSE(DeleteValueIfKeyExists(HKEY_CURRENT_USER, L"Other", L"text"));

    WriteMachineSettings("[Maker]\n\"text\"=\"of the machine\"\n");
    EXPECT_EQ(ReadString(HKEY_LOCAL_MACHINE, L"Maker", L"text"), L"of the machine");
    EXPECT_FALSE(WriteString(HKEY_LOCAL_MACHINE, L"Maker", L"text", L"changed"));
}

TEST_F(Utilities, ServerDataWithoutAValueGoes)
{
    SetServerDataValue(L"Maker", L"name", L"Żółw");
    EXPECT_EQ(ReadString(HKEY_CURRENT_USER, L"Maker\\ZRB\\ServerData", L"name"), L"Żółw");
    SetServerDataValue(L"Maker", L"name", L"");
    EXPECT_FALSE(DeleteValueIfKeyExists(HKEY_CURRENT_USER, L"Maker\\ZRB\\ServerData", L"name"));
}

TEST_F(Utilities, FoldersAreForTheUserAlone)
{
    EXPECT_TRUE(CreateFolderPath(Path("a/Новости/c/")));
    EXPECT_TRUE(CreateFolderPath(Path("a/Новости/c")));
    struct stat status;
    ASSERT_EQ(stat((folder / "a/Новости").c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 077, 0u);
    std::ofstream(folder / "file") << "x";
    EXPECT_FALSE(CreateFolderPath(Path("file")));
    EXPECT_TRUE(FileExists(Path("file")));
    EXPECT_FALSE(FileExists(Path("a")));
}

TEST_F(Utilities, PathsStayBelowTheirFolder)
{
    EXPECT_EQ(path_below(L"/a/", L"b\\c..d/e"), L"/a/b/c..d/e");
    for (const wchar_t* bad : {L"", L"..", L"b/../../c", L"b\\..\\..\\c", L"/etc/passwd", L"\\etc"})
        EXPECT_EQ(path_below(L"/a", bad), L"") << wide_to_utf8(bad);
    EXPECT_EQ(path_below(L"", L"b"), L"");
}

TEST_F(Utilities, TheDownloadManagerIsStartedWhereItIsInstalled)
{
    EXPECT_EQ(StartDownloadManager(Path(""), {L"a"}, true), 0);
    std::ofstream(folder / "DIM.exe") << "#!/bin/sh\nprintf '%s|' \"$@\" > \"$2\"\nexit 7\n";
    chmod((folder / "DIM.exe").c_str(), 0700);
    EXPECT_EQ(StartDownloadManager(Path(""), {L"two words; `x`", Path("heard")}, true), 7);
    std::string heard;
    std::getline(std::ifstream(folder / "heard"), heard);
    EXPECT_EQ(heard, "two words; `x`|" + folder / "heard" + "|");
}

TEST(ServiceTexts, QuotesATitleOnce)
{
    EXPECT_EQ(QuoteTitleValue(L"a title=b c"), L"a title=\"b\" c");
    EXPECT_EQ(QuoteTitleValue(L"title=b"), L"title=\"b\"");
    EXPECT_EQ(QuoteTitleValue(L"title=\"b\" c"), L"title=\"b\" c");
    EXPECT_EQ(QuoteTitleValue(L"other"), L"other");
    EXPECT_EQ(HexText(PackFourCharCodes("AB", "", "12345")), L"414200000000000031323334");
}

TEST(ServiceTexts, ReadsWhatMessagesSay)
{
    pugi::xml_document document;
    document.load_string("<messages><message id='M1' modified-timestamp='-5' priority='99999999999'/>"
                         "<message id='2'><contexts><context id='a'/><context id='b'/></contexts></message>"
                         "<message><contexts/></message></messages>");
    EXPECT_EQ(GetLatestTimestampText(document), "0");
    const pugi::xml_node plain = FindMessageById(document, "M1"), bound = FindMessageById(document, "2");
    EXPECT_EQ(GetPriority(plain), INT32_MAX);
    EXPECT_FALSE(FindMessageById(document, ""));
    EXPECT_FALSE(FindMessageById(document, "1 or 1=1"));
    EXPECT_TRUE(MessageMatchesContext(plain, "c"));
    EXPECT_TRUE(MessageMatchesContext(bound, "b"));
    EXPECT_TRUE(MessageMatchesContext(bound, ""));
    EXPECT_FALSE(MessageMatchesContext(bound, "c"));
    EXPECT_FALSE(MessageMatchesContext(bound.next_sibling(), ""));
}
