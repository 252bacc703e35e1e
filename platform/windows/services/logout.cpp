#include "platform/screen/back_end.h"
#include "platform/windows/messages.h"
#include "platform/windows/services.h"
#include "platform/windows/services/background.h"
#include "platform/windows/window.h"

#include <X11/ICE/ICElib.h>
#include <X11/SM/SMlib.h>
#include <unistd.h>

#include <climits>
#include <csignal>
#include <cstdlib>
#include <semaphore>
#include <string>

// The desktop's session manager asks every program before the user is logged out. A thread talks to it; the answer
// comes from the window.

namespace
{

constexpr UINT user_logs_out = WM_USER + 1;

HWND listener = nullptr, asked_window = nullptr;
std::binary_semaphore answered{0};
bool agreed = false;

LRESULT answer_listener(HWND window, UINT message, WPARAM w, LPARAM l)
{
    if (message != user_logs_out)
        return DefWindowProcW(window, message, w, l);
    screen_back_end().BringToFront();
    agreed = SendMessage(asked_window, WM_QUERYENDSESSION, 0, 0);
    answered.release();
    return 0;
}

void ask_user(SmcConn manager, SmPointer)
{
    PostMessage(listener, user_logs_out, 0, 0);
    answered.acquire();
    SmcInteractDone(manager, !agreed);
    SmcSaveYourselfDone(manager, True);
}

// Without leave to ask, copies of changed pictures are all that can be saved, and these are kept anyway.
void save_yourself(SmcConn manager, SmPointer, int, Bool shutdown, int interaction, Bool)
{
    if (!shutdown || interaction != SmInteractStyleAny ||
        !SmcInteractRequest(manager, SmDialogNormal, ask_user, nullptr))
        SmcSaveYourselfDone(manager, True);
}

void die(SmcConn, SmPointer)
{
    if (!agreed) // else the program ends by itself, and stores everything
        std::raise(SIGTERM);
}

void go_on(SmcConn, SmPointer) {}

std::string own_path()
{
    char path[PATH_MAX];
    const ssize_t length = readlink("/proc/self/exe", path, sizeof path);
    return std::string(path, size_t(length > 0 ? length : 0));
}

// What a manager has to know of each program. This one is not started again by itself.
void introduce(SmcConn manager)
{
    std::string program = own_path(), user = std::to_string(getuid());
    char never = SmRestartNever;
    SmPropValue program_value = {int(program.size()), program.data()}, user_value = {int(user.size()), user.data()},
                restart_value = {1, &never};
    char program_name[] = SmProgram, user_name[] = SmUserID, clone[] = SmCloneCommand, restart[] = SmRestartCommand,
         style[] = SmRestartStyleHint, text[] = SmARRAY8, list[] = SmLISTofARRAY8, number[] = SmCARD8;
    SmProp properties[] = {{program_name, text, 1, &program_value},
                           {user_name, text, 1, &user_value},
                           {clone, list, 1, &program_value},
                           {restart, list, 1, &program_value},
                           {style, number, 1, &restart_value}};
    SmProp* all[std::size(properties)];
    for (size_t i = 0; i < std::size(properties); ++i)
        all[i] = &properties[i];
    SmcSetProperties(manager, int(std::size(properties)), all);
}

void listen_to_manager()
{
    IceSetIOErrorHandler([](IceConn) {}); // the usual ones end the program
    IceSetErrorHandler([](IceConn, Bool, int, unsigned long, int, int, IcePointer) {});
    SmcCallbacks callbacks = {{save_yourself, nullptr}, {die, nullptr}, {go_on, nullptr}, {go_on, nullptr}};
    char *id = nullptr, error[256];
    const SmcConn manager = SmcOpenConnection(nullptr, nullptr, SmProtoMajor, SmProtoMinor,
                                              SmcSaveYourselfProcMask | SmcDieProcMask | SmcSaveCompleteProcMask |
                                                  SmcShutdownCancelledProcMask,
                                              &callbacks, nullptr, &id, sizeof error, error);
    if (!manager)
        return;
    std::free(id);
    introduce(manager);
    while (IceProcessMessages(SmcGetIceConnection(manager), nullptr, nullptr) == IceProcessMessagesSuccess)
        ;
}

} // namespace

void ask_window_before_logout(HWND window)
{
    constexpr const wchar_t* listener_class = L"LogoutListener";
    asked_window = window;
    if (listener || !std::getenv("SESSION_MANAGER") ||
        !RegisterClass({.name = listener_class, .procedure = answer_listener}))
        return;
    listener = CreateWindowExW(0, listener_class, L"", WS_POPUP, 0, 0, 0, 0, nullptr, 0, nullptr, nullptr);
    run_in_background(listen_to_manager);
}
