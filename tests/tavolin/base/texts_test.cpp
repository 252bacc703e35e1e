#include "nxcore/strings/wide_string.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/content/resource_folders.h"
#include "tavolin/base/texts/filled_text.h"
#include "tavolin/base/texts/language.h"
#include "tavolin/base/texts/string_substitution.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/texts/xml_menu.h"
#include "tavolin/base/texts/xml_tree.h"
#include "tests/tavolin/app/scratch_folder.h"

namespace
{

TEST(StringTable, LaterFilesHaveTheLastWord)
{
    ScratchFolder place;
    StringTable table;
    EXPECT_TRUE(table.LoadFile(place.Write("a.xml", R"(<strings>
        <string key="lost" value="before any category"/>
        <category key="Box">
          <string key="one" value="old"/><string key="two" value="Größe" os="win"/>
          <string key="three" value="x" os="mac"/><string key="four"/>
        </category></strings>)"),
                               false));
    EXPECT_TRUE(table.LoadFile(
        place.Write("b.xml", R"(<s><category key="Box"><string key="one" value="new"/></category></s>)"), false));
    EXPECT_EQ(table.Lookup(L"Box", L"one"), L"new");
    EXPECT_EQ(table.LookupPath(L"Box|two"), L"Größe");
    EXPECT_EQ(table.Lookup(L"Box", L"three"), L"~three~");
    EXPECT_EQ(table.LookupPath(L"no separator"), L"no separator");
    EXPECT_EQ(table.CategorySize(L"Box"), 2);
    EXPECT_EQ(table.KeyAt(L"Box", 1), L"two");
}

TEST(StringTable, FillsInEachProductNameOnce)
{
    ScratchFolder place;
    const std::wstring path = place.Write(
        "a.xml",
        R"(<s><category key="c"><string key="k" value="{ShortProductName} {ShortProductName}"/></category></s>)");
    StringTable table;
    table.LoadFile(path, true);
    EXPECT_EQ(table.Lookup(L"c", L"k"), L"Tavolin {ShortProductName}");
    table.LoadFile(path, false);
    EXPECT_EQ(table.Lookup(L"c", L"k"), L"{ShortProductName} {ShortProductName}");
}

TEST(FilledText, PutsEachValueWhereItBelongs)
{
    EXPECT_EQ(filled_text(L"{1}: {0} {2} {0", {L"a{1}", L"b"}), L"b: a{1} {2} {0") << "values are no places";
}

TEST(XmlTree, KeepsWhatStandsBeforeTheDamage)
{
    ScratchFolder place;
    XmlTreeReader reader;
    EXPECT_TRUE(reader.Load(place.Write("a.xml", "<a b='1'><item>\n\t\ta b</item><title/><item/></a>")));
    EXPECT_EQ(reader.Root()->Attribute("b"), "1");
    EXPECT_EQ(reader.Root()->Attribute("c"), "");
    EXPECT_EQ(reader.Root()->FirstChildNamed("item")->text, "a b");
    EXPECT_EQ(reader.Root()->ChildrenNamed("item").size(), 2u);

    EXPECT_FALSE(reader.Load(place.Write("b.xml", "<a><b><c></b></a>")));
    EXPECT_EQ(reader.Root()->name, "a");
    EXPECT_FALSE(reader.Load(place.Write("c.xml", "")));
    EXPECT_FALSE(reader.Load((place.path / "missing").wstring()));
    EXPECT_EQ(reader.Root(), nullptr);
}

TEST(XmlTree, DecodesAmpersandsFirst)
{
    std::string text = "&amp;lt;";
    xml_replace_entities(text, false);
    EXPECT_EQ(text, "<");
    text = "<&";
    xml_replace_entities(text, true);
    EXPECT_EQ(text, "&lt;&amp;");
}

TEST(XmlMenu, NumbersItsItemsFromOne)
{
    ScratchFolder place;
    const XmlMenu menu(place.Write("m.xml", "<menu title='Style'><item title='A'/><x><item title='B'/></x></menu>"));
    EXPECT_EQ(menu.Title(), L"Style");
    EXPECT_EQ(menu.ItemText(0), L"");
    EXPECT_EQ(menu.ItemText(2), L"B");
    EXPECT_EQ(menu.ItemText(3), L"");
}

TEST(ResourceFolders, PreferTheEnglishFolderToTheRoot)
{
    ScratchFolder place;
    place.Shipped("Dialogs/a.xml", "");
    place.Shipped("b.xml", "");
    TNxStringUTF8 path;
    EXPECT_TRUE(find_resource_folder(L"dialogs", path));
    EXPECT_EQ(std::string(path), (place.path / "Resources/11.2/Dialogs/").string());
    place.Shipped("EN/B.xml", "");
    EXPECT_TRUE(find_resource_folder(L"b.xml", path));
    EXPECT_EQ(std::string(path), (place.path / "Resources/11.2/EN/B.xml").string());
    EXPECT_FALSE(find_localized_resource(L"Dialogs", path));
}

TEST(Language, IsAskedForOnceInAnAddress)
{
    const struct {
        const wchar_t* address;
        const wchar_t* result;
    } cases[] = {{L"http://a", L"http://a?lang=EN"},
                 {L"http://a?b=1", L"http://a?b=1&lang=EN"},
                 {L"http://a?lang=DE", L"http://a?lang=DE"}};
    for (const auto& each : cases) {
        TNxStringUTF8 address = each.address;
        add_language_query(address);
        EXPECT_EQ(address, each.result);
    }
}

// Leaves the compiled names for other tests.
TEST(Feature, EditionsAddAndRemoveNames)
{
    ScratchFolder place;
    Feature& features = Feature::Instance();
    features.UseCompiledNames();
    EXPECT_TRUE(features.IsEnabled("NoLayers"));
    EXPECT_FALSE(features.IsEnabled("Scripting"));
    EXPECT_TRUE(features.LoadEdition(
        place.Write("e.xml", "<edition><remove feature='NoLayers'/><add feature='Scripting'/></edition>")));
    EXPECT_FALSE(features.IsEnabled("NoLayers"));
    EXPECT_TRUE(feature_enabled("Scripting"));
    EXPECT_FALSE(features.LoadEdition((place.path / "missing").wstring()));
    EXPECT_TRUE(features.IsEnabled("NoLayers"));
}

TEST(Substitution, KnowsNamesAndReferences)
{
    CStringSubstitution& substitution = CStringSubstitution::Instance();
    substitution.SetSubstitute("Oils", "Ölfarben");
    std::string out;
    EXPECT_TRUE(substitution.SubstituteString("Oils", out));
    EXPECT_EQ(out, "Ölfarben");
    EXPECT_FALSE(substitution.SubstituteString("Chalk", out));
    EXPECT_EQ(out, "Chalk");
    EXPECT_TRUE(substitution.SubstituteString("<str t=00123 i=004>", out));
    EXPECT_EQ(out, "<str t=00123 i=004>") << "nobody has the item";
    EXPECT_TRUE(substitution.SubstituteString("<str t=00123 i=004>Pastels</str>", out));
    EXPECT_EQ(out, "Pastels");
    CStringSubstitution::Release();
}

TEST(Substitution, FindsTheFormatControlOfACategory)
{
    ScratchFolder place;
    int32_t table = -1;
    int32_t index = -1;
    EXPECT_FALSE(CStringSubstitution::ReadFormatControl(
        place.Write("a.xml", "<a><format-control-parameters substitution-table='5'/></a>"), table, index));
    EXPECT_EQ(table, -1);
    EXPECT_TRUE(CStringSubstitution::ReadFormatControl(
        place.Write("b.xml",
                    "<a><format-control-parameters substitution-table='5' substitution-index='7'/><damaged</a>"),
        table, index));
    EXPECT_EQ(index, 7);
}

} // namespace
