#include "tavolin/commands/layout_preferences.h"

#include "tavolin/base/binding/data_source.h"
#include "tavolin/framework/services/dialog.h"

// The other values are there as long as the program runs, and those whom they concern follow them.
void run_preferences_dialog()
{
    constexpr int16_t last_book = 1;
    DataBinding::DataSource<int16_t> at_launch("Dialog-Prefs-AtLaunch", last_book, true);
    if (const std::unique_ptr<Framework::Dialog> dialog = load_dialog_layout(L"Preferences Dialog"))
        dialog->Run();
}
