#include "tavolin/io/movies/movie_exchange.h"

#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/materials/nozzle.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/document_windows.h"

#include <algorithm>
#include <cmath>

namespace
{

// Blank frames, and those of few colours, are clear all over for whatever is painted on them. Such a frame is opaque.
bool has_transparency(const FrameStack& frames, std::vector<uint32_t>& row)
{
    for (int v = 0; v < frames.Format().height; ++v) {
        frames.GetRow(v, row.data());
        if (std::ranges::any_of(row, [](uint32_t pixel) { return pixel >> 24 != 0xFF; }))
            return true;
    }
    return false;
}

} // namespace

NozzleGrid nozzle_grid_for(int frames)
{
    for (int cells = frames;; ++cells) {
        int side = int(std::sqrt(cells + 2.0));
        while (cells % side != 0)
            --side;
        if (cells / (side * side) < 3)
            return {side, cells / side};
    }
}

void make_nozzle_from_movie()
{
    movie* const shown = current_movie();
    if (!movie_store_current_frame(shown))
        return;
    const BusyCursor busy;
    FrameStack& frames = *shown->frames;
    const int height = frames.Format().height, width = frames.Format().width, count = frames.FrameCount();
    const NozzleGrid grid = nozzle_grid_for(count);
    const int64_t all_height = int64_t(height) * grid.rows, all_width = int64_t(width) * grid.columns;
    const bool fits = std::max(all_height, all_width) <= max_picture_side;
    const StructuredCloneParams cells = {.width = int16_t(width),
                                         .height = int16_t(height),
                                         .rank_counts = {int16_t(count), 1, 1},
                                         .rank_dimensions = 1};
    canvas* const nozzle = fits ? new_nozzle_document(int(all_height), int(all_width), cells) : nullptr;
    if (!nozzle) {
        show_alert_message(fits ? message_no_new_document : message_picture_too_large);
        return;
    }
    std::vector<uint32_t> row(size_t(width), 0);
    for (int i = 0; i < count && frames.LoadFrame(i); ++i) {
        const uint32_t kept = has_transparency(frames, row) ? 0xFFFFFFFF : 0xFFFFFF;
        for (int v = 0; v < height; ++v) {
            frames.GetRow(v, row.data());
            std::ranges::for_each(row, [=](uint32_t& pixel) { pixel &= kept; });
            put_nozzle_row(*nozzle, i / grid.columns * height + v, i % grid.columns * width, width, row.data());
        }
    }
    nozzle->paper_color = 0xFFFFFF;
    if (!open_document_window(nozzle))
        return;
    tell_document_changed(*nozzle);
}
