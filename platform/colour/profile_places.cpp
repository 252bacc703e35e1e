#include <filesystem>
#include <fstream>
#include <memory>
#include <system_error>

#include <X11/Xatom.h>
#include <X11/Xlib.h>

#include "platform/colour/profiles.h"
#include "platform/settings/folders.h"
#include "platform/toolbox/paths.h"

namespace
{

constexpr const char* profile_folder = "Resources/11.2/Profiles/";

// Desktops publish the bytes of the first monitor's profile on the root window.
bool save_monitor_profile(const std::filesystem::path& path)
{
    const std::unique_ptr<Display, decltype(&XCloseDisplay)> display(XOpenDisplay(nullptr), XCloseDisplay);
    const Atom name = display ? XInternAtom(display.get(), "_ICC_PROFILE", True) : Atom(None);
    if (name == None)
        return false;
    Atom type = None;
    int bits = 0;
    unsigned long count = 0, left = 0;
    unsigned char* bytes = nullptr;
    constexpr long most_words = 0x400000;
    if (XGetWindowProperty(display.get(), DefaultRootWindow(display.get()), name, 0, most_words, False, XA_CARDINAL,
                           &type, &bits, &count, &left, &bytes) != Success)
        return false;
    const std::unique_ptr<unsigned char, decltype(&XFree)> owner(bytes, XFree);
    if (bits != 8 || count == 0)
        return false;
    std::ofstream file(path, std::ios::binary);
    return bool(file.write(reinterpret_cast<const char*>(bytes), std::streamsize(count)).flush());
}

} // namespace

std::wstring GetColorDirectoryW()
{
    std::error_code error;
    const std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe", error);
    return to_wide(program.parent_path() / profile_folder);
}

std::vector<std::wstring> GetColorDirectoriesW()
{
    std::vector<std::wstring> folders = {L"/usr/share/color/icc/", L"/usr/local/share/color/icc/"};
    if (const std::wstring own = user_folder(FolderId::local_data); !own.empty())
        folders.push_back(to_wide(to_path(own) / "color/icc/"));
    folders.push_back(GetColorDirectoryW());
    return folders;
}

std::wstring GetICMProfileW()
{
    const std::wstring settings = user_folder(FolderId::local_data);
    const std::filesystem::path monitor = to_path(settings) / "Monitor.icc";
    if (!settings.empty() && save_monitor_profile(monitor))
        return to_wide(monitor);
    return GetColorDirectoryW() + L"sRGB.icc";
}
