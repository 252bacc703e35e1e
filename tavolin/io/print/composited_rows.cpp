#include "tavolin/io/print/composited_rows.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/pixels/colour_blending.h"

#include <algorithm>

namespace
{

constexpr uint32_t white = 0xFFFFFF;

uint32_t on_white(uint32_t pixel)
{
    const uint32_t transparency = pixel >> 24;
    if (transparency == 0)
        return pixel;
    return transparency == 0xFF ? white : blend_pixels(white, pixel, uint16_t(65535 - 257 * transparency));
}

} // namespace

PrintedColours::PrintedColours(canvas& document)
{
    const CMDocument& colours = colours_of(document);
    CMProfile printed;
    if (colours.IsManaged() && printed.OpenFromFile(GetICMProfileW()))
        m_transform.BuildDisplay(colours.GetProfile(), printed);
}

void PrintedColours::Translate(std::span<uint32_t> pixels) const
{
    if (m_transform)
        m_transform.Translate(pixels);
}

bool resample_document(canvas& document, int height, int width, const CompositedLook& look, const RowWriter& write)
{
    RowOptions rows = look.rows;
    rows.keep_transparency |= look.white_where_clear;
    reset_impasto_row_cache();
    const PrintedColours colours(document);
    auto read = [&, v = 0](uint32_t* row) mutable {
        composite_row(&document, v++, 0, document.width, row, rows);
        if (look.white_where_clear)
            std::transform(row, row + document.width, row, on_white);
        colours.Translate({row, size_t(document.width)});
    };
    if (height == document.height && width == document.width) {
        std::vector<uint32_t> row(size_t(width), 0);
        for (int v = 0; v < height; v++) {
            read(row.data());
            if (!write(row.data()))
                return false;
        }
        return true;
    }
    ResampleJob job;
    job.source_height = document.height;
    job.source_width = document.width;
    job.height = height;
    job.width = width;
    return resample_rows(job, read, write) == ResampleResult::Done;
}
