#include "tavolin/app/startup/process_entry.h"

#include "nxcore/strings/wide_string.h"
#include "platform/screen/screen.h"
#include "platform/toolbox/paths.h"
#include "platform/windows/dialogs.h"
#include "platform/windows/services.h"
#include "platform/windows/services/failure.h"
#include "platform/windows/services/only_instance.h"
#include "platform/windows/window.h"
#include "tavolin/app/recovery/recovery.h"
#include "tavolin/app/startup/start_sequence.h"
#include "tavolin/base/content/resource_folders.h"
#include "tavolin/base/messages/messaging.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/palettes/palettes.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/upcalls/quitting.h"
#include "tavolin/upcalls/window_procedures.h"

#include <malloc.h>
#include <omp.h>
#include <pthread.h>
#include <sys/mman.h>
#include <sys/resource.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <exception>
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

void tell(const char* reason)
{
    std::fprintf(stderr, "tavolin: %s\n", reason);
}

// In a window too, where there is a display. The texts of the program may be what is missing.
void tell_in_window(const char* reason)
{
    tell(reason);
    if (open_display())
        MessageBoxW(nullptr, L"Tavolin cannot start: " + utf8_to_w(reason) + L".", L"Tavolin", MB_OK | MB_ICONSTOP);
}

bool load_shell_texts()
{
    ProgramWindows& windows = program_windows();
    TNxStringUTF8 folder;
    if (find_localized_resource("Resources.dll", folder))
        windows.resources = LoadLibraryW(folder);
    if (windows.resources)
        windows.title = LoadString(windows.resources, kProgramTitle);
    return windows.resources != nullptr;
}

// For nearly every thread the system's allocator reserves 64 MB, and its stack takes 8. Libraries end the program when
// they cannot start one: every font wants its own for a moment.
void save_address_space()
{
    constexpr size_t enough_for_a_thread = 1 << 20;
    mallopt(M_ARENA_MAX, 1);
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setstacksize(&attributes, enough_for_a_thread);
    pthread_setattr_default_np(&attributes);
    pthread_attr_destroy(&attributes);
}

// Address space that it takes from here on. With less it would end somewhere on the way.
constexpr size_t room_for_messages = 96 << 20, room_for_start = 192 << 20;

bool has_room(size_t size)
{
    void* const room = mmap(nullptr, size, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    return room != MAP_FAILED && munmap(room, size) == 0;
}

void rescue_documents()
{
    omp_set_num_threads(1); // the others may stand still
    tell("it has met an error and ends");
    save_recovered_documents(false);
}

void end_with_message(const std::exception& error, const char* message)
{
    tell(error.what());
    save_recovered_documents();
    try {
        show_within_memory([&] { message_box_by_key(message); });
    } catch (const ProgramAbort&) {
        // It ends anyway.
    }
}

// Whatever ends the program out of turn does not end the work. True: the painter quit.
bool run_until_quit()
{
    try {
        AppMain();
        return quit_was_agreed();
    } catch (const ProgramAbort&) {
        take_order_to_end();
        tell("it was told to stop at once");
        save_recovered_documents();
        keep_settings_at_end();
    } catch (const std::exception& error) {
        const bool lacked_memory = start_up_in_progress() && is_lack_of_memory();
        end_with_message(error, lacked_memory ? "No Memory To Start" : "Unexpected End");
    }
    return false;
}

} // namespace

// The program always answers 0; why it does not run stands on stderr.
int run_program(int count, char** arguments)
{
    std::signal(SIGPIPE, [](int) {}); // stderr may have lost its reader; started programs don't inherit this
    rlimit space = {};
    if (getrlimit(RLIMIT_AS, &space) == 0 && space.rlim_cur != RLIM_INFINITY)
        save_address_space();
    constexpr char no_memory[] = "there is not enough memory";
    if (!has_room(room_for_messages)) {
        tell(no_memory);
        return 0;
    }
    std::vector<std::wstring> words;
    for (int i = 1; i < count; ++i)
        words.push_back(argument_text(arguments[i]));

    if (!load_shell_texts()) {
        tell_in_window("its resources are missing");
        return 0;
    }
    ProgramWindows& windows = program_windows();
    if (!become_only_instance(windows.title, words))
        return 0;
    if (!has_room(room_for_start)) {
        tell_in_window(no_memory);
        return 0;
    }
    if (!open_display()) {
        tell("no display: is DISPLAY set?");
        return 0;
    }
    if (!InitApplication() || !InitInstance(words)) {
        tell("its window could not be made");
        return 0;
    }
    register_documents_recovery();
    when_told_to_end(abort_program);
    when_program_fails(rescue_documents);
    tell_window_of_sleep(windows.main);
    ask_window_before_logout(windows.main);
    const bool quit = run_until_quit();
    expect_exit();
    close_classic_palettes();
    if (windows.main)
        DestroyWindow(windows.main);
    // All is stored. A last message holds up neither the next start nor the end of the session.
    leave_only_instance();
    when_told_to_end([] { std::_Exit(0); });
    end_messaging(quit);
    leave_clipboard();
    return 0;
}
