#pragma once

#include "tavolin/io/psd/contents.h"

#include <cstdint>
#include <span>
#include <vector>

// The rows of one channel, in any order. A damaged one throws.
class PsdRows
{
public:
    // `lengths` of the packed rows, one for each; empty: they are stored as they are.
    PsdRows(PsdInput& file, int64_t position, int64_t width, std::vector<uint16_t> lengths);

    void Read(int64_t row, std::span<uint8_t> values);

    int64_t end(int64_t height) const { return StartOf(height); } // behind that many rows

private:
    int64_t StartOf(int64_t row) const;
    std::span<const uint8_t> Bytes(int64_t position, size_t count);

    PsdInput* m_file;
    int64_t m_position;
    int64_t m_width;
    std::vector<int64_t> m_starts; // of packed rows, and the end of the last one
    std::vector<uint8_t> m_ahead;  // a piece of the file
    int64_t m_ahead_from = 0;
};

PsdRows rows_of_layer_channel(PsdInput& file, const PsdChannel& channel, const PsdArea& area);

// Those of the merged image, colours first.
std::vector<PsdRows> rows_of_merged_image(PsdInput& file, const PsdContents& contents);
