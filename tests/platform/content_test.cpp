#include "platform/toolbox/dialog_templates.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/menus.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/resources.h"
#include "platform/toolbox/text.h"
#include "temporary_folder.h"

#include <cstdio>
#include <fstream>
#include <sstream>

// The compiler of content/ against the readers of what it writes.
class ContentCompiler : public testing::Test
{
protected:
    void Write(const std::string& name, const std::string& text)
    {
        const std::filesystem::path path = m_folder / ("content/" + name);
        std::filesystem::create_directories(path.parent_path());
        std::ofstream(path) << text;
    }

    // What it says; empty when all went well.
    std::string Compile()
    {
        const auto top = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "../../..";
        const std::string command = "cd " + m_folder.Path() + " && python3 " +
                                    std::filesystem::canonical(top).string() +
                                    "/tools/content/compile.py --output out --cache cache content 2>&1";
        FILE* output = popen(command.c_str(), "r");
        std::string text;
        for (char part[256]; std::fgets(part, sizeof part, output);)
            text += part;
        pclose(output);
        return text;
    }

    std::string Read(const std::string& name)
    {
        std::ostringstream text;
        text << std::ifstream(m_folder / ("out/" + name)).rdbuf();
        return text.str();
    }

    TemporaryFolder m_folder;
};

TEST_F(ContentCompiler, WritesRecordsThatTheToolboxReads)
{
    Write("brushes/dialogs.xml", R"(<resources>
  <alert id="6" size="300 100">
    <button at="200 60" size="80 24">OK</button>
    <text at="10 10" size="280 40">Caf&#233;
       ^0</text>
  </alert>
  <menu id="28" title="Edit"><item key="Z">Undo</item><line/><item submenu="30" enabled="no">More</item></menu>
  <string-list id="5"><s>first</s><s>second</s></string-list>
  <patterns id="1"><pattern>AA 55 AA 55 AA 55 AA 55</pattern></patterns>
  <data type="ABCD" id="-3" name="Named"><i16>1 -2</i16><bytes>FF</bytes></data>
</resources>)");
    ASSERT_EQ(Compile(), "");
    const int16_t file = OpenResFileW(utf8_to_wide(m_folder / "out/EN/Tavolin.rsr"), kReadResources);
    ASSERT_GT(file, 0);

    const Handle list = GetResource('DITL', 6);
    const auto items = read_item_list({*list, size_t(GetHandleSize(list))});
    ASSERT_TRUE(items);
    EXPECT_EQ(items->at(0).kind, 4);
    EXPECT_EQ(items->at(0).rect, (Rect{60, 200, 84, 280}));
    EXPECT_EQ(items->at(1).text, "Café ^0");

    const MenuHandle menu = MacGetMenu(28);
    ASSERT_TRUE(menu);
    EXPECT_EQ(CountMenuItems(menu), 3);
    int16_t submenu = 0;
    GetItemMark(menu, 3, &submenu);
    EXPECT_EQ(submenu, 30);
    DisposeMenu(menu);

    uint8_t text[256];
    GetIndString(text, 5, 2);
    EXPECT_EQ(pascal_to_wide(text), L"second");
    const Handle data = GetNamedResource('ABCD', reinterpret_cast<ConstPascal>("\5Named"));
    ASSERT_TRUE(data);
    EXPECT_EQ(std::string(reinterpret_cast<char*>(*data), size_t(GetHandleSize(data))),
              std::string("\0\1\xFF\xFE\xFF", 5));
    CloseResFile(file);
}

TEST_F(ContentCompiler, JoinsTheTextsOfAllSubsystems)
{
    Write("app/files/EN/StringData.xml", "<strings><category key='A'><string key='1' value='ä'/></category></strings>");
    Write("brushes/files/EN/StringData.xml",
          "<strings><category key='A'><string key='2' value='b'/></category></strings>");
    ASSERT_EQ(Compile(), "");
    const std::string joined = Read("EN/StringData.xml");
    EXPECT_NE(joined.find("&#228;"), std::string::npos);
    EXPECT_NE(joined.find("key='2'"), std::string::npos);
}

TEST_F(ContentCompiler, NamesFileAndLineOfEveryMistakeAndWritesNothing)
{
    Write("app/a.xml",
          "<resources>\n<alert id='6' size='3'/>\n<alert id='7' size='3 4'><buton/></alert>\n</resources>");
    Write("app/b.xml", "<resources>\n<alert id='8'");
    Write("app/c.xml", "<resources>\n<picture id='1' image='cut.png'/>\n</resources>");
    Write("app/cut.png", "\x89PNG");
    Write("app/files/x.xml", "<s><string key='1' value=''/></s>");
    Write("brushes/files/x.xml", "<s>\n<string key='1' value=''/></s>");
    const std::string mistakes = Compile();
    for (const char* place : {"content/app/a.xml:2:", "content/app/a.xml:3:", "content/app/b.xml:2:",
                              "content/app/c.xml:2:", "content/brushes/files/x.xml:2:"})
        EXPECT_NE(mistakes.find(place), std::string::npos) << place << "\n" << mistakes;
    EXPECT_FALSE(std::filesystem::exists(m_folder / "out"));
}
