#include "tools/brush_sheet/specimens.h"

#include "content/materials/nozzle_pictures.h"
#include "platform/renderer/density_tables.h"
#include "platform/toolbox/resources.h"
#include "riplib/picture_database.h"
#include "riplib/rip.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/toolbox/resource_byte_order.h"
#include "tavolin/brushes/applied_brush.h"
#include "tavolin/brushes/methods.h"
#include "tavolin/brushes/variant_fields.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/layers/wet/water_color_layer.h"
#include "tavolin/materials/nozzle.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/painting/brush_engine_host.h"

#include <algorithm>
#include <cairo.h>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <iterator>
#include <sstream>
#include <string_view>

namespace
{

constexpr int label_height = 15;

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

BrushVariant brush_of(const Specimen& specimen)
{
    BrushVariant brush = made_from(*specimen.brush);
    std::istringstream parts(specimen.changes);
    for (std::string part; std::getline(parts, part, ',');) {
        const size_t end_of_name = part.find('=');
        for (const VariantField& field : variant_fields())
            if (part.substr(0, end_of_name) == field.name)
                if (field.read(brush, part.substr(end_of_name + 1)) != VariantXmlError::None)
                    std::fprintf(stderr, "Not a value: %s\n", part.c_str());
    }
    return brush;
}

uint32_t ink_of(const Specimen& specimen)
{
    const bool dry =
        !std::strcmp(specimen.category->name, "Pencils") || !std::strcmp(specimen.brush->name, "Willow Charcoal");
    return dry && std::strcmp(specimen.brush->name, "Colored Pencil") ? black : blue;
}

// Something to copy: hills under a sky.
canvas* clone_picture(int width, int height)
{
    canvas* const made = new_document(int16_t(height), int16_t(width), L"", 0xFFFFFF, false);
    for (int v = 0; v < height; ++v) {
        std::vector<uint32_t> row(static_cast<size_t>(width));
        for (int h = 0; h < width; ++h) {
            const bool hill = v > 110 + 35 * std::sin(h / 40.0), near = v > 170 + 20 * std::sin(h / 25.0 + 2);
            row[size_t(h)] = near ? 0x5A6B32 : hill ? 0x8FA04A : 0x6FA3CF + uint32_t(v / 6) * 0x010100;
        }
        made->pixels->pb_put(v, 0, width, row.data());
    }
    return made;
}

void choose_nozzle(const char* brush)
{
    const bool garland = !std::strcmp(brush, "Garland"), trail = !std::strcmp(brush, "Pressure Trail");
    const NozzlePictures& pictures = shipped_nozzles[garland ? 1 : trail ? 0 : 2];
    use_nozzle(pictures.Paint(), pictures.Cells());
}

void start_program(const std::filesystem::path& home)
{
    setenv("XDG_DATA_HOME", home.c_str(), 1);
    setenv("XDG_CONFIG_HOME", home.c_str(), 1);
    std::filesystem::remove_all(home);
    set_resource_conversion({resource_type_table, resource_swap_callback});
    InitResources(find_shipped_file(L"EN/Tavolin.rsr"));
    RIP_instance().init();
    RIP_instance().SetAbsorbtionDensityTables(getAbsorptionTable(), getDensityTable());
    init_brush_engine();
}

// Pictures under their names, in rows as high as the highest of each.
bool write_pictures(const std::vector<Specimen>& specimens, const std::vector<Picture>& pictures, size_t columns,
                    const char* file)
{
    std::vector<int> tops = {0};
    int width = 0;
    for (size_t first = 0; first < pictures.size(); first += columns) {
        int highest = 0;
        for (size_t i = first; i < std::min(first + columns, pictures.size()); ++i) {
            highest = std::max(highest, pictures[i].height);
            width = std::max(width, pictures[i].width);
        }
        tops.push_back(tops.back() + highest + label_height);
    }
    cairo_surface_t* const sheet = cairo_image_surface_create(CAIRO_FORMAT_RGB24, int(columns) * width, tops.back());
    cairo_t* const drawing = cairo_create(sheet);
    cairo_set_source_rgb(drawing, 1, 1, 1);
    cairo_paint(drawing);
    for (size_t i = 0; i < pictures.size(); ++i) {
        Picture picture = pictures[i];
        const int left = int(i % columns) * width, top = tops[i / columns];
        cairo_surface_t* const painted =
            cairo_image_surface_create_for_data(reinterpret_cast<uint8_t*>(picture.pixels.data()), CAIRO_FORMAT_RGB24,
                                                picture.width, picture.height, picture.width * 4);
        cairo_set_source_surface(drawing, painted, left, top + label_height);
        cairo_paint(drawing);
        cairo_surface_destroy(painted);
        cairo_set_source_rgb(drawing, 0, 0, 0);
        cairo_move_to(drawing, left + 4, top + 11);
        cairo_show_text(drawing, specimens[i].name.c_str());
    }
    return cairo_surface_write_to_png(sheet, file) == CAIRO_STATUS_SUCCESS;
}

} // namespace

Trial::Trial(const Specimen& specimen, int width, int height)
    : brush(brush_of(specimen)), ink(ink_of(specimen)), m_width(width), m_height(height)
{
    engine_state().captured_dab = specimen.brush->dab ? specimen.brush->dab() : CapturedDab();
    engine_state().applied_variant.radius = 0;
    if (brush.stroke_type == StrokeType::DuridAzar)
        choose_nozzle(specimen.brush->name);
    m_painting.emplace(brush, width, height, paper_colour, paper_colour, ink);
    if (brush.clone_sample || is_cloning_method(brush))
        clone_points().clone_source = clone_picture(width, height);
}

Trial::~Trial()
{
    if (picture* const cloned = std::exchange(clone_points().clone_source, nullptr))
        release_cruiser(cloned);
}

Picture Trial::Result()
{
    let_dry();
    Picture result(m_width, m_height);
    result.pixels = m_painting->Pixels();
    return result;
}

void resize_brush(float radius)
{
    current_variant().radius = radius;
    apply_current_variant(false);
}

void use_colour(uint32_t ink)
{
    set_main_and_additional_colors(ink, paper_colour);
}

void fill_area(uint32_t colour, int left, int top, int right, int bottom)
{
    const std::vector<uint32_t> row(size_t(right - left), colour);
    for (int v = top; v < bottom; ++v)
        current_document()->pixels->pb_put(v, left, right - left, row.data());
}

// Previews stop before a large wash has dried.
void let_dry()
{
    constexpr int longest = 6000;
    Rect changed;
    for (int step = 0; step < longest; ++step) {
        water_color_layer* const painted = as_water_color(current_document()->current_layer);
        if (!painted || !painted->DiffuseStep(changed))
            return;
    }
    std::fprintf(stderr, "still wet\n");
}

int write_sheet(int count, char** arguments, int columns, const std::function<Picture(const Specimen&)>& paint)
{
    if (count < 2)
        return 2;
    const std::filesystem::path home =
        std::filesystem::temp_directory_path() / ("brush_sheet" + std::to_string(getpid()));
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
    std::vector<Picture> pictures;
    std::ranges::transform(specimens, std::back_inserter(pictures), paint);
    std::filesystem::remove_all(home);
    return write_pictures(specimens, pictures, size_t(columns), arguments[1]) ? 0 : 1;
}
