#include "platform/windows/controls/line_editor.h"

#include <algorithm>
#include <cwctype>
#include <utility>

namespace
{
bool is_word(wchar_t character)
{
    return std::iswalnum(wint_t(character)) || character == L'_';
}
} // namespace

void LineEditor::SetText(const std::wstring& new_text)
{
    text = new_text;
    caret = anchor = 0;
    before.clear();
    was_typing = false;
}

void LineEditor::Select(size_t from, size_t to)
{
    anchor = std::min(from, text.size());
    caret = std::min(to, text.size());
    was_typing = false;
}

void LineEditor::MoveTo(size_t place, bool extend)
{
    caret = std::min(place, text.size());
    if (!extend)
        anchor = caret;
    was_typing = false;
}

size_t LineEditor::Target(Step step, bool forwards) const
{
    size_t at = caret;
    switch (step) {
    case Step::Character:
        return forwards ? std::min(at + 1, text.size()) : at - std::min<size_t>(at, 1);
    case Step::Word:
        if (forwards) {
            while (at < text.size() && is_word(text[at]))
                ++at;
            while (at < text.size() && !is_word(text[at]))
                ++at;
        } else {
            while (at > 0 && !is_word(text[at - 1]))
                --at;
            while (at > 0 && is_word(text[at - 1]))
                --at;
        }
        return at;
    case Step::Line:
        return forwards ? text.size() : 0;
    }
    return at;
}

void LineEditor::Move(Step step, bool forwards, bool extend)
{
    if (HasSelection() && !extend && step == Step::Character)
        MoveTo(forwards ? SelectionEnd() : SelectionStart(), false);
    else
        MoveTo(Target(step, forwards), extend);
}

void LineEditor::Remember(bool typing)
{
    if (!(typing && was_typing))
        before = {{text, caret, anchor}};
    was_typing = typing;
}

void LineEditor::Erase(Step step, bool forwards)
{
    const size_t target = HasSelection() ? anchor : Target(step, forwards);
    if (target == caret)
        return;
    Remember(false);
    const size_t from = std::min(caret, target), to = std::max(caret, target);
    text.erase(from, to - from);
    caret = anchor = from;
}

void LineEditor::Insert(const std::wstring& piece)
{
    if (piece.empty() && !HasSelection())
        return;
    Remember(piece.size() == 1 && !HasSelection());
    std::wstring line = piece;
    std::replace_if(
        line.begin(), line.end(), [](wchar_t c) { return c < L' '; }, L' ');
    const size_t from = SelectionStart();
    text.replace(from, SelectionEnd() - from, line);
    caret = anchor = from + line.size();
}

void LineEditor::SelectWord(size_t place)
{
    size_t from = std::min(place, text.size()), to = from;
    while (from > 0 && is_word(text[from - 1]))
        --from;
    while (to < text.size() && is_word(text[to]))
        ++to;
    Select(from, to);
}

bool LineEditor::Undo()
{
    if (before.empty())
        return false;
    State now{text, caret, anchor};
    text = before[0].text;
    caret = before[0].caret;
    anchor = before[0].anchor;
    before[0] = std::move(now);
    was_typing = false;
    return true;
}
