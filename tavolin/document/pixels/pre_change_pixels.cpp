#include "tavolin/document/picture_databases.h"
#include "tavolin/document/pixels/picture_sampling.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/pixels/picture_wrap.h"
#include "tavolin/undo/undo_stack_entry.h"

#include "riplib/picture_database.h"

#include <algorithm>

namespace
{

// What the newest step of a document keeps of its picture's pixels, beside the picture as it is now.
struct SavedPixels {
    const picture* of = nullptr;
    const IPictureDatabase* saved = nullptr;
    const IPictureDatabase* now = nullptr;

    explicit operator bool() const { return saved && now; }
    void Read(int row, int column, int count, uint32_t* out) const
    {
        saved->pb_get_combined(now, row, column, count, out);
    }
};

SavedPixels newest_saved_pixels(canvas* document)
{
    const undo_stack_entry* entry = document ? newest_undo_entry(document) : nullptr;
    if (!entry || !entry->target || !entry->pixels || entry->pixels->IsMask())
        return {};
    const bool is_wet = entry->target->type == CruiserType::WaterColor;
    const UndoTwins twins = entry->pixels->Twins();
    return {entry->target, is_wet ? twins.second : twins.pixels,
            database_ref_get(is_wet ? entry->target->wet_plane : entry->target->pixels)};
}

} // namespace

void read_pre_change_run(canvas* document, const picture* source, int row, int column, int count, uint32_t* out)
{
    const SavedPixels before = newest_saved_pixels(document);
    if (before && before.of == source)
        before.Read(row, column, count, out);
    else
        (source->type == CruiserType::WaterColor ? source->wet_plane : source->pixels)->pb_get(row, column, count, out);
}

uint32_t undo_snapshot_get_pixel(canvas* document, int x, int y)
{
    const SavedPixels before = newest_saved_pixels(document);
    uint32_t pixel = 0;
    if (before)
        before.Read(std::clamp(y, 0, before.of->height - 1), std::clamp(x, 0, before.of->width - 1), 1, &pixel);
    return pixel;
}

uint32_t sample_undo_snapshot_bilinear(canvas* document, Fixed x, Fixed y)
{
    const SavedPixels before = newest_saved_pixels(document);
    if (!before)
        return 0;
    const SampleArea area(*before.of, nullptr, 0);
    const FixedPosition first = area.Clamped({x - 0x8000LL, y - 0x8000LL}, 2);
    const int column = int(first.x >> 16), row = int(first.y >> 16);
    const int columns = std::min(2, before.of->width - column);
    uint32_t rows[2][2];
    for (int v = 0; v < 2; ++v) {
        before.Read(std::min(row + v, before.of->height - 1), column, columns, rows[v]);
        if (columns == 1)
            rows[v][1] = rows[v][0];
    }
    return lerp_pixel_quad(rows[0], rows[1], int(first.x >> 1 & 0x7FFF), int(first.y >> 1 & 0x7FFF));
}
