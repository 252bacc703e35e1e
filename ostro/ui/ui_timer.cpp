#include "ostro/ui/ui_timer.h"

#include "platform/windows/messages.h"

#include <map>
#include <utility>

namespace
{

std::map<uintptr_t, std::function<void()>>& ticks()
{
    static std::map<uintptr_t, std::function<void()>> functions;
    return functions;
}

void tick_timer(HWND, UINT, uintptr_t id, uint32_t)
{
    const auto found = ticks().find(id);
    if (found == ticks().end())
        return;
    const std::function<void()> tick = found->second; // it may go meanwhile
    tick();
}

} // namespace

void UiTimer::Start(uint32_t milliseconds, std::function<void()> tick)
{
    Stop();
    m_id = SetTimer(nullptr, 0, milliseconds, tick_timer);
    ticks()[m_id] = std::move(tick);
}

void UiTimer::Stop()
{
    if (!m_id)
        return;
    KillTimer(nullptr, m_id);
    ticks().erase(std::exchange(m_id, 0));
}
