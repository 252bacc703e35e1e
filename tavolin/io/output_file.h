#pragma once

#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/replace_file.h"

#include <cstdint>
#include <memory>
#include <ostream>
#include <string>

// A stream into a file that is written beside the one that it will replace. Until `Commit` nothing happens to that one,
// and without it the new file is gone.
class OutputFile : private std::streambuf
{
public:
    // Null after a message: `expected_size` does not fit, or nothing can be written there.
    static std::unique_ptr<OutputFile> Create(const TNxStringUTF8& path, int64_t expected_size = 0);

    std::ostream& stream() { return m_stream; }

    // Puts the file in its place. False: it is not complete, or cannot stand there; the old file is as it was. With
    // `keep_backup` the old file stays under a name of its own.
    bool Commit(bool keep_backup = false);

private:
    explicit OutputFile(const std::string& path) : m_path(path), m_file(path), m_stream(this) {}

    int_type overflow(int_type byte) override;
    std::streamsize xsputn(const char* bytes, std::streamsize count) override;
    pos_type seekoff(off_type offset, std::ios::seekdir from, std::ios::openmode mode) override;
    pos_type seekpos(pos_type position, std::ios::openmode mode) override;
    int sync() override { return m_file.Good() ? 0 : -1; }

    std::string m_path; // UTF-8
    FileReplacement m_file;
    std::ostream m_stream;
    int64_t m_position = 0;
    int64_t m_end = 0;
};
