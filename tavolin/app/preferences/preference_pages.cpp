#include "tavolin/upcalls/preference_pages.h"

#include "tavolin/base/dialogs/preference_page.h"

#include "tavolin/app/preferences/brush_tracking_page.h"
#include "tavolin/app/preferences/general_preferences.h"
#include "tavolin/commands/shortcut_editor.h"
#include "tavolin/shapes/shape_preferences_page.h"
#include "tavolin/upcalls/document_windows.h"

void run_preference_pages(PreferencePageNumber first)
{
    GeneralPreferences general = general_preferences();
    BrushTrackingSettings tracking = brush_tracking_get();
    ShapePreferences shapes = shape_preferences();
    auto page = int16_t(first);
    while (page != preferences_accepted && page != preferences_cancelled)
        switch (PreferencePageNumber(page)) {
        case PreferencePageNumber::General:
            page = general_preferences_page(general);
            break;
        case PreferencePageNumber::BrushTracking:
            page = brush_tracking_page(tracking);
            break;
        case PreferencePageNumber::Keys:
            page = KeyboardShortcutsDialog();
            break;
        case PreferencePageNumber::Shapes:
            page = shape_preferences_page(shapes);
            break;
        default:
            return;
        }
    if (page == preferences_cancelled)
        return;
    if (general != general_preferences())
        apply_general_preferences(general);
    if (tracking != brush_tracking_get())
        brush_tracking_apply(tracking);
    if (shapes != shape_preferences()) {
        set_shape_preferences(shapes);
        refresh_all_document_windows();
    }
}
