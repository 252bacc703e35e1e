#pragma once

#include "tavolin/io/formats/tiff_directory.h"
#include "tavolin/io/formats/tiff_strips.h"

#include <array>
#include <memory>
#include <span>
#include <vector>

// The samples of a TIFF picture, row by row, as bytes: those of a pixel stand together.
class tiff_rows
{
public:
    tiff_rows(tiff_file& file, const tiff_directory& picture);

    // Indices of a palette keep their values, all others run from 0 to 255. False: damaged; what is missing is 255.
    bool Next(std::span<uint8_t> samples);

private:
    std::unique_ptr<tiff_strip> OpenStrip(size_t number);
    bool NextPlane(size_t plane, std::span<uint8_t> samples, size_t step);
    void UndoDifferences(size_t step);
    void Unpack(std::span<uint8_t> samples, size_t step) const;

    tiff_file& file_;
    const tiff_directory& picture_;
    size_t planes_;
    size_t samples_; // of a pixel in each plane
    uint32_t rows_per_strip_;
    uint32_t strips_; // of each plane
    uint32_t row_ = 0;
    std::vector<std::unique_ptr<tiff_strip>> open_;
    std::vector<uint8_t> bytes_;
    std::array<uint8_t, 256> levels_;
};
