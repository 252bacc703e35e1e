#include "platform/toolbox/file_names.h"
#include "tavolin/base/binding/automatic_source.h"
#include "tavolin/base/binding/events.h"
#include "tavolin/base/binding/preference_file.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/binding/xml_file.h"
#include "tavolin/base/pictures/picture_promise.h"
#include "tests/tavolin/app/scratch_folder.h"

#include <csignal>
#include <sys/resource.h>

using namespace DataBinding;

namespace
{

struct Listener : IDataListener {
    void OnDataChanged(IDataSource* source) override
    {
        calls++;
        if (react)
            react(source);
    }

    int calls = 0;
    std::function<void(IDataSource* source)> react;
};

TEST(DataSource, TellsOnlyOfRealChanges)
{
    DataSource<int32_t> source("", 1);
    Listener listener;
    source.AddListener(&listener, false);
    source.SetValue(1);
    EXPECT_EQ(listener.calls, 0);
    source.SetValue(2);
    EXPECT_EQ(listener.calls, 1);
    source.AddListener(&listener, true);
    source.SetValue(3);
    EXPECT_EQ(listener.calls, 3) << "known once, though added twice";
}

TEST(DataSource, ListenersMayEndWhileTheyAreTold)
{
    DataSource<int32_t> source("", 0);
    auto listeners = std::vector<std::unique_ptr<Listener>>(3);
    for (auto& listener : listeners) {
        listener = std::make_unique<Listener>();
        source.AddListener(listener.get(), false);
    }
    std::ranges::sort(listeners);
    int lastCalls = 0;
    listeners[0]->react = [&](IDataSource*) { listeners[1].reset(); };
    listeners[2]->react = [&](IDataSource*) { lastCalls++; };
    source.SetValue(1);
    EXPECT_EQ(lastCalls, 1);
}

TEST(DataSource, MayEndWhileItTells)
{
    auto source = std::make_unique<DataSource<int32_t>>("", 0);
    Listener first;
    Listener second;
    first.react = second.react = [&](IDataSource*) { source.reset(); };
    source->AddListener(&first, false);
    source->Connect(&second, false);
    source->SetValue(1);
    EXPECT_EQ(first.calls + second.calls, 1);
    EXPECT_EQ(first.GetSource(), nullptr);
}

TEST(DataSource, ForgetsAListenerThatWentElsewhereAndEnded)
{
    DataSource<int32_t> before("", 0);
    DataSource<int32_t> after("", 0);
    {
        Listener listener;
        before.AddListener(&listener, false);
        before.Connect(&listener, false);
        after.AddListener(&listener, false);
    }
    before.SetValue(1);
    after.SetValue(1);
}

TEST(DataSource, SetTextRefusesWhatIsNoValue)
{
    DataSource<int16_t> source("", 7);
    EXPECT_THROW(source.SetText(L"32768"), BadConversion);
    EXPECT_EQ(source.GetValue(), 7);
    source.SetText(L"-0");
    EXPECT_EQ(source.GetValue(), 0);
}

TEST(ValueConversion, ReadsWhatItWrites)
{
    EXPECT_EQ(ConversionPolicy<uint32_t>::ToText(4278190080u), L"-16777216");
    EXPECT_EQ(ConversionPolicy<uint32_t>::FromText(L"-16777216"), 4278190080u);
    EXPECT_EQ(ConversionPolicy<double>::ToText(1234.5), L"1234.5");
    EXPECT_EQ(ConversionPolicy<double>::FromText(L"1234.5"), 1234.5);
    using Texts = std::vector<std::wstring>;
    EXPECT_EQ(ConversionPolicy<Texts>::ToText({L"ab", L""}), L"<2>ab<0>");
    EXPECT_EQ(ConversionPolicy<Texts>::FromText(L"<2>ab<0>"), (Texts{L"ab", L""}));
    EXPECT_EQ(ConversionPolicy<Texts>::ToText({L"\U0001F3A8a"}), L"<3>\U0001F3A8a"); // as files count
    EXPECT_EQ(ConversionPolicy<Texts>::FromText(L"<3>\U0001F3A8a<1>b"), (Texts{L"\U0001F3A8a", L"b"}));
    EXPECT_EQ(ConversionPolicy<std::vector<NativePicturePromise>>::ToText({{}, {}}), L"<0><0>");
}

TEST(ValueConversion, RefusesWhatIsNoValue)
{
    for (const wchar_t* text : {L"", L"5-", L"--5", L" 5", L"5 ", L"+", L"32768"})
        EXPECT_THROW(ConversionPolicy<int16_t>::FromText(text), BadConversion);
    for (const wchar_t* text : {L"TRUE", L" 1", L"", L"2"})
        EXPECT_THROW(ConversionPolicy<bool>::FromText(text), BadConversion);
    for (const wchar_t* text : {L"x<1>a", L"<>a", L"<1a", L"<3>ab"})
        EXPECT_THROW(ConversionPolicy<std::vector<std::wstring>>::FromText(text), BadConversion);
}

TEST(SourceRegistry, AWaitingListenerMeetsItsSource)
{
    DataSourceRegistry& registry = DataSourceRegistry::Instance();
    Listener listener;
    registry.SetPending("late", &listener);
    {
        Listener other;
        registry.SetPending("never", &other);
    }
    DataSource<bool> never("never", true);
    DataSource<bool> source("late", true);
    EXPECT_EQ(listener.calls, 1);
    EXPECT_EQ(registry.Find("late"), &source);
    EXPECT_EQ(find_source<bool>("late"), &source);
    EXPECT_EQ(find_source<int32_t>("late"), nullptr) << "another type";
}

TEST(SourceRegistry, TheFirstOfTwoSourcesDoesNotTakeTheNameOfTheSecond)
{
    auto first = std::make_unique<DataSource<bool>>("twice", true);
    DataSource<bool> second("twice", true);
    first.reset();
    EXPECT_EQ(DataSourceRegistry::Instance().Find("twice"), &second);
}

TEST(AutomaticSource, LivesAsLongAsSomebodyListens)
{
    DataSourceRegistry& registry = DataSourceRegistry::Instance();
    const std::string name = "automatic <long> auto-test = 5 ;";
    IDataSource* source = registry.Find(name);
    ASSERT_NE(source, nullptr);
    Listener stranger;
    source->RemoveListener(&stranger);
    {
        Listener first;
        Listener second;
        source->AddListener(&first, false);
        source->AddListener(&second, false);
        set_source_value<int32_t>("auto-test", 6);
        source->RemoveListener(&first);
        EXPECT_EQ(registry.Find(name), source);
        EXPECT_EQ(find_source<int32_t>("auto-test")->GetValue(), 6);
    }
    EXPECT_EQ(registry.Find("auto-test"), nullptr);
    EXPECT_EQ(find_source<int32_t>(name)->GetValue(), 5);
    destroy_automatic_sources();
    EXPECT_EQ(registry.Find("auto-test"), nullptr);
}

TEST(AutomaticSource, EndsAfterItHasTold)
{
    auto* source = dynamic_cast<TypedDataSource<bool>*>(find_automatic_source("automatic <bool> auto-end = 0 ;"));
    Listener first;
    Listener second;
    first.react = second.react = [&](IDataSource* told) {
        told->RemoveListener(&first);
        told->RemoveListener(&second);
    };
    source->AddListener(&first, false);
    source->AddListener(&second, false);
    source->SetValue(true);
    EXPECT_EQ(first.calls + second.calls, 1);
    EXPECT_EQ(DataSourceRegistry::Instance().Find("auto-end"), nullptr);
}

TEST(AutomaticSource, OutlivesOneOfItsConnections)
{
    IDataSource* source = find_automatic_source("automatic <bool> auto-connected = 0 ;");
    Listener stays;
    source->Connect(&stays, false);
    {
        Listener ends;
        source->Connect(&ends, false);
    }
    set_source_value("auto-connected", true);
    EXPECT_EQ(stays.calls, 1);
    destroy_automatic_sources();
}

TEST(AutomaticSource, NamesMustBeWhole)
{
    for (const char* name : {"automatic <double> x = 1 ;", "automatic <bool> x", "<bool> x = 1 ;", "automatic"})
        EXPECT_EQ(find_automatic_source(name), nullptr) << name;
    EXPECT_THROW(find_automatic_source("automatic <bool> x = maybe ;"), BadConversion);
    EXPECT_EQ(find_source<int32_t>("automatic <Fixed> fixed-test = -1 ;")->GetValue(), -65535);
    destroy_automatic_sources();
}

TEST(Events, ForgetRespondersThatEnded)
{
    struct Responder : EventResponder {
        using EventResponder::EventResponder;
        void OnDrag(intptr_t a, intptr_t b) override { sum += int(a + b); }
        int sum = 0;
    };
    Event drag(EventKind::Drag);
    Event click(EventKind::Click);
    Responder responder("test-responder");
    EXPECT_TRUE(bind_event_to_responder("event-responder:test-responder", drag));
    EXPECT_TRUE(bind_event_to_responder("test-responder", click));
    {
        Responder gone("test-gone");
        drag.AddResponder(&gone);
    }
    EXPECT_FALSE(bind_event_to_responder("test-gone", drag));
    drag.Fire(2, 3);
    click.Fire(100);
    EXPECT_EQ(responder.sum, 5);
}

class PreferenceFile : public testing::Test
{
protected:
    std::wstring Path() const { return (place.path / "prefs.xml").wstring(); }

    ScratchFolder place;
};

TEST_F(PreferenceFile, KeepsNamesAndTextsWithAnyCharacter)
{
    const std::vector<std::wstring> texts = {
        L"", L"  ", L" a ", L"a\r\nb\tc", L"<&>'\"]", L"油絵", L"x'] | //*['", file_name_to_wide("/home/caf\xE9.rif")};
    {
        DataSourceSerializer file(Path());
        for (const std::wstring& text : texts)
            file.WriteText(w_to_mb(text), text);
        file.WriteList("list", texts);
        EXPECT_TRUE(file.Write());
    }
    const DataSourceSerializer file(Path());
    for (const std::wstring& text : texts)
        EXPECT_EQ(file.ReadText(w_to_mb(text)), text);
    EXPECT_EQ(file.ReadList("list"), texts);
    EXPECT_EQ(file.ReadText("missing"), std::nullopt);
}

TEST_F(PreferenceFile, LeavesWhatItDoesNotKnow)
{
    place.Write("prefs.xml", "<preferences><!--note--><other a='1'/></preferences>");
    DataSourceSerializer file(Path());
    file.WriteText("x", L"1");
    file.WriteText("x", L"2");
    EXPECT_TRUE(file.Write());
    const std::string text = place.Read("prefs.xml");
    EXPECT_THAT(text, testing::HasSubstr("<!--note-->"));
    EXPECT_THAT(text, testing::HasSubstr("<other a=\"1\""));
    EXPECT_THAT(text, testing::HasSubstr("<datasource name=\"x\">2</datasource>"));
}

TEST_F(PreferenceFile, LeavesWhatAnotherProgramChanged)
{
    place.Write("prefs.xml", "<preferences><datasource name='a'>1</datasource></preferences>");
    DataSourceSerializer here(Path()), there(Path());
    there.WriteText("a", L"2");
    there.WriteList("b", {L"x"});
    ASSERT_TRUE(there.Write());
    for (const wchar_t* const own : {L"3", L"4"}) {
        here.WriteText("a", L"1");
        here.WriteText("c", own);
        ASSERT_TRUE(here.Write());
    }
    const DataSourceSerializer file(Path());
    EXPECT_EQ(file.ReadText("a"), L"2");
    EXPECT_EQ(file.ReadList("b"), std::vector<std::wstring>{L"x"});
    EXPECT_EQ(file.ReadText("c"), L"4");
}

TEST_F(PreferenceFile, GivesWayToAnotherWithItsOwnValues)
{
    DataSource<int32_t> source("number", 7, true);
    source.SetValue(8);
    source.Write();
    source.SetValue(9);
    source.Reload();
    EXPECT_EQ(source.GetValue(), 8);
    DataSourceSerializer::DestroyAll();
    std::filesystem::remove_all(place.path / "data");
    source.Reload();
    EXPECT_EQ(source.GetValue(), 7) << "as at first";
}

TEST_F(PreferenceFile, SavesWhatItCanOfADamagedFileAndKeepsTheFile)
{
    const std::string damaged =
        "<preferences><datasource name='a'>1</datasource><datasource name='b'>12</datasource><datasource name='c'>12";
    place.Write("prefs.xml", damaged);
    DataSourceSerializer file(Path());
    EXPECT_EQ(file.ReadText("b"), L"12");
    EXPECT_EQ(file.ReadText("c"), std::nullopt);
    EXPECT_TRUE(file.Write());
    EXPECT_EQ(place.Read("prefs.xml.damaged"), damaged);
    EXPECT_EQ(DataSourceSerializer(Path()).ReadText("a"), L"1");
}

TEST_F(PreferenceFile, StaysWhenTheDiskIsFull)
{
    const std::string damaged = "<preferences><datasource name='a'>1</datasource><datasource name='b'>1";
    place.Write("prefs.xml", damaged);
    DataSourceSerializer file(Path());
    rlimit before = {};
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit full = {0, before.rlim_max};
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    const bool written = file.Write();
    setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, handler);
    EXPECT_FALSE(written);
    EXPECT_EQ(place.Read("prefs.xml"), damaged);
}

TEST(XmlFile, MakesTheElementsThatAPathNames)
{
    ScratchFolder place;
    XmlFile file((place.path / "x.xml").wstring());
    EXPECT_TRUE(file.Set<int32_t>(L"/a/b[@k='x]y/z']/c", 5));
    EXPECT_TRUE(file.Set<int32_t>(L"/a/b[@k='x]y/z']/c", 6));
    EXPECT_TRUE(file.Set<bool>(L"/a/b[@k]/@on", true));
    EXPECT_TRUE(file.SetList(L"/a/list", L"item", {L"1", L"2"}));
    EXPECT_FALSE(file.SetText(L"a/b", L"x"));
    EXPECT_FALSE(file.SetText(L"/a/", L"x"));
    file.SetBasePath(L"/a/");
    EXPECT_EQ(file.Get<int32_t>(L"b[@k='x]y/z']/c"), 6);
    EXPECT_EQ(file.Get<bool>(L"b/@on"), true);
    EXPECT_EQ(file.Get<int32_t>(L"b/@k"), std::nullopt);
    EXPECT_EQ(file.GetList(L"list/item")->size(), 2u);
    EXPECT_EQ(file.GetText(L"b[@k="), std::nullopt) << "no path";
}

TEST(XmlFile, JoinsPathsWithOneSlash)
{
    EXPECT_EQ(join_xml_path(L"/a/", L"//b"), L"/a/b");
    EXPECT_EQ(join_xml_path(L"", L"/x"), L"/x");
    EXPECT_EQ(join_xml_path(L"/a", L""), L"/a");
    EXPECT_TRUE(xpath_selects_attribute(L"/a/@b"));
    for (const wchar_t* path : {L"/a/b[@c='d']", L"/a/", L"@b", L"/a/@b]"})
        EXPECT_FALSE(xpath_selects_attribute(path));
}

TEST(PicturePromise, SharesOnePictureAndKeepsItsKeeper)
{
    struct Keeper : NativePicturePromiseKeeper {
        explicit Keeper(int& made) : made(made) {}
        std::wstring GetDisplayName(const std::wstring& key) const override { return key; }
        std::shared_ptr<NativePicture> Produce(const std::wstring&) override
        {
            made++;
            return {std::make_shared<int>(), reinterpret_cast<NativePicture*>(1)};
        }
        int& made;
    };
    int made = 0;
    auto keeper = std::make_shared<Keeper>(made);
    NativePicturePromise first(L"a", keeper);
    NativePicturePromise second = first;
    keeper.reset();
    EXPECT_EQ(first.Get(), second.Get());
    EXPECT_EQ(made, 1);
    first = {};
    EXPECT_NE(second.Get(), nullptr);
    EXPECT_EQ(first.Get(), nullptr);
}

} // namespace
