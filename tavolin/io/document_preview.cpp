#include "tavolin/io/document_preview.h"

#include "platform/toolbox/fixed.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/pixels/pixel_handle.h"
#include "tavolin/io/native/record_reader.h"
#include "tavolin/io/native/resources.h"
#include "tavolin/io/square_means.h"

#include <algorithm>
#include <vector>

namespace
{

constexpr int longest_side = 120;
constexpr int steps[] = {1, 2, 3, 4, 5, 6, 8, 10, 12, 15, 20, 24, 30, 40, 60, 80, 120, 240};

// What shows through a transparent document: squares of 8 pixels, white and light grey.
uint32_t checkerboard(int row, int column)
{
    return (row ^ column) & 8 ? 0xFFFFFF : 0xCCCCCC;
}

uint32_t over(uint32_t pixel, uint32_t ground)
{
    const int clear = int(pixel >> 24);
    uint32_t mixed = 0;
    for (int shift = 16; shift >= 0; shift -= 8) {
        const int above = int(pixel >> shift & 0xFF), below = int(ground >> shift & 0xFF);
        mixed |= uint32_t(above + (below - above) * clear / 255) << shift;
    }
    return mixed;
}

} // namespace

int preview_step(Fixed scale)
{
    for (const int step : steps)
        if (scale >= FixRatio(1, int16_t(step)))
            return step;
    return steps[std::size(steps) - 1];
}

Handle build_document_preview(canvas* document, const std::function<void(int rows)>& after_some)
{
    const int step = preview_step(FixRatio(longest_side, std::max(document->height, document->width)));
    const bool transparent = document->IsHidden();
    SquareMeans means(document->height, document->width, step);
    std::vector<uint32_t> row(size_t(document->width));
    reset_impasto_row_cache();
    for (int v = 0; v < document->height; ++v) {
        if (means.LooksAt(v)) {
            composite_row(document, v, 0, document->width, row.data(), {.keep_transparency = transparent});
            for (int h = 0; transparent && h < document->width; ++h)
                row[size_t(h)] = over(row[size_t(h)], checkerboard(v - v % step, h - h % step));
            means.AddRow(v, row.data());
        }
        if (after_some && v % step == 0)
            after_some(std::min(step, document->height - v));
    }
    const std::vector<uint32_t> pixels = means.Pixels();
    const Handle preview = new_pixel_handle(means.Height(), means.Width()); // last: the rest may run out of memory
    if (preview)
        std::ranges::transform(pixels, reinterpret_cast<uint32_t*>(*preview + sizeof(Rect)),
                               [](uint32_t pixel) { return pixel & 0xFFFFFF; });
    return preview;
}

Handle read_riff_preview(std::istream& stream)
{
    const auto record = RiffRecordReader::Open(stream, 0);
    const std::vector<uint8_t> stored = record ? record->ReadResource(resource_type("RETP")) : std::vector<uint8_t>();
    if (stored.size() < sizeof(Rect))
        return nullptr;
    const Rect bounds = get_native<Rect>(stored, 0);
    const int height = bounds.bottom - bounds.top, width = bounds.right - bounds.left;
    if (height < 1 || width < 1 || stored.size() < sizeof(Rect) + size_t(height) * size_t(width) * 4)
        return nullptr;
    const Handle preview = new_pixel_handle(height, width);
    if (preview)
        std::copy_n(&stored[sizeof(Rect)], size_t(height) * size_t(width) * 4, *preview + sizeof(Rect));
    return preview;
}
