#include "ostro/exchange/http_client.h"

#include "platform/toolbox/replace_file.h"

#include <algorithm>
#include <array>
#include <ctime>
#include <curl/curl.h>
#include <memory>
#include <optional>
#include <span>
#include <sys/stat.h>

namespace
{

constexpr long kMostRedirects = 10;

// What one answer may bring: everything else than status 200 is read and forgotten.
struct Answer {
    CURL* transfer;
    FileReplacement file;
    int64_t room;
};

size_t take_bytes(char* bytes, size_t, size_t count, void* data)
{
    Answer& answer = *static_cast<Answer*>(data);
    answer.room -= int64_t(count);
    if (answer.room < 0)
        return CURL_WRITEFUNC_ERROR;
    long status = 0;
    curl_easy_getinfo(answer.transfer, CURLINFO_RESPONSE_CODE, &status);
    if (status == 200)
        answer.file.Write({reinterpret_cast<const uint8_t*>(bytes), count});
    return answer.file.Good() ? count : CURL_WRITEFUNC_ERROR;
}

int stop_when_asked(void* stop, curl_off_t, curl_off_t, curl_off_t, curl_off_t)
{
    return static_cast<const std::stop_token*>(stop)->stop_requested();
}

class Transfer
{
public:
    Transfer(const std::string& address, const std::string& authority, const HttpClient::Limits& limits,
             const std::stop_token& stop)
        : m_stop(stop), m_limits(limits), m_curl(make(), curl_easy_cleanup)
    {
        Set(CURLOPT_URL, address.c_str());
        Set(CURLOPT_USERAGENT, "Hesk");
        Set(CURLOPT_PROTOCOLS_STR, "http,https"); // plain ones reach no further than this computer: safe_address()
        Set(CURLOPT_REDIR_PROTOCOLS_STR, "https");
        Set(CURLOPT_FOLLOWLOCATION, 1L);
        Set(CURLOPT_MAXREDIRS, kMostRedirects);
        Set(CURLOPT_POSTREDIR, long(CURL_REDIR_POST_301 | CURL_REDIR_POST_302));
        if (!authority.empty()) {
            Set(CURLOPT_CAINFO, authority.c_str());
            Set(CURLOPT_CAPATH, nullptr);
        }
        Set(CURLOPT_CONNECTTIMEOUT, long(limits.connecting.count()));
        Set(CURLOPT_LOW_SPEED_LIMIT, 1L);
        Set(CURLOPT_LOW_SPEED_TIME, long(limits.silence.count()));
        Set(CURLOPT_TIMEOUT, long(limits.whole.count()));
        Set(CURLOPT_NOSIGNAL, 1L);
        Set(CURLOPT_QUICK_EXIT, 1L); // a name that is being looked up holds nobody up
        Set(CURLOPT_NOPROGRESS, 0L);
        Set(CURLOPT_XFERINFOFUNCTION, stop_when_asked);
        Set(CURLOPT_XFERINFODATA, &m_stop);
    }

    template <class Value>
    void Set(CURLoption option, Value value)
    {
        if (curl_easy_setopt(m_curl.get(), option, value) != CURLE_OK)
            m_good = false;
    }

    void AddHeader(const std::string& line)
    {
        if (curl_slist* longer = curl_slist_append(m_headers.get(), line.c_str())) {
            m_headers.release();
            m_headers.reset(longer);
        }
        Set(CURLOPT_HTTPHEADER, m_headers.get());
    }

    // The status; 0 when no whole answer came. Status 200 replaces the file. What came counts either way.
    long Receive(const std::string& path, int64_t& room)
    {
        const int64_t most = std::min(m_limits.size, room);
        Answer answer{m_curl.get(), FileReplacement(path), most};
        Set(CURLOPT_WRITEFUNCTION, take_bytes);
        Set(CURLOPT_WRITEDATA, &answer);
        const bool came = Run();
        room -= most - answer.room;
        if (!came)
            return 0;
        const long status = Number(CURLINFO_RESPONSE_CODE);
        return status != 200 || answer.file.Finish() ? status : 0;
    }

    // A setting that this system's library refuses may be one that keeps it safe: then nothing is sent.
    bool Run() { return m_good && !m_stop.stop_requested() && curl_easy_perform(m_curl.get()) == CURLE_OK; }

    long Number(CURLINFO what) const
    {
        long number = 0;
        curl_easy_getinfo(m_curl.get(), what, &number);
        return number;
    }

private:
    static CURL* make()
    {
        static const CURLcode ready = curl_global_init(CURL_GLOBAL_DEFAULT);
        return ready == CURLE_OK ? curl_easy_init() : nullptr;
    }

    std::stop_token m_stop;
    HttpClient::Limits m_limits;
    std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> m_curl;
    std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)> m_headers{nullptr, curl_slist_free_all};
    bool m_good = true;
};

// The header for a file that is there; names of days and months are English whatever the user speaks.
std::optional<std::string> if_modified_since(const std::string& file)
{
    static constexpr std::array days{"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
    static constexpr std::array months{"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                       "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
    struct stat status;
    std::tm time;
    if (stat(file.c_str(), &status) != 0 || !S_ISREG(status.st_mode) || !gmtime_r(&status.st_mtime, &time))
        return {};
    char line[100];
    std::snprintf(line, sizeof line, "If-Modified-Since: %s, %02d %s %d %02d:%02d:%02d GMT", days[time.tm_wday],
                  time.tm_mday, months[time.tm_mon], time.tm_year + 1900, time.tm_hour, time.tm_min, time.tm_sec);
    return line;
}

// Services of this computer answer only where the painter's own address lies among them, whoever names them.
std::string permitted_address(const Permit& permit, const std::string& address)
{
    const std::string safe = safe_address(address);
    const bool plain = safe.starts_with("http:"), may_be_plain = permit.Address().starts_with("http:");
    return plain && !may_be_plain ? std::string() : safe;
}

} // namespace

HttpClient::HttpClient(std::string authority, const Limits& limits, std::stop_token stop)
    : m_authority(std::move(authority)), m_limits(limits), m_stop(std::move(stop)), m_room(limits.all)
{
}

bool HttpClient::http_post_request(const Permit& permit, const std::string& address, const std::string& header,
                                   const std::string& body, const std::string& file) const
{
    const std::string safe = permitted_address(permit, address);
    if (safe.empty())
        return false;
    Transfer transfer(safe, m_authority, m_limits, m_stop);
    transfer.AddHeader(header);
    transfer.AddHeader("Expect:"); // a server that doesn't know the question would cost a second
    transfer.Set(CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(body.size()));
    transfer.Set(CURLOPT_POSTFIELDS, body.c_str());
    return transfer.Receive(file, m_room) == 200;
}

bool HttpClient::http_get_if_modified_since(const Permit& permit, const std::string& address, const std::string& file,
                                            bool force) const
{
    const std::string safe = permitted_address(permit, address);
    if (safe.empty() || m_room <= 0)
        return false;
    Transfer transfer(safe, m_authority, m_limits, m_stop);
    const std::optional<std::string> condition = force ? std::nullopt : if_modified_since(file);
    if (condition)
        transfer.AddHeader(*condition);
    const long status = transfer.Receive(file, m_room);
    return status == 200 || (status == 304 && condition);
}

bool HttpClient::check_internet_connection(const Permit& permit, const std::string& address, Reachability& report) const
{
    if (address.starts_with("file:"))
        return ++report.reason;
    const std::string safe = permitted_address(permit, address);
    if (safe.empty())
        return false;
    report.reason += 2;
    Transfer transfer(safe, m_authority, m_limits, m_stop);
    transfer.Set(CURLOPT_CONNECT_ONLY, 1L);
    if (transfer.Run())
        return true;
    report.reason += 3; // no address could be reached by a plain connection either
    report.error = int(transfer.Number(CURLINFO_OS_ERRNO));
    return false;
}
