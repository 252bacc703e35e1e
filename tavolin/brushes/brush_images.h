#pragma once

#include <cstdint>
#include <filesystem>
#include <vector>

// Small pictures that belong to brushes. Pixels are 0x00RRGGBB, row by row.
struct BrushImage {
    int width = 0;
    int height = 0;
    std::vector<uint32_t> pixels;
};

// Replaces the file, or leaves it as it was: false.
bool write_jpeg_file(const std::filesystem::path& path, const BrushImage& image);

// What lists of brushes show: one dab, and a stroke.
BrushImage render_dab_preview(const struct BrushVariant& variant);
BrushImage render_stroke_preview(const struct BrushVariant& variant);
