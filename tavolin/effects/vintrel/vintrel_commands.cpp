#include "tavolin/effects/vintrel/vintrel_commands.h"

#include "platform/toolbox/dialogs.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/pascal_strings.h"

namespace
{

void tell(int16_t text)
{
    constexpr int16_t text_alert = 6;
    const PascalName shown(indexed_text(vintrel_messages, text)), none("");
    ParamText(shown.text, none.text, none.text, none.text);
    caution_alert(text_alert);
}

} // namespace

void vintrel_command()
{
    const std::optional<VintrelChoice> choice = vintrel_dialog(VintrelTargets::Find);
    const std::optional<VintrelTargets> targets = choice ? VintrelTargets::Find() : std::nullopt;
    if (!targets)
        return;
    if (const auto program = compile_choice(*choice, targets->second.has_value()))
        run_vintrel(*program, *targets, choice->noise);
}

// The dialog is gone: what is wrong with a program does not stop it, unless it has nothing to compute with.
std::optional<VintrelProgram> compile_choice(const VintrelChoice& choice, bool has_second)
{
    VintrelCompilation compiled = vintrel_compile(choice.program);
    for (const VintrelMessage& message : compiled.messages)
        tell(message.text);
    vintrel_remember(choice.program);
    if (compiled.messages.empty() && compiled.program.empty())
        message_box_by_key("Nothing Changed");
    if (!compiled.can_run || compiled.program.empty())
        return {};
    if (const int16_t obstacle = vintrel_obstacle(compiled.program, has_second)) {
        tell(obstacle);
        return {};
    }
    return std::move(compiled.program);
}
