#include "message_server.h"

#include <cstdlib>

MessageServer::MessageServer()
{
    const std::string key = m_folder / "key.pem";
    const std::string command = "openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:prime256v1 -nodes -days 2 "
                                "-subj /CN=127.0.0.1 -addext subjectAltName=IP:127.0.0.1 -keyout " +
                                key + " -out " + Authority() + " 2>/dev/null";
    if (std::system(command.c_str()) != 0)
        throw std::runtime_error("no certificate for the test server");
    m_server = std::make_unique<httplib::SSLServer>(Authority().c_str(), key.c_str());
    m_server->set_keep_alive_timeout(1);
    m_server->set_logger([this](const httplib::Request& request, const httplib::Response&) {
        const std::lock_guard lock(m_lock);
        m_heard.push_back({request.method, request.path, request.body, {}});
        m_heard.back().headers.insert(request.headers.begin(), request.headers.end());
    });
    m_port = m_server->bind_to_any_port("127.0.0.1");
    m_thread = std::thread([this] { m_server->listen_after_bind(); });
    while (!m_server->is_running())
        std::this_thread::yield();
}

MessageServer::~MessageServer()
{
    {
        const std::lock_guard lock(m_lock);
        m_ending = true;
    }
    m_change.notify_all();
    m_server->stop();
    m_thread.join();
}

void MessageServer::KeepSilentAt(const std::string& path)
{
    const auto wait = [this](const httplib::Request&, httplib::Response&) {
        std::unique_lock lock(m_lock);
        m_change.wait(lock, [this] { return m_ending; });
    };
    m_server->Get(path, wait).Post(path, wait);
}

std::string MessageServer::Address(const std::string& path, const std::string& scheme) const
{
    return scheme + "://127.0.0.1:" + std::to_string(m_port) + path;
}

std::vector<MessageServer::Request> MessageServer::Heard() const
{
    const std::lock_guard lock(m_lock);
    return m_heard;
}

HttpClient MessageServer::Client(std::stop_token stop) const
{
    using namespace std::chrono_literals;
    return HttpClient(Authority(), {.connecting = 3s, .silence = 1s, .whole = 5s, .size = 100000}, stop);
}
