#pragma once

#include "platform/drawing/bitmap.h"
#include "tavolin/io/document_readers.h"

#include <functional>
#include <iosfwd>
#include <memory>
#include <string>

// What file dialogs show of a picture file: its size, and a small picture.

// Nothing is empty: the file is damaged.
struct PictureSize {
    int height = 0;
    int width = 0;
};

// From the file's header alone.
PictureSize native_size(std::istream& file);
PictureSize tiff_size(std::istream& file);
PictureSize read_psd_size(std::istream& file);
PictureSize read_png_dimensions(std::istream& file);
PictureSize bmp_size(std::istream& file);
PictureSize pcx_size(std::istream& file);
PictureSize targa_size(std::istream& file);
PictureSize gif_read_size(std::istream& file);
PictureSize jpeg_read_size(std::istream& file);

// At most `side` pixels wide and high; null when the file has none or is damaged.
using Preview = std::unique_ptr<NativeBitmap>;

Preview read_stored_preview(std::istream& file, int side); // of native documents
Preview reduce_psd(std::istream& file, int side);
Preview reduce_png(std::istream& file, int side);
Preview reduce_jpeg(std::istream& file, int side);

// Of any other type, by its reader, which also tells the size.
Preview reduce_picture(decltype(&read_tiff_document) read, std::istream& file, const std::wstring& path, int side,
                       PictureSize& size);

// Of rows that come from elsewhere. Only those that count are asked for.
Preview reduce_rows(int height, int width, int side, const std::function<void(int v, uint32_t* row)>& get_row);
