#include "tavolin/document/selection_edges.h"

#include "tavolin/base/binding/data_source.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/scripts/number_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/upcalls/scripted_work.h"

namespace
{

DataBinding::DataSource<bool>& smooth_edges()
{
    // Like all named sources it ends with the program, after everybody who could still ask.
    static auto* const smooth = new DataBinding::DataSource<bool>("Daubery/Selections/AntiAlias", true, true);
    return *smooth;
}

constexpr ScriptNumberField fields[] = {{"smooth", ScriptNumber::Short, 0, 1}};
constexpr NumberScriptCommand edges_record = {"selection_edges", 355, ScriptNeeds::Quiet, fields};

bool edges_command(const ScriptCall& call)
{
    return run_number_script_command(call, edges_record, edges_command,
                                     [](ScriptNumbers told) { choose_selection_edges(told[0] != 0); });
}

const ScriptCommands commands = {edges_command};
const KeptWhilePlaying<selection_edges_are_smooth, set_selection_edges_smooth> painters;

} // namespace

bool selection_edges_are_smooth()
{
    return smooth_edges().GetValue();
}

void set_selection_edges_smooth(bool smooth)
{
    smooth_edges().SetValue(smooth);
    SetObjectsShortValue(objects::selection_edges, smooth, true);
}

void choose_selection_edges(bool smooth)
{
    set_selection_edges_smooth(smooth);
    record_selection_edges();
}

void record_selection_edges()
{
    record_script_numbers(edges_record, {selection_edges_are_smooth()});
}
