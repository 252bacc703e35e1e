#include "tavolin/text/text_typing.h"

#include "platform/toolbox/events.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/text/text_editing.h"
#include "tavolin/text/text_marks.h"
#include "tavolin/text/text_object.h"

#include <algorithm>

namespace
{

constexpr size_t longest_name = 33, cut_name = 29; // with the template around it

text_cruiser* edited_layer(canvas* document)
{
    text_cruiser* const layer = current_text_layer(document);
    return layer && layer->selected ? layer : nullptr;
}

text_cruiser* changed_layer(canvas* document)
{
    text_cruiser* const layer = edited_layer(document);
    return layer && !refuse_locked_layer(layer) ? layer : nullptr;
}

bool moves_caret(uint32_t character)
{
    return character == kHomeCharacter || character == kEndCharacter ||
           (character >= kLeftArrowCharacter && character <= kDownArrowCharacter);
}

// With Ctrl.
bool goes_by_words(uint32_t character)
{
    return character == kBackspaceCharacter || character == kDeleteCharacter ||
           (moves_caret(character) && character != kUpArrowCharacter && character != kDownArrowCharacter);
}

// Commands pressed while letters are drawn stay commands, and Alt with a letter opens a menu.
bool is_typed(const EventRecord& event)
{
    const uint32_t character = event.message & 0xFF;
    return !(event.modifiers & (controlKey | optionKey)) && (!(event.modifiers & cmdKey) || goes_by_words(character)) &&
           character != kFunctionKeyCharacter && character != kEnterCharacter && character != kEscapeCharacter;
}

size_t caret_after(const CTextPlacement& placement, size_t caret, CaretKey key, CaretStep step)
{
    const bool by_word = step == CaretStep::Word;
    const CTextPlacement::Selection line = placement.LineAround(caret);
    const auto nearest_in_line_of = [&](size_t index) {
        return placement.NearestInLine(placement.LineAround(index), placement.PlaceOf(caret).x);
    };
    switch (key) {
    case CaretKey::Home:
        return by_word ? 0 : line.start;
    case CaretKey::End:
        return by_word ? placement.Count() : line.end;
    case CaretKey::Left:
        return by_word ? placement.WordBefore(caret) : caret - (caret > 0);
    case CaretKey::Right:
        return by_word ? placement.WordAfter(caret) : caret + (caret < placement.Count());
    case CaretKey::Up:
        return line.start > 0 ? nearest_in_line_of(line.start - 1) : caret;
    case CaretKey::Down:
        return line.end < placement.Count() ? nearest_in_line_of(line.end + 1) : caret;
    }
    return caret;
}

// Of the selection, when keys change it: the end away from where it began.
size_t moving_end(const text_block& text)
{
    const CTextPlacement::Selection& selection = text.placement.Selected();
    return text.selection_anchor == selection.Last() ? selection.First() : selection.Last();
}

// In lines that run leftwards, as Hebrew and Arabic ones, the next letter stands to the left.
CaretKey key_in_line(const text_block& text, CaretKey key)
{
    const CTextPlacement& placement = text.placement;
    const CTextPlacement::Selection line = placement.LineAround(moving_end(text));
    if (placement.PlaceOf(line.end).x >= placement.PlaceOf(line.start).x)
        return key;
    return key == CaretKey::Left ? CaretKey::Right : key == CaretKey::Right ? CaretKey::Left : key;
}

void apply_key(canvas* document, const EventRecord& event)
{
    const uint32_t key = event.message & 0xFF;
    const CaretStep step = event.modifiers & cmdKey ? CaretStep::Word : CaretStep::Letter;
    if (step == CaretStep::Word && !moves_caret(key))
        text_layer_delete_word(document, key == kBackspaceCharacter ? CaretKey::Left : CaretKey::Right);
    else if (key == kEnterCharacter || key == kReturnCharacter)
        text_layer_line_break(document);
    else if (key == kBackspaceCharacter)
        text_layer_delete(document);
    else if (key == kDeleteCharacter)
        text_layer_delete_forward(document);
    else if (!moves_caret(key))
        text_layer_insert(document, wchar_t(event.message >> 16));
    else if (event.modifiers & shiftKey)
        text_layer_extend_selection(document, CaretKey(key), step);
    else
        text_layer_move_caret(document, CaretKey(key), step);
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

void text_layer_delete_forward(canvas* document)
{
    text_cruiser* const layer = changed_layer(document);
    if (layer)
        delete_text_forward(*layer);
}

void text_layer_delete_word(canvas* document, CaretKey towards)
{
    text_cruiser* const layer = changed_layer(document);
    if (!layer)
        return;
    CTextPlacement& placement = layer->text->placement;
    const CTextPlacement::Selection selection = placement.Selected();
    const size_t end = caret_after(placement, selection.start, towards, CaretStep::Word);
    if (selection.IsCaret() && end == selection.start)
        return;
    if (selection.IsCaret())
        placement.Select(std::min(selection.start, end), std::max(selection.start, end));
    delete_text_backward(*layer);
}

void text_layer_move_caret(canvas* document, CaretKey key, CaretStep step)
{
    text_cruiser* const layer = edited_layer(document);
    if (!layer)
        return;
    const CTextPlacement& placement = layer->text->placement;
    const CTextPlacement::Selection selection = placement.Selected();
    key = key_in_line(*layer->text, key);
    const bool back = key == CaretKey::Left || key == CaretKey::Up || key == CaretKey::Home;
    size_t caret = back ? selection.First() : selection.Last();
    if (selection.IsCaret() || step == CaretStep::Word || (key != CaretKey::Left && key != CaretKey::Right))
        caret = caret_after(placement, caret, key, step);
    select_in_text(*layer, caret, caret);
}

void text_layer_extend_selection(canvas* document, CaretKey key, CaretStep step)
{
    text_cruiser* const layer = edited_layer(document);
    if (!layer)
        return;
    const CTextPlacement& placement = layer->text->placement;
    const CTextPlacement::Selection& selection = placement.Selected();
    const size_t moving = moving_end(*layer->text);
    const size_t anchor = moving == selection.Last() ? selection.First() : selection.Last();
    extend_selection_in_text(*layer, anchor, caret_after(placement, moving, key_in_line(*layer->text, key), step));
}

bool text_key_down(const EventRecord& event)
{
    canvas* const document = current_document();
    if (!edited_text(document) || !is_typed(event))
        return false;
    constexpr uint16_t keys = keyDownMask | autoKeyMask;
    const auto types_on = [&](EventRecord& next) { // behind a press it may be meant for something else
        return OSEventAvail(keys | mDownMask, &next) && next.what != mouseDown && is_typed(next);
    };
    EventRecord next = event;
    do
        apply_key(document, next);
    while (edited_text(document) && types_on(next) && GetNextEvent(keys, &next));
    return true;
}

bool leave_edited_text()
{
    text_cruiser* const layer = edited_text(current_document());
    if (!layer)
        return false;
    const TextRedraw redraw(*layer->text);
    const size_t caret = layer->text->placement.Selected().Last();
    layer->text->placement.Select(caret, caret);
    layer->text->takes_keys = false;
    return true;
}
