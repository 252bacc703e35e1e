#include "ostro/exchange/exchange.h"

#include "ostro/exchange/temporary_file.h"
#include "ostro/util/utilities.h"
#include "platform/toolbox/paths.h"

#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <sys/file.h>
#include <unistd.h>

namespace
{

std::optional<std::wstring> status_of(const pugi::xml_document& answer, const char* type)
{
    const pugi::xml_node response = answer.child("multipart").find_child_by_attribute("response", "type", type);
    const pugi::xml_attribute status = response.attribute("status");
    return status ? std::optional(utf8_to_wide(status.value())) : std::nullopt;
}

std::string policies_of(const pugi::xml_document& answer)
{
    const pugi::xml_node multipart = answer.child("multipart");
    const pugi::xml_node policies = multipart.find_child_by_attribute("response", "type", "message_policy");
    if (!policies)
        return {};
    std::ostringstream text;
    text << "<multipart>";
    policies.print(text, "", pugi::format_raw);
    text << "</multipart>";
    return text.str();
}

void dump(const ExchangeOrder& order, const std::string& answer_file)
{
    const std::wstring request = path_below(order.dump_folder, L"RequestDump.txt");
    const std::wstring answer = path_below(order.dump_folder, L"ServerDump1.txt");
    if (request.empty())
        return;
    std::error_code error;
    if (answer_file.empty())
        std::ofstream(to_path(request), std::ios::binary) << order.request;
    else
        std::filesystem::copy_file(answer_file, to_path(answer), std::filesystem::copy_options::overwrite_existing,
                                   error);
}

void read_answer(const ExchangeOrder& order, const HttpClient& client, pugi::xml_document& answer,
                 const std::string& file, ExchangeResult& result)
{
    MVXHESK::CMsgExtractor extractor(order.rules, client, order.permit);
    extractor.ValidateResponse(file);
    result.message_tracking = status_of(answer, "message_tracking");
    result.feature_usage = status_of(answer, "feature_usage_track");
    result.policies = policies_of(answer);
    result.outcome = extractor.Process(answer);
    result.has_new_set = result.outcome && extractor.HasNewSet();
    if (result.has_new_set)
        result.updates = extractor.Updates();
    result.complaints = extractor.Complaints();
}

} // namespace

ExchangeResult ExchangeWithServer(const ExchangeOrder& order, const HttpClient& client)
{
    ExchangeResult result;
    const ExchangeMutex mutex;
    if (!mutex)
        return result;
    TemporaryFile::RemoveAbandoned();
    const TemporaryFile file;
    if (file.Path().empty())
        return result;
    const std::string& address = order.permit.Address();
    HttpClient::Reachability report;
    result.outcome = {MsgResult::no_response, {}};
    result.online = client.check_internet_connection(order.permit, address, report);
    if (!result.online)
        return result;
    dump(order, {});
    if (!client.http_post_request(order.permit, address, "content-type: text/xml", order.request, file.Path()))
        return result;
    dump(order, file.Path());
    pugi::xml_document answer;
    result.outcome = LoadXmlFile(answer, to_wide(file.Path()));
    if (result.outcome)
        read_answer(order, client, answer, file.Path(), result);
    return result;
}

ExchangeMutex::ExchangeMutex()
{
    const std::wstring path = path_below(GetPrivateFolder(), L"OstroExchangeMutex");
    m_file = path.empty() ? -1 : open(to_path(path).c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (m_file >= 0 && flock(m_file, LOCK_EX | LOCK_NB) != 0) {
        close(m_file);
        m_file = -1;
        m_taken = true;
    }
}

ExchangeMutex::~ExchangeMutex()
{
    if (m_file >= 0)
        close(m_file);
}
