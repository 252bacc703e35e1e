#include "ostro/bridge/archive_dialogs.h"
#include "ostro/bridge/bridge.h"
#include "ostro/bridge/messaging_system.h"
#include "ostro/ui/message_dialogs.h"
#include "ostro/ui/page_commands.h"
#include "ostro/ui/resource_center.h"
#include "ostro/util/utilities.h"

#include "installed_product.h"
#include "message_server.h"

#include "platform/screen/memory_screen.h"
#include "platform/windows/input.h"
#include "platform/windows/window.h"

TEST(PageCommands, AreReadFromAddresses)
{
    using Parameters = std::map<std::wstring, std::wstring>;
    const struct {
        const wchar_t* address;
        int kind;
        Parameters parameters;
    } cases[] = {
        {L"https://example.org/", CHeskCommand::kNoCommand, {}},
        {L"HeskCmd://cancel?confirm=no", CHeskCommand::kCancel, {{L"confirm", L"no"}}},
        {L"heskcmd://Cancels", CHeskCommand::kUnknown, {}},
        {L"heskcmd://Browse/?url='a%3Fb=1&c=2'&width=5&width=6",
         CHeskCommand::kBrowse,
         {{L"url", L"a?b=1&c=2"}, {L"width", L"6"}}},
        {L"heskcmd://SetCookie?a=&b&c=1", CHeskCommand::kSetCookie, {{L"a", L""}}},
        {L"heskcmd://Continue", CHeskCommand::kContinue, {}},
    };
    for (const auto& [address, kind, parameters] : cases) {
        const CHeskCommand command = CHeskCommand::Parse(address, {});
        EXPECT_EQ(command.kind, kind) << wide_to_utf8(address);
        EXPECT_EQ(command.parameters, parameters) << wide_to_utf8(address);
    }
}

TEST(PageCommands, PagesDescribeThemselves)
{
    using Data = std::map<std::wstring, std::wstring>;
    EXPECT_EQ(parse_page_data(L" A : 1 B b: 2 C :"), (Data{{L"A", L"1"}, {L"B b", L"2"}}));
    EXPECT_EQ(parse_page_data(L"PageDimension:640,480\n"), (Data{{L"PageDimension", L"640,480"}}));
    EXPECT_EQ(parse_page_data(L"nothing"), Data());
}

TEST(ResourceCenter, TakesWordsOrNamedValues)
{
    CResourceCenterData data;
    data.ParseProperties("Tools| Brushes |M42|more");
    EXPECT_EQ(data.GetProperty("subtypelevel1") + data.GetProperty("subtypelevel2") + data.GetProperty("msgid"),
              "ToolsBrushesM42");
    data.ParseProperties("width=800||height=\"600\"|msgid");
    EXPECT_EQ(data.GetProperty("width") + "x" + data.GetProperty("height"), "800x600");
    EXPECT_NE(data.ToXML().find("<rc_data name=\"height\" value=\"600\" />"), std::string::npos);
}

namespace
{

// Windows of the service as a painter meets them, with the pages that it comes with.
class ServiceWindows : public Product, public IMessageCallback
{
protected:
    void SetUp() override
    {
        Product::SetUp();
        texts.data_folder = utf8_to_wide(SERVICE_TEXTS);
        texts.data_library = L"HeskDataIntl.dll";
        WriteMachineSettings("[Maker]\n\"SourceID\"=\"SRC\"\n\"MessageServerURL\"=\"" + server.Address("/") + "\"\n");
        server.Pages().Post("/", [this](const httplib::Request&, httplib::Response& response) {
            response.set_content("<multipart><response type='messages' status='ok'><messagelist ids='" + ids +
                                     "'/><messages>" + messages + "</messages></response></multipart>",
                                 "text/xml");
        });
        Start();
    }

    // What a start of the program does.
    void Start()
    {
        system.reset();
        system = std::make_unique<CMessagingSystem>(server.Authority(), HttpClient::Limits{});
        system->Init(L" ");
        system->CreateCore(texts);
        system->SetCallback(this);
        system->LoadMessages();
    }

    void ShowArchive() override
    {
        Mivex::Ostro::CMessageArchiveDialog dialog(*system);
        archive = &dialog;
        dialog.DoModal();
        archive = nullptr;
    }
    void CloseArchive() override { archive->EndDialog(8); }

    // In the window that stands on top, while another function waits for its end.
    void Meanwhile(std::function<void(HWND window)> act)
    {
        painter.Start(30, [this, act = std::move(act)] {
            const HWND window = GetActiveWindow();
            if (!window || !IsWindowVisible(window))
                return;
            painter.Stop();
            act(window);
        });
    }

    static HWND FieldOf(HWND window, const std::wstring& text)
    {
        for (HWND child = GetWindow(window, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT))
            if (const HWND found = GetWindowText(child) == text ? child : FieldOf(child, text))
                return found;
        return nullptr;
    }

    static void WaitFor(const std::function<bool()>& done)
    {
        for (int i = 0; i < 1000 && !done(); ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(5)); // the screen's clock is not the server's
            WaitMessageFor(5);
            MSG message;
            while (PeekMessage(&message, nullptr, 0, 0, PM_REMOVE))
                DispatchMessage(&message);
        }
    }

    MemoryScreen screen{1280, 800};
    MessageServer server;
    std::string ids = "1,2";
    std::string messages = "<message id='1' type='News' title='&lt;b&gt; &amp; Öl' modified-timestamp='5'><contents>"
                           "<content type='body' localpath='m/page.htm' width='300' height='200'>"
                           "&lt;p&gt;Neue Farben: Öl &lt;script&gt;x&lt;/script&gt;"
                           "&lt;a href='heskcmd://ShowMsgDetail'&gt;Mehr&lt;/a&gt;</content></contents></message>"
                           "<message id='2' type='News' title='Second' modified-timestamp='6'/>";
    std::unique_ptr<CMessagingSystem> system;
    Mivex::Ostro::CMessageArchiveDialog* archive = nullptr;
    UiTimer painter;
};

} // namespace

TEST_F(ServiceWindows, NothingIsAskedBeforeThePainterAgrees)
{
    Start();
    EXPECT_TRUE(server.Heard().empty());
    Meanwhile([](HWND window) { SendMessage(FieldOf(window, L"Cancel"), BM_CLICK, 0, 0); });
    show_opt_in_dialog(*system, nullptr);
    EXPECT_FALSE(system->GetOptIn().messages);

    Meanwhile([](HWND window) {
        const HWND first = GetWindow(GetWindow(window, GW_CHILD), GW_CHILD);
        EXPECT_TRUE(first);
        SendMessage(FieldOf(window, L"OK"), BM_CLICK, 0, 0);
    });
    system->TrackEvent("77", L"Center", L"Click");
    show_opt_in_dialog(*system, nullptr); // both boxes are ticked as long as no setting says otherwise
    EXPECT_TRUE(system->HasTrackedActivity("77", L"Center", L"Click"));
    EXPECT_TRUE(system->GetOptIn().messages && system->GetOptIn().updates);
    Start();
    WaitFor([&] { return !system->IsAsking(); });
    ASSERT_EQ(server.Heard().size(), 1u);
    EXPECT_EQ(server.Heard()[0].body.find("77-"), std::string::npos) << "what was before concerns nobody";
}

TEST_F(ServiceWindows, AskedForUpdatesItSaysThatThereAreNone)
{
    std::wstring seen;
    Meanwhile([&](HWND) {
        WaitFor([&] { return !system->IsAsking(); });
        Meanwhile([&](HWND window) {
            seen = GetWindowText(window);
            SendMessage(window, WM_CLOSE, 0, 0);
        });
    });
    EXPECT_FALSE(system->CheckForUpdates());
    ASSERT_EQ(server.Heard().size(), 1u);
    EXPECT_NE(server.Heard()[0].body.find("hwfpid=\"\""), std::string::npos);
    EXPECT_EQ(system->GetMessages("", false).size(), 0u); // nobody agreed to news
}

TEST_F(ServiceWindows, WhoCancelsTheQuestionEndsIt)
{
    server.KeepSilentAt("/slow");
    WriteMachineSettings("[Maker]\n\"SourceID\"=\"SRC\"\n\"MessageServerURL\"=\"" + server.Address("/slow") + "\"\n");
    Meanwhile([](HWND window) { SendMessage(window, WM_CLOSE, 0, 0); });
    EXPECT_FALSE(system->CheckForUpdates());
    WaitFor([&] { return !system->IsAsking(); });
    EXPECT_FALSE(system->IsAsking());

    WriteMachineSettings("[Maker]\n\"SourceID\"=\"SRC\"\n\"MessageServerURL\"=\"gopher:x\"\n");
    bool told = false;
    Meanwhile([&](HWND window) {
        told = true;
        SendMessage(window, WM_CLOSE, 0, 0);
    });
    EXPECT_FALSE(system->CheckForUpdates());
    EXPECT_TRUE(told) << "a click does something";
}

TEST_F(ServiceWindows, MessagesAreShownAndCounted)
{
    system->SetOptIn({.messages = true, .updates = true});
    Start();
    WaitFor([&] { return !system->IsAsking(); });
    Start(); // reads what came

    CMsgCtrWnd center(*system, nullptr, {0, 0, 600, 400}, L"Center");
    center.SetPageURL(system->FindPage("msgarchive", L"MsgArchive.htm"));
    ASSERT_TRUE(center.Create());
    const auto text = [&](const wchar_t* element) { return center.View().InnerText(element); };
    EXPECT_EQ(text(L"msg_title"), L"<b> & Öl");
    EXPECT_EQ(text(L"msg_none"), L"");
    EXPECT_NE(text(L"msg_body").find(L"Neue Farben: Öl"), std::wstring::npos);
    EXPECT_EQ(text(L"msg_body").find(L"x"), std::wstring::npos);
    EXPECT_TRUE(system->HasTrackedActivity("1", L"Center", L"View"));
    EXPECT_EQ(center.CallScriptFunction(L"GetMessageIDList", {}), L"1;2");

    center.View().Navigate(L"message:2");
    EXPECT_EQ(text(L"msg_title"), L"Second");
    center.View().Navigate(L"heskcmd://SetCookie?seen=2");
    EXPECT_TRUE(system->HasTrackedActivity("2", L"Center", L"Click"));
    EXPECT_EQ(ReadString(HKEY_CURRENT_USER, L"Maker\\ZRB\\ServerData", L"seen"), L"2");

    const std::wstring shown_page = center.View().Address();
    center.View().Navigate(L"/etc/passwd");
    center.View().Navigate(L"file:///etc/passwd");
    center.View().Navigate(system->GetMessageData().Store().GetFolder() + L"/../../x.htm");
    EXPECT_EQ(center.View().Address(), shown_page) << "a message opens no other files of this computer";

    center.View().ShowHtml(L"<h3 id='msg_title'></h3><iframe name='Content'></iframe>");
    EXPECT_NE(text(L"Content").find(L"Neue Farben: Öl"), std::wstring::npos) << "a page may have a frame for it";

    int shown = 0;
    Meanwhile([&](HWND window) {
        ++shown;
        const HWND page = GetWindow(window, GW_CHILD);
        system->SetArchiveTypeFilter("Update");
        system->RefreshArchive();
        EXPECT_TRUE(IsWindow(page)) << "it stays the window that asked";
        CloseArchive();
    });
    ShowArchive();
    EXPECT_EQ(shown, 1);
}

TEST_F(ServiceWindows, APageThatWouldTakeMinutesToReadIsLeftOut)
{
    ids = "1";
    messages = "<message id='1' title='Long' modified-timestamp='5'><contents><content type='body' localpath='m/b.htm' "
               "width='300' height='200'>&lt;p&gt;" +
               std::string(128 << 10, 'x') + "</content></contents></message>";
    system->SetOptIn({.messages = true});
    Start();
    WaitFor([&] { return !system->IsAsking(); });
    Start();
    CMsgCtrWnd center(*system, nullptr, {0, 0, 600, 400}, L"Center");
    center.SetPageURL(system->FindPage("msgarchive", L"MsgArchive.htm"));
    ASSERT_TRUE(center.Create());
    EXPECT_EQ(center.View().InnerText(L"msg_title"), L"Long");
    EXPECT_EQ(center.View().InnerText(L"msg_body"), L"");
}

TEST_F(ServiceWindows, APushedMessageComesWhenItIsDueAndNotAfterItWasHidden)
{
    ids = "7";
    messages =
        "<message id='7' type='News' title='Hello' modified-timestamp='5' pushdisplaytype='Popup' "
        "pushpopupdisplaytrigger='Launch' pushdisplayscheduleinterval='1'><contents>"
        "<content type='detail' localpath='m/d.htm' width='300' height='200'>text</content></contents></message>";
    system->SetOptIn({.messages = true, .updates = true});
    Start();
    WaitFor([&] { return !system->IsAsking(); });
    std::wstring title;
    const auto launch = [&](const wchar_t* button) {
        Start();
        title.clear();
        Meanwhile([&, button](HWND window) {
            title = GetWindowText(window);
            const bool closes = !*button;
            SendMessage(closes ? window : FieldOf(window, button), closes ? WM_CLOSE : BM_CLICK, 0, 0);
        });
        system->ShowPushMessages(0, CMessagingSystem::PushParts::popup);
        painter.Stop();
        return title;
    };
    EXPECT_EQ(launch(L""), L"Hello");
    system->SetOptIn({});
    EXPECT_EQ(launch(L""), L"");
    system->SetOptIn({.messages = true});
    EXPECT_EQ(launch(L"Do not show this again"), L"Hello");
    EXPECT_EQ(launch(L""), L"");
}

TEST_F(ServiceWindows, WhoWantsUpdatesAloneIsToldOfThemAndOfNothingElse)
{
    ids = "7,8";
    const auto popup = [](const std::string& id, const std::string& type) {
        return "<message id='" + id + "' type='" + type + "' title='" + type +
               "' modified-timestamp='5' pushdisplaytype='Popup' pushpopupdisplaytrigger='launch'/>";
    };
    messages = popup("7", "News") + popup("8", "Update");
    system->SetOptIn({.messages = true, .updates = true});
    Start();
    WaitFor([&] { return !system->IsAsking(); });
    const auto launch = [&] {
        Start();
        std::wstring title;
        Meanwhile([&](HWND window) {
            title = GetWindowText(window);
            SendMessage(window, WM_CLOSE, 0, 0);
        });
        system->ShowPushMessages(0, CMessagingSystem::PushParts::popup);
        painter.Stop();
        return title;
    };
    system->SetOptIn({.updates = true});
    std::ofstream(folder / "program/DIM.exe") << "installs them";
    EXPECT_EQ(launch(), L"");
    std::filesystem::remove(folder / "program/DIM.exe");
    EXPECT_EQ(launch(), L"Update");
    system->SetOptIn({});
    EXPECT_EQ(launch(), L"");
}

TEST_F(ServiceWindows, PendingJobsGoOnAtTheirOccasion)
{
    const std::string heard = folder / "heard";
    std::ofstream(folder / "program/DIM.exe") << "#!/bin/sh\necho \"$@\" >> " << heard << "\n";
    std::filesystem::permissions(folder / "program/DIM.exe", std::filesystem::perms::owner_all);
    const auto add_job = [&](const std::wstring& name, uint32_t state) {
        const std::wstring jobs = GetCommonAppDataFolder() + L"/Mivex/Downloads/LIC_SRC/" + name;
        CreateFolderPath(jobs);
        std::ofstream(wide_to_utf8(jobs) + "/dim_params.xml") << "<dim_params/>";
        WriteDword(HKEY_CURRENT_USER, L"Maker\\DIM\\PendingJobs\\" + name, L"state", state);
    };
    add_job(L"orphan", 0);
    add_job(L"installed", 3);
    WriteDword(HKEY_CURRENT_USER, L"Maker\\DIM\\PendingJobs\\..", L"state", 0);
    EXPECT_EQ(system->LaunchPendingJobs(1), 0);
    std::string line;
    for (int i = 0; i < 200 && line.empty(); ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        std::getline(std::ifstream(heard) >> std::ws, line);
    }
    EXPECT_TRUE(line.ends_with("/LIC_SRC/orphan/dim_params.xml -launch=1")) << line;
}

TEST_F(ServiceWindows, ABubbleComesAndGoesByItself)
{
    ids = "8";
    messages = "<message id='8' type='News' title='Psst' modified-timestamp='5' pushdisplaytype='Bubble' "
               "pushbubbledelay='2' duration='5' pushdisplayscheduleinterval='1'><contents>"
               "<content type='body' localpath='m/b.htm' width='200' height='80'>text</content></contents></message>";
    system->SetOptIn({.messages = true});
    Start();
    WaitFor([&] { return !system->IsAsking(); });
    Start();
    const auto bubble = [] {
        for (HWND window = GetWindow(GetDesktopWindow(), GW_CHILD); window; window = GetWindow(window, GW_HWNDNEXT))
            if (GetWindowText(window) == L"Psst" && IsWindowVisible(window))
                return true;
        return false;
    };
    system->ShowPushMessages(0, CMessagingSystem::PushParts::bubble);
    EXPECT_FALSE(bubble());
    screen.Advance(2500);
    screen.RunUntilIdle();
    EXPECT_TRUE(bubble());
    for (int tick = 0; tick < 12; ++tick) {
        screen.Advance(500);
        screen.RunUntilIdle();
    }
    EXPECT_FALSE(bubble());
}

TEST_F(ServiceWindows, TheResourceCenterIsAPageOfTheServer)
{
    EXPECT_EQ(system->OpenResourceCenter("Tools", true, nullptr), -1);
    const std::wstring workflow = system->Core()->GetStorageInfo().CachePath(true, L"Workflow");
    ASSERT_TRUE(CreateFolderPath(workflow));
    const std::string pages = wide_to_utf8(workflow);
    std::ofstream(pages + "/rc.htm") << "<p id='p'>Tools</p><button onclick='proceed'>Done</button>";
    std::ofstream(pages + "/WorkflowMessages.xml")
        << "<wm:workflowmessages xmlns:wm='urn:ostro:workflow-messages'><downloads>"
           "<download name='RC_Container' localpath='rc.htm'/></downloads></wm:workflowmessages>";
    Start();
    RECT place{};
    Meanwhile([&](HWND window) {
        GetClientRect(window, &place);
        SendMessage(FieldOf(window, L"Done"), BM_CLICK, 0, 0);
    });
    EXPECT_EQ(system->OpenResourceCenter("width=500|height=\"300\"", true, nullptr), 0);
    EXPECT_EQ(place.right, 500);
}

TEST_F(ServiceWindows, TheBridgeKeepsTheAnswerAndKnowsNames)
{
    const auto bridge = OstroCreateBridge();
    wchar_t text[40] = L"http://example.org/<SourceID>?<HWID>";
    int32_t size = std::size(text);
    EXPECT_FALSE(bridge->ExpandTokens(text, size) || bridge->CheckForUpdates() || bridge->IsCommunicationOptedIn());
    Mivex::Ostro::BridgeInitInfo info;
    info.application_folder = texts.application_folder;
    info.resource_library_name = texts.resource_library;
    info.registry_key = texts.product_key;
    info.language_code = L"EN";
    ASSERT_EQ(bridge->Init(info), 0);
    EXPECT_TRUE(bridge->ExpandTokens(text, size));
    EXPECT_EQ(text, std::wstring(L"http://example.org/SRC?")) << "which computer this is concerns nobody else";
    size = 5;
    EXPECT_FALSE(bridge->ExpandTokens(text, size));

    EXPECT_FALSE(bridge->IsCommunicationOptedIn());
    EXPECT_TRUE(bridge->SetCommunicationOptIn(true) && bridge->IsCommunicationOptedIn());
    EXPECT_TRUE(bridge->SetCommunicationOptIn(false));
    EXPECT_FALSE(bridge->IsCommunicationOptedIn());
    EXPECT_TRUE(bridge->Shutdown());
}
