#include "tavolin/io/output_file.h"

#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"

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

std::unique_ptr<OutputFile> OutputFile::Create(const TNxStringUTF8& path, int64_t expected_size)
{
    const fs::path place = path.GetUTF8();
    std::error_code error;
    const fs::space_info space = fs::space(place.parent_path(), error);
    if (!error && int64_t(space.available) < expected_size && int64_t(space.available) >= scarce_room) {
        show_alert_message(message_not_saved);
        return nullptr;
    }
    const bool is_taken = fs::is_directory(place, error) || (fs::exists(place, error) && access(place.c_str(), W_OK));
    std::unique_ptr<OutputFile> made;
    if (!is_taken)
        made.reset(new OutputFile(place.string()));
    if (!made || !made->m_file.Good()) {
        tell_file_problem(L"File could not be created", path);
        return nullptr;
    }
    return made;
}

bool OutputFile::Commit(bool keep_backup)
{
    m_stream.flush();
    if (!m_stream || !m_file.Good())
        return false;
    std::error_code error;
    if (keep_backup && fs::exists(m_path, error) && !make_backup(m_path))
        return false;
    return m_file.Finish();
}

std::streambuf::int_type OutputFile::overflow(int_type byte)
{
    const char character = traits_type::to_char_type(byte);
    return xsputn(&character, 1) == 1 ? traits_type::not_eof(byte) : traits_type::eof();
}

std::streamsize OutputFile::xsputn(const char* text, std::streamsize count)
{
    const std::span bytes(reinterpret_cast<const uint8_t*>(text), size_t(count));
    const auto over_old = size_t(std::clamp<int64_t>(m_end - m_position, 0, count));
    if (over_old > 0)
        m_file.WriteAt(m_position, bytes.first(over_old));
    if (over_old < bytes.size())
        m_file.Write(bytes.subspan(over_old));
    m_position += count;
    m_end = std::max(m_end, m_position);
    return m_file.Good() ? count : 0;
}

std::streambuf::pos_type OutputFile::seekoff(off_type offset, std::ios::seekdir from, std::ios::openmode)
{
    const int64_t start = from == std::ios::beg ? 0 : from == std::ios::cur ? m_position : m_end;
    if (start + offset < 0 || start + offset > m_end)
        return pos_type(off_type(-1));
    m_position = start + offset;
    return m_position;
}

std::streambuf::pos_type OutputFile::seekpos(pos_type position, std::ios::openmode mode)
{
    return seekoff(position, std::ios::beg, mode);
}
