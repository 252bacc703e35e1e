#include "tavolin/effects/esoterica/maze_command.h"

#include "platform/toolbox/dialogs.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/item_numbers.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/esoterica/maze.h"
#include "tavolin/layers/operation_target.h"
#include "tavolin/scripts/settings_commands.h"

#include <algorithm>

namespace
{

constexpr SettingsCommand record = {"maze", 260};
constexpr int16_t interface_texts = 400, progress_title = 10;
constexpr uint32_t solution_colour = 0xFF0000;

struct Settings {
    int16_t is_patterned = 0;
    int16_t pattern = 0; // from 0
    int16_t shows_solution = 0;
    int32_t seed = 1;
    int16_t thickness = 4;
    uint32_t walls = 0;
    uint32_t passages = 0xFFFFFFFF; // on a layer they are clear until a colour is chosen
};

std::vector<ScriptSetting> settings_of(Settings& settings)
{
    return {short_setting("patterned", settings.is_patterned, {0, 1}),
            short_setting("patnum", settings.pattern, {0, 3}),
            short_setting("show_solution", settings.shows_solution, {0, 1}),
            long_setting("seed", settings.seed),
            short_setting("thickness", settings.thickness),
            colour_setting("1", settings.walls),
            colour_setting("2", settings.passages)};
}

MazeOptions options_of(const Settings& settings)
{
    MazeOptions options = {settings.seed, MazeOptions::all_allowed};
    if (settings.is_patterned)
        options.allowed = maze_patterns[size_t(std::clamp<int>(settings.pattern, 0, int(maze_patterns.size()) - 1))];
    return options;
}

int posts_along(int pixels, int thickness)
{
    return (pixels / thickness + 1) / 2;
}

EffectWork draw_maze(const Settings& settings)
{
    return [&settings](EffectSurface& surface) {
        constexpr int16_t too_small = 577;
        const Rect& area = surface.Area();
        const int thickness = std::max<int>(settings.thickness, 1);
        Maze maze(posts_along(rect_width(area), thickness), posts_along(rect_height(area), thickness));
        if (maze.Columns() < 3 || maze.Rows() < 3) {
            show_alert_message(too_small);
            return false;
        }
        if (!maze.Build(options_of(settings), [&surface](float done) { return surface.Progress(done); }))
            return false;
        if (settings.shows_solution)
            maze.Solve();
        const auto colour_of = [&settings](MazeSquare square) {
            return square == MazeSquare::Wall      ? settings.walls
                   : square == MazeSquare::Passage ? settings.passages
                                                   : solution_colour;
        };
        return change_rows(surface, [&](const EffectRow& row) {
            const int maze_row = (row.v - area.top) / thickness;
            const int width = std::min(int(row.pixels.size()), maze.Columns() * thickness);
            for (int i = 0; maze_row < maze.Rows() && i < width; ++i)
                row.pixels[size_t(i)] = colour_of(maze.At(maze_row, i / thickness));
        });
    };
}

Settings& last_settings()
{
    static Settings last;
    return last;
}

// A maze needs straight sides.
void run_maze(Settings settings)
{
    last_settings() = settings;
    canvas* const document = current_document();
    if (document && get_operation_target(document).rect_only &&
        run_effect({record.opcode, progress_title, interface_texts}, draw_maze(settings)))
        record_settings(record, settings_of(settings));
}

bool script_maze(const ScriptCall& call)
{
    Settings settings;
    return run_settings_command(call, record, script_maze, settings_of(settings), [&] { run_maze(settings); });
}

const ScriptCommands commands = {script_maze};

// --- The dialog

enum Item : int16_t {
    kIsPatterned = 3,
    kPattern = 4,
    kShowsSolution = 5,
    kSeed = 6,
    kThickness = 7,
    kWalls = 10,
    kPassages = 11
};

struct NumberItem {
    int16_t item;
    int32_t least, most; // but for 0
    int16_t message;
};
constexpr NumberItem pattern_item = {kPattern, 1, 3, 582}, seed_item = {kSeed, INT32_MIN, INT32_MAX, 578},
                     thickness_item = {kThickness, 1, 32, 579};

// 0: the painter has been told what is wrong.
int32_t checked_number(DialogPtr dialog, const NumberItem& expected)
{
    constexpr int16_t whole_text = 32767;
    constexpr int32_t any_least = 1, any_most = 0;
    Handle text = nullptr;
    GetDialogItem(dialog, expected.item, nullptr, &text, nullptr);
    int32_t number = 0;
    if (get_item_long(text, &number, any_least, any_most)) {
        if (number != 0 && number >= expected.least && number <= expected.most)
            return number;
        show_alert_message(expected.message);
    }
    SelectDialogItemText(dialog, expected.item, 0, whole_text);
    return 0;
}

bool maze_dialog(Settings& settings)
{
    constexpr int16_t dialog_id = 404, whole_text = 32767;
    EffectDialog dialog(dialog_id, nullptr);
    if (!dialog.IsReady())
        return false;
    const auto show = [&](int16_t item, int32_t number) {
        dialog.SetItemText(item, PascalName(std::to_string(number)).text);
    };
    show(kPattern, std::clamp<int>(settings.pattern, 0, 2) + 1);
    show(kSeed, settings.seed);
    show(kThickness, settings.thickness);
    dialog.AddCheckBox(kIsPatterned, settings.is_patterned);
    dialog.AddCheckBox(kShowsSolution, settings.shows_solution);
    dialog.AddColour(kWalls, settings.walls);
    dialog.AddColour(kPassages, settings.passages);
    dialog.ShowItem(kPattern, settings.is_patterned != 0);
    dialog.changed = [&] { dialog.ShowItem(kPattern, settings.is_patterned != 0); };
    dialog.accepting = [&] {
        const int32_t pattern = settings.is_patterned ? checked_number(dialog.Dialog(), pattern_item) : 1;
        const int32_t seed = pattern ? checked_number(dialog.Dialog(), seed_item) : 0;
        const int32_t thickness = seed ? checked_number(dialog.Dialog(), thickness_item) : 0;
        if (!thickness)
            return false;
        settings.pattern = int16_t(pattern - 1);
        settings.seed = seed;
        settings.thickness = int16_t(thickness);
        return true;
    };
    SelectDialogItemText(dialog.Dialog(), kSeed, 0, whole_text);
    return dialog.Run();
}

} // namespace

void maze_command()
{
    Settings settings = last_settings();
    if (maze_dialog(settings))
        run_maze(settings);
}
