#include "platform/toolbox/controls.h"
#include "platform/toolbox/dialogs.h"
#include "platform/toolbox/windows.h"
#include "tavolin/base/dialogs/dialog_placing.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/layers/layer_conversion.h"
#include "tavolin/layers/plugin_layers.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/upcalls/event_loop.h"
#include "tavolin/upcalls/interface_state.h"

namespace
{

constexpr int16_t commit_dialog = 155, collapse_dialog = 205;
enum QuestionItem : int16_t { kOk = 1, kCancel = 2, kNotAgain = 4 };

constexpr int16_t interface_texts = 400; // string list

int16_t question_text(const cruiser& object)
{
    switch (object.type) {
    case CruiserType::Shape:
        return 59;
    case CruiserType::Text:
        return 60;
    case CruiserType::Image:
        return 104; // of a layer that is still transformed
    default:
        return 61;
    }
}

struct Answer {
    bool agreed = false;
    bool ask_again = true;
};

// What the command changed so far is still to be drawn.
bool update_others(DialogPtr dialog, EventRecord* event, int16_t*)
{
    if (event->what == updateEvt && WindowPtr(event->message) != dialog)
        update_window(*event);
    return false;
}

Answer ask(int16_t question)
{
    const DialogPtr dialog = get_new_dialog_centered(question);
    if (!dialog)
        return {};
    const ModalMenuBar modal;
    SetDialogDefaultItem(dialog, kOk);
    SetDialogCancelItem(dialog, kCancel);
    MacShowWindow(dialog);
    Handle check_box = nullptr;
    GetDialogItem(dialog, kNotAgain, nullptr, &check_box, nullptr);
    const auto not_again = reinterpret_cast<ControlHandle>(check_box);

    int16_t item = 0;
    while (item != kOk && item != kCancel) {
        ModalDialog(update_others, &item);
        if (item == kNotAgain)
            SetControlValue(not_again, !GetControlValue(not_again));
    }
    const Answer answer = {item == kOk, !GetControlValue(not_again)};
    DisposeDialog(dialog);
    return answer;
}

} // namespace

bool confirm_commit_dynamic_layer(cruiser* object)
{
    if (is_plain_image(*object))
        return true;
    static bool asks = true; // until the painter has enough of it
    if (asks && !alerts_silenced() && !is_script_playing()) {
        uint8_t question[256];
        get_ind_string(question, interface_texts, question_text(*object));
        ParamText(question, nullptr, nullptr, nullptr);
        const Answer answer = ask(commit_dialog);
        if (!answer.agreed)
            return false;
        asks = answer.ask_again;
    }
    return commit_dynamic_layer(object);
}

picture* committed_picture(canvas& document)
{
    cruiser* const current = document.current_layer;
    if (!current)
        return &document;
    if (refuse_group(*current) || (!is_plain_image(*current) && refuse_locked_layer(current)) ||
        !confirm_commit_dynamic_layer(current))
        return nullptr;
    return as_painted_layer(document.current_layer);
}

bool confirm_collapse()
{
    static bool asks = true;
    if (!asks || alerts_silenced())
        return true;
    const Answer answer = ask(collapse_dialog);
    asks = asks && (!answer.agreed || answer.ask_again);
    return answer.agreed;
}
