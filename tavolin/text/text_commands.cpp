#include "tavolin/text/text_commands.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/text/text_editing.h"
#include "tavolin/text/text_marks.h"
#include "tavolin/text/text_object.h"

namespace
{

template <void (*edit)(text_cruiser&)>
void change_letters()
{
    canvas* const document = current_document();
    text_cruiser* const layer = edited_text(document);
    if (layer && !refuse_locked_layer(layer))
        edit(*layer);
}

} // namespace

bool text_is_edited()
{
    return edited_text(current_document()) != nullptr;
}

bool edited_text_has_selection()
{
    const text_cruiser* const layer = edited_text(current_document());
    return layer && !layer->text->placement.Selected().IsCaret();
}

void cut_edited_text()
{
    change_letters<cut_text>();
}

void copy_edited_text()
{
    if (const text_cruiser* const layer = edited_text(current_document()))
        copy_text(*layer);
}

void paste_into_edited_text()
{
    change_letters<paste_text>();
}

bool select_all_edited_text()
{
    text_cruiser* const layer = edited_text(current_document());
    if (layer)
        select_all_text(*layer);
    return layer;
}
