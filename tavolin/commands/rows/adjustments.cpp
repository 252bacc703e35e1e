#include "tavolin/commands/rows/adjustments.h"

#include "platform/toolbox/menus.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/texts/menu_texts.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/commands/command_row.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/commands/state_texts.h"
#include "tavolin/document/canvas.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/upcalls/last_effects.h"

namespace
{

constexpr int16_t layers_palette = 150;

// The item stands for the remembered command; without one it has nothing to do.
void stand_for(const std::string& key, CommandState& state)
{
    if (key.empty()) {
        state.enabled = false;
        return;
    }
    state.title = lookup_menu_string(key);
    if (const CommandTableRow* row = find_command(key))
        state.enabled = row->State().enabled;
}

} // namespace

void adjust_last_effect(CommandState& state)
{
    stand_for(last_effect(), state);
}

void adjust_second_last_effect(CommandState& state)
{
    stand_for(second_last_effect(), state);
}

void adjust_float(CommandState& state)
{
    const canvas* document = current_document();
    const cruiser* layer = document ? document->current_layer : nullptr;
    state.enabled &= !layer || (layer->type != CruiserType::WaterColor && layer->type != CruiserType::LiquidInk);
}

void adjust_tracing_paper(CommandState& state)
{
    state.enabled = tracing_paper_available();
    state.checked = state.enabled && query_ui_condition(kTracingPaperOn) == 1;
}

void adjust_tracing_paper_switch(CommandState& state)
{
    state.enabled = tracing_paper_available();
}

void adjust_proofing(CommandState& state)
{
    canvas* const document = current_document();
    state.checked = document && colours_of(*document).IsProofing();
}

void adjust_layers_palette(CommandState& state)
{
    if (feature_enabled("Drafton-UI"))
        state.title = layers_menu_text();
    else
        state.checked = query_ui_condition(layers_palette) == 1;
}
