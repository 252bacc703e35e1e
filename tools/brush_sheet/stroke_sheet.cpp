// Writes a picture of what the shipped brushes paint, from their recipes: a stroke whose pressure swells and fades,
// neighbouring strokes, and two colours across each other; blenders get two colours to work on.
// usage: stroke_sheet FILE.png [CATEGORY or BRUSH...]
#include "content/brushes/shipped_brushes.h"
#include "platform/toolbox/resources.h"
#include "riplib/picture_database.h"
#include "riplib/rip.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/toolbox/resource_byte_order.h"
#include "tavolin/brushes/methods.h"
#include "tavolin/cloning/clone_source.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/materials/nozzle.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/painting/brush_engine_host.h"
#include "tavolin/painting/sample_painting.h"

#include <algorithm>
#include <cairo.h>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>

namespace
{

constexpr int cell_width = 460, cell_height = 250, columns = 3, label_height = 14;
constexpr uint32_t paper = 0xFDFDFB, blue = 0x2F5F95, red = 0xC2452A, black = 0x202024, sand = 0xD9BE98;

struct Specimen {
    const ShippedCategory* category;
    const ShippedBrush* brush;
};

bool is_wanted(const Specimen& specimen, int count, char** names)
{
    const auto is_named = [&](const char* name) {
        return !std::strcmp(name, specimen.category->name) || !std::strcmp(name, specimen.brush->name);
    };
    return count == 0 || std::any_of(names, names + count, is_named);
}

// An even stroke, a point every four pixels.
std::vector<BrushSavePnt> line(double x, double y, double to_x, double to_y, double pressure = 0.75)
{
    const int steps = std::max(int(std::hypot(to_x - x, to_y - y) / 4), 1);
    std::vector<BrushSavePnt> points;
    for (int i = 0; i <= steps; ++i)
        points.push_back({.x = Fixed(std::lerp(x, to_x, double(i) / steps) * 65536),
                          .y = Fixed(std::lerp(y, to_y, double(i) / steps) * 65536),
                          .time = i / 2,
                          .pressure = Fixed(pressure * 65536),
                          .wheel = 0x10000});
    return points;
}

void fill_half(uint32_t colour, int top, int bottom)
{
    canvas& document = *current_document();
    const std::vector<uint32_t> row(size_t(document.width), colour);
    for (int v = top; v < bottom; ++v)
        document.pixels->pb_put(v, 0, document.width, row.data());
}

// Something to copy: hills under a sky.
canvas* clone_picture()
{
    static canvas* const picture = [] {
        canvas* const made = new_document(cell_height, cell_width, L"", 0xFFFFFF, false);
        for (int v = 0; v < cell_height; ++v) {
            std::vector<uint32_t> row(cell_width);
            for (int h = 0; h < cell_width; ++h) {
                const bool hill = v > 110 + 35 * std::sin(h / 40.0), near = v > 170 + 20 * std::sin(h / 25.0 + 2);
                row[size_t(h)] = near ? 0x5A6B32 : hill ? 0x8FA04A : 0x6FA3CF + uint32_t(v / 6) * 0x010100;
            }
            made->pixels->pb_put(v, 0, cell_width, row.data());
        }
        return made;
    }();
    return picture;
}

void paint_colours(SamplePainting& painting, float radius)
{
    const double gap = std::max(2.2 * double(radius) * 0.8, 5.0), left = 40;
    painting.Stroke(sample_stroke(int(left), 20, cell_width - 80, 70, 110));
    const int strokes = std::clamp(int(80 / gap), 2, 10);
    for (int i = 0; i < strokes; ++i)
        painting.Stroke(line(left, 150 + i * gap, 200, 150 + i * gap));
    painting.Stroke(line(270, 165, 410, 165));
    painting.Stroke(line(270, 165 + gap, 410, 165 + gap));
    set_main_and_additional_colors(red, paper);
    painting.Stroke(line(290, 225, 420, 140));
}

void spread_colours(SamplePainting& painting)
{
    fill_half(blue, 0, cell_height / 2);
    fill_half(sand, cell_height / 2, cell_height);
    painting.Stroke(sample_stroke(30, 90, cell_width / 2 - 40, 70, 60));
    for (int i = 0; i < 5; ++i) // there and back over the edge
        painting.Stroke(line(260 + i * 16, i % 2 ? 160 : 90, 268 + i * 16, i % 2 ? 90 : 160));
    painting.Stroke(line(370, 70, 370, 190));
    painting.Stroke(line(420, 190, 420, 70));
}

void erase_colours(SamplePainting& painting)
{
    fill_half(blue, 0, cell_height);
    painting.Stroke(sample_stroke(40, 20, cell_width - 80, 70, 110));
    painting.Stroke(line(40, 170, 200, 170));
    painting.Stroke(line(260, 170, 420, 170));
    painting.Stroke(line(290, 220, 400, 130));
}

std::vector<uint32_t> paint(const Specimen& specimen)
{
    BrushVariant brush = plain_brush(specimen.brush->radius);
    specimen.brush->tune(brush);
    engine_state().captured_dab = specimen.brush->dab ? specimen.brush->dab() : CapturedDab();
    engine_state().applied_variant.radius = 0;
    const bool dry = std::strcmp(specimen.category->name, "Pencils") == 0;
    SamplePainting painting(brush, cell_width, cell_height, paper, paper, dry ? black : blue);
    const bool clones = brush.clone_sample || is_cloning_method(brush);
    clone_points().clone_source = clones ? clone_picture() : nullptr;
    if (find_method(brush.pen_type).category == MethodCategory::Eraser)
        erase_colours(painting);
    else if (brush.resat == 0)
        spread_colours(painting);
    else
        paint_colours(painting, brush.radius);
    std::vector<uint32_t> pixels = painting.Pixels();
    clone_points().clone_source = nullptr;
    return pixels;
}

void start_program(const std::filesystem::path& home)
{
    setenv("XDG_DATA_HOME", home.c_str(), 1);
    setenv("XDG_CONFIG_HOME", home.c_str(), 1);
    std::filesystem::remove_all(home);
    set_resource_conversion({resource_type_table, resource_swap_callback});
    InitResources(find_shipped_file(L"EN/Tavolin.rsr"));
    RIP_instance().init();
    init_brush_engine();
}

} // namespace

int main(int count, char** arguments)
{
    if (count < 2)
        return 2;
    const std::filesystem::path home = std::filesystem::temp_directory_path() / "stroke_sheet";
    start_program(home);
    if (!brush_engine_start() || !open_default_paper_library()) {
        std::fprintf(stderr, "The papers of the program are missing.\n");
        return 1;
    }
    reset_colors();
    select_paper(paper_names().front());

    std::vector<Specimen> specimens;
    for (const ShippedCategory& category : shipped_categories)
        for (const ShippedBrush& brush : category.brushes)
            if (const Specimen one = {&category, &brush}; is_wanted(one, count - 2, arguments + 2))
                specimens.push_back(one);

    if (specimens.empty()) {
        std::fprintf(stderr, "No brush and no category has that name.\n");
        return 1;
    }

    const int rows = (int(specimens.size()) + columns - 1) / columns;
    cairo_surface_t* const sheet =
        cairo_image_surface_create(CAIRO_FORMAT_RGB24, columns * cell_width, rows * (cell_height + label_height));
    cairo_t* const labels = cairo_create(sheet);
    cairo_set_source_rgb(labels, 1, 1, 1);
    cairo_paint(labels);
    cairo_set_source_rgb(labels, 0, 0, 0);
    for (size_t i = 0; i < specimens.size(); ++i) {
        const int left = int(i) % columns * cell_width, top = int(i) / columns * (cell_height + label_height);
        const std::vector<uint32_t> pixels = paint(specimens[i]);
        cairo_surface_flush(sheet);
        const int stride = cairo_image_surface_get_stride(sheet) / 4;
        auto* const to = reinterpret_cast<uint32_t*>(cairo_image_surface_get_data(sheet));
        for (int v = 0; v < cell_height && !pixels.empty(); ++v)
            std::copy_n(&pixels[size_t(v * cell_width)], cell_width - 2, to + (top + label_height + v) * stride + left);
        cairo_surface_mark_dirty(sheet);
        cairo_move_to(labels, left + 4, top + 11);
        cairo_show_text(labels, specimens[i].brush->name);
    }
    std::filesystem::remove_all(home);
    return cairo_surface_write_to_png(sheet, arguments[1]) == CAIRO_STATUS_SUCCESS ? 0 : 1;
}
