#include "platform/windows/services/only_instance.h"

#include "platform/toolbox/file_names.h"
#include "platform/toolbox/text.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/services.h"
#include "platform/windows/services/background.h"
#include "platform/windows/window.h"

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <atomic>
#include <cstdlib>
#include <cstring>
#include <filesystem>

// The first start listens at a socket of the user's; later ones hand their files over and end. The files come as
// UTF-8 paths, each ended by a 0.

namespace
{
constexpr size_t longest_message = 1 << 20;

std::atomic<HWND> receiver = nullptr;
int listening = -1; // a socket

sockaddr_un address_of(const std::wstring& name)
{
    const char* runtime = std::getenv("XDG_RUNTIME_DIR");
    const char* display = std::getenv("DISPLAY");
    std::string path = runtime ? runtime : "/tmp";
    path += "/" + wide_to_utf8(name) + "-" + std::to_string(getuid()) + (display ? display : "") + ".socket";
    for (char& c : path)
        if (c == ':')
            c = '-';
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    std::strncpy(address.sun_path, path.c_str(), sizeof address.sun_path - 1);
    return address;
}

bool same_user(int connection)
{
    ucred peer{};
    socklen_t size = sizeof peer;
    return getsockopt(connection, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 && peer.uid == getuid();
}

std::vector<std::wstring> read_paths(int connection)
{
    std::string message;
    char buffer[4096];
    for (ssize_t count; (count = read(connection, buffer, sizeof buffer)) > 0 && message.size() < longest_message;)
        message.append(buffer, size_t(count));
    std::vector<std::wstring> paths;
    for (size_t from = 0, end; (end = message.find('\0', from)) != std::string::npos; from = end + 1)
        paths.push_back(file_name_to_wide(message.substr(from, end - from)));
    return paths;
}

void listen_for_later_starts(int socket)
{
    for (int connection; (connection = accept(socket, nullptr, nullptr)) >= 0; close(connection)) {
        if (!same_user(connection))
            continue;
        receiver.wait(nullptr); // this start has not come so far yet
        PostMessage(receiver, WM_DROPFILES, WPARAM(new DroppedFiles{read_paths(connection), {}}), 0);
    }
}

bool hand_over(const sockaddr_un& address, const std::vector<std::wstring>& files)
{
    const int socket = ::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const bool connected = connect(socket, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0 &&
                           same_user(socket); // in a folder for all, anybody may listen
    std::string message;
    std::error_code error;
    for (const std::wstring& file : files) // the other start may stand in another folder
        message += std::filesystem::absolute(wide_to_utf8(file), error).string() + '\0';
    size_t sent = 0;
    while (connected && sent < message.size()) {
        const ssize_t count = send(socket, message.data() + sent, message.size() - sent, MSG_NOSIGNAL);
        if (count <= 0)
            break;
        sent += size_t(count);
    }
    close(socket);
    return connected;
}
} // namespace

bool become_only_instance(const std::wstring& name, const std::vector<std::wstring>& files)
{
    const sockaddr_un address = address_of(name);
    if (hand_over(address, files))
        return false;
    unlink(address.sun_path); // left by one that ended early
    const int socket = ::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    if (bind(socket, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 || listen(socket, 8) != 0) {
        close(socket);
        return true; // better twice than not at all
    }
    if (run_in_background([socket] { listen_for_later_starts(socket); })) {
        listening = socket;
    } else { // later starts have to open their files themselves
        unlink(address.sun_path);
        close(socket);
    }
    return true;
}

void leave_only_instance()
{
    sockaddr_un address{};
    socklen_t size = sizeof address;
    if (listening < 0 || getsockname(listening, reinterpret_cast<sockaddr*>(&address), &size) != 0)
        return;
    unlink(address.sun_path);
    shutdown(listening, SHUT_RDWR); // which ends the thread
    listening = -1;
}

void receive_files_of_later_starts(HWND window)
{
    receiver = window;
    receiver.notify_all();
}
