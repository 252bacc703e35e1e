#include <benchmark/benchmark.h>

#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <thread>
#include <vector>

// From the command to a window with an empty canvas on a virtual display.

namespace
{

constexpr int width = 1600, height = 1000;

pid_t start(const std::vector<std::string>& command)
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

void end(pid_t child)
{
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
}

class VirtualDisplay
{
public:
    VirtualDisplay()
    {
        int ends[2];
        if (pipe(ends) != 0)
            return;
        server = start({"Xvfb", "-displayfd", std::to_string(ends[1]), "-screen", "0",
                        std::to_string(width) + "x" + std::to_string(height) + "x24", "-nolisten", "tcp"});
        close(ends[1]);
        char number[16] = {};
        const ssize_t length = read(ends[0], number, sizeof number - 1);
        close(ends[0]);
        const std::string name = ":" + std::string(number, size_t(std::max<ssize_t>(length - 1, 0)));
        setenv("DISPLAY", name.c_str(), 1);
        display = XOpenDisplay(nullptr);
    }
    ~VirtualDisplay()
    {
        if (display)
            XCloseDisplay(display);
        end(server);
    }

    // The root is black, the interface grey, only a canvas is white. The pointer waits in the middle.
    bool ShowsCanvas() const
    {
        XImage* const image =
            XGetImage(display, DefaultRootWindow(display), width / 3, height / 3, 1, 1, AllPlanes, ZPixmap);
        const bool white = image && (XGetPixel(image, 0, 0) & 0xFFFFFF) == 0xFFFFFF;
        if (image)
            XDestroyImage(image);
        return white;
    }

    Display* display = nullptr;

private:
    pid_t server = 0;
};

void StartToCanvas(benchmark::State& state)
{
    const std::filesystem::path home = std::filesystem::temp_directory_path() / "tavolin-start-bench";
    for (const char* name : {"HOME", "XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_RUNTIME_DIR"})
        setenv(name, home.c_str(), 1);
    std::filesystem::create_directories(home);
    const VirtualDisplay screen;
    const std::string program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "tavolin";
    for (auto _ : state) {
        const pid_t child = start({program});
        while (!screen.ShowsCanvas())
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        state.PauseTiming();
        end(child);
        while (screen.ShowsCanvas())
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        state.ResumeTiming();
    }
    std::filesystem::remove_all(home);
}
BENCHMARK(StartToCanvas)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(10);

} // namespace
