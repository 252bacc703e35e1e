#pragma once

#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <vector>

// The whole program on a display of its own, as a painter would have it.

inline pid_t start(const std::vector<std::string>& command)
{
    const pid_t child = fork();
    if (child == 0) {
        std::vector<char*> words;
        for (const std::string& word : command)
            words.push_back(const_cast<char*>(word.c_str()));
        words.push_back(nullptr);
        execvp(words[0], words.data());
        _exit(127);
    }
    return child;
}

inline void end(pid_t child)
{
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
}

class VirtualDisplay
{
public:
    static constexpr int width = 1600, height = 1000;

    VirtualDisplay()
    {
        int ends[2];
        if (pipe(ends) != 0)
            return;
        m_server = start({"Xvfb", "-displayfd", std::to_string(ends[1]), "-screen", "0",
                          std::to_string(width) + "x" + std::to_string(height) + "x24", "-nolisten", "tcp"});
        close(ends[1]);
        std::string name = ":";
        for (char digit = 0; read(ends[0], &digit, 1) == 1 && digit != '\n';) // the end of the line comes by itself
            name += digit;
        close(ends[0]);
        setenv("DISPLAY", name.c_str(), 1);
        display = XOpenDisplay(nullptr);
    }
    ~VirtualDisplay()
    {
        if (display)
            XCloseDisplay(display);
        unsetenv("DISPLAY");
        end(m_server);
    }

    // Pixels 0x00RRGGBB, added up.
    uint64_t Sum(int x, int y, int across, int down) const
    {
        XImage* const image =
            XGetImage(display, DefaultRootWindow(display), x, y, unsigned(across), unsigned(down), AllPlanes, ZPixmap);
        uint64_t sum = 0;
        for (int i = 0; image && i < across * down; ++i)
            sum += XGetPixel(image, i % across, i / across) & 0xFFFFFF;
        if (image)
            XDestroyImage(image);
        return sum;
    }

    // The root is black, the interface grey, only a canvas is white. The pointer waits in the middle.
    bool ShowsCanvas() const { return Sum(width / 3, height / 3, 1, 1) == 0xFFFFFF; }

    // Also where a book greets a new painter: Escape closes it.
    void WaitForCanvas() const
    {
        while (!ShowsCanvas())
            waitpid(start({"xdotool", "key", "Escape"}), nullptr, 0);
    }

    Display* display = nullptr;

private:
    pid_t m_server = 0;
};

// With settings of its own, which end with it.
class EmptyHome
{
public:
    EmptyHome() : m_folder(std::filesystem::temp_directory_path() / ("tavolin-bench-" + std::to_string(getpid())))
    {
        for (const char* name : {"HOME", "XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_RUNTIME_DIR"})
            setenv(name, m_folder.c_str(), 1);
        std::filesystem::create_directories(m_folder);
    }
    ~EmptyHome() { std::filesystem::remove_all(m_folder); }

private:
    const std::filesystem::path m_folder;
};

inline std::string program_path()
{
    return std::filesystem::read_symlink("/proc/self/exe").parent_path() / "tavolin";
}
