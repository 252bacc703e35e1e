#pragma once

#include "tavolin/brushes/brush_folders.h"

#include <cstdint>
#include <filesystem>
#include <memory>
#include <vector>

class NativeBitmap;
struct BrushVariant;

// Small pictures that belong to brushes. Pixels are 0x00RRGGBB, row by row.
struct BrushImage {
    int width = 0;
    int height = 0;
    std::vector<uint32_t> pixels;
};

// Of a hundred. What brushes paint with must not gain specks each time that it is written.
enum class PictureQuality { ToLookAt = 92, ToPaintWith = 100 };

// Replaces the file, or leaves it as it was: false.
bool write_jpeg_file(const std::filesystem::path& path, const BrushImage& image,
                     PictureQuality quality = PictureQuality::ToLookAt);

BrushImage captured_dab_image(); // that the current brush paints with

// What lists of brushes show: one dab, and a stroke.
BrushImage render_dab_preview(const BrushVariant& variant);
BrushImage render_dab_sample(const BrushVariant& variant, int side); // in its own size and opacity, where it fits
BrushImage render_stroke_preview(const BrushVariant& variant);
BrushImage render_sample(const BrushVariant& variant, int width, int height); // a stroke, as large as it fits there
BrushImage render_category_icon(const BrushVariant& variant);                 // a short stroke

// Categories are listed by their icons: one without gets a stroke of this brush.
void add_missing_category_icon(const BrushName& brush, const BrushVariant& variant);

// Makes both anew, beside the user's definition.
void write_variant_previews(const BrushName& brush, const BrushVariant& variant);

// The file with the picture of a brush; one that has none gets it now. Empty when that fails.
std::filesystem::path variant_preview(const BrushName& brush, VariantFile preview);

// A picture as lists show it; null for a missing file. Files are read once, and again when they were written anew.
std::shared_ptr<const NativeBitmap> brush_picture(const std::filesystem::path& file);
