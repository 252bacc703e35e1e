#include "tavolin/base/content/features.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/captured_dab.h"
#include "tavolin/brushes/library_changes.h"
#include "tavolin/brushes/old_libraries.h"
#include "tavolin/brushes/variant_menu.h"
#include "tavolin/cloning/clone_documents.h"
#include "tavolin/colour/profile_settings.h"
#include "tavolin/commands/document_commands.h"
#include "tavolin/commands/layout_preferences.h"
#include "tavolin/commands/new_documents.h"
#include "tavolin/commands/rows/rows.h"
#include "tavolin/io/print/email.h"
#include "tavolin/io/print/printing.h"
#include "tavolin/layers/document_info.h"
#include "tavolin/selection/deletion.h"
#include "tavolin/sketchbook/sketchbook.h"
#include "tavolin/touch/tactiva_dialogs.h"
#include "tavolin/transforms/placing.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/preference_pages.h"
#include "tavolin/views/brush_creator_pad.h"
#include "tavolin/views/edit_area.h"

namespace
{

using Drafton::get_sketchbook;

void new_page(const CommandRequest& request)
{
    constexpr uint16_t all = shiftKey | cmdKey | optionKey | controlKey;
    get_sketchbook().NewPage(true, (request.modifiers & all) == shiftKey);
}

void adjust_page_command(CommandState& state)
{
    state.enabled = get_sketchbook().CurrentPicture() != nullptr;
}
void adjust_page_removal(CommandState& state)
{
    state.enabled = get_sketchbook().CurrentPicture() && get_sketchbook().HasSeveralPages();
}
constexpr CommandLook with_page = always.adjusted(adjust_page_command);

void general_preferences_command()
{
    if (feature_enabled("Drafton-UI"))
        run_preferences_dialog();
    else
        run_preference_pages(PreferencePageNumber::General);
}

// The brush creator's paper may still be wet.
void clear_command()
{
    const DbryEditArea* const area = get_current_edit_area();
    if (BLEventHandler* const pad = area ? area->GetPadHandler() : nullptr)
        pad->ClearPad();
    else if (!clear_picture())
        message_box_by_key("Nothing Changed");
}

// The same for a mouse and for fingers, which have larger dialogs.
template <void (*usual)(), void (*touch)()>
void by_mode()
{
    touch_mode_is_on() ? touch() : usual();
}

constexpr CommandTableRow rows[] = {
    {"MenuFile|Capture_Brush_Category", 284, run<capture_category_command>,
     when(kDocumentOpen, kHasSelection, kSelectionIsRectangle, !kTransformTool)},
    {"MenuFile|Capture_Dab", 46, run<capture_dab>,
     when(kDocumentOpen, kHasSelection, kSelectionIsRectangle, !kHasCurrentLayer, !kTransformTool)},
    {"MenuFile|Clear", no_number, run<clear_command>, when(kDocumentOpen, !kTransformTool)},
    {"MenuFile|Clone", 61, run<clone_menu_command>, when(kDocumentOpen)},
    {"MenuFile|Close", 63, run<close_front_document, true>, when(kDocumentOpen)},
    {"MenuFile|Copy_Variant", 83, run<copy_variant_command>},
    {"MenuFile|Delete_Variant", 101, run<delete_current_variant>, when(kVariantCanGo).even_modal()},
    {"MenuFile|Email", no_number, run<send_current_picture_by_email>, when(kDocumentOpen)},
    {"MenuFile|Get_Info", 145, run<document_info_dialog>, when(kDocumentOpen, unless(kDocumentIsMovie))},
    {"MenuFile|Hide_Brush_Creator", no_number, run<close_front_document, true>, when(kDocumentOpen)},
    {"MenuFile|Import_Brush_Library", 161, run<import_library_command>},
    {"MenuFile|Iterative_Save", no_number, run<save_next_version>, when(kDocumentModified, unless(kDocumentIsMovie))},
    {"MenuFile|New", 215, run<new_document_command>},
    {"MenuFile|NewSketchbook", no_number, run<Drafton::new_sketchbook_dialog>},
    {"MenuFile|Open", 225, run<by_mode<open_command, touch_open_command>>},
    {"MenuFile|OpenRecent", 236, run<open_recent_document>},
    {"MenuFile|Place", 251, run<place_command>, when(kDocumentOpen)},
    {"MenuFile|Page_Setup", 241, run<page_setup>},
    {"MenuFile|Print", 242, run<print_current_picture>, when(kDocumentOpen)},
    {"MenuFile|Quick_Clone", 62, run<quick_clone_from_preferences>, when(kDocumentOpen)},
    {"MenuFile|Restore_All_Variants", 275, run<restore_all_variants>},
    {"MenuFile|Restore_Default_Variant", 274, run<restore_default_variant>},
    {"MenuFile|Revert", 276, run<by_mode<revert_command, touch_revert_command>>,
     when(kDocumentModified, kDocumentHasFile)},
    {"MenuFile|Save", 282, run<by_mode<save_command, touch_save_command>>, when(kDocumentModified)},
    {"MenuFile|SaveSketchbookAs", no_number, run<Drafton::save_sketchbook_as_dialog>, with_page},
    {"MenuFile|Save_As", 283, run<by_mode<save_as_command, touch_save_as_command>>, when(kDocumentOpen)},
    {"MenuFile|Save_Variant", 293, run<save_variant_command>},
    {"MenuFile|Set_Default_Variant", 285, run<set_default_variant>},
    {"MenuFile|Exit", 265, run<quit_command>},

    {"MenuPage|Duplicate", no_number, run<[] { get_sketchbook().DuplicatePage(); }>, with_page},
    {"MenuPage|Export", no_number, run<[] { get_sketchbook().ExportPage(); }>, with_page},
    {"MenuPage|Import", no_number, run<[] { get_sketchbook().ImportPage(); }>, with_page},
    {"MenuPage|New_Page", no_number, run<new_page>, with_page},
    {"MenuPage|Remove", no_number, run<[] { get_sketchbook().RemoveCurrentPage(true); }>,
     always.adjusted(adjust_page_removal)},

    {"MenuPreferences|Brush_Tracking", no_number, run<run_preference_pages, PreferencePageNumber::BrushTracking>},
    {"MenuPreferences|Color_Management", no_number, run<color_management_settings_dialog>},
    {"MenuPreferences|Customize_Keys", no_number, run<run_preference_pages, PreferencePageNumber::Keys>,
     when(unless(kAlternateView))},
    {"MenuPreferences|General", no_number, run<general_preferences_command>},

    {"Tactiva|Open", no_number, run<touch_open_command>},
    {"Tactiva|Revert", no_number, run<touch_revert_command>, when(kDocumentModified, kDocumentHasFile)},
    {"Tactiva|Save", no_number, run<touch_save_command>},
    {"Tactiva|SaveAs", no_number, run<touch_save_as_command>},
};

} // namespace

CommandRows file_commands()
{
    return rows;
}
