#pragma once

#include "ostro/exchange/http_client.h"
#include "tests/platform/temporary_folder.h"

#include <condition_variable>
#include <httplib.h>
#include <map>
#include <mutex>
#include <thread>

// A server on a free port of this computer, with a certificate of its own. It keeps what it hears.
class MessageServer
{
public:
    struct Request {
        std::string method, path, body;
        std::multimap<std::string, std::string> headers;
    };

    MessageServer();
    ~MessageServer();

    httplib::SSLServer& Pages() { return *m_server; } // to be filled before the first request
    std::string Address(const std::string& path, const std::string& scheme = "https") const;
    std::string Authority() const { return m_folder / "certificate.pem"; }
    std::vector<Request> Heard() const;
    void KeepSilentAt(const std::string& path); // whoever asks there waits until the test is over

    // What a painter's click makes.
    Permit Allowed(const std::string& path) const { return *may_contact(Purpose::clicked_page, {}, Address(path)); }
    HttpClient Client(std::stop_token stop = {}) const;

private:
    TemporaryFolder m_folder;
    std::unique_ptr<httplib::SSLServer> m_server;
    int m_port = 0;
    mutable std::mutex m_lock;
    std::condition_variable m_change;
    bool m_ending = false;
    std::vector<Request> m_heard;
    std::thread m_thread;
};
