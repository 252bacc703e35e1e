#include "ostro/store/message_store.h"
#include "ostro/store/xml_files.h"
#include "ostro/tracking/message_tracker.h"
#include "ostro/util/utilities.h"
#include "scratch_settings.h"

#include "platform/toolbox/text.h"

#include <ctime>
#include <filesystem>

using namespace MVXHESK;

class MessageStore : public ScratchSettings
{
protected:
    void SetUp() override
    {
        ScratchSettings::SetUp();
        store.SetFolder(utf8_to_wide(folder.Path()));
    }

    void Write(const std::string& messages)
    {
        std::ofstream(folder / "Messages.xml") << "<messages>" + messages + "</messages>";
        store.LoadStore();
    }

    static std::string Ids(const MessageList& list)
    {
        std::string ids;
        for (const pugi::xml_node message : list)
            ids += GetMessageId(message) + " ";
        return ids;
    }

    CMsgXMLHandler store;
};

TEST_F(MessageStore, FindsMessagesByTypeAndContext)
{
    EXPECT_TRUE(store.GetMessages("", false).empty());
    Write("<message id='1' type='Update'/><message type='Update'/><message id='3' type='update'/>"
          "<message id='4' type='Tip'><contexts><context id='brush'/></contexts></message>");
    EXPECT_EQ(store.GetMessages("", false).size(), 4u);
    EXPECT_EQ(Ids(store.GetMessages("Update", false)), "1  ");
    EXPECT_EQ(Ids(store.GetMessages("", true)), "1 3 4 ");
    EXPECT_EQ(Ids(store.GetMessages("", true, "layer")), "1 3 ");
    EXPECT_EQ(Ids(CMsgXMLHandler::SelectByAttribute(store.GetMessages("", false), "type", "Tip")), "4 ");
    EXPECT_EQ(store.GetMessages("x' or '1'='1", false).size(), 0u);
}

TEST_F(MessageStore, PushesTheMostUrgentFirstAndNothingThatWasAnswered)
{
    Write("<message id='1' pushdisplaytype='Popup' priority='5'/><message id='2' pushdisplaytype='Popup' priority='1'/>"
          "<message id='3' pushdisplaytype='Popup' priority='soon'/><message id='4' pushdisplaytype='Popup' "
          "priority='1'/><message id='5' pushdisplaytype='Popup'/><message id='6' pushdisplaytype='Bubble'/>");
    WMsgTracker tracker;
    tracker.SetBaseKey(L"Maker");
    tracker.SetDoNotDisplay(L"5");
    EXPECT_EQ(Ids(store.GetPushMessages(PushKind::popup, true, L"Maker")), "3 2 4 1 ");
    tracker.TrackEvent(L"2", L"Popup", L"Click");
    tracker.TrackEvent(L"4", L"Popup", L"View");
    EXPECT_EQ(Ids(store.GetPushMessages(PushKind::popup, true, L"Maker")), "3 4 1 ");
    EXPECT_EQ(Ids(store.GetPushMessages(PushKind::popup, false, L"Maker")), "1 2 3 4 5 ");
    EXPECT_TRUE(store.GetPushMessages(PushKind(4), false, L"Maker").empty());
}

TEST_F(MessageStore, ADamagedFileLeavesTheOldSetAndWhatWasFound)
{
    Write("<message id='1'/>");
    const MessageList found = store.GetMessages("", false);
    std::ofstream(folder / "Messages.xml") << "<messages><message id='2'/>";
    store.LoadStore();
    EXPECT_EQ(Ids(store.GetMessages("", false)), "1 ");
    Write("<message id='3'/>" + [] {
        std::string deep;
        for (int level = 0; level < 100000; ++level)
            deep += "<a>";
        for (int level = 0; level < 100000; ++level)
            deep += "</a>";
        return deep;
    }());
    EXPECT_EQ(Ids(store.GetMessages("", false)), "1 ");
    Write("<message id='4'/>");
    EXPECT_EQ(Ids(store.GetMessages("", false)), "4 ");
    EXPECT_EQ(Ids(found), "1 ");
}

TEST_F(MessageStore, AFileHasASizeInEveryDirection)
{
    const auto repeated = [](const std::string& text, int count) {
        std::string all;
        for (int i = 0; i < count; ++i)
            all += text + (text.starts_with(' ') ? std::to_string(i) + "=''" : "");
        return all;
    };
    const std::pair<std::string, bool> cases[] = {
        {"<message" + repeated(" a", 100) + "/>", true},
        {"<message" + repeated(" a", 101) + "/>", false},
        {repeated("<message/>", 19'999), true},
        {repeated("<message/>", 20'000), false},
        {"<message id='" + repeated("ö", 259) + "'/>", true},
        {"<message id='" + repeated("ö", 260) + "'/>", false},
    };
    for (const auto& [text, good] : cases) {
        pugi::xml_document document;
        EXPECT_EQ(bool(LoadXmlText(document, "<messages>" + text + "</messages>")), good) << text.substr(0, 40);
    }
}

TEST_F(MessageStore, CostlyConditionsHoldNobodyUp)
{
    const std::string slow = "visibility='//*[count(//*[count(//*[count(//*)>0])>0])>0]'";
    store.GetFilter().SetProductManifest("<a>" + std::string(8000, ' ').replace(0, 0, [] {
        std::string many;
        for (int i = 0; i < 2000; ++i)
            many += "<b/>";
        return many;
    }()) + "</a>");
    std::string many;
    for (int i = 0; i < 15; ++i)
        many += "<message id='slow' " + slow + "/>";
    Write("<message id='first' visibility='//b'/>" + many +
          "<message id='late' visibility='//b'/><message id='plain'/>");
    EXPECT_EQ(Ids(store.GetMessages("", true)), "first plain ") << "all share their steps";
}

TEST_F(MessageStore, ThePageOfAMessageIsItsBodyOrItsDetail)
{
    Write("<message id='1'><contents><content type='detail' localpath='1/d.htm' width='20'/>"
          "<content type='body' localpath='1\\b.htm' width='30'/></contents></message>"
          "<message id='2'><contents><content type='detail' localpath='../d.htm' width='20'/>"
          "<content type='body' width='30'/></contents></message>");
    const MessageList list = store.GetMessages("", false);
    EXPECT_EQ(CMsgXMLHandler::GetMainContentAttribute(list[0], "width"), "30");
    EXPECT_EQ(CMsgXMLHandler::GetMainContentAttribute(list[1], "width"), "20");
    EXPECT_EQ(CMsgXMLHandler::GetContentAttribute(list[1], "body", "localpath"), std::nullopt);
    EXPECT_EQ(store.MakeContentPath("1\\b.htm"), utf8_to_wide(folder / "1/b.htm"));
    EXPECT_EQ(store.MakeContentPath("../d.htm"), L"");
}

TEST_F(MessageStore, NamespacesReadAlikeUnderAnyPrefix)
{
    pugi::xml_document document;
    ASSERT_TRUE(LoadXmlText(document, "<d:messages xmlns:d='urn:ostro:dynamic-messages'><d:message id='1'/>"
                                      "<workflow xmlns='urn:ostro:workflow-messages'><page/></workflow></d:messages>"));
    EXPECT_EQ(GetNodeText(document, "/messages/message/@id"), "1");
    EXPECT_TRUE(select_first(document, "//wm:workflow/wm:page"));
    EXPECT_FALSE(select_first(document, "//["));
    EXPECT_TRUE(select_first(document, "//message[count(//*[@id]) > 0]"));
    const std::wstring path = utf8_to_wide(folder / "saved.xml");
    std::ofstream(folder / "saved.xml") << "old";
    std::filesystem::permissions(folder / "saved.xml", std::filesystem::perms::owner_read);
    ASSERT_TRUE(SaveXmlFile(document, path));
    std::unique_ptr<pugi::xml_document> again;
    ASSERT_TRUE(OpenXmlFile(again, path));
    EXPECT_TRUE(select_first(*again, "/messages/wm:workflow/wm:page"));
    EXPECT_TRUE(std::ofstream(folder / "saved.xml", std::ios::app));
    EXPECT_EQ(OpenXmlFile(again, L"/nowhere").GetErrorText(), L"Response is invalid XML");
}

class MessageFilter : public ScratchSettings
{
protected:
    CMsgFilter filter;
};

TEST_F(MessageFilter, JoinsConditionsInTheirOrder)
{
    ASSERT_TRUE(filter.SetProductManifest("<ProductManifest><p/></ProductManifest>"));
    ASSERT_TRUE(filter.SetSystemInfo("<systeminfo online='true'/>"));
    EXPECT_FALSE(filter.SetSystemInfo("<systeminfo"));
    EXPECT_TRUE(filter.IsOnline());
    const std::pair<std::string, bool> cases[] = {
        {"", true},
        {"/ProductManifest/p", true},
        {"/*/p", true},
        {"/productmanifest/p", false},
        {"/systeminfo[@online='true']", true},
        {"//no AND //no OR //p", true},
        {"//p OR //no AND //no", true},
        {"//p | //no AND //no", true},
        {"//p AND //no", false},
        {"//[ OR //no", false},
        {"//p[1=2 or 1=1]", true},
        {"1=1", false},
        {"//p[count(//*[count(//*/following::*/preceding::*)=0])=1]", false},
        {"//p" + std::string(4093, ' '), true},
        {"//p OR " + std::string(4090, ' '), false},
    };
    for (const auto& [condition, holds] : cases)
        EXPECT_EQ(filter.EvaluateCondition(condition), holds) << condition;
}

TEST_F(MessageFilter, AsksTheSettings)
{
    WriteString(HKEY_CURRENT_USER, L"Software\\Maker", L"Version", L"Five");
    WriteDword(HKEY_CURRENT_USER, L"Software\\Maker", L"Visits", 5);
    WriteMachineSettings("[Software\\Maker]\n\"Seats\"=number:3\n");
    const std::pair<const char*, bool> cases[] = {
        {"/registry/regkey[@name='HKCU/Software/Maker']", true},
        {"/Registry/RegKey[@Name=\"hkcu\\software\\maker\"]", true},
        {"/registry/regkey[@name='hklm/software/maker']/regval[@name='seats' and @value='3']", true},
        {"/registry/regkey[@name='hkcu/software/other']", false},
        {"/registry/regkey[@notexist='hkcu/software/other']", true},
        {"/registry/regkey[@notexist='hkcu/software/maker']", false},
        {"/registry/regkey[@name='hkcu/software/maker']/regval[@name='version'][@value='FIVE']", true},
        {"/registry/regkey[@name='hkcu/software/maker']/regval[@name='Visits' and @value='6']", false},
        {"/registry/regkey[@name='software/maker'] ", false},
        {"/registry[regkey", false},
        {"/registry/regkey[@name=]", false},
    };
    for (const auto& [condition, holds] : cases)
        EXPECT_EQ(filter.EvaluateCondition(condition), holds) << condition;
}

TEST_F(MessageFilter, ACostlyConditionDoesNotHold)
{
    for (int i = 0; i < 60; ++i)
        WriteDword(HKEY_CURRENT_USER, L"Maker\\msg", std::to_wstring(i), 1);
    std::string names = "@name='hkcu/maker/msg'";
    EXPECT_TRUE(filter.EvaluateCondition("/registry[regkey[" + names + "]]//regval[@name='7']"));
    std::string keys = "regkey[" + names + "]";
    for (int i = 0; i < 60; ++i)
        keys += " or regkey[" + names + "]";
    const std::string slow = "/registry[" + keys + "]//regval[count(//*[count(//*/following::*/preceding::*)=0])=1]";
    EXPECT_FALSE(filter.EvaluateCondition(slow + " OR " + slow));
}

TEST_F(MessageFilter, LooksAtTheTime)
{
    pugi::xml_document document;
    pugi::xml_node message = document.append_child("message");
    message.append_attribute("valid-to") = "4102444800"; // behind 2038
    EXPECT_TRUE(filter.IsValid(message));
    EXPECT_TRUE(filter.IsValid(message, 4102444800));
    EXPECT_FALSE(filter.IsValid(message, 4102444801));
    EXPECT_TRUE(filter.IsVisible(message));
    message.append_attribute("valid-from") = "4102444000";
    EXPECT_FALSE(filter.IsVisible(message));
    message.attribute("valid-from") = "1000000000";
    EXPECT_TRUE(filter.IsVisible(message));
    message.attribute("valid-to") = "100";
    EXPECT_TRUE(filter.IsValid(message));
}
