#include "tavolin/document/canvas_grid.h"

#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/base/toolbox/rounding.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/stored_presets.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/tracing_paper.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <span>
#include <utility>

namespace
{

constexpr float largest_spacing = 16382;

bool shown = false;
bool snapping = true;

void show_grid_change()
{
    set_ui_state(kGridShown, grid_is_shown());
    set_ui_state(kPerspectiveGridShown, grid_is_shown());
    if (shown && tracing_paper_on())
        toggle_tracing_paper(false);
    redraw_all_documents();
}

// Nobody has placed the points yet, or they belong to a picture of another size.
bool fits(const PerspectiveGrid& grid, const canvas& document)
{
    const auto alike = [](int a, int b) { return 2 * a <= 3 * b && 2 * b <= 3 * a; };
    const GridSettings& settings = current_grid();
    if (settings.placed_height > 0 && settings.placed_width > 0)
        return alike(settings.placed_height, document.height) && alike(settings.placed_width, document.width);
    constexpr int least_part = 10;
    const PerspectiveGrid unplaced;
    const auto is_inside = [&document](int v, int h) {
        return v >= 0 && h >= 0 && v <= document.height && h <= document.width;
    };
    const bool is_placed = grid.vanishing_v != unplaced.vanishing_v || grid.vanishing_h != unplaced.vanishing_h ||
                           grid.corner_v != unplaced.corner_v || grid.corner_h != unplaced.corner_h;
    return is_placed && is_inside(grid.vanishing_v, grid.vanishing_h) && is_inside(grid.corner_v, grid.corner_h) &&
           (std::abs(grid.vanishing_v - grid.corner_v) * least_part > document.height ||
            std::abs(grid.vanishing_h - grid.corner_h) * least_part > document.width);
}

void fit_perspective_grid()
{
    constexpr int rows = 20, least_size = 10, most_size = 400;
    const canvas* const document = current_document();
    PerspectiveGrid grid = current_grid().perspective_grid;
    if (!document || fits(grid, *document))
        return;
    const int quarter_v = document->height / 4, quarter_h = document->width / 4;
    grid.vanishing_v = int16_t(quarter_v);
    grid.vanishing_h = int16_t(quarter_h);
    grid.corner_v = int16_t(3 * quarter_v);
    grid.corner_h = int16_t(3 * quarter_h);
    grid.size = int16_t(std::clamp(document->height / rows, least_size, most_size));
    set_perspective_grid(grid);
}

// --- Records in the settings' file

constexpr OSType grid_type = 'GRST', preset_type = 'PGPS';
constexpr size_t grid_size = 68, preset_size = 36;
constexpr char grid_name[] = "CurrentGrid";

// The places of the fields in "CurrentGrid".
template <class Settings, class Field>
void for_each_grid_field(Settings& settings, Field&& field)
{
    auto& lines = settings.lines;
    field(0, lines.offset_x);
    field(4, lines.offset_y);
    field(8, lines.spacing_x);
    field(12, lines.spacing_y);
    field(16, lines.thickness);
    field(20, lines.color);
    field(24, lines.background_color);
    field(28, lines.kind);
    field(30, lines.units_x);
    field(32, lines.units_y);
    field(34, lines.thickness_units);
    field(36, lines.transparent);
    field(37, settings.perspective);
    auto& perspective = settings.perspective_grid;
    field(38, perspective.vanishing_v);
    field(40, perspective.vanishing_h);
    field(42, perspective.corner_v);
    field(44, perspective.corner_h);
    field(46, perspective.horizontal_plane);
    field(47, perspective.vertical_plane);
    field(50, perspective.size);
    field(52, perspective.horizontal_color);
    field(56, perspective.vertical_color);
    field(60, settings.placed_height);
    field(62, settings.placed_width);
}

double snapped(double position, float offset, float spacing)
{
    return spacing > 0 ? offset + double(spacing) * round_nearest((position - offset) / spacing) : position;
}

} // namespace

bool GridSpec::IsSound() const
{
    const auto within = [](float value, float least, float most) { return value >= least && value <= most; };
    return within(offset_x, -largest_spacing, largest_spacing) && within(offset_y, -largest_spacing, largest_spacing) &&
           within(spacing_x, 0.9f, largest_spacing) && within(spacing_y, 0.9f, largest_spacing) &&
           within(thickness, 0.1f, largest_spacing) && kind >= GridKind::Lines && kind <= GridKind::Dots;
}

GridSettings& current_grid()
{
    static GridSettings settings;
    return settings;
}

bool grid_is_shown()
{
    return shown;
}

bool snaps_to_grid()
{
    return snapping;
}

void toggle_grid()
{
    const bool replaces_other = shown && current_grid().perspective;
    current_grid().perspective = false;
    if (!replaces_other)
        shown = !shown;
    show_grid_change();
}

void toggle_perspective_grid()
{
    bool& perspective = current_grid().perspective;
    if (perspective || !shown)
        shown = !shown;
    perspective = shown;
    if (shown)
        fit_perspective_grid();
    show_grid_change();
    if (shown)
        new_tool(ToolKind::PerspectiveGrid);
}

void show_grid(bool show)
{
    if (std::exchange(shown, show) != show)
        show_grid_change();
}

void show_perspective_grid()
{
    shown = current_grid().perspective = true;
    fit_perspective_grid();
    show_grid_change();
}

void toggle_snap_to_grid()
{
    snapping = !snapping;
}

void load_grid_settings()
{
    std::array<uint8_t, grid_size> record;
    GridSettings settings;
    current_grid() = settings;
    if (!read_preset(grid_type, grid_name, record))
        return;
    for_each_grid_field(settings, [&]<class Value>(size_t place, Value& value) {
        if constexpr (std::is_same_v<Value, bool>)
            value = record[place] != 0;
        else
            value = get_native<Value>(record, place);
    });
    if (!settings.lines.IsSound())
        settings.lines = {};
    if (settings.perspective_grid.size < 1)
        settings.perspective_grid = {};
    current_grid() = settings;
}

void save_grid_settings()
{
    std::array<uint8_t, grid_size> record{};
    for_each_grid_field(std::as_const(current_grid()),
                        [&](size_t place, const auto& value) { put_native(std::span<uint8_t>(record), place, value); });
    write_preset(grid_type, grid_name, record);
}

bool snap_point_to_grid(TNxPoint& point)
{
    const GridSettings& settings = current_grid();
    if (!shown || !snapping || settings.perspective)
        return false;
    const GridSpec& grid = settings.lines;
    const auto snap = [](Fixed& coordinate, float offset, float spacing) {
        coordinate = to_fixed(snapped(coordinate / 65536.0, offset, spacing));
    };
    if (grid.kind != GridKind::Horizontal)
        snap(point.x, grid.offset_x, grid.spacing_x);
    if (grid.kind != GridKind::Vertical)
        snap(point.y, grid.offset_y, grid.spacing_y);
    return true;
}

static bool has_same_points(const PerspectiveGrid& one, const PerspectiveGrid& other)
{
    return one.vanishing_v == other.vanishing_v && one.vanishing_h == other.vanishing_h &&
           one.corner_v == other.corner_v && one.corner_h == other.corner_h;
}

void set_perspective_grid(const PerspectiveGrid& grid)
{
    GridSettings& settings = current_grid();
    if (const canvas* const document = current_document();
        document && !has_same_points(grid, settings.perspective_grid)) {
        settings.placed_height = document->height;
        settings.placed_width = document->width;
    }
    settings.perspective_grid = grid;
    for (const int16_t object :
         {objects::perspective_vertical_plane, objects::perspective_horizontal_plane, objects::perspective_size,
          objects::perspective_horizontal_color, objects::perspective_vertical_color})
        RedrawObjects(object, true);
    if (perspective_grid_is_shown())
        redraw_all_documents();
}

// --- Presets: nine words, places across before down.

bool apply_perspective_preset(const std::string& name)
{
    std::array<uint8_t, preset_size> record;
    if (!read_preset(preset_type, name, record))
        return false;
    const auto word = [&record](size_t index) { return get_native<int32_t>(record, 4 * index); };
    PerspectiveGrid grid;
    grid.vanishing_h = int16_t(word(0));
    grid.vanishing_v = int16_t(word(1));
    grid.corner_h = int16_t(word(2));
    grid.corner_v = int16_t(word(3));
    grid.horizontal_plane = word(4) != 0;
    grid.vertical_plane = word(5) != 0;
    grid.size = int16_t(word(6));
    grid.horizontal_color = uint32_t(word(7));
    grid.vertical_color = uint32_t(word(8));
    if (grid.size < 1)
        return false;
    set_perspective_grid(grid);
    return true;
}

std::vector<std::string> perspective_preset_names()
{
    return preset_names(preset_type);
}

bool save_perspective_preset(const std::string& name)
{
    const PerspectiveGrid& grid = current_grid().perspective_grid;
    const int32_t words[] = {grid.vanishing_h,
                             grid.vanishing_v,
                             grid.corner_h,
                             grid.corner_v,
                             grid.horizontal_plane,
                             grid.vertical_plane,
                             grid.size,
                             int32_t(grid.horizontal_color),
                             int32_t(grid.vertical_color)};
    static_assert(sizeof words == preset_size);
    return write_preset(preset_type, name, {reinterpret_cast<const uint8_t*>(words), sizeof words});
}

bool delete_perspective_preset(const std::string& name)
{
    return delete_preset(preset_type, name);
}
