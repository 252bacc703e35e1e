#include "platform/drawing/bitmap.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"

#include <algorithm>

std::unique_ptr<NativeBitmap> canvas::RenderPreview(int max_width, int max_height)
{
    const int columns = std::min<int>(width, max_width), rows = std::min<int>(height, max_height);
    const int left = (width - columns) / 2, top = (height - rows) / 2;
    auto preview = std::make_unique<NativeBitmap>(columns, rows);
    reset_impasto_row_cache();
    for (int v = 0; v < rows; ++v) {
        composite_row(this, top + v, left, columns, preview->Row(v));
        set_transparency_bytes(preview->Row(v), 0xFF, columns); // opaque, for a bitmap
    }
    return preview;
}
