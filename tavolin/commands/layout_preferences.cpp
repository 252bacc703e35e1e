#include "tavolin/commands/layout_preferences.h"

#include "tavolin/base/binding/data_source.h"
#include "tavolin/base/messages/messaging.h"
#include "tavolin/framework/services/dialog.h"

// The other values are there as long as the program runs, and those whom they concern follow them.
void run_preferences_dialog()
{
    constexpr int16_t last_book = 1;
    DataBinding::DataSource<int16_t> at_launch("Dialog-Prefs-AtLaunch", last_book, true);
    const bool wanted = painter_wants_messages();
    DataBinding::DataSource<bool> messages("Dialog-Prefs-Update", wanted);
    DataBinding::DataSource<bool> server("has-message-server", has_message_server());
    const std::unique_ptr<Framework::Dialog> dialog = load_dialog_layout(L"Preferences Dialog");
    if (dialog && dialog->Run() == dialog->GetOkButton() && messages.GetValue() != wanted)
        choose_messages(messages.GetValue());
}
