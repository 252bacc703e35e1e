#include "tavolin/scripts/script_names.h"

#include "platform/toolbox/dialogs.h"
#include "tavolin/base/dialogs/name_entry.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/scripts/painters_scripts.h"
#include "tavolin/scripts/script_library.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_transport.h"
#include "tavolin/upcalls/scripted_work.h"

namespace
{

bool is_being_played(const std::string& script, const ScriptPlace& place)
{
    return running_playbacks() > 0 && script == selected_script() && place == current_script_place();
}

// A name that is taken is used only once the painter agrees.
template <class IsTaken>
std::optional<std::string> ask_name(std::string proposed, int16_t dialog, int16_t question, const IsTaken& is_taken,
                                    const std::string& told = {})
{
    for (;;) {
        ParamText(PascalName(told).text, nullptr, nullptr, nullptr);
        const std::optional<std::string> name = name_entry_dialog(proposed, dialog);
        if (!name || !is_taken(*name) || stop_alert(question) == 1)
            return name;
        proposed = *name;
    }
}

std::optional<std::string> ask_for_script(const std::string& proposed, const ScriptPlace& place,
                                          const std::string& pictures)
{
    constexpr int16_t replace_script = 83, script_is_played = 583;
    const int16_t script_dialog = pictures.empty() ? 58 : 321;
    const auto is_taken = [&](const std::string& name) {
        return find_script(name, place).has_value() && !is_being_played(name, place);
    };
    std::optional<std::string> name = ask_name(proposed, script_dialog, replace_script, is_taken, pictures);
    while (name && is_being_played(*name, place)) {
        show_alert_message(script_is_played);
        name = ask_name(*name, script_dialog, replace_script, is_taken, pictures);
    }
    return name;
}

} // namespace

std::optional<std::string> ask_script_name(const std::string& proposed, const ScriptPlace& place)
{
    return ask_for_script(proposed, place, {});
}

std::optional<std::string> ask_recording_name(const ScriptPlace& place, const std::string& pictures)
{
    return ask_for_script({}, place, pictures);
}

std::optional<std::string> ask_look_name(const std::string& proposed)
{
    constexpr int16_t look_dialog = 94, replace_look = 95;
    return ask_name(proposed, look_dialog, replace_look, has_look);
}
