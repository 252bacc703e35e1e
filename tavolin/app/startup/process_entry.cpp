#include "tavolin/app/startup/process_entry.h"

#include "nxcore/strings/wide_string.h"
#include "platform/screen/screen.h"
#include "platform/toolbox/paths.h"
#include "platform/windows/services.h"
#include "platform/windows/window.h"
#include "tavolin/app/localization/resource_folders.h"
#include "tavolin/app/startup/start_sequence.h"
#include "tavolin/app/windows/program_windows.h"

#include <cstdio>
#include <filesystem>
#include <vector>

namespace
{

constexpr UINT kProgramTitle = 2176;

// An existing file by its whole path, since a later start hands it to a program with another folder.
std::wstring argument_text(const char* argument)
{
    std::error_code error;
    const std::filesystem::path path(argument);
    return std::filesystem::exists(path, error) ? to_wide(std::filesystem::absolute(path, error)) : utf8_to_w(argument);
}

std::wstring quoted_line(const std::vector<std::wstring>& words)
{
    std::wstring line;
    for (const std::wstring& word : words)
        line += (line.empty() ? L"" : L" ") + (word.find(L' ') == std::wstring::npos ? word : L'"' + word + L'"');
    return line;
}

int refuse(const char* reason)
{
    std::fprintf(stderr, "tavolin: %s\n", reason);
    return 1;
}

} // namespace

int run_program(int count, char** arguments)
{
    std::vector<std::wstring> words;
    for (int i = 1; i < count; ++i)
        words.push_back(argument_text(arguments[i]));

    ProgramWindows& windows = program_windows();
    TNxStringUTF8 shell_texts;
    if (find_localized_resource("Resources.dll", shell_texts))
        windows.resources = LoadLibraryW(shell_texts);
    if (!windows.resources)
        return refuse("its resources are missing");
    windows.title = LoadString(windows.resources, kProgramTitle);
    if (!become_only_instance(windows.title, words))
        return 0;
    if (!open_display())
        return refuse("no display: is DISPLAY set?");
    if (!InitApplication() || !InitInstance(quoted_line(words)))
        return refuse("the program could not start");
    receive_files_of_later_starts(windows.main);
    AppMain();
    if (windows.main)
        DestroyWindow(windows.main);
    return 0;
}
