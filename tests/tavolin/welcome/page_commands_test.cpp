#include "tavolin/welcome/page_commands.h"

#include "nxcore/strings/wide_string.h"

#include "tavolin/base/texts/xml_tree.h"
#include "tavolin/commands/command_items.h"
#include "tavolin/welcome/branded_picture.h"
#include "tests/tavolin/app/scratch_folder.h"

TEST(PageCommands, DecodeEscapesAndKeepIncompleteOnes)
{
    const std::pair<const char*, const char*> cases[] = {
        {"/art/my%20cat.rif", "/art/my cat.rif"}, {"%3a", "0"}, {"100%", "100%"}, {"50%2", "50%2"}, {"%D0%96", "Ж"}};
    for (const auto& [text, decoded] : cases)
        EXPECT_EQ(decode_percent_escapes(text), decoded) << text;
}

TEST(PageCommands, FindSeveralParametersInOneAddress)
{
    const std::wstring address = L"daubery://left/WebLeft.html;daubery://leftoffline/tips/";
    EXPECT_EQ(parse_command_parameter(L"daubery://left/", address), L"WebLeft.html");
    EXPECT_EQ(parse_command_parameter(L"daubery://leftoffline/", address), L"tips/");
    EXPECT_EQ(parse_command_parameter(L"daubery://right/", address), L"");
}

TEST(PageCommands, AreAtThePaintersOwnKeys)
{
    CommandItemTables before = std::exchange(get_command_item_tables(), {});
    get_command_item_tables().NewTable("Own");
    set_shortcut(shortcut_cmd | 'p', "MenuFile|New");
    set_shortcut(shortcut_cmd | 'n', "MenuFile|Print");
    EXPECT_EQ(link_of_shortcut(shortcut_cmd | 'p'), L"daubery://new/");
    EXPECT_EQ(link_of_shortcut(shortcut_cmd | 'n'), L"");
    EXPECT_EQ(link_of_shortcut('p'), L"");
    get_command_item_tables() = std::move(before);
}

TEST(BrandedLayouts, HaveElementsForEachPlatform)
{
    const ScratchFolder folder;
    XmlTreeReader layout;
    ASSERT_TRUE(layout.Load(TNxStringUTF8(folder.Write("a.xml", R"(<book>
        <first platform="mac" x="1"/><first x="2"/>
        <second platform="win" x="3"/><second x="4"/>
        <third x="5"/>
    </book>)"))));
    const XmlElement& root = *layout.Root();
    EXPECT_EQ(layout_number(*platform_element(root, "first"), "x"), 2);
    EXPECT_EQ(layout_number(*platform_element(root, "second"), "x"), 3);
    EXPECT_EQ(platform_element(root, "third"), nullptr);
}
