#include "platform/screen/answers.h"
#include "platform/toolbox/paths.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/commands/key_sets.h"
#include "tavolin/commands/shortcut_categories.h"
#include "tavolin/commands/shortcut_editor.h"
#include "tests/tavolin/app/short_files.h"
#include "tests/tavolin/dialogs/dialog_fixture.h"
#include "tests/tavolin/materials/contents.h"

namespace
{

const ShortcutKeyTable some_keys = {{0x7A10, "MenuFile|Open"}, {0x0100'0061, "MenuFile|New"}};

TEST(KeySets, ComeBackFromTheirRecord)
{
    EXPECT_EQ(key_set_record(some_keys).size(), 2 * 68u);
    EXPECT_EQ(read_key_set_record(key_set_record(some_keys)), some_keys);
}

TEST(KeySets, LeaveOutDamagedEntries)
{
    std::vector<uint8_t> record = key_set_record(some_keys);
    std::fill_n(record.begin(), 64, uint8_t('x')); // a name without an end
    record.resize(record.size() + 40);
    EXPECT_EQ(read_key_set_record(record), (ShortcutKeyTable{{0x0100'0061, "MenuFile|New"}}));
}

TEST(KeySets, AreWrittenAsLines)
{
    EXPECT_EQ(key_set_text(some_keys), "MenuFile|Open,31248\rMenuFile|New,16777313\r");
    EXPECT_EQ(read_key_set_text(key_set_text(some_keys)), some_keys);
}

TEST(KeySets, TakeWhatIsSoundOfAText)
{
    const std::string text = "A|B,97\rA|Second,97\rno number,x\r,98\r" + std::string(37, 'k') + ",99\rC|D,100\r" +
                             std::string(600, 'x') + "\rE|F,101\r";
    EXPECT_EQ(read_key_set_text(text), (ShortcutKeyTable{{97, "A|B"}, {100, "C|D"}}));
}

class KeptKeys : public Contents
{
protected:
    void SetUp() override
    {
        format_shortcut_text(0x6110); // texts are read once, from the program's folder
        Contents::SetUp();
    }
    // The program as it is shipped runs one command by key.
    static void Start()
    {
        GetContentsManager().CloseAll();
        contents_start_check(false);
        ASSERT_TRUE(open_main_contents());
        get_command_item_tables().NewTable("Main");
        add_shortcut('a', "A|Shipped");
        start_key_sets();
    }
    void TearDown() override
    {
        get_command_item_tables().DeleteAllTables();
        Contents::TearDown();
    }
};

TEST_F(KeptKeys, AreThereAtTheNextStart)
{
    Start();
    const std::vector<KeySet> sets = list_key_sets();
    ASSERT_EQ(sets.size(), 1u);
    set_shortcut('b', "B|Mine");
    save_key_set(sets[0].id);
    save_current_key_set_choice(sets[0].id);

    Start();
    EXPECT_EQ(get_shortcut_command('b'), "B|Mine");
    EXPECT_TRUE(load_factory_key_set());
    EXPECT_EQ(get_shortcut_command('b'), "");
    EXPECT_EQ(get_shortcut_command('a'), "A|Shipped");
}

TEST_F(KeptKeys, TellWhenTheDiskIsFull)
{
    Start();
    const ShippedDialogs alerts;
    set_alerts_silenced(false);
    queue_answer(Question::Alert, {1, {}});
    save_key_set(1);
    EXPECT_TRUE(has_queued_answer(Question::Alert));
    const ShortFiles disk(0);
    save_key_set(1);
    EXPECT_FALSE(has_queued_answer(Question::Alert));
}

TEST_F(KeptKeys, TravelInFiles)
{
    Start();
    const std::wstring path = to_wide(top / "mine.dks");
    set_shortcut('b', "B|Mine");
    ASSERT_TRUE(export_key_set_file(path));
    EXPECT_FALSE(export_key_set_file(to_wide(top / "nowhere" / "mine.dks")));
    remove_shortcut('b');
    EXPECT_FALSE(import_key_set_file(to_wide(top / "missing.dks"), "Mine"));
    EXPECT_EQ(get_shortcut_command('a'), "A|Shipped");

    const std::optional<KeySet> set = import_key_set_file(path, "Mine");
    ASSERT_TRUE(set);
    EXPECT_EQ(get_shortcut_command('b'), "B|Mine");
    EXPECT_EQ(list_key_sets().size(), 2u);
    delete_key_set(set->id);
    EXPECT_EQ(list_key_sets().size(), 1u);
}

TEST(ShortcutEditor, KeepsKeysOfTheSystem)
{
    for (const ShortcutCode code : {0x0800'0061u, 0x6D10u, 0x0100'7610u})
        EXPECT_TRUE(is_reserved_shortcut(code)) << std::hex << code;
    for (const ShortcutCode code : {0x0900'0061u, 0x7610u, 0x0100'0061u})
        EXPECT_FALSE(is_reserved_shortcut(code)) << std::hex << code;
}

class ShortcutCommands : public testing::Test
{
protected:
    void SetUp() override { ASSERT_TRUE(ReloadCommandTables()); }
};

TEST_F(ShortcutCommands, StandBelowTheirMenus)
{
    const ShortcutCategories categories(get_command_item_tables());
    const auto place = categories.Find("MenuPreferences|Customize_Keys");
    ASSERT_TRUE(place);
    EXPECT_EQ(place->category, ShortcutCategory::Menus);
    const ShortcutCategoryTree& tree = categories.Tree(place->category);
    const ShortcutCategoryEntry& entry = tree[place->id - 1];
    EXPECT_EQ(entry.depth, 2);
    EXPECT_EQ(tree[entry.parentId - 1].commandKey, "MenuPreferences|Preferences");
    EXPECT_TRUE(tree[entry.parentId - 1].hasChildren);
}

TEST_F(ShortcutCommands, AreListedWithTheirKeys)
{
    EXPECT_EQ(format_shortcut_text(0), "");
    EXPECT_EQ(format_shortcut_text(0x0300'7610), "Ctrl+Shift+F4");
    const std::string html = shortcut_listing(ShortcutCategories(get_command_item_tables()));
    EXPECT_NE(html.find("<tr><td>Open...</td><td>Ctrl+O</td></tr>"), html.npos);
}

} // namespace
