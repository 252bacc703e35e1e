#include "ostro/exchange/page_content.h"
#include "ostro/exchange/pages.h"

#include "message_server.h"
#include "scratch_settings.h"

#include "platform/toolbox/paths.h"
#include "platform/windows/messages.h"

#include <filesystem>
#include <fstream>
#include <optional>

class WebPages : public ScratchSettings
{
protected:
    void SetUp() override
    {
        ScratchSettings::SetUp();
        set_page_source({L"Maker", server.Authority()});
        server.Pages().Get("/news/page", [](const httplib::Request&, httplib::Response& response) {
            response.set_content("<html><body onload='x()'><p>Żółw</p><img src='../a.png'><img src='missing.png'>"
                                 "<script src='/evil.js'>evil()</script><a href='next'>go</a></body></html>",
                                 "text/html; charset=utf-8");
        });
        server.Pages().Get("/a.png", [](const httplib::Request&, httplib::Response& response) {
            response.set_content("picture", "image/png");
        });
    }
    void TearDown() override
    {
        forget_pages();
        set_page_source({});
        ScratchSettings::TearDown();
    }

    std::wstring Fetch(const std::string& path, Purpose why)
    {
        std::optional<std::wstring> file;
        fetch_page(server.Address(path), why, [&](std::wstring name) { file = name; });
        EXPECT_FALSE(file);
        while (!file) {
            WaitMessageFor(20);
            MSG message;
            while (PeekMessage(&message, nullptr, 0, 0, PM_REMOVE))
                DispatchMessage(&message);
        }
        return *file;
    }

    MessageServer server;
};

TEST_F(WebPages, ArriveWithTheirPicturesAndNothingThatRuns)
{
    EXPECT_EQ(Fetch("/news/page", Purpose::messages), L"");
    EXPECT_TRUE(server.Heard().empty());
    write_choices(L"Maker", {.messages = true});
    const std::filesystem::path file = to_path(Fetch("/news/page", Purpose::messages));
    std::ostringstream text;
    text << std::ifstream(file).rdbuf();
    for (const char* part : {"evil", "onload", "missing", "../a.png"})
        EXPECT_EQ(text.str().find(part), std::string::npos) << part;
    EXPECT_NE(text.str().find("Żółw"), std::string::npos) << text.str();
    EXPECT_NE(text.str().find("src=\"picture1\""), std::string::npos);
    EXPECT_NE(text.str().find("href=\"" + server.Address("/news/next") + "\""), std::string::npos);
    EXPECT_TRUE(std::filesystem::exists(file.parent_path() / "picture1"));
    EXPECT_EQ(Fetch("/nowhere", Purpose::clicked_page), L"");
}

TEST_F(WebPages, AreForgottenAtTheEnd)
{
    server.KeepSilentAt("/late");
    const auto start = std::chrono::steady_clock::now();
    fetch_page(server.Address("/late"), Purpose::clicked_page, [](std::wstring) { ADD_FAILURE(); });
    std::this_thread::sleep_for(std::chrono::milliseconds(200));
    forget_pages();
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(2000));
}

TEST(PageContent, LinksOfUnknownKindsGo)
{
    const auto page = [](const std::string& html) {
        return make_page_stand_alone(html, "https://example.org/a/b", [](const std::string&) { return ""; });
    };
    const std::pair<const char*, bool> cases[] = {
        {"https://example.org/", true}, {"heskcmd://Continue", true},  {"daubery://quit", false},
        {"javascript:evil()", false},   {"file:///etc/passwd", false}, {"#place", true},
    };
    for (const auto& [link, stays] : cases)
        EXPECT_EQ(page(std::string("<a href='") + link + "'>x</a>").find(link) != std::string::npos, stays) << link;
    EXPECT_EQ(page(""), "");
    EXPECT_NE(page("<p>a<object><script>x</script></object><p>b").find("b"), std::string::npos);
}
