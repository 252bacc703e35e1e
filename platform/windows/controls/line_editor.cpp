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
    m_before.clear();
    m_was_typing = false;
}

void LineEditor::Select(size_t from, size_t to)
{
    m_anchor = std::min(from, m_text.size());
    m_caret = std::min(to, m_text.size());
    m_was_typing = false;
}

void LineEditor::MoveTo(size_t place, bool extend)
{
    m_caret = std::min(place, m_text.size());
    if (!extend)
        m_anchor = m_caret;
    m_was_typing = false;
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

void LineEditor::Remember(bool typing)
{
    if (!(typing && m_was_typing))
        m_before = {{m_text, m_caret, m_anchor}};
    m_was_typing = typing;
}

void LineEditor::Erase(Step step, bool forwards)
{
    const size_t target = HasSelection() ? m_anchor : Target(step, forwards);
    if (target == m_caret)
        return;
    Remember(false);
    const size_t from = std::min(m_caret, target), to = std::max(m_caret, target);
    m_text.erase(from, to - from);
    m_caret = m_anchor = from;
}

void LineEditor::Insert(const std::wstring& piece)
{
    if (piece.empty() && !HasSelection())
        return;
    Remember(piece.size() == 1);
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

bool LineEditor::Undo()
{
    if (m_before.empty())
        return false;
    State now{m_text, m_caret, m_anchor};
    m_text = m_before[0].text;
    m_caret = m_before[0].caret;
    m_anchor = m_before[0].anchor;
    m_before[0] = std::move(now);
    m_was_typing = false;
    return true;
}
