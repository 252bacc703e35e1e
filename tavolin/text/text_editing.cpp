#include "tavolin/text/text_editing.h"

#include "platform/toolbox/events.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/text/text_clipboard.h"
#include "tavolin/text/text_marks.h"
#include "tavolin/text/text_object.h"
#include "tavolin/text/text_scripts.h"
#include "tavolin/text/text_typing.h"
#include "tavolin/text/text_undo.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_steps.h"

#include <algorithm>

namespace
{

constexpr int16_t missing_letter_message = 4;

// What stands at the caret gives way to new letters; either may be none. The step is open.
void replace_letters(text_cruiser& layer, size_t start, size_t end, const std::wstring& letters)
{
    text_block& text = *layer.text;
    const TextRedraw redraw(text);
    if (start < end) {
        undo_entry_add_text_delete(layer, start, end);
        text.placement.Erase(start, end);
    }
    if (!letters.empty()) {
        text.placement.Insert(start, letters);
        undo_entry_add_text_insert(layer, start, text.placement.Text(start, text.placement.Selected().start));
    }
    lay_text_out(text);
    restart_caret_blink(text);
}

// One step; none, when all letters are those that the font lacks.
void change_letters(text_cruiser& layer, size_t start, size_t end, const std::wstring& letters, TextOpcode step)
{
    const std::wstring before = layer.text->placement.Text();
    DocumentChange change(*layer.text->document);
    prepare_undo_layers(int16_t(step), layer.text->document);
    replace_letters(layer, start, end, letters);
    if (layer.text->placement.Text() == before)
        return;
    name_layer_from_text(layer);
    change.IsDrawn();
    change.Finish();
}

void replace_selection(text_cruiser& layer, const std::wstring& letters, TextOpcode step)
{
    constexpr uint32_t pause = 90; // ticks
    const CTextPlacement::Selection selection = layer.text->placement.Selected();
    change_letters(layer, selection.First(), selection.Last(), letters, step);
    if (running_playbacks() > 0)
        tell_missing_letters(layer);
    else
        layer.text->message_due = TickCount() + pause;
}

} // namespace

bool typing_has_paused(const text_cruiser& layer)
{
    return layer.text->message_due != 0 && TickCount() >= layer.text->message_due;
}

bool tell_missing_letters(text_cruiser& layer)
{
    layer.text->message_due = 0;
    const bool lacks_any = layer.text->placement.TellMissingLetter();
    if (lacks_any)
        show_alert_message(missing_letter_message);
    return lacks_any;
}

void type_into_text(text_cruiser& layer, wchar_t code)
{
    if (text_is_locked(layer))
        return;
    const CTextPlacement::Selection selection = layer.text->placement.Selected();
    replace_selection(layer, std::wstring(1, code), TextOpcode::Char);
    record_text_char(selection, code);
}

bool delete_text_backward(text_cruiser& layer)
{
    const CTextPlacement::Selection selection = layer.text->placement.Selected();
    if (text_is_locked(layer) || (selection.IsCaret() && selection.start == 0))
        return false;
    change_letters(layer, selection.IsCaret() ? selection.start - 1 : selection.First(), selection.Last(), {},
                   TextOpcode::Delete);
    record_text_range(TextOpcode::Delete, selection);
    return true;
}

bool delete_text_forward(text_cruiser& layer)
{
    CTextPlacement& placement = layer.text->placement;
    const CTextPlacement::Selection selection = placement.Selected();
    if (selection.IsCaret() && selection.start == placement.Count())
        return false;
    if (selection.IsCaret())
        placement.Select(selection.start, selection.start + 1);
    return delete_text_backward(layer);
}

void paste_text_string(text_cruiser& layer, const std::wstring& string)
{
    const std::wstring letters = letters_of(string);
    if (letters.empty() || text_is_locked(layer))
        return;
    const CTextPlacement::Selection selection = layer.text->placement.Selected();
    replace_selection(layer, letters, TextOpcode::Paste);
    record_text_paste(selection, letters);
}

void clear_text(text_cruiser& layer)
{
    const CTextPlacement::Selection selection = layer.text->placement.Selected();
    if (selection.IsCaret() || text_is_locked(layer))
        return;
    replace_selection(layer, {}, TextOpcode::Clear);
    record_text_range(TextOpcode::Clear, selection);
}

void cut_text(text_cruiser& layer)
{
    const CTextPlacement::Selection selection = layer.text->placement.Selected();
    if (selection.IsCaret() || text_is_locked(layer))
        return;
    copy_text(layer);
    replace_selection(layer, {}, TextOpcode::Cut);
    record_text_range(TextOpcode::Cut, selection);
}

void copy_text(const text_cruiser& layer)
{
    const CTextPlacement& placement = layer.text->placement;
    const CTextPlacement::Selection& selection = placement.Selected();
    if (!selection.IsCaret())
        put_text_on_scrap(placement.Text(selection.First(), selection.Last()));
}

void paste_text(text_cruiser& layer)
{
    if (const auto text = get_text_from_scrap())
        paste_text_string(layer, *text);
}

void select_all_text(text_cruiser& layer)
{
    select_in_text(layer, 0, layer.text->placement.Count());
}

void select_in_text(text_cruiser& layer, size_t start, size_t end)
{
    text_block& text = *layer.text;
    const TextRedraw redraw(text);
    text.placement.Select(start, end);
    text.selection_anchor = start;
    restart_caret_blink(text);
}

void extend_selection_in_text(text_cruiser& layer, size_t anchor, size_t end)
{
    select_in_text(layer, std::min(anchor, end), std::max(anchor, end));
    layer.text->selection_anchor = anchor;
}
