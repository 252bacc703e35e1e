#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/base/files/file_types.h"

#include <iosfwd>

// One reader for each type of file. A reader gets the open file at its start and neither closes nor keeps it. It makes
// a new document, named after the path, or tells the user what is wrong and answers null; the documents that are open
// stay as they are. Sizes are checked before anything is made of them. A resolution below 0.2 means that the file has
// none.
canvas* read_riff_document(std::istream& stream, const TNxStringUTF8& path, const DocumentReadOptions& options);
canvas* read_tiff_document(std::istream& stream, const TNxStringUTF8& path, const DocumentReadOptions& options);
canvas* read_png_document(std::istream& stream, const TNxStringUTF8& path, const DocumentReadOptions& options);
canvas* read_psd_document(std::istream& stream, const TNxStringUTF8& path, const DocumentReadOptions& options);
canvas* read_bmp_document(std::istream& stream, const TNxStringUTF8& path, const DocumentReadOptions& options);
canvas* read_pcx_document(std::istream& stream, const TNxStringUTF8& path, const DocumentReadOptions& options);
canvas* read_targa_document(std::istream& stream, const TNxStringUTF8& path, const DocumentReadOptions& options);
canvas* read_gif_document(std::istream& stream, const TNxStringUTF8& path, const DocumentReadOptions& options);
canvas* read_jpeg_document(std::istream& stream, const TNxStringUTF8& path, const DocumentReadOptions& options);
canvas* read_pict_document(std::istream& stream, const TNxStringUTF8& path, const DocumentReadOptions& options);
canvas* read_zem_document(std::istream& stream, const TNxStringUTF8& path, const DocumentReadOptions& options);

// Both 0 when the picture or its decoder can't be used.
Point get_zem_image_size(const std::wstring& path);

// What `write_pictures_alone` wrote, from the place of the stream on; null, without a word, when it is damaged.
canvas* read_pictures_alone(std::istream& stream);
