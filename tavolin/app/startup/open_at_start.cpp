#include "tavolin/app/startup/open_at_start.h"

#include "platform/toolbox/events.h"
#include "platform/windows/window.h"
#include "tavolin/app/windows/program_windows.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/io/document_opening.h"
#include "tavolin/views/document_windows.h"

namespace
{

constexpr uint32_t white_paper = 0x00FFFFFF;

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
    canvas* const document = new_document(inside.bottom, inside.right, {}, white_paper, false);
    return !document || open_document_window(document);
}
