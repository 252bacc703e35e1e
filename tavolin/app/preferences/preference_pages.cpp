#include "tavolin/app/preferences/preference_pages.h"

#include "tavolin/commands/shortcut_editor.h"

void run_preference_pages(PreferencePageNumber first)
{
    for (auto page = int16_t(first); page != preferences_accepted && page != preferences_cancelled;)
        switch (PreferencePageNumber(page)) {
        case PreferencePageNumber::Keys:
            page = KeyboardShortcutsDialog();
            break;
        default:
            return;
        }
}
