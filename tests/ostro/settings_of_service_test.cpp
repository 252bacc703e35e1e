#include "fixed_values.h"
#include "ostro/store/policy_files.h"
#include "ostro/store/storage_folders.h"
#include "ostro/tracking/feature_tracker.h"
#include "ostro/util/schedule.h"
#include "ostro/util/utilities.h"
#include "scratch_settings.h"

#include "platform/toolbox/text.h"

#include <csignal>
#include <ctime>
#include <filesystem>
#include <sys/wait.h>
#include <unistd.h>

TEST(Tokens, GiveWayToTheirValues)
{
    FixedValues values{{L"LangCode", L"EN"}, {L"Both", L"<langcode>-<LangCode>"}, {L"Same", L"<Same>"}, {L"", L"?"}};
    WTokenReplacer replacer;
    EXPECT_EQ(replacer.ReplaceTokens(L"<LangCode>"), L"<LangCode>");
    replacer.SetProvider(&values);
    const std::pair<const wchar_t*, const wchar_t*> cases[] = {
        {L"<none><LangCode>", L"<none>EN"}, {L"a<BOTH>b<LANGCODE>", L"aEN-ENbEN"},
        {L"<Same><LangCode>", L"<Same>EN"}, {L"<>", L"?"},
        {L"<LangCode> < EN", L"EN < EN"},   {L"1 > 0 <LangCode>", L"1 > 0 EN"},
    };
    for (const auto& [text, expanded] : cases)
        EXPECT_EQ(replacer.ReplaceTokens(text), expanded);

    FixedValues endless{{L"a", L"x<a><a>"}};
    replacer.SetProvider(&endless);
    EXPECT_LT(replacer.ReplaceTokens(L"<a>").size(), 100000000u);
}

TEST(Tokens, FitABufferWithTheirTerminator)
{
    FixedValues values{{L"a", L"0123456789"}};
    WTokenReplacer replacer;
    replacer.SetProvider(&values);
    wchar_t buffer[11] = L"<a>";
    int32_t size = 10;
    EXPECT_FALSE(replacer.ExpandInBuffer(buffer, size));
    EXPECT_STREQ(buffer, L"<a>");
    EXPECT_EQ(size, 10);
    size = 11;
    EXPECT_TRUE(replacer.ExpandInBuffer(buffer, size));
    EXPECT_STREQ(buffer, L"0123456789");
}

TEST(Tokens, PlugInsAnswerEverything)
{
    CHeskPlugIn plug_ins;
    plug_ins.SetUp(L"Maker", L"/nowhere/", L"");
    EXPECT_EQ(plug_ins.GetTokenValue(L"x"), L"");
}

class ServiceSettings : public ScratchSettings
{
};

TEST_F(ServiceSettings, TwoFoldersTakeTurns)
{
    FixedValues values{{L"License", L"L/1"}, {L"SourceID", L"S"}, {L"LangCode", L"EN"}};
    WTokenReplacer tokens;
    tokens.SetProvider(&values);
    CMessageStorageInfo storage;
    EXPECT_EQ(storage.MessagesPath(true), L"");
    storage.Init(L"Maker", tokens);
    EXPECT_EQ(ReadDword(HKEY_CURRENT_USER, L"Maker", L"CacheNumber"), 2u);
    const std::wstring start = utf8_to_wide(folder / "data/Mivex/Messages/L_1_S/EN/MessageCache");
    EXPECT_EQ(storage.MessagesPath(true), start + L"2/Messages");
    EXPECT_EQ(storage.MessagesPath(false), start + L"1/Messages");
    EXPECT_NE(storage.PreloadMessagesPath(), storage.MessagesPath(false));
    EXPECT_EQ(storage.CachePath(true, L"../x"), L"");
    EXPECT_EQ(storage.WorkflowFolder(), storage.PreloadPath(L"Workflow"));
    CreateFolderPath(storage.CachePath(true, L"Workflow"));
    EXPECT_EQ(storage.WorkflowFolder(), start + L"2/Workflow");

    storage.CommitCacheNumber(false);
    EXPECT_EQ(storage.CacheNumber(true), 2);
    CMessageStorageInfo next;
    next.Init(L"Maker", tokens);
    EXPECT_EQ(next.CacheNumber(true), 1);
    WriteDword(HKEY_CURRENT_USER, L"Maker", L"CacheNumber", 3);
    next.Init(L"Maker", tokens);
    EXPECT_EQ(next.CacheFolder(true), L"");
    EXPECT_EQ(next.CacheNumber(false), 1);

    FixedValues unlicensed{{L"License", L""}, {L"SourceID", L"S"}, {L"LangCode", L"EN"}};
    tokens.SetProvider(&unlicensed);
    CMessageStorageInfo empty;
    empty.Init(L"Maker", tokens);
    EXPECT_EQ(empty.MessagesPath(true), L"");
}

TEST_F(ServiceSettings, FeaturesAreCountedAndReported)
{
    WFeatureTracker tracker;
    tracker.SetBaseKey(L"Maker");
    EXPECT_EQ(tracker.BuildRequest(), L"");
    for (int use = 0; use < 3; ++use)
        tracker.TrackUsage(L"Blur");
    EXPECT_EQ(tracker.BuildRequest(), L"<request version=\"1\" type=\"feature_usage_track\">\n<feature_usage_list>\n"
                                      L"<feature_usage id=\"Blur\" usagecount=\"3\" />\n</feature_usage_list>\n"
                                      L"</request>\n");
    tracker.OnResponse(L"Ok");
    EXPECT_EQ(tracker.BuildRequest(), L"");
    EXPECT_EQ(ReadDword(HKEY_CURRENT_USER, L"Maker\\featureusg\\Totals", L"Blur"), 3u);
}

TEST(ServiceData, ReadsWholeRecordsOnly)
{
    std::vector<uint8_t> records(2 * 260 + 100);
    records[0] = 'A';
    records[256] = 1, records[258] = 2, records[259] = 255;
    records[260 + 256] = 9;
    WHeskFeatureDataIter features;
    WFeatureExposureMap exposures;
    EXPECT_EQ(exposures.GetExposure(L"B", 1), 0);
    ASSERT_TRUE(features.LoadRecords(make_data_block(records)));
    exposures.LoadFeatureRecords(features);
    EXPECT_EQ(exposures.GetExposure(L"A", 4), 255);
    EXPECT_EQ(exposures.GetExposure(L"A", 5), -1);
    EXPECT_EQ(exposures.GetExposure(L"B", 1), 9);
    EXPECT_EQ(exposures.FindExposure(L"B", 1), std::nullopt);

    WHeskAppModeDataIter modes;
    EXPECT_FALSE(modes.LoadRecords({}));
    EXPECT_FALSE(modes.LoadRecords({200, 0, 0, 0, 1, 0, 1, 0, 0, 0}));
    const std::vector<uint8_t> values{3, 0, 7, 0, 0, 0, 4, 0, 8, 0, 0, 0, 255, 255, 9, 0, 0, 0};
    EXPECT_TRUE(modes.LoadRecords(make_data_block(values)));
    EXPECT_EQ(modes.Value(3), 7);
    EXPECT_EQ(modes.Value(4), 0);
    EXPECT_EQ(modes.Value(0), 0);
}

class Schedules : public ScratchSettings
{
protected:
    using Moment = WHeskScheduleDataIter::Moment;
    using Record = std::array<int, 5>; // trigger, type, interval, limit, mode

    static std::vector<uint8_t> Block(std::initializer_list<Record> phases)
    {
        std::vector<uint8_t> bytes;
        const auto put = [&](int number, int count) {
            for (int byte = 0; byte < count; ++byte)
                bytes.push_back(uint8_t(number >> (8 * byte)));
        };
        for (const auto& [trigger, type, interval, limit, mode] : phases) {
            put(trigger, 2), put(type, 2), put(interval, 2), put(limit, 4), put(mode, 2);
        }
        return make_data_block(bytes);
    }

    // One letter for each start of the program.
    std::string Starts(std::initializer_list<Record> phases, int count, int trigger = 1)
    {
        std::string answers;
        for (int start = 0; start < count; ++start) {
            WHeskScheduleDataIter schedule;
            schedule.Load(phases.size() ? Block(phases) : std::vector<uint8_t>(), L"Maker", codes);
            answers += schedule.IsDue(trigger, Moment::start) ? 'y' : 'n';
        }
        return answers;
    }

    void GoBack(const wchar_t* key, const wchar_t* name, int days)
    {
        WriteString(HKEY_CURRENT_USER, key, name, std::to_wstring(std::time(nullptr) - int64_t(days) * 86400 - 5));
    }

    const std::array<uint8_t, 12> codes{'a', 0, 0, 0, 'b', 0, 0, 0, 'c'};
};

TEST_F(Schedules, CountStarts)
{
    EXPECT_EQ(Starts({}, 2), "yy");
    EXPECT_EQ(Starts({{1, 0, 3, -1, 0}}, 7), "ynnynny");
}

TEST_F(Schedules, GoOnWithTheNextPhase)
{
    EXPECT_EQ(Starts({{1, 0, 1, 2, 0}, {1, 1, 7, -1, 0}}, 4), "yyyn");
    GoBack(L"Maker\\b", L"LastLaunchTime", 7);
    EXPECT_EQ(Starts({}, 2), "yn");
    GoBack(L"Maker\\b", L"LastLaunchTime", -4000); // the clock was wrong once
    EXPECT_EQ(Starts({}, 2), "yn");
}

TEST_F(Schedules, WaitForDays)
{
    EXPECT_EQ(Starts({{1, 2, 0, 3, 1}, {1, 0, 1, -1, 0}}, 2), "nn");
    GoBack(L"Maker\\c", L"StartDate", 3);
    EXPECT_EQ(Starts({}, 2), "yy");
}

TEST_F(Schedules, StartOverOnceAndEnd)
{
    EXPECT_EQ(Starts({{1, 0, 1, 1, 0}, {3, 0, 1, -1, 0}}, 3), "yyy");
    EXPECT_EQ(Starts({}, 1, 2), "n"); // nothing for this one between the two others
}

TEST_F(Schedules, CountNothingThatFailed)
{
    WHeskScheduleDataIter schedule;
    schedule.Load(Block({{1, 1, 1, -1, 0}}), L"Maker", codes);
    EXPECT_TRUE(schedule.Decide(1, Moment::start));
    EXPECT_TRUE(schedule.Decide(1, Moment::start));
    schedule.Book();
    EXPECT_FALSE(schedule.Decide(1, Moment::start));
    EXPECT_TRUE(schedule.Decide(1, Moment::asked));
}

TEST_F(Schedules, KnowHowManyRun)
{
    RunningInstances first;
    EXPECT_EQ(first.Enter(L"Program"), 1);
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    const pid_t other = fork();
    if (other == 0) {
        RunningInstances second;
        const char count = char(second.Enter(L"Program"));
        if (write(ready[1], &count, 1) == 1)
            pause();
        _exit(0);
    }
    char count = 0;
    ASSERT_EQ(read(ready[0], &count, 1), 1);
    EXPECT_EQ(count, 2);
    kill(other, SIGKILL);
    waitpid(other, nullptr, 0);
    RunningInstances third;
    EXPECT_EQ(third.Enter(L"Program"), 2);
    EXPECT_EQ(first.Leave(), 1);
    EXPECT_EQ(third.Leave(), 0);
}

class Policies : public ScratchSettings
{
protected:
    void Write(const std::string& file, const std::string& policies)
    {
        std::filesystem::create_directories(folder / file);
        std::ofstream(folder / file + "/Message.policy") << "<policylist version='1'>" + policies + "</policylist>";
    }
    void Load(PolicyFiles& files)
    {
        files.SetLibraryFolder(utf8_to_wide(folder / "library/"));
        files.SetMachineFolder(utf8_to_wide(folder / "common/"));
        files.SetUserFolder(utf8_to_wide(folder / "own/"));
        EXPECT_TRUE(files.Load());
    }
};

TEST_F(Policies, TheLastChangeHolds)
{
    Write("library", "<policy type='a' value='library'/><policy type='b' value='library'/>");
    Write("common", "<policy type='a' value='machine' timestamp='200'/><policy type='c' value='m' timestamp='5'/>"
                    "<policy type='d' value='m' timestamp='9' when='/ProductManifest/no'/>");
    Write("own", "<policy type='a' value='user' timestamp='100'/><policy type='c' value='u' timestamp='5'/>"
                 "<policy type='d' value='u' timestamp='1' when='/ProductManifest/yes'/><policy type='e'/>");
    PolicyFiles files;
    EXPECT_EQ(files.GetSetting("a"), std::nullopt);
    Load(files);
    files.LoadConditionData("<ProductManifest><yes/></ProductManifest>");
    EXPECT_EQ(files.GetSetting("a"), "machine");
    EXPECT_EQ(files.GetSetting("b"), "library");
    EXPECT_EQ(files.GetSetting("c"), "u");
    EXPECT_EQ(files.GetSetting("d"), "u");
    EXPECT_EQ(files.GetSetting("e"), std::nullopt);
    EXPECT_TRUE(files.SetSetting("e", "now", "", PolicyFiles::Scope::user));
    EXPECT_TRUE(files.SetSetting("a", "mine", "", PolicyFiles::Scope::user));
    files.LoadConditionData("<broken");
    EXPECT_EQ(files.GetSetting("d"), std::nullopt);
    PolicyFiles next;
    Load(next);
    EXPECT_EQ(next.GetSetting("a"), "mine");
    EXPECT_EQ(next.GetSetting("e"), "now");
}

TEST_F(Policies, ADamagedFileCostsOnlyItself)
{
    Write("library", "<policy type='a' value='library'/>");
    Write("own", "<policy");
    PolicyFiles files;
    Load(files);
    EXPECT_EQ(files.GetSetting("a"), "library");
    EXPECT_TRUE(files.SetSetting("a", "opt-out", "", PolicyFiles::Scope::user));
    EXPECT_TRUE(files.SetSetting("a", "machine", "", PolicyFiles::Scope::machine));
    EXPECT_FALSE(files.SetSetting("a", "x", "", PolicyFiles::Scope::none));
    EXPECT_FALSE(files.SetSetting("", "x", "", PolicyFiles::Scope::user));
    EXPECT_EQ(files.GetSetting("a"), "opt-out");
}
