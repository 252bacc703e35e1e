#include "tavolin/effects/vintrel/vintrel_history.h"

#include <algorithm>
#include <utility>

namespace
{

VintrelTokens without_end(VintrelTokens program)
{
    if (!program.empty() && program.back().type == VintrelType::End)
        program.pop_back();
    for (VintrelToken& token : program)
        token.selected = false;
    return program;
}

} // namespace

bool is_same_vintrel(const VintrelTokens& a, const VintrelTokens& b)
{
    return std::ranges::equal(a, b, [](const VintrelToken& one, const VintrelToken& other) {
        return one.type == other.type && one.value == other.value && one.name == other.name;
    });
}

void VintrelHistory::Remember(VintrelTokens program)
{
    program = without_end(std::move(program));
    const bool is_newest = m_count > 0 && is_same_vintrel(program, m_slots[size_t(Before(m_next))]);
    if (!program.empty() && !is_newest) {
        m_slots[size_t(m_next)] = std::move(program);
        m_next = (m_next + 1) % most;
        m_count = std::min(m_count + 1, most);
    }
    StartAtNewest();
}

void VintrelHistory::StartAtNewest()
{
    m_cursor = Before(m_next);
}

bool VintrelHistory::StepBack(VintrelTokens& program)
{
    if (m_count == 0)
        return false;
    const int oldest = (m_next + most - m_count) % most;
    for (int tries = 0; tries < m_count; ++tries) {
        VintrelTokens& saved = m_slots[size_t(m_cursor)];
        m_cursor = m_cursor == oldest ? Before(m_next) : Before(m_cursor);
        if (is_same_vintrel(saved, program))
            continue;
        program = without_end(std::exchange(saved, without_end(program)));
        return true;
    }
    return false;
}
