#include "nxcore/files/platform_utilities.h"

#include "nxcore/files/file.h"
#include "platform/windows/services.h"

#include <algorithm>
#include <filesystem>
#include <time.h>

namespace
{

namespace fs = std::filesystem;

// Only pages below the program's own folder, so that a link in a document cannot start anything.
bool is_own_page(std::string_view url)
{
    constexpr std::string_view kFile = "file://";
    if (!url.starts_with(kFile))
        return false;
    std::string path;
    for (size_t i = kFile.size(); i < url.size() && url[i] != '#' && url[i] != '?'; i++) {
        if (url[i] == '%' && i + 2 < url.size()) {
            path += char(std::strtol(std::string(url.substr(i + 1, 2)).c_str(), nullptr, 16));
            i += 2;
        } else {
            path += url[i];
        }
    }
    TNxStringUTF8 program;
    INxFile::GetAppPath(program);
    std::error_code error;
    const fs::path page = fs::canonical(path, error);
    if (error || !fs::is_regular_file(page, error))
        return false;
    const std::string type = page.extension();
    const fs::path folder = fs::path(std::string(program)).parent_path();
    return (type == ".html" || type == ".htm" || type == ".pdf" || type == ".txt") &&
           std::mismatch(folder.begin(), folder.end(), page.begin(), page.end()).first == folder.end();
}

bool may_open(const std::string& url)
{
    const auto has_scheme = [&](std::string_view scheme) {
        return url.size() > scheme.size() && std::equal(scheme.begin(), scheme.end(), url.begin(),
                                                        [](char a, char b) { return a == std::tolower(uint8_t(b)); });
    };
    return has_scheme("http://") || has_scheme("https://") || has_scheme("mailto:") || is_own_page(url);
}

} // namespace

uint32_t TNxPlatformUtilities::TickCount()
{
    timespec now;
    clock_gettime(CLOCK_MONOTONIC, &now);
    return uint32_t(now.tv_sec * 1000 + now.tv_nsec / 1000000) >> 4;
}

int32_t TNxPlatformUtilities::OpenURLInBrowser(const TNxStringUTF8& url)
{
    constexpr intptr_t kLargestFailure = 32;
    const bool opened = may_open(url) && ShellExecuteW(nullptr, L"open", url, nullptr, nullptr, 0) > kLargestFailure;
    return opened ? int32_t(kNxGood) : int32_t(kNxCannotOpen);
}
