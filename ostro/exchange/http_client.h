#pragma once

#include "ostro/exchange/consent.h"

#include <chrono>
#include <cstdint>
#include <stop_token>
#include <string>

// Every network access of the service: it needs a permit, a certificate that is known, and an answer that comes whole
// and within its limits. A file is replaced only by a whole answer. All calls wait; a stop ends them at once. One
// client serves one exchange or page, on one thread.
class HttpClient
{
public:
    struct Limits {
        std::chrono::seconds connecting{15};
        std::chrono::seconds silence{30};
        std::chrono::seconds whole{600};
        int64_t size = 64 << 20; // bytes of one answer
        int64_t all = 256 << 20; // of all that one client gets: an answer may name any number of others
    };

    explicit HttpClient(std::stop_token stop = {}) : HttpClient({}, {}, stop) {}
    // `authority`: a file with the only certificates to trust; empty for those that the system knows.
    HttpClient(std::string authority, const Limits& limits, std::stop_token stop = {});

    // Sends `body` with one header line; the answer goes to the file. True for status 200, also behind redirects.
    bool http_post_request(const Permit& permit, const std::string& address, const std::string& header,
                           const std::string& body, const std::string& file) const;

    // True when the file is up to date now. `force` fetches it even when the server has nothing newer.
    bool http_get_if_modified_since(const Permit& permit, const std::string& address, const std::string& file,
                                    bool force) const;

    bool IsStopped() const { return m_stop.stop_requested(); }

    // For the log: how many stages were passed, and the system's error of the last one.
    struct Reachability {
        int reason = 0;
        int error = 0;
    };
    bool check_internet_connection(const Permit& permit, const std::string& address, Reachability& report) const;

private:
    std::string m_authority;
    Limits m_limits;
    std::stop_token m_stop;
    mutable int64_t m_room; // for what is still to come
};
