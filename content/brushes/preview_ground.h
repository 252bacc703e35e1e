#pragma once

#include "platform/toolbox/memory.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/resources.h"
#include "riplib/rip.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/engine/paper_grain.h"
#include "tavolin/painting/brush_engine_host.h"

#include <cstring>
#include <filesystem>
#include <random>

// What brushes need to paint the small pictures that come with them.

// The engine asks the program's resources for the hairs of bristle brushes: for small pictures a sequence does that
// fills the square evenly.
inline void add_bristle_points(const std::filesystem::path& folder, const char* temporary_file)
{
    constexpr uint32_t step_x = 3242174889, step_y = 2447445414, spacing = 0x01000000;
    const std::wstring path = to_wide(folder / temporary_file);
    CreateResFileW(path);
    OpenResFileW(path, kChangeResources);
    const uint16_t count = 256;
    const Handle points = NewHandle(2 + count * 12);
    std::memcpy(*points, &count, 2);
    for (uint32_t i = 0; i < count; ++i) {
        const uint32_t values[3] = {i * step_x, i * step_y, spacing};
        std::memcpy(*points + 2 + i * 12, values, sizeof values);
    }
    const uint8_t no_name[1] = {0};
    AddResource(points, 'PST2', 1, no_name);
    std::filesystem::remove(path);
}

// Something for grainy brushes to catch on; finer than real papers, as the pictures are small.
inline void lay_paper()
{
    constexpr int side = 96;
    std::mt19937 random(3);
    PaperTexture paper = {side, side, false, std::vector<uint8_t>(side * side)};
    std::vector<int> noise(side * side);
    for (int& value : noise)
        value = int(random() % 256);
    for (int i = 0; i < side * side; ++i) {
        const int across = (i + 1) % (side * side);
        const int down = (i + side) % (side * side);
        paper.pixels[size_t(i)] = uint8_t((noise[size_t(i)] + noise[size_t(across)] + noise[size_t(down)]) / 3);
    }
    install_paper_texture(paper);
}

// False: the engine does not start.
inline bool prepare_small_pictures(const std::filesystem::path& folder, const char* temporary_file)
{
    add_bristle_points(folder, temporary_file);
    RIP_instance().init();
    init_brush_engine();
    if (!brush_engine_start())
        return false;
    reset_colors();
    lay_paper();
    return true;
}
