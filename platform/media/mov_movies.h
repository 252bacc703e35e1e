#pragma once

#include "platform/media/movies.h"

#include <cstdio>
#include <optional>

// MOV files are atoms: a size in 32 bits with the high byte first, which counts itself, four characters, and data or
// further atoms. One of them tells where in the file each frame lies.

struct MovTrack {
    MovieInfo info;
    uint32_t codec = 0; // four characters, the first one highest; 0: there is no track with pictures
    int32_t bits = 0;

    struct Frame {
        int64_t offset;
        uint32_t size;
    };
    std::vector<Frame> frames;

    bool IsPlain() const; // not compressed
    bool CanDecode() const;
    bool Decode(const std::vector<uint8_t>& bytes, MovieFrame& frame) const;
};

std::optional<MovTrack> read_mov_structure(std::FILE* file); // none: the file is of another type

std::unique_ptr<MovieWriter> create_mov_writer(const std::string& path, const MovieWriter::Form& form);
