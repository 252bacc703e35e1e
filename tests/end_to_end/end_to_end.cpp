// Helps the end-to-end test: replays a painter's steps on a screen in memory, and compares two paintings.
//
// usage: end_to_end_tests replay STEPS FOLDER | compare PAINTING PAINTING

#include "platform/screen/memory_screen.h"
#include "platform/windows/input.h"
#include "riplib/rip.h"
#include "tavolin/app/startup/process_entry.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/io/document_readers.h"

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <sstream>

namespace
{

void press_keys(MemoryScreen& screen, std::string name)
{
    constexpr std::pair<std::string_view, int> held_keys[] = {{"ctrl+", VK_CONTROL}, {"shift+", VK_SHIFT}};
    for (const auto& [prefix, key] : held_keys)
        if (name.starts_with(prefix)) {
            screen.PressKey(key);
            press_keys(screen, name.substr(prefix.size()));
            screen.ReleaseKey(key);
            return;
        }
    if (name == "Return")
        screen.TypeKey(VK_RETURN, L"\r");
    else if (name == "Escape")
        screen.TypeKey(VK_ESCAPE, L"\x1B");
    else
        screen.TypeKey(std::toupper(name[0]), std::wstring(1, wchar_t(name[0])));
}

// What a part of the screen looked like in one session is what the next one begins with.
void remember_look(MemoryScreen& screen, const RECT& part, const std::string& folder, bool compare)
{
    std::ostringstream look;
    for (int y = part.top; y < part.bottom; ++y)
        for (int x = part.left; x < part.right; ++x)
            look << char(screen.Pixel(x, y) >> 16) << char(screen.Pixel(x, y) >> 8) << char(screen.Pixel(x, y));
    const std::string file = folder + "/look-" + std::to_string(part.left) + "-" + std::to_string(part.top);
    if (!compare) {
        std::ofstream(file, std::ios::binary) << look.str();
        return;
    }
    std::ostringstream before;
    before << std::ifstream(file, std::ios::binary).rdbuf();
    if (before.str() == look.str())
        return;
    std::fprintf(stderr, "the next start does not show what the last one left at %d, %d\n", part.left, part.top);
    screen.SavePng(folder + "/unlike.png");
    std::_Exit(1);
}

void post_step(MemoryScreen& screen, const std::string& line, const std::string& folder)
{
    std::istringstream words(line);
    std::string action;
    words >> action;
    if (action == "click") {
        POINT place;
        words >> place.x >> place.y;
        screen.Click(place.x, place.y);
    } else if (action == "drag") {
        POINT from, to;
        words >> from.x >> from.y >> to.x >> to.y;
        screen.Drag(from, to, 20);
    } else if (action == "key") {
        std::string name;
        words >> name;
        press_keys(screen, name);
    } else if (action == "type") {
        std::string text;
        words >> text;
        text.replace(text.find("{folder}"), 8, folder);
        screen.TypeText({text.begin(), text.end()});
    } else if (action == "remember" || action == "recognise") {
        RECT part;
        words >> part.left >> part.top >> part.right >> part.bottom;
        remember_look(screen, part, folder, action == "recognise");
    }
}

int replay(const char* steps, const std::string& folder)
{
    MemoryScreen screen(1280, 800);
    screen.SetPace(10);
    std::ifstream lines(steps);
    screen.WhenWaiting([&] {
        std::string line;
        if (!std::getline(lines, line))
            return false;
        post_step(screen, line, folder);
        return true;
    });
    char name[] = "tavolin";
    char* arguments[] = {name, nullptr};
    return run_program(1, arguments);
}

canvas* read_painting(const char* path)
{
    std::ifstream file(path, std::ios::binary);
    canvas* const document = file ? read_riff_document(file, path, {}) : nullptr;
    if (!document)
        std::fprintf(stderr, "%s cannot be read\n", path);
    return document;
}

bool differ(uint32_t a, uint32_t b)
{
    constexpr int visible = 48;
    for (int shift = 0; shift < 24; shift += 8)
        if (std::abs(int(a >> shift & 0xFF) - int(b >> shift & 0xFF)) > visible)
            return true;
    return false;
}

// Pen samples of a real display come at their own times, so edges of strokes may differ a little.
int compare(const char* first, const char* second)
{
    RIP_instance().init();
    canvas* const a = read_painting(first);
    canvas* const b = read_painting(second);
    if (!a || !b)
        return 1;
    const Rect size = a->bounds, other = b->bounds;
    if (size != other) {
        std::fprintf(stderr, "the paintings differ in size\n");
        return 1;
    }
    const int width = size.right - size.left;
    std::vector<uint32_t> a_row(width), b_row(width);
    int painted = 0, different = 0;
    for (int v = 0; v < size.bottom - size.top; ++v) {
        composite_row(a, v, 0, width, a_row.data());
        composite_row(b, v, 0, width, b_row.data());
        for (int h = 0; h < width; ++h) {
            painted += (a_row[h] & 0xFFFFFF) != 0xFFFFFF;
            different += differ(a_row[h], b_row[h]);
        }
    }
    std::printf("%d painted pixels, %d of them differ\n", painted, different);
    return painted > 5000 && different * 20 < painted ? 0 : 1;
}

} // namespace

int main(int count, char** arguments)
{
    const std::string action = count == 4 ? arguments[1] : "";
    if (action == "replay")
        return replay(arguments[2], arguments[3]);
    if (action == "compare")
        return compare(arguments[2], arguments[3]);
    return 2;
}
