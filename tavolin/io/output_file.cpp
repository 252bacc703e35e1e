#include "tavolin/io/output_file.h"

#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/io/file_messages.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <unistd.h>

namespace fs = std::filesystem;

namespace
{

constexpr int16_t file_names_list = 4000;
constexpr int16_t backup_suffix = 2;
constexpr int64_t scarce_room = 0x200000; // then the file itself shows whether it fits: estimates are rough
constexpr int most_backups = 999;
constexpr uint32_t longest_kept_name = 50; // characters; with four bytes each a name still fits

std::string backup_name(const fs::path& path, int number)
{
    TNxStringUTF8 suffix;
    get_ind_string_utf8(suffix, file_names_list, backup_suffix);
    char digits[8] = "";
    if (number > 0)
        std::snprintf(digits, sizeof digits, "_%03d", number);
    const TNxStringUTF8 stem = shorten_middle(path.stem().string(), longest_kept_name);
    return (path.parent_path() / (stem + suffix + digits + path.extension().string()).GetUTF8()).string();
}

// The same file under a second name, so that there is no moment without one of them.
bool make_backup(const fs::path& path)
{
    for (int number = 0; number <= most_backups; number++) {
        const std::string backup = backup_name(path, number);
        if (unlink(backup.c_str()) != 0 && errno != ENOENT)
            continue;
        std::error_code error;
        fs::create_hard_link(path, backup, error);
        if (error) // not every file system has them
            fs::copy_file(path, backup, error);
        return !error;
    }
    return false;
}

} // namespace

std::unique_ptr<output_file> output_file::Create(const TNxStringUTF8& path, int64_t expected_size)
{
    const fs::path place = path.GetUTF8();
    std::error_code error;
    const fs::space_info space = fs::space(place.parent_path(), error);
    if (!error && int64_t(space.available) < expected_size && int64_t(space.available) >= scarce_room) {
        show_alert_message(message_not_saved);
        return nullptr;
    }
    const bool is_taken = fs::is_directory(place, error) || (fs::exists(place, error) && access(place.c_str(), W_OK));
    std::unique_ptr<output_file> made;
    if (!is_taken)
        made.reset(new output_file(place.string()));
    if (!made || !made->file_.Good()) {
        tell_file_problem(L"File could not be created", path);
        return nullptr;
    }
    return made;
}

bool output_file::Commit(bool keep_backup)
{
    stream_.flush();
    if (!stream_ || !file_.Good())
        return false;
    std::error_code error;
    if (keep_backup && fs::exists(path_, error) && !make_backup(path_))
        return false;
    return file_.Finish();
}

std::streambuf::int_type output_file::overflow(int_type byte)
{
    const char character = traits_type::to_char_type(byte);
    return xsputn(&character, 1) == 1 ? traits_type::not_eof(byte) : traits_type::eof();
}

std::streamsize output_file::xsputn(const char* text, std::streamsize count)
{
    const std::span bytes(reinterpret_cast<const uint8_t*>(text), size_t(count));
    const auto over_old = size_t(std::clamp<int64_t>(end_ - position_, 0, count));
    if (over_old > 0)
        file_.WriteAt(position_, bytes.first(over_old));
    if (over_old < bytes.size())
        file_.Write(bytes.subspan(over_old));
    position_ += count;
    end_ = std::max(end_, position_);
    return file_.Good() ? count : 0;
}

std::streambuf::pos_type output_file::seekoff(off_type offset, std::ios::seekdir from, std::ios::openmode)
{
    const int64_t start = from == std::ios::beg ? 0 : from == std::ios::cur ? position_ : end_;
    if (start + offset < 0 || start + offset > end_)
        return pos_type(off_type(-1));
    position_ = start + offset;
    return position_;
}

std::streambuf::pos_type output_file::seekpos(pos_type position, std::ios::openmode mode)
{
    return seekoff(position, std::ios::beg, mode);
}
