#include "platform/toolbox/text.h"
#include "platform/windows/services.h"
#include "platform/windows/services/background.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <cwchar>

// Starting the desktop's other programs, always with a list of arguments and never through a shell.

extern char** environ;

namespace
{
constexpr intptr_t done = 42, failed = 2; // above 32 is good

bool start(std::vector<std::string> words)
{
    std::vector<char*> arguments;
    for (std::string& word : words)
        arguments.push_back(word.data());
    arguments.push_back(nullptr);
    pid_t process = 0;
    if (posix_spawnp(&process, arguments[0], nullptr, nullptr, arguments.data(), environ) != 0)
        return false;
    run_in_background([process] { waitpid(process, nullptr, 0); });
    return true;
}
} // namespace

intptr_t ShellExecuteW(HWND, const wchar_t* verb, const std::wstring& file, const wchar_t*, const wchar_t* folder, int)
{
    if (file.empty() || (verb && std::wcscmp(verb, L"open") != 0))
        return failed;
    std::wstring target = file;
    if (!PathIsURL(file) && !file.starts_with(L'/')) // neither an option nor a place that moves
        target = (folder ? std::wstring(folder) : L".") + L"/" + file;
    return start({"xdg-open", wide_to_utf8(target)}) ? done : failed;
}

bool compose_mail(const std::wstring& subject, const std::wstring& body, const std::vector<std::wstring>& attachments)
{
    std::vector<std::string> words{"xdg-email",           "--utf8", "--subject",
                                   wide_to_utf8(subject), "--body", wide_to_utf8(body)};
    for (const std::wstring& path : attachments)
        words.insert(words.end(), {"--attach", wide_to_utf8(path)});
    return start(std::move(words));
}
