#include "platform/toolbox/text.h"
#include "platform/windows/messages.h"
#include "platform/windows/services.h"
#include "platform/windows/services/background.h"
#include "platform/windows/window.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <cwchar>
#include <memory>

// Starting the desktop's other programs, always with a list of arguments and never through a shell.

extern char** environ;

namespace
{
constexpr intptr_t done = 42, failed = 2; // above 32 is good

// `ended` is called on another thread, with what the program answers.
bool start(
    std::vector<std::string> words, const std::function<void(int status)>& ended = [](int) {})
{
    std::vector<char*> arguments;
    for (std::string& word : words)
        arguments.push_back(word.data());
    arguments.push_back(nullptr);
    pid_t process = 0;
    if (posix_spawnp(&process, arguments[0], nullptr, nullptr, arguments.data(), environ) != 0)
        return false;
    run_in_background([process, ended] {
        int status = 0;
        waitpid(process, &status, 0);
        ended(status);
    });
    return true;
}

constexpr UINT mail_failed = WM_USER + 1;

LRESULT hear_of_mail(HWND window, UINT message, WPARAM w, LPARAM l)
{
    if (message != mail_failed)
        return DefWindowProc(window, message, w, l);
    const std::unique_ptr<std::function<void()>> tell(reinterpret_cast<std::function<void()>*>(w));
    (*tell)();
    return 0;
}

// Hears on the main thread what other threads post.
HWND mail_window()
{
    constexpr const wchar_t* name = L"MailPrograms";
    WindowClass description;
    description.name = name;
    description.procedure = hear_of_mail;
    static HWND window = nullptr;
    if (!IsWindow(window)) {
        RegisterClass(description);
        window = CreateWindowExW(0, name, L"", WS_POPUP, 0, 0, 1, 1, nullptr, 0, nullptr, nullptr);
    }
    return window;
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

bool compose_mail(const std::wstring& subject, const std::wstring& body, const std::vector<std::wstring>& attachments,
                  const std::function<void()>& failed)
{
    std::vector<std::string> words{"xdg-email", "--utf8"};
    for (const auto& [option, text] : {std::pair("--subject", subject), std::pair("--body", body)})
        if (!text.empty()) // which it takes for a missing one
            words.insert(words.end(), {option, wide_to_utf8(text)});
    for (const std::wstring& path : attachments)
        words.insert(words.end(), {"--attach", wide_to_utf8(path)});
    return start(std::move(words), [failed, window = mail_window()](int status) {
        if (status != 0)
            PostMessage(window, mail_failed, WPARAM(new std::function<void()>(failed)), 0);
    });
}
