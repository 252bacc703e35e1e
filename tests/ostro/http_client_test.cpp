#include "message_server.h"

#include "ostro/util/utilities.h"

#include <filesystem>
#include <fstream>
#include <sstream>

namespace
{

std::string content(const std::string& path)
{
    std::ostringstream text;
    text << std::ifstream(path, std::ios::binary).rdbuf();
    return text.str();
}

class Transport : public testing::Test
{
protected:
    bool Get(const std::string& path, bool force = true)
    {
        return server.Client().http_get_if_modified_since(server.Allowed(path), server.Address(path), file, force);
    }
    bool Post(const std::string& path)
    {
        return server.Client().http_post_request(server.Allowed(path), server.Address(path), "content-type: text/xml",
                                                 "<häagen/>", file);
    }

    MessageServer server;
    TemporaryFolder folder;
    std::string file = folder / "answer";
};

void answer_half(const httplib::Request&, httplib::Response& response)
{
    response.set_content_provider(1000, "text/plain", [](size_t, size_t, httplib::DataSink& sink) {
        sink.write("half", 4);
        return false;
    });
}

void answer_without_end(const httplib::Request&, httplib::Response& response)
{
    response.set_chunked_content_provider("text/plain", [](size_t, httplib::DataSink& sink) {
        const std::string piece(10000, 'x');
        return sink.write(piece.data(), piece.size());
    });
}

} // namespace

TEST_F(Transport, ABadAnswerLeavesTheOldFile)
{
    using Response = httplib::Response;
    using Request = httplib::Request;
    server.Pages().Get("/missing", [](const Request&, Response& response) { response.status = 404; });
    server.Pages().Get("/round", [](const Request&, Response& response) { response.set_redirect("/round"); });
    server.Pages().Get("/plain", [this](const Request&, Response& response) {
        response.set_redirect(server.Address("/missing", "http"));
    });
    server.KeepSilentAt("/late");
    server.Pages().Get("/half", answer_half);
    server.Pages().Get("/endless", answer_without_end);
    std::ofstream(file) << "old";
    for (const char* path : {"/missing", "/round", "/plain", "/late", "/half", "/endless"}) {
        EXPECT_FALSE(Get(path)) << path;
        EXPECT_EQ(content(file), "old") << path;
    }
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Path()), {}), 1);
}

TEST_F(Transport, AnUnknownCertificateHearsNothing)
{
    HttpClient client;
    EXPECT_FALSE(client.http_post_request(server.Allowed("/"), server.Address("/"), "a: b", "secret", file));
    HttpClient::Reachability report;
    EXPECT_FALSE(client.check_internet_connection(server.Allowed("/"), server.Address("/"), report));
    EXPECT_TRUE(server.Heard().empty());
    EXPECT_TRUE(server.Client().check_internet_connection(server.Allowed("/"), server.Address("/"), report));
}

TEST_F(Transport, ServicesOfThisComputerAreNotForEverybodyToName)
{
    httplib::Server own;
    own.Get("/", [](const auto&, auto& response) { response.set_content("own", "text/plain"); });
    const std::string address = "http://127.0.0.1:" + std::to_string(own.bind_to_any_port("127.0.0.1")) + "/";
    std::thread thread([&] { own.listen_after_bind(); });
    const HttpClient client = server.Client();
    EXPECT_FALSE(client.http_get_if_modified_since(server.Allowed("/"), address, file, true));
    const Permit asked = *may_contact(Purpose::clicked_page, {}, address);
    EXPECT_TRUE(client.http_get_if_modified_since(asked, address, file, true));
    EXPECT_EQ(content(file), "own");
    own.stop();
    thread.join();
}

TEST_F(Transport, APostGoesOnBehindRedirects)
{
    server.Pages().Post("/first", [](const auto&, auto& response) { response.set_redirect("/second", 302); });
    server.Pages().Post("/second", [](const auto& request, auto& response) {
        response.set_content("heard " + request.body, "text/plain");
    });
    EXPECT_TRUE(Post("/first"));
    EXPECT_EQ(content(file), "heard <häagen/>");
    EXPECT_EQ(server.Heard().back().headers.find("content-type")->second, "text/xml");
    EXPECT_FALSE(Post("/nowhere"));
}

TEST_F(Transport, AFileIsFetchedOnlyWhenItChanged)
{
    server.Pages().Get("/page", [](const httplib::Request& request, httplib::Response& response) {
        if (request.has_header("If-Modified-Since"))
            response.status = 304;
        else
            response.set_content("new", "text/plain");
    });
    EXPECT_TRUE(Get("/page", false));
    std::ofstream(file) << "kept";
    const auto time = std::chrono::sys_days{std::chrono::year(2024) / 2 / 4} + std::chrono::seconds(3723);
    std::filesystem::last_write_time(file, std::chrono::file_clock::from_sys(time));
    EXPECT_TRUE(Get("/page", false));
    EXPECT_EQ(content(file), "kept");
    EXPECT_EQ(server.Heard().back().headers.find("If-Modified-Since")->second, "Sun, 04 Feb 2024 01:02:03 GMT");
    EXPECT_TRUE(Get("/page", true));
    EXPECT_EQ(content(file), "new");
}

TEST_F(Transport, AllThatOneAnswerBringsAlongHasALimit)
{
    server.Pages().Get("/page", [](const httplib::Request&, httplib::Response& response) {
        response.set_content(std::string(600, 'x'), "text/plain");
    });
    const HttpClient client(server.Authority(), {.all = 1000});
    const auto get = [&] {
        return client.http_get_if_modified_since(server.Allowed("/page"), server.Address("/page"), file, true);
    };
    EXPECT_TRUE(get());
    std::ofstream(file) << "old";
    EXPECT_FALSE(get() || get());
    EXPECT_EQ(content(file), "old");
    EXPECT_EQ(server.Heard().size(), 2u) << "there was no room for a third";
}

TEST_F(Transport, AStopEndsAWaitingTransfer)
{
    server.KeepSilentAt("/late");
    std::stop_source stop;
    const auto start = std::chrono::steady_clock::now();
    std::jthread quitting([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        stop.request_stop();
    });
    EXPECT_FALSE(server.Client(stop.get_token())
                     .http_get_if_modified_since(server.Allowed("/late"), server.Address("/late"), file, true));
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(1500));
}

TEST(Consent, OnlyThePaintersOwnAnswerMakesAPermit)
{
    const std::string address = "https://example.org/news";
    EXPECT_FALSE(may_contact(Purpose::messages, {}, address));
    EXPECT_FALSE(may_contact(Purpose::updates, {.messages = true}, address));
    EXPECT_FALSE(may_contact(Purpose::messages, {.updates = true}, address));
    EXPECT_FALSE(may_contact(Purpose::clicked_update, {}, ""));
    EXPECT_TRUE(may_contact(Purpose::clicked_update, {}, address));
    EXPECT_FALSE(may_contact(Purpose::updates, {.updates = true}, address)->MayIdentify());
    EXPECT_TRUE(may_contact(Purpose::messages, {.messages = true}, address)->MayIdentify());
}

TEST(Consent, AddressesAreAskedSafely)
{
    const std::pair<const char*, const char*> cases[] = {
        {"http://example.org/a?b=c", "https://example.org/a?b=c"},
        {"HTTP://example.org:80/a", "https://example.org/a"},
        {"http://127.0.0.1:81/a", "http://127.0.0.1:81/a"},
        {"http://127.0.0.1.example.org/a", "https://127.0.0.1.example.org/a"},
        {"http://127.0.0.1@example.org/", "https://127.0.0.1@example.org/"},
        {"file:///etc/passwd", ""},
        {"ftp://example.org/", ""},
        {"no address", ""},
        {"", ""},
    };
    for (const auto& [given, asked] : cases)
        EXPECT_EQ(safe_address(given), asked) << given;
}
