#pragma once

#include "platform/toolbox/replace_file.h"

#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>
#include <vector>

// Movies in AVI and MOV files, frame by frame: uncompressed ones of 8 (AVI), 16, 24 and 32 bits, and such compressed
// with JPEG.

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

struct MovTrack;

class MovieReader
{
public:
    static std::unique_ptr<MovieReader> Open(const std::wstring& path); // null: no movie
    ~MovieReader();

    const MovieInfo& info() const { return m_info; }
    bool has_video() const { return m_has_video; }
    bool can_decode() const { return m_can_decode; }
    bool ReadFrame(int32_t index, MovieFrame& frame);

private:
    MovieReader();

    struct Chunk {
        int64_t offset;
        uint32_t size;
    };

    bool ReadStructure();
    bool ReadMovStructure();

    std::FILE* m_file = nullptr;
    MovieInfo m_info;
    bool m_has_video = false;
    bool m_can_decode = false;
    MovieFrame m_format; // without rows
    uint32_t m_compression = 0;
    bool m_top_down = false;
    std::vector<Chunk> m_frames;
    std::unique_ptr<MovTrack> m_mov; // null: an AVI file
};

enum class MovieContainer : uint8_t { Avi, Mov };
enum class MovieCompression : uint8_t { None, Jpeg };

class MovieWriter
{
public:
    struct Form {
        int32_t width;
        int32_t height;
        int32_t frames_per_second;
        MovieCompression compression = MovieCompression::None;
        MovieContainer container = MovieContainer::Avi;
    };
    // The file takes its name only when Finish succeeds; a file that was there before survives until then.
    static std::unique_ptr<MovieWriter> Create(const std::wstring& path, const Form& form);

    virtual ~MovieWriter() = default;

    // `rows` holds 24-bit pixels, B G R, as in MovieFrame. False: the disk is full, or the file as large as it can be.
    virtual bool WriteFrame(const uint8_t* rows) = 0;
    virtual bool Finish() = 0;
};
