#pragma once

#include "platform/windows/controls/typing_history.h"

#include <string>

// One line of text with a caret and a selection: what an edit field does, without window or font.
class LineEditor
{
public:
    const std::wstring& Text() const { return m_text; }
    size_t Caret() const { return m_caret; }
    size_t SelectionStart() const { return m_caret < m_anchor ? m_caret : m_anchor; }
    size_t SelectionEnd() const { return m_caret < m_anchor ? m_anchor : m_caret; }
    bool HasSelection() const { return m_caret != m_anchor; }
    std::wstring Selected() const { return m_text.substr(SelectionStart(), SelectionEnd() - SelectionStart()); }

    void SetText(const std::wstring& new_text); // caret at its start; nothing to undo
    void Select(size_t from, size_t to);        // the caret stands at `to`
    void MoveTo(size_t place, bool extend);

    enum class Step { Character, Word, Line };
    void Move(Step step, bool forwards, bool extend);
    void Erase(Step step, bool forwards);   // the selection when there is one
    void Insert(const std::wstring& piece); // in place of the selection; line ends become blanks
    void SelectWord(size_t place);
    void Undo();
    void Redo();

private:
    using State = TypingHistory<std::wstring>::State;

    State Now() const { return {m_text, m_caret, m_anchor}; }
    void Return(std::optional<State> then);
    size_t Target(Step step, bool forwards) const;

    std::wstring m_text;
    size_t m_caret = 0, m_anchor = 0;
    TypingHistory<std::wstring> m_history;
};
