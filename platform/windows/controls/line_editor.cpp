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
    m_text = new_text;
    m_caret = m_anchor = 0;
    m_history.Clear();
}

void LineEditor::Select(size_t from, size_t to)
{
    m_anchor = std::min(from, m_text.size());
    m_caret = std::min(to, m_text.size());
    m_history.Pause();
}

void LineEditor::MoveTo(size_t place, bool extend)
{
    m_caret = std::min(place, m_text.size());
    if (!extend)
        m_anchor = m_caret;
    m_history.Pause();
}

size_t LineEditor::Target(Step step, bool forwards) const
{
    size_t at = m_caret;
    switch (step) {
    case Step::Character:
        return forwards ? std::min(at + 1, m_text.size()) : at - std::min<size_t>(at, 1);
    case Step::Word:
        if (forwards) {
            while (at < m_text.size() && is_word(m_text[at]))
                ++at;
            while (at < m_text.size() && !is_word(m_text[at]))
                ++at;
        } else {
            while (at > 0 && !is_word(m_text[at - 1]))
                --at;
            while (at > 0 && is_word(m_text[at - 1]))
                --at;
        }
        return at;
    case Step::Line:
        return forwards ? m_text.size() : 0;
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

void LineEditor::Erase(Step step, bool forwards)
{
    const size_t target = HasSelection() ? m_anchor : Target(step, forwards);
    if (target == m_caret)
        return;
    m_history.Remember(Now(), true);
    const size_t from = std::min(m_caret, target), to = std::max(m_caret, target);
    m_text.erase(from, to - from);
    m_caret = m_anchor = from;
}

void LineEditor::Insert(const std::wstring& piece)
{
    if (piece.empty() && !HasSelection())
        return;
    m_history.Remember(Now(), piece.size() == 1);
    std::wstring line = piece;
    std::replace_if(
        line.begin(), line.end(), [](wchar_t c) { return c < L' '; }, L' ');
    const size_t from = SelectionStart();
    m_text.replace(from, SelectionEnd() - from, line);
    m_caret = m_anchor = from + line.size();
}

void LineEditor::SelectWord(size_t place)
{
    size_t from = std::min(place, m_text.size()), to = from;
    while (from > 0 && is_word(m_text[from - 1]))
        --from;
    while (to < m_text.size() && is_word(m_text[to]))
        ++to;
    Select(from, to);
}

void LineEditor::Return(std::optional<State> then)
{
    if (!then)
        return;
    m_text = std::move(then->text);
    m_caret = then->caret;
    m_anchor = then->anchor;
}

void LineEditor::Undo()
{
    Return(m_history.Undo(Now()));
}

void LineEditor::Redo()
{
    Return(m_history.Redo(Now()));
}
