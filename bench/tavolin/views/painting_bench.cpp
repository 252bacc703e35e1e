#include "platform/screen/memory_screen.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/windows/input.h"
#include "platform/windows/window.h"
#include "tavolin/app/startup/start_sequence.h"
#include "tavolin/base/content/resource_folders.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/brushes/brush_values.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/view_rotation.h"
#include "tavolin/views/view_zoom.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <numbers>

// From a sample of the pen to the pixels on the screen: one turn of the event loop with the whole program behind it.

namespace
{

struct Program {
    Program()
    {
        TNxStringUTF8 shell_texts;
        find_localized_resource("Resources.dll", shell_texts);
        program_windows().resources = LoadLibraryW(shell_texts);
        InitApplication();
        InitInstance({});
        InitGraf(&qd);
        AppInit();
        screen.PressKey(VK_ESCAPE); // closes the book that greets the painter
        screen.ReleaseKey(VK_ESCAPE);
        screen.RunUntilIdle();
        NewDocument large;
        large.width = 3000;
        large.height = 2000;
        open_new_document(large);
        screen.RunUntilIdle();
    }

    AlertSilence silence;
    MemoryScreen screen{1920, 1080};
};

Program& program()
{
    static Program& running = *new Program;
    return running;
}

void paint_samples(benchmark::State& state)
{
    MemoryScreen& screen = program().screen;
    DbryEditArea& area = *get_current_edit_area();
    set_view_rotation(area, double(state.range(2)) * std::numbers::pi / 180);
    center_view_on_picture(area);
    set_view_scale(Fixed(state.range(0) * 0x10000 / 100), area);
    set_brush_radius(float(state.range(1)));
    commit_brush_radius();
    screen.RunUntilIdle();

    const auto pen = [&](int step, bool down) {
        PenSample sample;
        sample.device = PenDevice::Pen;
        sample.pen = 1;
        sample.near = true;
        sample.down = down;
        sample.buttons = down;
        sample.values = PEN_PRESSURE;
        sample.pressure = 0.7f;
        sample.x = 960 + 300 * std::cos(step * 0.05);
        sample.y = 540 + 300 * std::sin(step * 0.07);
        screen.Pen(sample);
        screen.Advance(8);
        screen.RunUntilIdle();
    };
    int step = 0;
    pen(step, true);
    for (auto _ : state)
        pen(++step, true);
    pen(step, false);
}

BENCHMARK(paint_samples)
    ->ArgNames({"zoom%", "radius", "turned"})
    ->Args({100, 10, 0})
    ->Args({100, 40, 0})
    ->Args({25, 10, 0})
    ->Args({25, 40, 0})
    ->Args({400, 10, 0})
    ->Args({100, 40, 30})
    ->Unit(benchmark::kMillisecond);

void scroll_by_hand(benchmark::State& state)
{
    MemoryScreen& screen = program().screen;
    DbryEditArea& area = *get_current_edit_area();
    set_view_rotation(area, 0);
    set_view_scale(0x10000, area);
    screen.RunUntilIdle();
    int step = 0;
    for (auto _ : state) {
        ++step;
        scroll_view(area, step & 32 ? 15 : -15, step & 64 ? 9 : -9);
        screen.RunUntilIdle();
    }
}
BENCHMARK(scroll_by_hand)->Unit(benchmark::kMillisecond);

void zoom_by_wheel(benchmark::State& state)
{
    MemoryScreen& screen = program().screen;
    set_view_scale(0x10000, *get_current_edit_area());
    screen.RunUntilIdle();
    int step = 0;
    for (auto _ : state) {
        wheel_on_current_document(0, ++step & 8 ? 1 : -1);
        screen.RunUntilIdle();
    }
}
BENCHMARK(zoom_by_wheel)->Unit(benchmark::kMillisecond)->UseRealTime();

void turn_by_hand(benchmark::State& state)
{
    MemoryScreen& screen = program().screen;
    DbryEditArea& area = *get_current_edit_area();
    set_view_scale(0x10000, area);
    screen.RunUntilIdle();
    double angle = 0;
    for (auto _ : state) {
        set_view_rotation(area, angle += 0.02);
        screen.RunUntilIdle();
    }
    set_view_rotation(area, 0);
}
BENCHMARK(turn_by_hand)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace
