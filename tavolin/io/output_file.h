#pragma once

#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/replace_file.h"

#include <cstdint>
#include <memory>
#include <ostream>
#include <string>

// A stream into a file that is written beside the one that it will replace. Until `Commit` nothing happens to that one,
// and without it the new file is gone.
class output_file : private std::streambuf
{
public:
    // Null after a message: `expected_size` does not fit, or nothing can be written there.
    static std::unique_ptr<output_file> Create(const TNxStringUTF8& path, int64_t expected_size = 0);

    std::ostream& stream() { return stream_; }

    // Puts the file in its place. False: it is not complete, or cannot stand there; the old file is as it was. With
    // `keep_backup` the old file stays under a name of its own.
    bool Commit(bool keep_backup = false);

private:
    explicit output_file(const std::string& path) : path_(path), file_(path), stream_(this) {}

    int_type overflow(int_type byte) override;
    std::streamsize xsputn(const char* bytes, std::streamsize count) override;
    pos_type seekoff(off_type offset, std::ios::seekdir from, std::ios::openmode mode) override;
    pos_type seekpos(pos_type position, std::ios::openmode mode) override;
    int sync() override { return file_.Good() ? 0 : -1; }

    std::string path_; // UTF-8
    FileReplacement file_;
    std::ostream stream_;
    int64_t position_ = 0;
    int64_t end_ = 0;
};
