#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>
#include <vector>

// Movies in AVI files, frame by frame. Frames are written uncompressed; uncompressed frames of 8, 16, 24 and
// 32 bits are read, and such compressed with JPEG.

struct MovieInfo {
    int32_t width = 0;
    int32_t height = 0;
    int32_t frame_count = 0;
    double frames_per_second = 0;
};

// Rows lie bottom-up and are padded to whole words of 4 bytes.
struct MovieFrame {
    int32_t width = 0;
    int32_t height = 0;
    int32_t bits = 0; // 8: entries of the palette; 16: 5 bits a channel; 24: B G R; 32: B G R x
    std::vector<uint32_t> palette;
    std::vector<uint8_t> rows;

    int32_t row_bytes() const { return (width * bits + 31) / 32 * 4; }
};

class MovieReader
{
public:
    static std::unique_ptr<MovieReader> Open(const std::wstring& path); // null: no movie
    ~MovieReader();

    const MovieInfo& info() const { return info_; }
    bool has_video() const { return has_video_; }
    bool can_decode() const { return can_decode_; }
    bool ReadFrame(int32_t index, MovieFrame& frame);

private:
    MovieReader() = default;

    struct Chunk {
        int64_t offset;
        uint32_t size;
    };

    bool ReadStructure();

    std::FILE* file_ = nullptr;
    MovieInfo info_;
    bool has_video_ = false;
    bool can_decode_ = false;
    MovieFrame format_; // without rows
    uint32_t compression_ = 0;
    bool top_down_ = false;
    std::vector<Chunk> frames_;
};

class MovieWriter
{
public:
    // The file takes its name only when Finish succeeds; a file that was there before survives until then.
    static std::unique_ptr<MovieWriter> Create(const std::wstring& path, int32_t width, int32_t height,
                                               int32_t frames_per_second);
    ~MovieWriter();

    // `rows` holds 24-bit pixels, B G R, as in MovieFrame.
    bool WriteFrame(const uint8_t* rows);
    bool Finish();

private:
    MovieWriter() = default;

    bool WriteHeaders();

    std::FILE* file_ = nullptr;
    std::string path_;
    std::string temporary_path_;
    int32_t width_ = 0;
    int32_t height_ = 0;
    int32_t frames_per_second_ = 0;
    uint32_t frame_bytes_ = 0;
    std::vector<uint32_t> frame_offsets_;
    int64_t movie_start_ = 0;
};
