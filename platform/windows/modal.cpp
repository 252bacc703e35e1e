#include "platform/windows/modal.h"

#include "platform/windows/native_window.h"

#include <algorithm>

namespace
{
std::vector<HWND>& modal_windows()
{
    static std::vector<HWND> windows;
    return windows;
}
} // namespace

ModalFollower& modal_follower()
{
    static ModalFollower follower = [](bool) {};
    return follower;
}

ModalScope::ModalScope(HWND window) : m_window(window)
{
    modal_windows().push_back(window);
    ReleaseCapture();
    modal_follower()(true);
}

ModalScope::~ModalScope()
{
    auto& windows = modal_windows();
    const auto last = std::find(windows.rbegin(), windows.rend(), m_window);
    if (last != windows.rend())
        windows.erase(last.base() - 1);
    modal_follower()(false);
}

bool is_modal_state()
{
    return !modal_windows().empty();
}

bool takes_input(HWND top_level)
{
    if (!top_level->Enabled())
        return false;
    const auto& windows = modal_windows();
    const auto innermost = std::find_if(windows.rbegin(), windows.rend(), [](HWND w) { return IsWindow(w); });
    if (innermost == windows.rend())
        return true;
    for (const NativeWindow* w = top_level; w; w = w->owner)
        if (w == *innermost)
            return true;
    return false;
}
