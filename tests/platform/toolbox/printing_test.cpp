#include "tests/platform/temporary_folder.h"
#include "toolbox_session.h"

#include "platform/toolbox/memory.h"
#include "platform/toolbox/pictures.h"
#include "platform/toolbox/printing.h"
#include "platform/toolbox/text.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>

// A printer that keeps what it gets.
class Printing : public testing::Test, protected ToolboxSession
{
protected:
    Printing()
    {
        const std::string program = folder / "lp";
        std::ofstream(program) << "#!/bin/sh\nfor file; do :; done\ncp \"$file\" \"" << folder / "printed"
                               << "\"\n"
                               << "echo \"$2 $4 $5 $6\" > \"" << folder / "options"
                               << "\"\n";
        std::filesystem::permissions(program, std::filesystem::perms::owner_all);
        path = std::getenv("PATH");
        setenv("PATH", (folder.Path() + ":/usr/bin:/bin").c_str(), 1);
        PrintDefault(record);
    }
    ~Printing() override
    {
        setenv("PATH", path.c_str(), 1);
        DisposeHandle(plain_handle(record));
    }

    std::string Read(const std::string& name)
    {
        std::ifstream file(folder / name);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    TemporaryFolder folder;
    std::string path;
    THPrint record = reinterpret_cast<THPrint>(NewHandleClear(120));
};

TEST_F(Printing, HandsTheDrawnPagesToThePrinter)
{
    PrOpen();
    ASSERT_EQ(PrError(), 0);
    (*record)->paper = 1;
    screen.TypeText(L"3");
    screen.TypeKey(VK_RETURN, L"\r");
    ASSERT_TRUE(PrJobDialog(record));
    Qmw_SetPrintFileName(reinterpret_cast<ConstPascal>("\5$(ls)"));
    const TPPrPort port = PrOpenDoc(record);
    ASSERT_TRUE(port);
    Rect band;
    ASSERT_TRUE(Qmw_PrOpenPageBand(port, &band));
    EXPECT_EQ(band, (*record)->page);
    PaintRect(&band);
    EXPECT_FALSE(Qmw_PrOpenPageBand(port, &band));
    PrClosePage(port);
    PrCloseDoc(port);
    EXPECT_EQ(PrError(), 0);
    EXPECT_EQ(Read("printed").substr(0, 5), "%PDF-");
    EXPECT_EQ(Read("options"), "3 $(ls) -o media=A3\n");
}

TEST_F(Printing, PagesThatTheProgramWritesInPostScriptStayAsTheyAre)
{
    PrOpen();
    const TPPrPort port = PrOpenDoc(record);
    ASSERT_TRUE(port);
    const Handle text = NewHandle(0);
    for (const std::string line : {"100 200 moveto 400 200 lineto stroke\r\n", "(Sea) show\r\n"}) {
        PrOpenPage(port, nullptr);
        PicComment(kPostScriptBegin, 0, nullptr);
        SetHandleSize(text, 0);
        PtrAndHand(line.data(), text, int64_t(line.size()));
        PicComment(kPostScriptText, int16_t(line.size()), text);
        PicComment(kPostScriptEnd, 0, nullptr);
        PrClosePage(port);
    }
    DisposeHandle(text);
    PrCloseDoc(port);
    EXPECT_EQ(PrError(), 0);
    const std::string printed = Read("printed");
    EXPECT_EQ(printed.substr(0, 4), "%!PS");
    EXPECT_NE(printed.find("100 200 moveto 400 200 lineto stroke"), std::string::npos);
    EXPECT_NE(printed.find("%%Pages: 2"), std::string::npos);
}

TEST_F(Printing, SavesThePagesWhereThereIsNoPrinter)
{
    std::filesystem::remove(folder / "lp");
    setenv("PATH", folder.Path().c_str(), 1);
    PrintDefault(record);
    PrOpen();
    Qmw_SetPrintFileName(reinterpret_cast<ConstPascal>("\3Sea"));
    const TPPrPort port = PrOpenDoc(record);
    PrOpenPage(port, nullptr);
    PrClosePage(port);
    screen.TypeText(utf8_to_wide(folder / "Sea"));
    screen.TypeKey(VK_RETURN, L"\r");
    PrCloseDoc(port);
    EXPECT_EQ(PrError(), 0);
    EXPECT_EQ(Read("Sea.pdf").substr(0, 5), "%PDF-");
}

TEST_F(Printing, OffersTheOtherPrinters)
{
    const auto write_program = [&](const char* name, const std::string& text) {
        std::ofstream(folder / name) << "#!/bin/sh\n" << text;
        std::filesystem::permissions(folder / name, std::filesystem::perms::owner_all);
    };
    write_program("lpstat", "echo Attic\necho Cellar\n");
    write_program("lp", "echo \"$7 $8\" > \"" + (folder / "options") + "\"\n");
    const auto print = [&](int row) {
        screen.Click((1024 - 280) / 2 + 30, 768 / 4 + 81 + 22 * row);
        screen.TypeKey(VK_RETURN, L"\r");
        ASSERT_TRUE(PrJobDialog(record));
        const TPPrPort port = PrOpenDoc(record);
        PrOpenPage(port, nullptr);
        PrClosePage(port);
        PrCloseDoc(port);
    };
    print(2);
    EXPECT_EQ(Read("options"), "-d Cellar\n");
    print(0);
    EXPECT_EQ(Read("options").substr(0, 3), "-- ");
}

TEST_F(Printing, SetsThePageUp)
{
    const Rect upright = (*record)->page;
    screen.TypeKey(VK_TAB, L"\t");
    const auto click = [&](int h, int v) { screen.Click((1024 - 280) / 2 + h, 768 / 4 + v); };
    click(160, 47); // Landscape
    screen.TypeKey(VK_RETURN, L"\r");
    ASSERT_TRUE(PrStlDialog(record));
    EXPECT_EQ((*record)->page.right, upright.bottom);
    EXPECT_EQ((*record)->page.bottom, upright.right);

    click(160, 91); // No margins
    click(160, 25); // Portrait
    screen.TypeKey(VK_RETURN, L"\r");
    ASSERT_TRUE(PrStlDialog(record));
    EXPECT_EQ((*record)->page, (Rect{0, 0, 3508, 2480})) << "A4 at 300 units per inch";
}
