#pragma once

#include "tavolin/io/psd/contents.h"

#include <cstdint>
#include <span>
#include <vector>

// The rows of one channel, in any order. A damaged one throws.
class psd_rows
{
public:
    // `lengths` of the packed rows, one for each; empty: they are stored as they are.
    psd_rows(psd_input& file, int64_t position, int64_t width, std::vector<uint16_t> lengths);

    void Read(int64_t row, std::span<uint8_t> values);

    int64_t end(int64_t height) const { return StartOf(height); } // behind that many rows

private:
    int64_t StartOf(int64_t row) const;
    std::span<const uint8_t> Bytes(int64_t position, size_t count);

    psd_input* file_;
    int64_t position_;
    int64_t width_;
    std::vector<int64_t> starts_; // of packed rows, and the end of the last one
    std::vector<uint8_t> ahead_;  // a piece of the file
    int64_t ahead_from_ = 0;
};

psd_rows rows_of_layer_channel(psd_input& file, const psd_channel& channel, const psd_area& area);

// Those of the merged image, colours first.
std::vector<psd_rows> rows_of_merged_image(psd_input& file, const psd_contents& contents);
