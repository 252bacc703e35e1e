#include "tavolin/views/document_overlays.h"

#include "tavolin/document/canvas.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/tools/tool_holder.h"

void draw_document_marks(DbryEditArea& area)
{
    Tools::ToolHolder::Instance().DrawFeedback(area);
}

bool window_marks_need_whole_view(const canvas& document)
{
    return document.current_layer != nullptr;
}
