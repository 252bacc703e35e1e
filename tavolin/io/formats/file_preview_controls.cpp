#include "tavolin/io/formats/file_preview_controls.h"

#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/io/formats/indexed_document.h"
#include "tavolin/io/formats/shown_rows.h"

#include <algorithm>
#include <sstream>

CGIFPreviewCtrl::CGIFPreviewCtrl(DialogPtr dialog, int16_t item, canvas& document)
    : CPreviewCtrl(dialog, item, document.height, document.width), m_width(size_t(document.width))
{
    const BusyCursor busy;
    m_source.resize(m_width * size_t(document.height));
    reset_impasto_row_cache();
    for (int v = 0; v < document.height; v++)
        read_shown_row(document, v, std::span(m_source).subspan(size_t(v) * m_width, m_width));
    if (document.frame_of)
        select_all_if_none(m_source);
    m_seen.Add(m_source);
}

void CGIFPreviewCtrl::SetOptions(const GifExportOptions& options)
{
    constexpr size_t line_distance = 8;
    m_shown.resize(m_source.size());
    const IndexedPalette palette = choose_indexed_palette(options, [this](ColourHistogram& seen) { seen = m_seen; });
    IndexedRows mapping(palette, options, int(m_width));
    std::vector<uint8_t> indices(m_width);
    for (size_t start = 0, v = 0; start < m_source.size(); start += m_width, v++) {
        mapping.MapRow(std::span(m_source).subspan(start, m_width), indices.data());
        for (size_t h = 0; h < m_width; h++) {
            const uint32_t colour = palette.colours[indices[h]];
            const bool darker =
                indices[h] == palette.transparent_index && (v % line_distance == 0 || h % line_distance == 0);
            m_shown[start + h] = darker ? colour >> 1 & 0x7F7F7F : colour;
        }
    }
    Draw();
}

void CGIFPreviewCtrl::DrawImage(const Rect& from, const Rect& to)
{
    if (!m_shown.empty())
        DrawPixels(&m_shown[size_t(from.top) * m_width + size_t(from.left)], int(m_width), to);
}

CJPEGPreviewCtrl::CJPEGPreviewCtrl(DialogPtr dialog, int16_t item, canvas& document)
    : CPreviewCtrl(dialog, item, document.height, document.width), m_document(document)
{
}

void CJPEGPreviewCtrl::SetOptions(const JpegSettings& settings)
{
    m_settings = settings;
    Draw();
}

// Files are coded in squares, each by itself but for smoothing; so the part starts and ends with whole ones.
void CJPEGPreviewCtrl::DrawImage(const Rect& from, const Rect& to)
{
    constexpr int square = 16;
    const auto start = [](int place) { return std::max(0, place / square - 1) * square; };
    const auto end = [](int place, int limit) { return std::min((place / square + 2) * square, limit); };
    const int top = start(from.top), left = start(from.left);
    const int rows = end(from.bottom, m_document.height) - top, columns = end(from.right, m_document.width) - left;

    std::stringstream file;
    std::vector<uint32_t> row(static_cast<size_t>(columns));
    JpegWriter writer(file);
    reset_impasto_row_cache();
    bool good = writer.Begin(columns, rows, m_settings, m_document.resolution, {});
    for (int v = top; v < top + rows && good; v++) {
        composite_row(&m_document, v, left, columns, row.data());
        good = writer.WriteRow(row.data());
    }
    JpegReader reader(file);
    if (!good || !writer.Finish() || reader.Open() != JpegReader::State::sound)
        return;
    Rect line = to;
    for (int v = top; v < from.bottom && reader.ReadRow(row.data()); v++)
        if (v >= from.top) {
            translate_for_screen(m_document, row);
            line.top = int16_t(to.top + v - from.top);
            line.bottom = int16_t(line.top + 1);
            DrawPixels(&row[size_t(from.left - left)], columns, line);
        }
}
