#include "tavolin/app/startup/open_at_start.h"

#include "platform/toolbox/events.h"
#include "platform/windows/window.h"
#include "tavolin/app/windows/program_windows.h"
#include "tavolin/io/document_opening.h"
#include "tavolin/views/document_windows.h"

namespace
{

bool open_command_line_document()
{
    int16_t kind = 0;
    int16_t count = 0;
    std::vector<std::wstring> files;
    GetAppParms(&kind, &count, &files);
    return count > 0 && open_document_by_path(files.front());
}

} // namespace

bool open_first_document()
{
    if (open_command_line_document())
        return true;
    RECT inside;
    GetClientRect(program_windows().client, &inside);
    NewDocument first;
    first.width = inside.right;
    first.height = inside.bottom;
    open_new_document(first);
    return true;
}
