// Writes a picture of every shipped paper, a row each: the paper itself, then strokes of grainy brushes on it.
// usage: paper_sheet FILE.png [PAPER...]
#include "platform/toolbox/resources.h"
#include "riplib/rip.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/brushes/variant_files.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/engine/paper_grain.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/painting/brush_engine_host.h"
#include "tavolin/painting/sample_painting.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <png.h>

namespace
{

constexpr int stroke_width = 230, stroke_height = 100;
constexpr uint32_t ground = 0xFAF8F2, ink = 0x2B3A55;

const BrushName brushes[] = {
    {"Daubery Brushes", "Pencils", "Soft Graphite"},
    {"Daubery Brushes", "Chalk and Pastels", "Willow Charcoal"},
    {"Daubery Brushes", "Chalk and Pastels", "Soft Pastel"},
    {"Daubery Brushes", "Chalk and Pastels", "Blackboard Chalk"},
    {"Daubery Brushes", "Oils", "Dry Brush"},
};

struct Sheet {
    Sheet(int width, int height) : width(width), height(height), pixels(size_t(width) * height, 0xFFFFFF) {}

    void Put(const std::vector<uint32_t>& part, int part_width, int left, int top)
    {
        for (size_t i = 0; i < part.size(); ++i)
            pixels[(top + i / part_width) * width + left + i % part_width] = part[i];
    }

    bool Save(const char* path) const
    {
        std::vector<uint8_t> bytes;
        for (const uint32_t pixel : pixels)
            for (const int shift : {16, 8, 0})
                bytes.push_back(uint8_t(pixel >> shift));
        png_image image = {};
        image.version = PNG_IMAGE_VERSION;
        image.width = png_uint_32(width);
        image.height = png_uint_32(height);
        image.format = PNG_FORMAT_RGB;
        return png_image_write_to_file(&image, path, 0, bytes.data(), 0, nullptr);
    }

    const int width, height;
    std::vector<uint32_t> pixels;
};

std::vector<uint32_t> grain_of_paper()
{
    std::vector<uint32_t> pixels(stroke_height * stroke_height);
    for (int v = 0; v < stroke_height; ++v)
        get_grain_run_words(int16_t(v), 0, stroke_height, &pixels[size_t(v) * stroke_height]);
    return pixels;
}

std::vector<uint32_t> paint(const BrushName& name)
{
    BrushVariant brush;
    if (!read_default_variant_definition(name, brush))
        std::fprintf(stderr, "A brush is missing.\n");
    SamplePainting painting(brush, stroke_width, stroke_height, ground, ground, ink);
    if (!painting.IsReady())
        return {};
    painting.Stroke(sample_stroke(20, 15, stroke_width - 40, stroke_height - 30));
    return painting.Pixels();
}

} // namespace

int main(int count, char** arguments)
{
    if (count < 2)
        return 2;
    const std::filesystem::path home = std::filesystem::temp_directory_path() / "paper_sheet";
    setenv("XDG_DATA_HOME", home.c_str(), 1);
    setenv("XDG_CONFIG_HOME", home.c_str(), 1);
    std::filesystem::remove_all(home);
    InitResources(find_shipped_file(L"EN/Tavolin.rsr"));
    RIP_instance().init();
    init_brush_engine();
    if (!brush_engine_start() || !open_default_paper_library()) {
        std::fprintf(stderr, "The brushes or papers of the program are missing.\n");
        return 1;
    }
    reset_colors();

    const std::vector<std::string> papers =
        count > 2 ? std::vector<std::string>(arguments + 2, arguments + count) : paper_names();
    Sheet sheet(stroke_height + int(std::size(brushes)) * stroke_width, int(papers.size()) * stroke_height);
    for (size_t row = 0; row < papers.size(); ++row) {
        select_paper(papers[row]);
        const int top = int(row) * stroke_height;
        std::printf("%s\n", papers[row].c_str());
        sheet.Put(grain_of_paper(), stroke_height, 0, top);
        for (size_t i = 0; i < std::size(brushes); ++i)
            sheet.Put(paint(brushes[i]), stroke_width, stroke_height + int(i) * stroke_width, top);
    }
    std::filesystem::remove_all(home);
    return sheet.Save(arguments[1]) ? 0 : 1;
}
