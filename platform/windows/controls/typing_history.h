#pragma once

#include <cstddef>
#include <optional>
#include <utility>
#include <vector>

// What a field said before each change, for Undo and Redo. What is typed and erased in a row counts as one change.
template <class Text>
class TypingHistory
{
public:
    struct State {
        Text text;
        size_t caret, anchor; // the ends of the selection
    };

    void Remember(State now, bool typing) // before a change
    {
        if (!(typing && m_typing))
            m_before.push_back(std::move(now));
        m_after.clear();
        m_typing = typing;
    }
    void Pause() { m_typing = false; } // the caret was moved
    void Clear() { *this = {}; }

    // What the field says then, unless there is nothing to undo or redo.
    std::optional<State> Undo(State now) { return Step(std::move(now), m_before, m_after); }
    std::optional<State> Redo(State now) { return Step(std::move(now), m_after, m_before); }

private:
    std::optional<State> Step(State now, std::vector<State>& from, std::vector<State>& to)
    {
        if (from.empty())
            return std::nullopt;
        to.push_back(std::move(now));
        State then = std::move(from.back());
        from.pop_back();
        m_typing = false;
        return then;
    }

    std::vector<State> m_before, m_after;
    bool m_typing = false;
};
