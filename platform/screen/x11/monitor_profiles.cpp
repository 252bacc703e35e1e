#include "platform/screen/x11/monitor_profiles.h"

#include "platform/settings/folders.h"
#include "platform/toolbox/paths.h"

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <system_error>

namespace x11
{
namespace
{
constexpr char published[] = "_ICC_PROFILE";

// Another profile gets another name, so that whoever compares paths sees the change.
std::string name_of(const std::vector<uint8_t>& profile)
{
    uint64_t hash = 0xCBF29CE484222325;
    for (const uint8_t byte : profile)
        hash = (hash ^ byte) * 0x100000001B3;
    char name[32];
    std::snprintf(name, sizeof name, "%016llx.icc", static_cast<unsigned long long>(hash));
    return name;
}

std::wstring keep_in_file(const std::vector<uint8_t>& profile)
{
    const std::wstring settings = user_folder(FolderId::local_data);
    if (profile.empty() || settings.empty())
        return {};
    std::error_code error;
    const std::filesystem::path folder = to_path(settings) / "tavolin" / "Monitors", path = folder / name_of(profile);
    if (std::filesystem::file_size(path, error) == profile.size() && !error)
        return to_wide(path);
    std::filesystem::create_directories(folder, error);
    std::ofstream file(path, std::ios::binary);
    const auto* const bytes = reinterpret_cast<const char*>(profile.data());
    return file.write(bytes, std::streamsize(profile.size())).flush() ? to_wide(path) : std::wstring();
}
} // namespace

MonitorProfiles::MonitorProfiles(const Connection& opened) : m_connection(opened)
{
    XSelectInput(m_connection.display, m_connection.root, PropertyChangeMask);
}

const std::wstring& MonitorProfiles::Path(int monitor)
{
    const auto [known, is_new] = m_paths.try_emplace(monitor);
    if (is_new) {
        const std::string name = monitor == 0 ? published : published + ("_" + std::to_string(monitor));
        known->second =
            keep_in_file(read_property(m_connection, m_connection.root, m_connection.Intern(name.c_str())).bytes);
    }
    return known->second;
}

bool MonitorProfiles::HaveChanged(const XEvent& event)
{
    if (event.type != PropertyNotify || event.xproperty.window != m_connection.root)
        return false;
    const std::wstring name = m_connection.NameOf(event.xproperty.atom);
    if (!name.starts_with(std::wstring(published, published + sizeof published - 1)))
        return false;
    m_paths.clear();
    return true;
}
} // namespace x11
