#include "tavolin/painting/stroke_options.h"

#include "tavolin/colour/printable_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/scripts/number_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/upcalls/brush_feedback.h"
#include "tavolin/upcalls/scripted_work.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace
{

std::optional<Fixed> played_rotation;   // while scripts play
std::optional<Fixed> told_rotation = 0; // by all recordings; none: they may differ

// Whatever a script leaves to the painter, the page is theirs again.
const PlaybackWatcher rotation_watcher([](PlaybackMode) {}, [](bool) { played_rotation.reset(); });

struct StrokeOptions {
    bool straight_lines, printable_colours;
    Fixed speed_scale, speed_power;
};

StrokeOptions stroke_options()
{
    return {is_brush_line_mode(), printable_colours_shown(), engine_state().tracking_scale,
            engine_state().tracking_power};
}

void set_stroke_options(const StrokeOptions& options)
{
    engine_state().tracking_scale = options.speed_scale;
    engine_state().tracking_power = options.speed_power;
    if (options.printable_colours != printable_colours_shown())
        set_printable_colors_only(options.printable_colours);
    if (options.straight_lines != is_brush_line_mode())
        set_brush_line_mode(options.straight_lines);
}

const KeptWhilePlaying<stroke_options, set_stroke_options> painters;

constexpr ScriptNumberField fields[] = {{"straight_lines", ScriptNumber::Long, 0, 1},
                                        {"printable_colors", ScriptNumber::Long, 0, 1},
                                        {"speed_scale", ScriptNumber::Value, -100, 100},
                                        {"speed_power", ScriptNumber::Value, -100, 100},
                                        {"view_angle", ScriptNumber::Value, -100, 100}};
constexpr NumberScriptCommand options_record = {"stroke_options", 353, ScriptNeeds::Quiet, fields};

void record_options(Fixed rotation)
{
    if (told_rotation != rotation)
        told_rotation.reset(); // a recording that begins is told alone
    const StrokeOptions now = stroke_options();
    record_script_numbers(options_record,
                          {now.straight_lines, now.printable_colours, now.speed_scale, now.speed_power, rotation});
}

bool options_command(const ScriptCall& call)
{
    return run_number_script_command(call, options_record, options_command, [](ScriptNumbers told) {
        const auto real = [told](size_t at) { return std::clamp(told[at], -100 * 65536, 100 * 65536); };
        played_rotation = real(4);
        set_stroke_options({told[0] != 0, told[1] != 0, real(2), real(3)});
        record_stroke_options();
    });
}

const ScriptCommands commands = {options_command};

} // namespace

Fixed stroke_view_rotation(const canvas* document)
{
    return played_rotation ? *played_rotation : document ? document->view_state.rotation : 0;
}

void tell_turned_view(const canvas* document)
{
    const Fixed now = stroke_view_rotation(document);
    if (is_script_recording() && std::exchange(told_rotation, now) != now)
        record_options(now);
}

void record_stroke_options()
{
    record_options(stroke_view_rotation(current_document()));
}
