#include "tavolin/effects/esoterica/grid_paper.h"

#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/scripts/settings_commands.h"
#include "tavolin/upcalls/grid_dialog.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr SettingsCommand record = {"grid_paper", 74};
constexpr int16_t progress_title = 911;

GridSpec grid_paper_spec;

struct Record {
    GridSpec grid;
    int16_t kind = int16_t(grid.kind), transparent = grid.transparent;

    std::vector<ScriptSetting> Settings()
    {
        constexpr const char* colours = "grid_paper2";
        constexpr const char* length = "%8.3f";
        return {single_setting("x", grid.offset_x, {}, length).After("offset"),
                single_setting("y", grid.offset_y, {}, length),
                single_setting("x", grid.spacing_x, {0, 100000}, length).After("spacing"),
                single_setting("y", grid.spacing_y, {0, 100000}, length),
                single_setting("thickness", grid.thickness, {0, 10000}, length),
                colour_setting("", grid.color).After("color").OnLine(colours),
                colour_setting("", grid.background_color).After("background_color").OnLine(colours),
                short_setting("kind", kind, {0, 10}).FirstInText(),
                short_setting("x", grid.units_x, {0, 10}).After("units"),
                short_setting("y", grid.units_y, {0, 10}),
                short_setting("thickness", grid.thickness_units, {0, 10}),
                word_setting("transparent", transparent)};
    }

    GridSpec Grid() const
    {
        GridSpec read = grid;
        read.kind = GridKind(kind);
        read.transparent = transparent != 0;
        return read;
    }
};

// Which rows or columns from `first` on lie under lines. Between lines that do not advance there is nothing.
std::vector<bool> ruled(int first, int count, float offset, float spacing, float thickness)
{
    const double width = std::clamp(std::ceil(double(thickness) - 0.5), 1.0, 32768.0);
    if (!(spacing > 0))
        return std::vector<bool>(size_t(count));
    if (spacing <= width)
        return std::vector<bool>(size_t(count), true);
    std::vector<bool> lines(static_cast<size_t>(count));
    const double start = double(offset) - double(thickness) / 2;
    const double before = std::floor((first - width - start) / double(spacing));
    const int most = int((count + width) / double(spacing)) + 2;
    for (int i = 0; i <= most; ++i) {
        const double line = std::floor(start + (before + i) * double(spacing)) - first;
        for (double at = std::max(line, 0.0); at < std::min(line + width, double(count)); ++at)
            lines[size_t(at)] = true;
    }
    return lines;
}

bool has_line(GridKind kind, bool in_row, bool in_column)
{
    switch (kind) {
    case GridKind::Lines:
        return in_row || in_column;
    case GridKind::Vertical:
        return in_column;
    case GridKind::Horizontal:
        return in_row;
    case GridKind::Dots:
        return in_row && in_column;
    }
    return false;
}

void run_grid_paper()
{
    if (run_effect({record.opcode, progress_title}, rule_with(grid_paper_spec)))
        record_settings(record, Record{grid_paper_spec}.Settings());
}

bool grid_paper_script(const ScriptCall& call)
{
    Record played{GridSpec()};
    return run_settings_command(call, record, grid_paper_script, played.Settings(), [&] {
        grid_paper_spec = played.Grid();
        run_grid_paper();
    });
}

const ScriptCommands commands = {grid_paper_script};

} // namespace

EffectWork rule_with(const GridSpec& grid)
{
    return [&grid](EffectSurface& surface) {
        const Rect& area = surface.Area();
        const Point origin = surface.Origin();
        const std::vector<bool> rows =
            ruled(area.top + origin.v, rect_height(area), grid.offset_y, grid.spacing_y, grid.thickness);
        const std::vector<bool> columns =
            ruled(area.left + origin.h, rect_width(area), grid.offset_x, grid.spacing_x, grid.thickness);
        return change_rows(surface, [&](const EffectRow& row) {
            const bool in_row = rows[size_t(row.v - area.top)];
            size_t column = size_t(row.h - area.left);
            for (uint32_t& pixel : row.pixels) {
                const bool line = has_line(grid.kind, in_row, columns[column++]);
                if (line || !grid.transparent)
                    pixel = (pixel & 0xFF000000) | (line ? grid.color : grid.background_color);
            }
        });
    };
}

void grid_paper_command()
{
    if (grid_dialog(grid_paper_spec))
        run_grid_paper();
}
