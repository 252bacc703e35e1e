#include "tavolin/scripts/script_transport.h"

#include "platform/toolbox/events.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/toolbox/item_numbers.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/scripts/missing_parts.h"
#include "tavolin/scripts/painters_scripts.h"
#include "tavolin/scripts/recordings.h"
#include "tavolin/scripts/script_list.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/upcalls/command_scope.h"

#include <algorithm>
#include <cctype>

namespace
{

std::string& selection()
{
    static std::string name;
    return name;
}

void choose(const std::string& name)
{
    selection() = name;
    refresh_script_selector();
    show_selected_script();
    show_script_transport();
}

bool play_selected_script(bool step_by_step)
{
    if (!playback_start(open_script_named(selection()), PlaybackMode::Script))
        return false;
    set_single_step(step_by_step);
    return true;
}

// Buttons act like any command: the tool may finish its work first, or refuse.
template <class Action>
void press(const Action& action)
{
    if (const AgreedCommand agreed; agreed)
        action();
    show_script_transport();
}

class OptionsDialog : public CDialogHandler
{
public:
    OptionsDialog() : CDialogHandler({.dialog = options_dialog})
    {
        if (!IsOpen())
            return;
        SetControlValue(opening_item, playback_options().record_opening_state);
        SetControlValue(movie_item, playback_options().step_movie);
        SetItemNumber(interval_item, playback_options().frame_ticks / ticks_a_tenth);
    }

private:
    static constexpr int16_t options_dialog = 135;
    static constexpr int16_t opening_item = 3, movie_item = 4, interval_item = 5;
    static constexpr int16_t ticks_a_tenth = 6, longest_interval = 1000;

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item == opening_item || item == movie_item)
            SetControlValue(item, !GetControlValue(item));
        return Request::GoOn;
    }

    bool Accept() override
    {
        int16_t tenths = 0;
        if (!get_item_short(ItemHandle(interval_item), &tenths, 1, longest_interval))
            return false;
        playback_options() = {GetControlValue(opening_item) != 0, GetControlValue(movie_item) != 0,
                              int16_t(tenths * ticks_a_tenth)};
        return true;
    }
};

} // namespace

PlaybackOptions& playback_options()
{
    static PlaybackOptions options;
    return options;
}

void set_playback_options()
{
    OptionsDialog().RunModal();
}

const std::string& selected_script()
{
    return selection();
}

void select_script_by_name(const std::string& name)
{
    playback_end(true);
    choose(name);
}

void check_selected_script(const std::string& otherwise)
{
    if (!selection().empty() && !find_script(selection()))
        choose(otherwise);
}

void press_play_button()
{
    press([] {
        set_single_step(false);
        if (is_playback_paused())
            resume_playback();
        else if (!is_script_playing())
            play_selected_script(false);
    });
}

void press_pause_button()
{
    press([] {
        if (is_playback_paused()) {
            set_single_step(false);
            resume_playback();
        } else {
            pause_playback();
        }
    });
}

void press_step_button()
{
    press([] {
        if (running_playbacks() == 0) {
            play_selected_script(true);
            return;
        }
        set_single_step(true);
        resume_playback();
    });
}

void press_stop_button()
{
    press([] {
        playback_end(true);
        finish_script_recording();
        tell_missing_parts();
    });
}

void press_record_button()
{
    press([] {
        if (is_script_recorded())
            finish_script_recording();
        else
            start_script_recording(playback_options().record_opening_state);
    });
}

void play_script_by_key()
{
    constexpr uint32_t longest_wait = 120;
    EventRecord event = {};
    if (!WaitNextEvent(keyDownMask, &event, longest_wait, nullptr)) {
        message_box_by_key("No Key Pressed");
        return;
    }
    const auto same = [](char a, char b) { return std::toupper(uint8_t(a)) == std::toupper(uint8_t(b)); };
    const char key = char(event.message & 0xFF);
    for (const ScriptListItem& script : list_scripts()) {
        const std::string& name = script.name;
        if (name.size() < 2 || name[name.size() - 2] != '\\' || !same(name.back(), key))
            continue;
        playback_end(true);
        playback_start(open_script(script.script), PlaybackMode::Script);
        show_script_transport();
        return;
    }
    message_box_by_key("No Script Of Key");
}

void show_script_transport()
{
    SetObjectsState(objects::script_play, is_script_playing() && !is_single_step(), true);
    SetObjectsState(objects::script_pause, is_playback_paused() && !is_single_step(), true);
    SetObjectsState(objects::script_step, is_single_step(), true);
    SetObjectsState(objects::script_record, is_script_recorded(), true);
    const bool can_go_on = running_playbacks() > 0 || !selection().empty();
    EnableObjects(can_go_on, objects::script_play, true);
    EnableObjects(can_go_on, objects::script_step, true);
    EnableObjects(running_playbacks() > 0, objects::script_pause, true);
    EnableObjects(!is_script_playing(), objects::current_brush_look, true);
    if (is_playback_paused())
        follow_paused_playback();
    else
        check_script_list(); // the painter may have opened another library during a pause
}
