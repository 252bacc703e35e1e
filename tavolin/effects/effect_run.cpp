#include "tavolin/effects/effect_run.h"

#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/hidden_layers.h"
#include "tavolin/effects/effect_target.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/undo/document_change.h"

#include "nxcore/strings/wide_string.h"

#include <new>

namespace
{

bool work_on(TargetSurface& surface, const EffectName& name, const EffectWork& work)
{
    const BusyCursor busy;
    const ProgressScope progress(indexed_text(name.title_list, name.progress_title));
    try {
        return work(surface);
    } catch (const std::bad_alloc&) {
        show_alert_message(message_out_of_memory);
        return false;
    }
}

// What is told in place of making a step.
enum class Refusal { OfUnchanged, OfClear, None };

// The key of a text, or null. What the effect took away was there before.
const char* reason_to_refuse(Refusal refusal, bool was_clear, const EffectTarget& target, const TargetSurface& surface)
{
    if (refusal == Refusal::None || is_script_playing())
        return nullptr;
    if (was_clear && !target.HoldsPaint())
        return "Nothing Painted";
    return refusal == Refusal::OfUnchanged && surface.IsAsItWas() ? "Nothing Changed" : nullptr;
}

bool run_on(const EffectTarget& target, const EffectName& name, const EffectWork& work, Refusal refusal)
{
    const bool was_clear = !is_script_playing() && !target.HoldsPaint();
    DocumentChange change(target.Document());
    target.PrepareUndo(int16_t(name.opcode));
    TargetSurface surface(target);
    if (!work_on(surface, name, work))
        return false;
    if (const char* const reason = reason_to_refuse(refusal, was_clear, target, surface)) {
        message_box_by_key(reason);
        return false;
    }
    change.Redraw(target.TakeChange());
    change.Finish();
    return true;
}

} // namespace

bool run_effect(const EffectName& name, const EffectWork& work)
{
    return run_effect(name, work, EffectSpread());
}

EffectSpread spread_by(int pixels)
{
    return [pixels](const EffectTarget& target) { return with_margin(target.Area(), pixels); };
}

bool run_effect(const EffectName& name, const EffectWork& work, const EffectSpread& spread)
{
    auto target = EffectTarget::Find();
    if (!target)
        return false;
    if (spread)
        target->MakeRoom(spread(*target));
    if (!run_on(*target, name, work, Refusal::OfUnchanged))
        return false;
    if (target->HasColours())
        remind_of_hidden_layer(target->Pixels());
    return true;
}

bool run_effect(const EffectName& name, const EffectWork& work, const EffectTarget& target, EffectReach reach)
{
    return run_on(target, name, work, reach == EffectReach::Target ? Refusal::OfClear : Refusal::None);
}
