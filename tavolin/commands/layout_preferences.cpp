#include "tavolin/commands/layout_preferences.h"

#include "tavolin/base/binding/data_source.h"
#include "tavolin/base/messages/messaging.h"
#include "tavolin/framework/services/dialog.h"

namespace
{

using DataBinding::DataSource;
constexpr int16_t nothing = 3; // of a sketchbook

// What the dialog's layout finds by name. Its other values are there as long as the program runs, and those whom they
// concern follow them.
struct PrefsDialogData {
    DataSource<int16_t> at_launch{"Dialog-Prefs-AtLaunch", nothing, true};
    DataSource<int16_t> client{"Dialog-Prefs-Mac-Client", 0, true}; // for layouts alone
    DataSource<bool> messages{"Dialog-Prefs-Update", painter_wants_messages()};
    DataSource<bool> server{"has-message-server", has_message_server()};
};

} // namespace

void run_preferences_dialog()
{
    const PrefsDialogData data;
    const std::unique_ptr<Framework::Dialog> dialog = load_dialog_layout(L"Preferences Dialog");
    if (!dialog || dialog->Run() != dialog->GetOkButton())
        return;
    if (const bool wanted = data.messages.GetValue(); wanted != painter_wants_messages())
        choose_messages(wanted);
}
