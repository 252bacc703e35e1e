// Writes a picture of what the shipped brushes paint, from their recipes, as one would try them beside a real tool: a
// stroke whose pressure swells and fades, a light and a heavy hand, a patch that is filled to and fro, colours over
// each other, and three sizes. Blenders and erasers get colours to work on, hoses a nozzle. usage: stroke_sheet
// FILE.png [paper=NAME] [CATEGORY or BRUSH...]
#include "content/brushes/shipped_brushes.h"
#include "content/materials/nozzle_pictures.h"
#include "platform/toolbox/resources.h"
#include "riplib/picture_database.h"
#include "riplib/rip.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/toolbox/resource_byte_order.h"
#include "tavolin/brushes/applied_brush.h"
#include "tavolin/brushes/methods.h"
#include "tavolin/brushes/variant_fields.h"
#include "tavolin/cloning/clone_source.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/materials/nozzle.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/painting/brush_engine_host.h"
#include "tavolin/painting/sample_painting.h"
#include "tavolin/painting/water_color_layer.h"

#include <algorithm>
#include <cairo.h>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <iterator>
#include <sstream>
#include <string_view>

namespace
{

constexpr int cell_width = 600, cell_height = 385, columns = 2, label_height = 15;
constexpr uint32_t paper = 0xFDFDFB, blue = 0x2F5F95, red = 0xC2452A, black = 0x202024, sand = 0xD9BE98,
                   yellow = 0xE8B62C;

struct Specimen {
    const ShippedCategory* category;
    const ShippedBrush* brush;
    std::string name;
    std::string changes; // of values, between commas
};

std::vector<Specimen> specimens_of(std::string_view wanted) // empty: all
{
    const std::string_view name = wanted.substr(0, wanted.find(','));
    std::vector<Specimen> found;
    for (const ShippedCategory& category : shipped_categories)
        for (const ShippedBrush& brush : category.brushes)
            if (wanted.empty() || name == category.name || name == brush.name)
                found.push_back({&category, &brush, wanted.size() > name.size() ? std::string(wanted) : brush.name,
                                 std::string(wanted.substr(name.size()))});
    return found;
}

void change_values(BrushVariant& brush, const std::string& changes)
{
    std::istringstream parts(changes);
    for (std::string part; std::getline(parts, part, ',');) {
        const size_t end_of_name = part.find('=');
        for (const VariantField& field : variant_fields())
            if (part.substr(0, end_of_name) == field.name)
                if (field.read(brush, part.substr(end_of_name + 1)) != VariantXmlError::None)
                    std::fprintf(stderr, "Not a value: %s\n", part.c_str());
    }
}

// As a hand draws it, which comes down and lifts off within a short way and is never quite straight; a point every
// four pixels.
std::vector<BrushSavePnt> line(double x, double y, double to_x, double to_y, double pressure = 0.75)
{
    constexpr double way_down = 16, sway = 1.5;
    const double length = std::hypot(to_x - x, to_y - y);
    const int steps = std::max(int(length / 4), 1);
    std::vector<BrushSavePnt> points;
    for (int i = 0; i <= steps; ++i) {
        const double part = double(i) / steps, from_end = std::min(part, 1 - part) * length;
        const double touch = std::clamp(0.25 + 0.75 * from_end / way_down, 0.0, 1.0), aside = sway * std::sin(part * 5);
        points.push_back({.x = Fixed((std::lerp(x, to_x, part) + aside * (y - to_y) / length) * 65536),
                          .y = Fixed((std::lerp(y, to_y, part) + aside * (to_x - x) / length) * 65536),
                          .time = i / 2,
                          .pressure = Fixed(pressure * touch * 65536),
                          .wheel = 0x10000});
    }
    return points;
}

// To and fro without lifting, as one fills a shape.
std::vector<BrushSavePnt> hatching(double x, double y, double width, double height, double gap, double pressure)
{
    std::vector<BrushSavePnt> points;
    double from_x = x, from_y = y;
    for (int row = 1; from_y < y + height; ++row) {
        const double to_x = row % 2 ? x + width : x, to_y = from_y + gap;
        for (const BrushSavePnt& point : line(from_x, from_y, to_x, to_y, pressure)) {
            points.push_back(point);
            points.back().pressure = Fixed(pressure * 65536);
            points.back().time = int32_t(points.size()) / 2;
        }
        from_x = to_x;
        from_y = to_y;
    }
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

void resize_brush(float radius)
{
    current_variant().radius = radius;
    apply_current_variant(false);
}

void choose_nozzle(const char* brush)
{
    const bool garland = !std::strcmp(brush, "Garland"), trail = !std::strcmp(brush, "Pressure Trail");
    const NozzlePictures& pictures = shipped_nozzles[garland ? 1 : trail ? 0 : 2];
    use_nozzle(pictures.Paint(), pictures.Cells());
}

// Previews stop before a large wash has dried.
void let_dry()
{
    constexpr int longest = 3000;
    Rect changed;
    for (int step = 0; step < longest; ++step) {
        water_color_layer* const painted = as_water_color(current_document()->current_layer);
        if (!painted || !painted->DiffuseStep(changed))
            return;
    }
    std::fprintf(stderr, "still wet\n");
}

void paint_colours(SamplePainting& painting, float radius, uint32_t ink)
{
    const double r = std::max(double(radius), 2.0);
    painting.Stroke(sample_stroke(int(15 + r), int(12 + r), int(255 - 2 * r), int(106 - 2 * r), 110));
    const double hands[] = {0.2, 0.5, 1};
    for (int i = 0; i < 3; ++i)
        painting.Stroke(line(320, 28 + i * 42, 440, 28 + i * 42, hands[i]));
    double dot = 20 + r / 2;
    for (const double length : {0.1, 2.0, 6.0}) { // touches
        painting.Stroke(line(290, dot, 290 + length, dot));
        dot += std::min(2.2 * r, 40.0);
    }
    for (int i = 0; i < 2; ++i) { // a line over a dry one, and an area by short strokes side by side
        painting.Stroke(line(480 + i * 20, 30, 570 - i * 20, 30 + i * r / 2));
        let_dry();
    }
    for (double x = 480; x < 570; x += std::max(r * 1.3, 4.0))
        painting.Stroke(line(x, 70 + r / 2, x + 12, 125 - r / 2));

    const double inset = std::min(r, 25.0);
    painting.Stroke(hatching(15 + inset, 150 + inset, 170 - 2 * inset, 90 - 2 * inset, std::max(r * 0.7, 2.5), 0.7));

    const double gap = std::max(1.6 * r, 4.0);
    for (double y = 155 + inset; y < 240 - inset / 2; y += gap)
        painting.Stroke(line(225, y, 400, y));
    set_main_and_additional_colors(red, paper);
    painting.Stroke(line(250, 245, 330, 150));
    painting.Stroke(line(250 + std::min(gap, 20.0), 245, 330 + std::min(gap, 20.0), 150));
    set_main_and_additional_colors(yellow, paper);
    painting.Stroke(line(330, 245, 400, 150));
    painting.Stroke(hatching(430 + inset, 160 + inset, 140 - 2 * inset, 40, std::max(r * 0.7, 2.5), 0.7));
    set_main_and_additional_colors(ink, paper);
    painting.Stroke(hatching(430 + inset, 200, 140 - 2 * inset, 45 - inset, std::max(r * 0.7, 2.5), 0.7));

    double x = 20;
    for (const float scale : {0.5f, 1.0f, 2.0f}) {
        resize_brush(radius * scale);
        const double wide = std::min(r * scale, 50.0), length = 110 + 50 * scale;
        painting.Stroke(sample_stroke(int(x + wide), int(265 + wide), int(length - wide), int(110 - 2 * wide), 60));
        x += length + wide + 20;
    }
}

void spread_colours(SamplePainting& painting, float radius)
{
    fill_half(blue, 0, cell_height / 2);
    fill_half(sand, cell_height / 2, cell_height);
    const int edge = cell_height / 2;
    painting.Stroke(sample_stroke(30, edge - 60, 180, 120, 60));
    for (int i = 0; i < 7; ++i) // there and back over the edge
        painting.Stroke(line(250 + i * 14, i % 2 ? edge + 35 : edge - 35, 258 + i * 14, i % 2 ? edge - 35 : edge + 35));
    painting.Stroke(line(390, edge - 60, 390, edge + 60, 0.3));
    painting.Stroke(line(430, edge + 60, 430, edge - 60, 1));
    painting.Stroke(hatching(30, edge - 12, 170, 30, radius, 0.7)); // along the edge
    resize_brush(2 * radius);
    painting.Stroke(line(510, edge - 90, 510, edge + 90));
}

void erase_colours(SamplePainting& painting, float radius)
{
    fill_half(blue, 0, cell_height / 2);
    fill_half(sand, cell_height / 2, cell_height);
    painting.Stroke(sample_stroke(40, 20, 250, 80, 110));
    painting.Stroke(line(330, 40, 440, 40, 0.25));
    painting.Stroke(line(330, 90, 440, 90, 1));
    painting.Stroke(hatching(60, 150, 160, 90, radius * 0.7, 0.7));
    for (int i = 0; i < 3; ++i)
        painting.Stroke(line(300, 150 + i * 12, 440, 240 - i * 12));
    resize_brush(2 * radius);
    painting.Stroke(line(510, 60, 530, 320));
}

std::vector<uint32_t> paint(const Specimen& specimen)
{
    BrushVariant brush = made_from(*specimen.brush);
    change_values(brush, specimen.changes);
    engine_state().captured_dab = specimen.brush->dab ? specimen.brush->dab() : CapturedDab();
    engine_state().applied_variant.radius = 0;
    const bool dry =
        !std::strcmp(specimen.category->name, "Pencils") || !std::strcmp(specimen.brush->name, "Willow Charcoal");
    const uint32_t ink = dry && std::strcmp(specimen.brush->name, "Colored Pencil") ? black : blue;
    if (brush.stroke_type == StrokeType::DuridAzar)
        choose_nozzle(specimen.brush->name);
    SamplePainting painting(brush, cell_width, cell_height, paper, paper, ink);
    const bool clones = brush.clone_sample || is_cloning_method(brush);
    clone_points().clone_source = clones ? clone_picture() : nullptr;
    if (find_method(brush.pen_type).category == MethodCategory::Eraser)
        erase_colours(painting, brush.radius);
    else if (brush.resat == 0)
        spread_colours(painting, brush.radius);
    else
        paint_colours(painting, brush.radius, ink);
    let_dry();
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
    constexpr std::string_view paper_option = "paper=";
    const bool names_paper = count > 2 && std::string_view(arguments[2]).starts_with(paper_option);
    if (!select_paper(names_paper ? arguments[2] + paper_option.size() : paper_names().front())) {
        std::fprintf(stderr, "There is no such paper.\n");
        return 1;
    }
    const int first_name = names_paper ? 3 : 2;

    std::vector<Specimen> specimens = count > first_name ? std::vector<Specimen>() : specimens_of("");
    for (int i = first_name; i < count; ++i)
        std::ranges::copy(specimens_of(arguments[i]), std::back_inserter(specimens));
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
        cairo_show_text(labels, specimens[i].name.c_str());
    }
    std::filesystem::remove_all(home);
    return cairo_surface_write_to_png(sheet, arguments[1]) == CAIRO_STATUS_SUCCESS ? 0 : 1;
}
