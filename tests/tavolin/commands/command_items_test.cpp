#include "platform/toolbox/events.h"
#include "tavolin/commands/command_items.h"
#include "tests/tavolin/app/scratch_folder.h"

#include <gtest/gtest.h>

namespace
{

bool read_text(CommandItemTables& tables, const std::string& text)
{
    const ScratchFolder folder;
    return read_command_tables(tables, folder.Write("table.xml", text));
}

struct WrittenKey {
    const char* key;
    ShortcutCode code; // 0: left out
};

class ShortcutTexts : public testing::TestWithParam<WrittenKey>
{
};

TEST_P(ShortcutTexts, BecomeCodes)
{
    CommandItemTables tables;
    ASSERT_TRUE(read_text(tables, "<t><table tableID='Main'><keySequence itemRef='MenuFile|New'>" +
                                      std::string(GetParam().key) + "</keySequence></table></t>"));
    const ShortcutKeyTable& table = tables.tables["Main"];
    EXPECT_EQ(table.size(), GetParam().code ? 1u : 0u);
    EXPECT_EQ(table.contains(GetParam().code), GetParam().code != 0);
}

INSTANTIATE_TEST_SUITE_P(, ShortcutTexts,
                         testing::Values(WrittenKey{"<key cmd='true'>a</key>", 0x0100'0061},
                                         WrittenKey{"<key cmd='true' shift='true'>VK_F4</key>", 0x0300'7610},
                                         WrittenKey{"<key>VK_SPACE</key>", 0x3120},
                                         WrittenKey{"<key>VK_&#68;ELETE</key>", 0x757F},
                                         WrittenKey{"<key>a</key><key/>", 0},
                                         WrittenKey{"<key>VK_A_NAME_THAT_NO_KEY_COULD_HAVE</key>", 0}));

TEST(CommandTables, KeepWhatIsMeantForThisProgram)
{
    CommandItemTables tables;
    ASSERT_TRUE(read_text(tables,
                          "<t><item guidRef='MenuFile|Lost'/>"
                          "<keySequence itemRef='MenuFile|Lost'><key>x</key></keySequence>"
                          "<commandBarData guid='Bar'><item guidRef='MenuFile|New' os='win'/>"
                          "<item guidRef='MenuFile|Other' os='mac'/><item guidRef='MenuFile|Off' enable-key='x'/>"
                          "<item guidRef='MenuFile|A_name_that_is_far_too_long_to_keep'/>"
                          "<item guidRef='MenuFile|Open' customizable='no' readonly='true'/>"
                          "</commandBarData></t>"));
    const CommandBar* bar = tables.FindBar("Bar");
    ASSERT_TRUE(bar);
    EXPECT_EQ(bar->items, (std::vector<std::string>{"MenuFile|New", "MenuFile|Open"}));
    EXPECT_EQ(bar->fixedItems, std::set<std::string>{"MenuFile|Open"});
    EXPECT_EQ(bar->readonlyItems, std::set<std::string>{"MenuFile|Open"});
}

TEST(CommandTables, TellOfDamagedFiles)
{
    CommandItemTables tables;
    EXPECT_FALSE(read_text(tables, "<t><commandBarData guid='Bar'>"));
    EXPECT_FALSE(read_command_tables(tables, L"/nowhere/table.xml"));
    EXPECT_FALSE(tables.SelectShortcutTable("Main"));
}

TEST(Shortcuts, AreMadeOfKeyEvents)
{
    EventRecord event = {};
    event.what = keyDown;
    event.message = 'S' | 0x0100;
    event.modifiers = cmdKey | shiftKey | alphaLock;
    EXPECT_EQ(shortcut_of_key(event), 0x0300'0073u);
    event.message = 0x757F;
    event.modifiers = optionKey;
    EXPECT_EQ(shortcut_of_key(event), 0x0800'757Fu);
}

} // namespace
