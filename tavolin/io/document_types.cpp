#include "tavolin/io/document_types.h"

#include <algorithm>

namespace
{

using namespace document_part;

constexpr DocumentTypeRow rows[] = {
    {file_type_id::riff, read_riff_document, write_riff_document, 1, KeptParts{everything}, native_size,
     read_stored_preview},
    {file_type_id::tiff, read_tiff_document, write_tiff_document, 3.06, KeptParts{0, one_channel}, tiff_size},
    {file_type_id::png, read_png_document, write_png_document, 2, KeptParts{0, clear_picture}, read_png_dimensions,
     reduce_png},
    {file_type_id::photoshop, read_psd_document, write_psd_document, 4,
     KeptParts{guides | relief | clear_picture | painted_layers, one_channel | further_channels}, read_psd_size,
     reduce_psd},
    {file_type_id::bmp, read_bmp_document, write_bmp_document, 3, KeptParts{}, bmp_size},
    {file_type_id::pcx, read_pcx_document, write_pcx_document, 3, KeptParts{}, pcx_size},
    {file_type_id::targa, read_targa_document, write_targa_document, 4, KeptParts{0, one_channel}, targa_size},
    {file_type_id::gif, read_gif_document, write_gif_document, 1, KeptParts{}, gif_read_size},
    {file_type_id::jpeg, read_jpeg_document, write_jpeg_document, 0, KeptParts{}, jpeg_read_size, reduce_jpeg},
    {file_type_id::eps, nullptr, write_eps_document},
    {file_type_id::pict, read_pict_document, write_pict_document, 3, KeptParts{one_channel}},
    {file_type_id::zem, read_zem_document},
    // All that is painted becomes a part of the frames.
    {file_type_id::movie, nullptr, nullptr, 0,
     KeptParts{mosaic_tiles | relief | clear_picture | painted_layers | other_layers}},
};

} // namespace

const DocumentTypeRow& document_type_row(file_type_id type)
{
    static constexpr DocumentTypeRow nothing;
    const auto* const row = std::ranges::find(rows, type, &DocumentTypeRow::type);
    return row == std::end(rows) ? nothing : *row;
}
