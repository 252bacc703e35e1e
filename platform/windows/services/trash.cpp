#include "platform/settings/folders.h"
#include "platform/toolbox/text.h"
#include "platform/windows/services.h"

#include <ctime>
#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;

namespace
{
// Letters, digits and a few signs stay as they are.
std::string escaped(const std::string& path)
{
    constexpr char digits[] = "0123456789ABCDEF";
    std::string text;
    for (const unsigned char c : path) {
        const bool plain = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') ||
                           std::string_view("/-_.~").find(char(c)) != std::string_view::npos;
        if (plain)
            text += char(c);
        else
            text.append({'%', digits[c >> 4], digits[c & 15]});
    }
    return text;
}

std::string note_for(const fs::path& original)
{
    char date[32];
    const time_t now = std::time(nullptr);
    std::tm parts{};
    localtime_r(&now, &parts);
    std::strftime(date, sizeof date, "%Y-%m-%dT%H:%M:%S", &parts);
    return "[Trash Info]\nPath=" + escaped(original.string()) + "\nDeletionDate=" + date + "\n";
}
} // namespace

// The desktop's trash: the file moves to "files", and a note beside it tells where it came from.
bool move_to_trash(const std::wstring& path)
{
    std::error_code error;
    const fs::path original = fs::absolute(wide_to_utf8(path), error);
    const std::wstring trash = user_folder(FolderId::trash);
    if (error || trash.empty() || !fs::exists(fs::symlink_status(original, error)))
        return false;
    const fs::path files = wide_to_utf8(trash), notes = files.parent_path() / "info";
    fs::create_directories(files, error);
    fs::create_directories(notes, error);

    fs::path name = original.filename();
    for (int copy = 2;
         fs::exists(fs::symlink_status(files / name, error)) || fs::exists(notes / (name.string() + ".trashinfo"));
         ++copy)
        name = original.stem().string() + "." + std::to_string(copy) + original.extension().string();
    const fs::path note = notes / (name.string() + ".trashinfo");
    std::ofstream stream(note);
    stream << note_for(original);
    stream.close();
    if (!stream)
        return false;

    fs::rename(original, files / name, error);
    if (error == std::errc::cross_device_link) { // from another disk: copy first, remove last
        error.clear();
        fs::copy(original, files / name, fs::copy_options::recursive | fs::copy_options::copy_symlinks, error);
        if (!error)
            fs::remove_all(original, error);
        else
            fs::remove_all(files / name);
    }
    if (!error)
        return true;
    fs::remove(note, error);
    return false;
}
