#include "tavolin/painting/digital_wet_commands.h"

#include "bristlon/wet/digital_wet.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/brushes/variant_kinds.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/painting/stroke_script.h"
#include "tavolin/painting/wash_drying.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"

namespace
{

constexpr BareScriptCommand dry_record = {"dry", 65, ScriptNeeds::Picture};
constexpr BareScriptCommand diffuse_record = {"diffuse", 153, ScriptNeeds::Picture};

picture& wet_target(canvas& document)
{
    cruiser* const current = document.current_layer;
    return current && current->type == CruiserType::Image ? static_cast<picture&>(*current) : document;
}

bool dry_command(const ScriptCall& call)
{
    if (call.mode == ScriptMode::PlayBack && call.node && call.node->stroke_open) {
        if (!is_digital_wet_method(current_variant())) // else the end of the stroke does it
            dry_wash_for_stroke();
        return true;
    }
    if (call.mode == ScriptMode::ParseText)
        put_waiting_points(*call.session);
    const bool done = run_bare_script_command(call, dry_record, dry_command, dry_digital_wet_now);
    if (call.mode == ScriptMode::Register)
        set_script_opcode_flags(dry_record.opcode, ScriptAttributes::LeavesTool); // which dries what it transforms
    return done;
}

bool diffuse_command(const ScriptCall& call)
{
    return run_bare_script_command(call, diffuse_record, diffuse_command, diffuse_digital_wet);
}

const ScriptCommands commands = {dry_command, diffuse_command};

} // namespace

void diffuse_digital_wet()
{
    canvas* const document = current_document();
    picture* const target = document ? &wet_target(*document) : nullptr;
    if (!target || !target->digital_wet)
        return;
    if (current_variant().post_diffuse == 0 && !is_script_playing()) {
        message_box_by_key("Brush Spreads Nothing");
        return;
    }
    target->digital_wet->PostDiffuse(target, document);
    if (target != document)
        include_layer_content(static_cast<layer&>(*target));
    record_script_opcode(diffuse_record.opcode);
}

void record_dry_command()
{
    record_script_opcode(dry_record.opcode);
}

void dry_digital_wet_now()
{
    if (canvas* const document = current_document())
        dry_wet_paint(*document, wet_target(*document));
}
