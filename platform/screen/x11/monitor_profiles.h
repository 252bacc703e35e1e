#pragma once

#include "platform/screen/x11/connection.h"

#include <map>
#include <string>

namespace x11
{
// Desktops publish the colour profiles of their monitors on the root window: _ICC_PROFILE for the first one,
// _ICC_PROFILE_1 for the second.
class MonitorProfiles
{
public:
    explicit MonitorProfiles(const Connection& connection);

    // The file that holds what is published for a monitor; empty: nothing.
    const std::wstring& Path(int monitor);

    // Whether an event tells that one of them has changed. They are fetched again then.
    bool HaveChanged(const XEvent& event);

private:
    const Connection& m_connection;
    std::map<int, std::wstring> m_paths;
};
} // namespace x11
