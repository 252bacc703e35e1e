#include "ostro/exchange/auto_update.h"
#include "ostro/exchange/message_data.h"
#include "ostro/util/utilities.h"

#include "installed_product.h"
#include "message_server.h"

#include "platform/toolbox/paths.h"
#include "platform/windows/messages.h"

#include <filesystem>
#include <fstream>

using namespace MVXHESK;

TEST_F(Product, DataComeFromItsOwnModule)
{
    std::vector<uint8_t> records = Record(4, Asset("page", "old"));
    std::ranges::copy(Record(4, Asset("page", "new.htm")), std::back_inserter(records));
    std::ranges::copy(Record(2, {1, 0, 9, 0, 0, 0}), std::back_inserter(records));
    WriteData(records);
    CHeskNLRFileHandler library;
    ASSERT_TRUE(library.SetUp(utf8_to_wide(folder / "program/Data"), L"AP01", L"Maker"));
    ASSERT_TRUE(library.LoadData(0));
    EXPECT_EQ(library.GetIdentifier(), L"LIC");
    EXPECT_EQ(library.LookupAsset(L"page"), L"new.htm");
    EXPECT_EQ(library.LookupAsset(L"Page"), L"");
    EXPECT_EQ(library.GetModeRecordValue(1), 9);
    EXPECT_EQ(library.GetFeatureExposure(1, L"any"), 1);
    EXPECT_EQ(library.GetModeValue(7), 2);
    for (const std::vector<uint8_t>& bad : {Record(4, {}), Record(6, {1}), std::vector<uint8_t>(18, 255)}) {
        WriteData(bad);
        EXPECT_FALSE(library.LoadData(0));
    }
    EXPECT_FALSE(library.LoadData(1));
}

TEST_F(Product, SettingsAndCountsOutliveTheProgram)
{
    WriteMachineSettings("[Maker]\n\"SourceID\"=\"SRC\"\n\"version\"=\"7\"\n");
    for (int launch = 1; launch <= 3; ++launch) {
        WHeskCoreMap cores;
        ASSERT_TRUE(cores.Init(texts));
        WHeskCoreBase& core = *cores.Current();
        core.RecordLaunch(0);
        core.RecordLaunch(1);
        EXPECT_EQ(ReadDword(HKEY_CURRENT_USER, L"Maker", L"totallaunchcount"), unsigned(launch));
        EXPECT_EQ(core.GetLaunchCount(), launch);
        core.UpdateLaunchCount(false);
        EXPECT_EQ(core.GetSetting("auto_update"), launch == 1 ? std::nullopt : std::optional<std::string>("opt-out"));
        core.SetSetting("auto_update", "opt-out", false);
        EXPECT_EQ(core.IsResourceCenterDue(0), launch == 1);
        core.SetProductTitle(L"<Version>");
        cores.SetLanguage(L"JP");
        EXPECT_EQ(core.GetTokenReplacer().ReplaceTokens(L"<License>_<sourceid>/<LangCode> <ProductTitle><Unknown>"),
                  L"LIC_SRC/JP 7");
        EXPECT_NE(core.GetStorageInfo().MessagesPath(true).find(L"/LIC_SRC/JP/"), std::wstring::npos);
    }
}

TEST_F(Product, WithoutDataThereAreSettingsButNoMessages)
{
    std::filesystem::remove_all(folder / "program/Data");
    CMessageData data;
    WHeskCoreBase& core = data.CreateCore(texts);
    EXPECT_FALSE(data.HasMessages());
    EXPECT_TRUE(core.SetSetting("auto_update", "opt-out", false));
    EXPECT_EQ(core.GetTokenReplacer().ReplaceTokens(L"<LangCode>"), L"EN");
    EXPECT_FALSE(data.StartRetrieval(true, false));
    EXPECT_EQ(data.LoadMessageStore(), nullptr);
}

TEST_F(Product, FurtherProductsShareTheService)
{
    WHeskCoreMap cores;
    EXPECT_FALSE(cores.AddProduct(L"AT01", texts));
    ASSERT_TRUE(cores.Init(texts));
    EXPECT_TRUE(cores.AddRelatedProduct(L"AT01", texts.application_folder, L"Data", L"Other"));
    EXPECT_FALSE(cores.AddProduct(L"AT02", {}));
    EXPECT_EQ(cores.FindCore(L""), cores.Current());
    EXPECT_EQ(cores.FindCore(L"AT02"), nullptr);
    EXPECT_EQ(cores.FindCore(L"AT01")->GetTokenReplacer().ReplaceTokens(L"<IsProduct><FeatureID>"), L"0AT01");
}

TEST_F(Product, LogsTakeTurns)
{
    std::vector<std::string> names;
    const std::string logs = wide_to_utf8(GetPrivateFolder()) + "/HeskLog";
    for (int start = 0; start < 6; ++start) {
        WHeskMFCUI log;
        log.Log(L"start " + std::to_wstring(start));
    }
    std::string names_left;
    for (int number = 0; number < 5; ++number)
        names_left += std::filesystem::exists(logs + std::to_string(number) + ".txt") ? 'y' : 'n';
    EXPECT_EQ(names_left, "yynyn");
    WriteMachineSettings("[Software\\Mivex\\Hesk]\n\"DisableLog\"=number:1\n");
    WHeskMFCUI().Log(L"nothing");
    EXPECT_FALSE(std::filesystem::exists(logs + "2.txt"));
}

class DownloadJobs : public Product
{
protected:
    const std::string job = "<dim_params id='x' title='Brushes & more' download_url='u' download_dir='d' "
                            "base_regkey='k'><downloads silent='0'><download url='a' size='12abc' saveas='b'/>"
                            "</downloads><runcommands run_option='1' initial_trigger='logon'>"
                            "<runcommand name='rm' param='-rf'/></runcommands></dim_params>";
};

TEST_F(DownloadJobs, AreWrittenDownAndReadBack)
{
    std::filesystem::create_directories(folder / "messages/X27");
    std::ofstream(folder / "messages/X27/page.htm") << "</dim_params>before" << job << "behind</dim_params>";
    WHeskCoreMap cores;
    cores.Init(texts);
    CMsgAutoUpdate update;
    update.SetCore(cores.Current());
    update.SetBaseKey(L"Maker");
    update.SetFolder(utf8_to_wide(folder / "messages"));
    EXPECT_TRUE(update.ShouldInstall("X27"));
    update.RunUpdate("X27/page.htm", false);
    const std::wstring path = GetCommonAppDataFolder() + L"/Mivex/Downloads/LIC_/X27/dim_params.xml";
    DimJob read;
    ASSERT_TRUE(read.Load(path));
    EXPECT_EQ(read.title, "Brushes & more");
    EXPECT_EQ(read.info.JobName(), L"X27");
    EXPECT_EQ(read.downloads.list.at(0).size, 12);
    EXPECT_EQ(read.commands.list.at(0).parameter, "-rf");
    EXPECT_FALSE(read.downloads.silent);

    WriteDword(HKEY_CURRENT_USER, L"Maker\\DIM\\Canceled", L"X27", 1);
    EXPECT_FALSE(update.ShouldInstall("X27"));
}

TEST_F(DownloadJobs, GoOnAtTheirOccasion)
{
    const std::wstring path = utf8_to_wide(folder / "job.xml");
    std::string text = job;
    text.replace(text.find("&"), 1, "and");
    text.replace(text.find("run_option"), 0, "install_ui_path='' ");
    std::ofstream(folder / "job.xml") << text;
    WriteString(HKEY_CURRENT_USER, L"k\\DIM\\PendingJobs\\x\\SubJobs", L"0", L"{00000001-0002-0003-0405-060708090A0B}");
    DimJob read;
    ASSERT_TRUE(read.Load(path));
    EXPECT_EQ(read.downloads.list[0].transfer,
              (std::array<uint8_t, 16>{1, 0, 0, 0, 2, 0, 3, 0, 4, 5, 6, 7, 8, 9, 10, 11}));
    const auto install = [&](DimTrigger trigger) {
        DimJob again;
        again.Load(path);
        again.SetCurrentTrigger(trigger);
        return again.ShouldInstall();
    };
    EXPECT_TRUE(install(DimTrigger::logon));
    EXPECT_FALSE(install(DimTrigger::app_launch));
    EXPECT_TRUE(install(DimTrigger::asked));
    read.info.SetSchedule(3);
    EXPECT_FALSE(read.info.IsScheduleDue());
    EXPECT_FALSE(install(DimTrigger::logon));
    EXPECT_TRUE(install(DimTrigger::asked));
    EXPECT_TRUE(read.info.IsScheduleDue());
    WriteString(HKEY_CURRENT_USER, L"k\\DIM\\Schedules\\x", L"Date", L"soon");
    EXPECT_TRUE(read.info.IsScheduleDue());
    WriteDword(HKEY_CURRENT_USER, L"k\\DIM\\PendingJobs\\x", L"state", 3);
    EXPECT_FALSE(install(DimTrigger::asked));
}

class Retrieval : public Product
{
protected:
    void SetUp() override
    {
        Product::SetUp();
        WriteMachineSettings("[Maker]\n\"SourceID\"=\"SRC\"\n\"MessageServerURL\"=\"" + server.Address("/") + "\"\n");
        server.Pages().Post("/", [this](const httplib::Request&, httplib::Response& response) {
            response.set_content("<multipart><response type='messages' status='ok'><messagelist ids='1'/><messages>" +
                                     messages + "</messages></response></multipart>",
                                 "text/xml");
        });
    }

    // What one start of the program brings.
    std::string Start(bool asked = false)
    {
        CMessageData data(server.Authority(), {.connecting = std::chrono::seconds(2)});
        data.CreateCore(texts);
        data.LoadMessageStore();
        std::string heard = std::to_string(data.CountMessages("", false));
        data.OnRetrieved([&](const ExchangeResult& result) { heard += result.outcome ? " new" : " failed"; });
        data.StartRetrieval(asked, false);
        WaitForEnd(data);
        return heard;
    }

    static void WaitForEnd(const CMessageData& data)
    {
        while (data.IsRetrieving()) {
            WaitMessageFor(20);
            MSG message;
            while (PeekMessage(&message, nullptr, 0, 0, PM_REMOVE))
                DispatchMessage(&message);
        }
    }

    MessageServer server;
    std::string messages = "<message id='1' type='Update' modified-timestamp='5'/>";
};

TEST_F(Retrieval, RunsOnceADayWithConsent)
{
    EXPECT_EQ(Start(), "0");
    EXPECT_TRUE(server.Heard().empty());
    write_choices(L"Maker", {.updates = true});
    EXPECT_EQ(Start(), "0 new");
    EXPECT_EQ(Start(), "1");
    EXPECT_EQ(Start(true), "1 new");
    write_choices(L"Maker", {});
    EXPECT_EQ(Start(), "1");
    EXPECT_EQ(server.Heard().size(), 2u);
}

TEST_F(Retrieval, ADayWithoutNetworkIsNotLost)
{
    write_choices(L"Maker", {.messages = true, .updates = true});
    const std::string authority = server.Authority();
    std::filesystem::rename(authority, authority + "x");
    EXPECT_EQ(Start(), "0 failed");
    std::filesystem::rename(authority + "x", authority);
    EXPECT_EQ(Start(), "0 new");
}

TEST_F(Retrieval, ABadAnswerSpoilsNoSetThatCameBefore)
{
    write_choices(L"Maker", {.messages = true, .updates = true});
    {
        CMessageData data(server.Authority());
        data.CreateCore(texts);
        data.LoadMessageStore();
        ASSERT_TRUE(data.StartRetrieval(false, false));
        WaitForEnd(data);
        messages = "<message id='1' modified-timestamp='6'><contents><content localpath='../x'>x</content></contents>"
                   "</message>";
        ASSERT_TRUE(data.StartRetrieval(true, false)); // the painter asks on the same day
        WaitForEnd(data);
    }
    EXPECT_EQ(Start(), "1");
}

TEST_F(Retrieval, EndsWhenThePainterNoLongerAgrees)
{
    server.KeepSilentAt("/slow");
    WriteMachineSettings("[Maker]\n\"SourceID\"=\"SRC\"\n\"MessageServerURL\"=\"" + server.Address("/slow") + "\"\n");
    write_choices(L"Maker", {.messages = true, .updates = true});
    CMessageData data(server.Authority());
    data.CreateCore(texts);
    std::optional<ExchangeResult> seen;
    data.OnRetrieved([&](const ExchangeResult& result) { seen = result; });
    ASSERT_TRUE(data.StartRetrieval(false, false));
    data.OnChoicesChanged();
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    EXPECT_TRUE(data.IsRetrieving());
    write_choices(L"Maker", {});
    const auto start = std::chrono::steady_clock::now();
    data.OnChoicesChanged();
    WaitForEnd(data);
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(2500));
    EXPECT_TRUE(seen && !seen->outcome && !seen->has_new_set);
}

TEST_F(Retrieval, QuittingStopsIt)
{
    server.KeepSilentAt("/slow");
    WriteMachineSettings("[Maker]\n\"SourceID\"=\"SRC\"\n\"MessageServerURL\"=\"" + server.Address("/slow") + "\"\n");
    const auto start = std::chrono::steady_clock::now();
    {
        CMessageData data(server.Authority());
        data.CreateCore(texts);
        EXPECT_TRUE(data.StartRetrieval(true, false));
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
    }
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(2500));
}
