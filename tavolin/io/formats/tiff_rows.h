#pragma once

#include "tavolin/io/formats/tiff_directory.h"
#include "tavolin/io/formats/tiff_strips.h"

#include <array>
#include <memory>
#include <span>
#include <vector>

// The samples of a TIFF picture, row by row, as bytes: those of a pixel stand together.
class TiffRows
{
public:
    TiffRows(TiffFile& file, const TiffDirectory& picture);

    // Indices of a palette keep their values, all others run from 0 to 255. False: damaged; what is missing is 255.
    bool Next(std::span<uint8_t> samples);

private:
    std::unique_ptr<TiffStrip> OpenStrip(size_t number);
    bool NextPlane(size_t plane, std::span<uint8_t> samples, size_t step);
    void UndoDifferences(size_t step);
    void Unpack(std::span<uint8_t> samples, size_t step) const;

    TiffFile& m_file;
    const TiffDirectory& m_picture;
    size_t m_planes;
    size_t m_samples; // of a pixel in each plane
    uint32_t m_rows_per_strip;
    uint32_t m_strips; // of each plane
    uint32_t m_row = 0;
    std::vector<std::unique_ptr<TiffStrip>> m_open;
    std::vector<uint8_t> m_bytes;
    std::array<uint8_t, 256> m_levels;
};
