#include "tavolin/text/text_typing.h"

#include "platform/toolbox/events.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/document/canvas.h"
#include "tavolin/text/text_editing.h"
#include "tavolin/text/text_marks.h"
#include "tavolin/text/text_object.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/interface_state.h"

#include <algorithm>

namespace
{

constexpr size_t longest_name = 33, cut_name = 29; // with the template around it

text_cruiser* edited_layer(canvas* document)
{
    text_cruiser* const layer = current_text_layer(document);
    return layer && layer->selected ? layer : nullptr;
}

// Letters of a locked text can be selected and copied.
text_cruiser* changed_layer(canvas* document)
{
    text_cruiser* const layer = edited_layer(document);
    return layer && !(layer->flags & cruiser_flag::locked) ? layer : nullptr;
}

// Commands pressed while letters are drawn stay commands, and Alt with a letter opens a menu.
bool is_typed(const EventRecord& event)
{
    const uint32_t character = event.message & 0xFF;
    return !(event.modifiers & (cmdKey | controlKey | optionKey)) && character != kFunctionKeyCharacter &&
           character != kEnterCharacter && character != kEscapeCharacter;
}

bool is_arrow(uint32_t character)
{
    return character >= uint32_t(ArrowKey::Left) && character <= uint32_t(ArrowKey::Down);
}

void apply_key(canvas* document, const EventRecord& event)
{
    const uint32_t key = event.message & 0xFF;
    if (key == kEnterCharacter || key == kReturnCharacter)
        text_layer_line_break(document);
    else if (key == kBackspaceCharacter || key == kDeleteCharacter)
        text_layer_delete(document);
    else if (!is_arrow(key))
        text_layer_insert(document, wchar_t(event.message >> 16));
    else if (event.modifiers & shiftKey)
        text_layer_extend_selection(document, ArrowKey(key));
    else
        text_layer_move_caret(document, ArrowKey(key));
}

} // namespace

void name_layer_from_text(text_cruiser& layer)
{
    constexpr int16_t messages = 1, name_of_new_texts = 635, name_by_letters = 636;
    std::wstring text = layer.text->placement.Text();
    std::ranges::replace(text, line_break, L' ');
    std::wstring name;
    if (text.empty()) { // a row without a name would look broken
        get_ind_string_utf8(layer.name, messages, name_of_new_texts);
        return;
    }
    if (!get_ind_string_w(name, messages, name_by_letters))
        name = L"%s";
    if (text.size() + name.size() > longest_name)
        text.resize(cut_name - std::min(name.size(), cut_name));
    const size_t at = name.find(L"%s");
    if (at != std::wstring::npos)
        name.replace(at, 2, text);
    layer.name = name;
}

void text_layer_insert(canvas* document, wchar_t character)
{
    text_cruiser* const layer = changed_layer(document);
    if (!layer || (character < L' ' && character != line_break))
        return;
    type_into_text(*layer, character);
}

void text_layer_line_break(canvas* document)
{
    text_layer_insert(document, line_break);
}

void text_layer_delete(canvas* document)
{
    text_cruiser* const layer = changed_layer(document);
    if (layer)
        delete_text_backward(*layer);
}

void text_layer_move_caret(canvas* document, ArrowKey arrow)
{
    text_cruiser* const layer = edited_layer(document);
    if (!layer || arrow == ArrowKey::Up || arrow == ArrowKey::Down)
        return;
    const CTextPlacement::Selection selection = layer->text->placement.Selected();
    const bool back = arrow == ArrowKey::Left;
    size_t caret = back ? selection.First() : selection.Last();
    if (selection.IsCaret())
        caret = back ? caret - (caret > 0) : caret + 1;
    select_in_text(*layer, caret, caret);
}

// The end that moves is the one away from where the selection began.
void text_layer_extend_selection(canvas* document, ArrowKey arrow)
{
    static size_t anchor = 0;
    text_cruiser* const layer = edited_layer(document);
    if (!layer || arrow == ArrowKey::Up || arrow == ArrowKey::Down)
        return;
    const CTextPlacement& placement = layer->text->placement;
    const size_t start = placement.Selected().First(), end = placement.Selected().Last();
    if (start == end || (anchor != start && anchor != end))
        anchor = start;
    size_t moving = anchor == start ? end : start;
    if (arrow == ArrowKey::Left && moving > 0)
        --moving;
    else if (arrow == ArrowKey::Right && moving < placement.Count())
        ++moving;
    select_in_text(*layer, std::min(anchor, moving), std::max(anchor, moving));
}

bool text_key_down(const EventRecord& event)
{
    canvas* const document = current_document();
    if (current_tool_kind() != ToolKind::Text || !edited_layer(document) || !is_typed(event))
        return false;
    constexpr uint16_t keys = keyDownMask | autoKeyMask;
    EventRecord next = event;
    do
        apply_key(document, next);
    while (edited_layer(document) && OSEventAvail(keys, &next) && is_typed(next) && GetNextEvent(keys, &next));
    return true;
}
