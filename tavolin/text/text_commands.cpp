#include "tavolin/text/text_commands.h"

#include "tavolin/document/canvas.h"
#include "tavolin/text/text_editing.h"
#include "tavolin/text/text_marks.h"
#include "tavolin/text/text_object.h"
#include "tavolin/upcalls/current_tool.h"

namespace
{

text_cruiser* edited_text()
{
    text_cruiser* const layer = current_text_layer(current_document());
    return layer && layer->selected && current_tool_kind() == ToolKind::Text ? layer : nullptr;
}

template <void (*edit)(text_cruiser&)>
void change_letters()
{
    if (text_cruiser* const layer = edited_text())
        edit(*layer);
}

} // namespace

bool text_is_edited()
{
    return edited_text() != nullptr;
}

bool edited_text_has_selection()
{
    const text_cruiser* const layer = edited_text();
    return layer && !layer->text->placement.Selected().IsCaret();
}

void cut_edited_text()
{
    change_letters<cut_text>();
}

void copy_edited_text()
{
    if (const text_cruiser* const layer = edited_text())
        copy_text(*layer);
}

void paste_into_edited_text()
{
    change_letters<paste_text>();
}

bool select_all_edited_text()
{
    text_cruiser* const layer = edited_text();
    if (layer)
        select_all_text(*layer);
    return layer;
}
