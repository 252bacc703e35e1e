#include "tavolin/app/startup/open_at_start.h"

#include "platform/toolbox/events.h"
#include "platform/windows/window.h"
#include "tavolin/app/recovery/recovery.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/commands/document_commands.h"
#include "tavolin/document/canvas.h"
#include "tavolin/io/document_opening.h"
#include "tavolin/upcalls/document_windows.h"

namespace
{

bool open_command_line_documents()
{
    int16_t kind = 0;
    int16_t count = 0;
    std::vector<std::wstring> files;
    GetAppParms(&kind, &count, &files);
    for (const std::wstring& file : files)
        open_outside_file(file);
    return current_document() != nullptr; // some files are none
}

} // namespace

bool open_first_document()
{
    const bool recovered = open_recovered_documents();
    if (open_command_line_documents() || recovered || reopen_documents_at_start())
        return true;
    RECT inside;
    GetClientRect(program_windows().client, &inside);
    NewDocument first; // shown whole at 100%
    first.width = inside.right - GetSystemMetrics(SM_CXVSCROLL);
    first.height = inside.bottom - GetSystemMetrics(SM_CYHSCROLL);
    open_new_document(first);
    return true;
}
