#include "tavolin/commands/document_commands.h"

#include "tavolin/app/localization/message_boxes.h"
#include "tavolin/app/startup/quit.h"
#include "tavolin/commands/command_request.h"
#include "tavolin/commands/interface_state.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/modified.h"
#include "tavolin/io/document_opening.h"
#include "tavolin/io/document_saving.h"
#include "tavolin/io/recent_documents.h"
#include "tavolin/scripts/script_commands.h"

namespace
{

constexpr uint16_t revert_opcode = 230;

void document_was_saved(canvas& document)
{
    document.UpdateWindowTitle();
    rebuild_window_menu();
    mark_document_modified(&document, false);
    add_recent_document(document.GetFilePath(), document.file_name, document.GetWindowBoundsText());
    update_last_effect_items();
}

} // namespace

void open_command()
{
    open_and_show_document({});
}

void open_recent_document(const CommandRequest& request)
{
    const recent_document* chosen = recent_document_of_menu_item(request.item);
    if (!chosen)
        return;
    document_opening opening;
    opening.path = chosen->path;
    open_and_show_document(opening);
}

void save_command()
{
    canvas* const document = current_document();
    if (document && save_document(document))
        document_was_saved(*document);
}

void save_as_command()
{
    canvas* const document = current_document();
    if (document && save_document(document, true))
        document_was_saved(*document);
}

void revert_command()
{
    if (current_document() && message_box_by_key("Revert To Saved", MessageBoxType::CancelOk) == 2)
        revert_to_saved();
}

bool revert_to_saved()
{
    canvas* const document = current_document();
    if (!document)
        return false;
    const TNxStringUTF8& name =
        document->source_file_name.Length() == 0 ? document->file_name : document->source_file_name;
    document_opening opening;
    opening.path = std::wstring(document->folder.GetWide()) + name.GetWide();
    opening.revert = true;
    opening.add_recent = false;
    if (!open_and_show_document(opening))
        return false;
    record_script_opcode(revert_opcode);
    update_last_effect_items();
    return true;
}

void quit_command()
{
    allow_quitting();
    quit_application();
}
