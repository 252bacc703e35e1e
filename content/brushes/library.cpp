// The shipped brushes, written by the program's own writer, with the pictures that lists of brushes show.

#include "content/brushes/shipped_brushes.h"
#include "content/materials/nozzle_pictures.h"
#include "platform/not_built.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/resources.h"
#include "riplib/rip.h"
#include "tavolin/brushes/brush_images.h"
#include "tavolin/brushes/variant_files.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/materials/nozzle.h"
#include "tavolin/materials/paper_grain.h"
#include "tavolin/painting/brush_engine_host.h"

#include <cstring>
#include <filesystem>
#include <random>

namespace fs = std::filesystem;

namespace
{

// The engine asks the program's resources for the hairs of bristle brushes: for small pictures a sequence does that
// fills the square evenly.
void add_bristle_points(const fs::path& folder)
{
    constexpr uint32_t step_x = 3242174889, step_y = 2447445414, spacing = 0x01000000;
    const std::wstring path = to_wide(folder / "library.tmp");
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
    fs::remove(path);
}

// Something for grainy brushes to catch on; finer than real papers, as the pictures are small.
void lay_paper()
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

// For the image hose, as small as its pictures.
void fill_nozzle()
{
    NozzlePictures leaves = std::end(shipped_nozzles)[-1];
    leaves.side = 18;
    use_nozzle(leaves.Paint(), leaves.Cells());
}

// A brush that the program cannot paint with yet is left out: true, too.
bool write_brush(const fs::path& category, const ShippedBrush& shipped)
{
    BrushVariant brush = plain_brush(shipped.radius);
    brush.variant_name = shipped.name;
    shipped.tune(brush);
    engine_state().captured_dab = shipped.dab ? shipped.dab() : CapturedDab();
    bool written = true;
    run_if_built([&] {
        const BrushImage dab = render_dab_preview(brush);
        const BrushImage stroke = render_stroke_preview(brush);
        const fs::path icon = category.string() + ".jpg";
        const std::string file = (category / shipped.name).string();
        fs::create_directories(category);
        written = write_variant_definition(brush, file + ".xml") && write_jpeg_file(file + ".nib", dab) &&
                  write_jpeg_file(file + ".stk", stroke) &&
                  (fs::exists(icon) || write_jpeg_file(icon, render_category_icon(brush))) &&
                  (!shipped.dab || write_jpeg_file(file + ".jpg", captured_dab_image()));
    });
    return written;
}

} // namespace

int main(int, char** arguments)
{
    const fs::path folder = arguments[1];
    const fs::path library = folder / "files" / "Brushes" / "Daubery Brushes";
    fs::remove_all(library);
    fs::create_directories(library);
    add_bristle_points(folder);
    RIP_instance().init();
    init_brush_engine();
    if (!brush_engine_start())
        return 1;
    reset_colors();
    lay_paper();
    fill_nozzle();
    for (const ShippedCategory& category : shipped_categories) {
        for (const ShippedBrush& brush : category.brushes) {
            if (!write_brush(library / category.name, brush))
                return 1;
        }
    }
    return 0;
}
