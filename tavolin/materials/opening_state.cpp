#include "tavolin/materials/opening_state.h"

#include "platform/not_built.h"
#include "tavolin/brushes/variant_script.h"
#include "tavolin/cloning/clone_source.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/layers/layer_options.h"
#include "tavolin/materials/current_pattern.h"
#include "tavolin/materials/gradient_library.h"
#include "tavolin/materials/nozzle_script.h"
#include "tavolin/materials/paper_script.h"
#include "tavolin/materials/path_library_script.h"
#include "tavolin/materials/pattern_script.h"
#include "tavolin/materials/weave_library.h"
#include "tavolin/painting/wind_direction.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/upcalls/current_tool.h"

namespace
{

void record_brush()
{
    record_current_variant();
}

void record_paper()
{
    record_paper_selection();
    for (const PaperControl control : {PaperControl::Inverted, PaperControl::Directional, PaperControl::Scale,
                                       PaperControl::Brightness, PaperControl::Contrast})
        record_paper_control(control);
}

// What is cloned from. A pattern becomes the source when it is played, so only one that is the source is told.
void record_cloned_picture()
{
    if (!clone_points().clone_source || clone_points().clone_source != get_current_pattern()) {
        record_clone_source();
        return;
    }
    record_pattern_change();
    record_pattern_scale();
    record_pattern_options();
}

void record_nozzle()
{
    record_nozzle_change();
    record_nozzle_scale();
}

constexpr void (*parts[])() = {
    record_brush,          record_paper,          record_current_gradation,   record_current_weave,
    record_cloned_picture, record_nozzle,         record_path_library_change, record_current_tool,
    record_layer_options,  commit_wind_direction,
};

} // namespace

void record_opening_state()
{
    for (void (*const record)() : parts)
        run_if_built(record);
}
