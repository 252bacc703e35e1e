#include "ostro/exchange/message_util.h"
#include "ostro/store/workflow_store.h"
#include "ostro/util/utilities.h"

#include "fixed_values.h"
#include "message_server.h"
#include "scratch_settings.h"

#include "platform/toolbox/paths.h"

#include <filesystem>
#include <fstream>

using namespace MVXHESK;

// A product and its message server.
class Exchange : public ScratchSettings
{
protected:
    void SetUp() override
    {
        ScratchSettings::SetUp();
        WriteMachineSettings("[Maker]\n\"MessageServerURL\"=\"" + server.Address("/messages") + "\"\n");
        tokens.SetProvider(&values);
        storage.Init(L"Maker", tokens);
        policies.SetUserFolder(utf8_to_wide(folder / "user-policies/"));
        policies.SetMachineFolder(utf8_to_wide(folder / "machine-policies/"));
        policies.Load();
        server.Pages().Post("/messages", [this](const httplib::Request&, httplib::Response& response) {
            response.set_content(answer, "text/xml");
        });
        server.Pages().Get("/picture", [this](const httplib::Request&, httplib::Response& response) {
            response.set_content(picture, "image/png");
        });
        server.Pages().Get("/further", [this](const httplib::Request&, httplib::Response& response) {
            response.set_content(further, "text/xml");
        });
    }

    static std::string Message(int id, int time, const std::string& more = "", const std::string& page = "text")
    {
        const std::string name = std::to_string(id);
        return "<message id='" + name + "' modified-timestamp='" + std::to_string(time) + "' " + more +
               "><contents><content type='detail' localpath='" + name + "/page.htm'>" + page +
               "</content></contents></message>";
    }

    static std::string Response(const std::string& messages, const std::string& ids, const std::string& more = "")
    {
        return "<multipart><response type='messages' version='3' status='ok'><messagelist ids='" + ids +
               "'/><messages>" + messages + "</messages>" + more + "</response></multipart>";
    }

    ExchangeResult Fetch(Choices choices = {.messages = true}, Purpose why = Purpose::messages)
    {
        const std::optional<Permit> permit = may_contact(why, choices, util.ServerAddress());
        if (!permit)
            return {};
        const ExchangeResult result = ExchangeWithServer(util.PrepareExchange(*permit, false, false), server.Client());
        if (util.FinishExchange(result))
            util.SetCacheNumber(false);
        util.Store().SetFolder(storage.MessagesPath(true));
        util.Store().LoadStore();
        return result;
    }

    std::string Ids()
    {
        std::string ids;
        for (const pugi::xml_node message : util.Store().GetMessages("", false))
            ids += GetMessageId(message) + " ";
        return ids;
    }

    std::string Page(int id)
    {
        std::string text;
        std::getline(std::ifstream(to_path(util.Store().MakeContentPath(std::to_string(id) + "/page.htm"))), text);
        return text;
    }

    MessageServer server;
    std::string answer, further, picture = "picture";
    FixedValues values{{L"License", L"L"},    {L"SourceID", L"S"},        {L"LangCode", L"EN"},
                       {L"HWID", L"secret"},  {L"VARNCUSTID", L"secret"}, {L"VARNSERVICETAG", L"secret"},
                       {L"VARNPRODUCT", L"P"}};
    WTokenReplacer tokens;
    CMessageStorageInfo storage;
    PolicyFiles policies;
    CMsgUtil util{{L"Maker", &tokens, &policies, {&storage}}};
};

TEST_F(Exchange, ServerHearsNothingWithoutConsent)
{
    EXPECT_FALSE(Fetch({}).outcome);
    EXPECT_FALSE(Fetch({.updates = true}).outcome);
    EXPECT_TRUE(server.Heard().empty());
}

TEST_F(Exchange, UpdatesAloneTellNobodyWhoAsks)
{
    WMsgTracker tracker;
    tracker.SetBaseKey(L"Maker");
    tracker.TrackEvent(L"7", L"Center", L"View");
    util.SetUpdateOnly(true);
    answer = Response(Message(1, 5) + Message(2, 5, "type='Update'"), "1,2");
    EXPECT_TRUE(Fetch({.updates = true}, Purpose::updates).outcome);
    EXPECT_EQ(server.Heard().back().body.find("secret"), std::string::npos);
    EXPECT_EQ(server.Heard().back().body.find("tracking"), std::string::npos);
    EXPECT_EQ(Ids(), "2 ");
    util.SetUpdateOnly(false);
    EXPECT_TRUE(Fetch().outcome);
    EXPECT_NE(server.Heard().back().body.find("hwfpid=\"secret\""), std::string::npos);
    EXPECT_NE(server.Heard().back().body.find("7-1;"), std::string::npos);
    EXPECT_EQ(Ids(), "1 2 ");
}

TEST_F(Exchange, MessagesArriveAreRenewedAndEnd)
{
    answer = Response(Message(1, 5, "", "first") + Message(2, 5), "1, 2");
    EXPECT_TRUE(Fetch().outcome);
    EXPECT_EQ(Ids(), "1 2 ");
    EXPECT_EQ(Page(1), "first");
    answer = Response(Message(1, 5, "", "same time") + Message(3, 6), "1,2,3");
    Fetch();
    EXPECT_EQ(Ids(), "1 2 3 ");
    EXPECT_EQ(Page(1), "first");
    answer = Response(Message(1, 7, "", "&lt;b&gt;second&lt;/b&gt;") + Message(4, 9, "valid-to='1000000000'"), "1,3,4");
    Fetch();
    EXPECT_EQ(Ids(), "3 1 ");
    EXPECT_EQ(Page(1), "<b>second</b>");
    answer = Response("", "");
    Fetch();
    EXPECT_EQ(Ids(), "");
}

TEST_F(Exchange, PagesAndPicturesGoWithTheirMessages)
{
    const auto pictures = [&](const std::string& place) {
        return "<downloads><download url='" + server.Address("/picture") + "' localpath='" + place + "'/></downloads>";
    };
    answer = Response(Message(1, 5) + Message(2, 5) + pictures("1\\a.png"), "1,2");
    ASSERT_TRUE(Fetch().outcome);
    answer = Response(Message(3, 6) + pictures("shared/b.png"), "1,3");
    ASSERT_TRUE(Fetch().outcome);
    std::set<std::string> left;
    const std::filesystem::path messages = to_path(util.Store().GetFolder());
    for (const auto& entry : std::filesystem::recursive_directory_iterator(messages))
        left.insert(entry.path().lexically_relative(messages));
    EXPECT_THAT(left, testing::ElementsAre("1", "1/a.png", "1/page.htm", "3", "3/page.htm", "Messages.xml", "shared",
                                           "shared/b.png"));
    answer = Response("", "3");
    ASSERT_TRUE(Fetch().outcome);
    EXPECT_FALSE(std::filesystem::exists(to_path(util.Store().GetFolder()) / "1"));
    EXPECT_EQ(Page(3), "text");
}

TEST_F(Exchange, ABadAnswerLeavesTheOldSet)
{
    answer = Response(Message(1, 5, "", "good"), "1");
    ASSERT_TRUE(Fetch().outcome);
    const std::string outside = "<message id='9' modified-timestamp='9'><contents><content localpath='../../../x'>bad"
                                "</content></contents></message>";
    const std::pair<std::string, int> cases[] = {
        {"", 4},
        {"<multipart><response", 4},
        {"<multipart/>", 5},
        {"<multipart><response type='messages' status='error'>no licence</response></multipart>", 5},
        {"<multipart><response type='messages' status='ok'/></multipart>", 5},
        {"<multipart><response type='messages' status='ok' version='4'/></multipart>", 4},
        {Response(outside, "9"), 5},
        {std::string(200000, ' ') + Response("", ""), 2},
    };
    for (const auto& [text, code] : cases) {
        answer = text;
        EXPECT_EQ(Fetch().outcome.code, code) << text.substr(0, 200);
        EXPECT_EQ(Ids(), "1 ");
        EXPECT_EQ(Page(1), "good");
    }
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder.Path()))
        EXPECT_NE(entry.path().filename(), "x");
}

TEST_F(Exchange, RedirectsLeadToFurtherMessages)
{
    const auto redirect = [&](const std::string& version, const std::string& more) {
        return "<multipart><response type='messages' status='redirect' version='" + version + "'><redirects>" + more +
               "</redirects></response></multipart>";
    };
    const std::string address = "<redirect url='" + server.Address("/further") + "' licenseid='L' sourceid='S'/>";
    further = Response(Message(1, 5), "1");
    answer = redirect("3", address);
    EXPECT_TRUE(Fetch().has_new_set);
    EXPECT_EQ(Ids(), "1 ");
    answer = redirect("2", "");
    EXPECT_TRUE(Fetch().outcome);
    EXPECT_EQ(Ids(), "1 ");
    answer = redirect("3", "<redirect url='" + server.Address("/further") + "' licenseid='other' sourceid='S'/>");
    EXPECT_FALSE(Fetch().has_new_set);
    further = answer = redirect("2", address);
    EXPECT_EQ(Fetch().outcome.code, 2);
    EXPECT_LT(server.Heard().size(), 30u);
    EXPECT_EQ(Ids(), "1 ");
}

TEST_F(Exchange, DownloadsAreAskedForAgainOnlyWhenTheyChanged)
{
    const std::string downloads = "<downloads><download url='" + server.Address("/picture") +
                                  "' localpath='pictures\\a.png'/><download url='" + server.Address("/picture") +
                                  "' localpath='../../a.png'/></downloads>";
    answer = Response(Message(1, 5) + downloads, "1");
    ASSERT_TRUE(Fetch().outcome);
    const std::filesystem::path file = to_path(util.Store().MakeContentPath("pictures/a.png"));
    ASSERT_TRUE(std::filesystem::exists(file));
    const auto old = std::filesystem::file_time_type::clock::now() - std::chrono::hours(48);
    std::filesystem::last_write_time(file, old);
    ASSERT_TRUE(Fetch().outcome);
    const auto headers = server.Heard().back().headers;
    ASSERT_EQ(server.Heard().back().path, "/picture");
    ASSERT_EQ(headers.count("If-Modified-Since"), 1u);
    const auto day = std::chrono::floor<std::chrono::days>(std::chrono::file_clock::to_sys(old));
    const unsigned number = unsigned(std::chrono::year_month_day(day).day());
    EXPECT_EQ(headers.find("If-Modified-Since")->second.substr(5, 2),
              (number < 10 ? "0" : "") + std::to_string(number));
}

TEST_F(Exchange, PagesOfTheServiceComeWhole)
{
    const auto workflow = [&](const std::string& names) {
        std::string list, separator;
        for (const char* name : {"Container", "zrb_css", "zrb_js", "workflowdef"})
            if (names.find(name) != std::string::npos)
                list += std::string("<download name='") + name + "' localpath='" + name + ".x' url='" +
                        server.Address("/picture") + "'/>";
        return "<wm:workflowmessages xmlns:wm='urn:ostro:workflow-messages'><downloads>" + list +
               "</downloads></wm:workflowmessages>";
    };
    answer = Response(Message(1, 5), "1", workflow("Container zrb_css zrb_js workflowdef"));
    ASSERT_TRUE(Fetch().outcome);
    WMessageWorkflow pages;
    pages.SetFolder(storage.WorkflowFolder());
    EXPECT_EQ(pages.ResolveAsset("CONTAINER"), storage.WorkflowFolder() + L"/Container.x");
    EXPECT_EQ(pages.ResolveAsset("other"), L"");
    const std::wstring before = storage.WorkflowFolder();
    answer = Response(Message(2, 6), "2", workflow("Container"));
    EXPECT_EQ(Fetch().outcome.code, 5);
    EXPECT_EQ(storage.WorkflowFolder(), before);
    EXPECT_EQ(Ids(), "1 ");
}

TEST_F(Exchange, PoliciesCanForbidButNotOptIn)
{
    CMsgPolicy policy(&policies);
    EXPECT_FALSE(policy.IsOptedIn());
    EXPECT_TRUE(policy.IsOptedIn());
    policy.SetSetting("communication_option", "opt-out", false);
    answer = "<multipart><response type='messages' status='ok'><messages/></response>"
             "<response type='message_policy' status='OK'><messagepolicies>"
             "<policy type='communication_option' value='Opt-In'/><policy type='auto_update' value='DISABLE'/>"
             "<policy type='communication_request_type_message_tracking' value='opt-out'/>"
             "</messagepolicies></response></multipart>";
    ASSERT_TRUE(Fetch().outcome);
    EXPECT_FALSE(policy.IsOptedIn());
    EXPECT_FALSE(policy.AllowsAutoUpdate());
    EXPECT_NE(server.Heard().back().body.find("message_tracking"), std::string::npos);
    ASSERT_TRUE(Fetch().outcome);
    EXPECT_EQ(server.Heard().back().body.find("message_tracking"), std::string::npos);
    EXPECT_TRUE(CMsgPolicy(nullptr).IsOptedIn());

    std::string many;
    for (int i = 0; i < 200; ++i)
        many += "<policy type='p" + std::to_string(i) + "' value='x'/>";
    answer.insert(answer.find("<policy "), many);
    ASSERT_TRUE(Fetch().outcome);
    EXPECT_EQ(policy.GetSetting("p99"), "x");
    EXPECT_EQ(policy.GetSetting("p100"), std::nullopt);
}

TEST_F(Exchange, AnswersAreHeldAgainstASchemaWhenADistributorAsks)
{
    WriteMachineSettings("[Maker]\n\"MessageServerURL\"=\"" + server.Address("/messages") +
                         "\"\n\"ValidateSchema\"=\"Enabled\"\n\"SchemaLocation\"=\"" + folder / "a.xsd" + "\"\n");
    std::ofstream(folder / "a.xsd") << "<xs:schema xmlns:xs='http://www.w3.org/2001/XMLSchema'>"
                                       "<xs:element name='multipart'><xs:complexType><xs:sequence>"
                                       "<xs:any processContents='skip'/></xs:sequence></xs:complexType></xs:element>"
                                       "</xs:schema>";
    answer = Response("", "");
    EXPECT_TRUE(Fetch().complaints.empty());
    answer.insert(answer.find("<response"), "<response/>");
    const ExchangeResult result = Fetch();
    EXPECT_TRUE(result.outcome);
    ASSERT_EQ(result.complaints.size(), 1u);
    EXPECT_NE(result.complaints[0].find(L"Reason"), std::wstring::npos);
}

TEST_F(Exchange, OnlyOneRunsAtATime)
{
    answer = Response(Message(1, 5), "1");
    const ExchangeMutex other;
    ASSERT_TRUE(other);
    EXPECT_TRUE(CMsgUtil::IsExchangeRunning());
    EXPECT_EQ(Fetch().outcome.code, 1);
    EXPECT_TRUE(server.Heard().empty());
}
