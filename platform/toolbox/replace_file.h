#pragma once

#include <cstdint>
#include <span>
#include <string>

// Writes a file beside `path` and renames it over the old one when everything went well; the old
// file survives any failure.
class FileReplacement
{
public:
    explicit FileReplacement(const std::string& path);
    ~FileReplacement();
    FileReplacement(const FileReplacement&) = delete;

    void Write(std::span<const uint8_t> bytes);
    void WriteAt(int64_t offset, std::span<const uint8_t> bytes); // over what was written before
    bool Good() const { return m_descriptor >= 0 && m_good; }
    bool Finish(); // false when anything failed

private:
    void Flush();
    bool GiveName();

    std::string m_path;
    std::string m_temporary; // empty while the file has no name
    int m_descriptor = -1;
    bool m_good = true;
    std::string m_waiting;
};

// Whether an open file that is gone from its path may be written there again. Not when its disk was taken away: what
// lies in the folder then is hidden as soon as the disk is back.
bool is_disk_there(int open_file, const std::string& path);

// Writes what an open file holds to its path, where it lies no longer, and goes on with that under the same number.
bool return_to_path(int open_file, const std::string& path);

// What programs that were killed meanwhile have left in a folder and below it.
void remove_abandoned_replacements(const std::string& folder);
