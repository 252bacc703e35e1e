#include "ostro/util/service_log.h"

#include "ostro/util/utilities.h"
#include "platform/toolbox/paths.h"
#include "platform/windows/services.h"

#include <chrono>
#include <cstdio>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <iterator>

namespace
{

constexpr int kLogFiles = 4;
constexpr int kFirstDataNumber = 104;

std::string time_text()
{
    char text[128] = "";
    const std::time_t now = std::time(nullptr);
    std::tm parts;
    if (localtime_r(&now, &parts))
        std::strftime(text, sizeof text, "%c", &parts);
    return text;
}

} // namespace

WHeskMFCUI::WHeskMFCUI()
{
    const std::wstring folder = GetPrivateFolder();
    if (folder.empty() || ReadDword(HKEY_LOCAL_MACHINE, L"Software\\Mivex\\Hesk", L"DisableLog") == 1u)
        return;
    const auto path = [&](int number) {
        return wide_to_utf8(folder) + "/HeskLog" + std::to_string(number % kLogFiles) + ".txt";
    };
    // The first that is missing is next; the one behind it goes, so that the next start finds it.
    std::error_code error;
    int number = 0;
    while (number < kLogFiles && std::filesystem::exists(path(number), error))
        ++number;
    std::filesystem::remove(path(number + 1), error);
    m_path = path(number);
    const std::string program = std::filesystem::read_symlink("/proc/self/exe", error);
    Append("\r\n\r\n***************** New Log **************************\r\n\r\nStart time: " + time_text() +
           "\r\n\r\nModule: " + program + "\r\n");
}

void WHeskMFCUI::Append(const std::string& text)
{
    if (!m_path.empty())
        std::ofstream(m_path, std::ios::binary | std::ios::app) << text;
}

void WHeskMFCUI::Log(const std::wstring& text)
{
    Append(time_text() + "   " + wide_to_utf8(text) + "\r\n");
}

double WHeskMFCUI::Now()
{
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

void WHeskMFCUI::LogElapsed(double start, const char* format)
{
    char text[200];
    std::snprintf(text, sizeof text, format, Now() - start);
    Log(utf8_to_wide(text));
}

bool WHeskMFCUI::IsInternetConnected(const HttpClient& client, const Permit& permit, const std::string& address)
{
    HttpClient::Reachability report;
    const bool connected = client.check_internet_connection(permit, address, report);
    Log(L"In IsInternetConnected - strURL=" + utf8_to_wide(address) + L", Return=" + (connected ? L"true" : L"false") +
        L", Reason=" + std::to_wstring(report.reason) + L", Error:" + std::to_wstring(report.error) + L", WSAError=" +
        std::to_wstring(report.error));
    return connected;
}

std::wstring WHeskMFCUI::GetText(uint32_t number) const
{
    const HMODULE module = LoadLibraryW(m_library);
    const std::wstring text = LoadString(module, number);
    FreeLibrary(module);
    return text;
}

std::optional<std::vector<uint8_t>> WHeskMFCUI::GetResourceData(const std::wstring& module, int index) const
{
    return read_module_data(module, index);
}

std::optional<std::vector<uint8_t>> read_module_data(const std::wstring& module, int index)
{
    const std::wstring path = path_below(module, L"M" + std::to_wstring(index + kFirstDataNumber));
    if (!FileExists(path))
        return {};
    std::ifstream file(to_path(path), std::ios::binary);
    return std::vector<uint8_t>(std::istreambuf_iterator<char>(file), {});
}
