#include "tavolin/document/canvas.h"

#include "platform/drawing/bitmap.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/document_writers.h"

#include <algorithm>
#include <sstream>

namespace
{

// Groups and layers with floaters stand for all that they hold.
void collect_members(const cruiser_group& holder, bool all, std::vector<cruiser*>& found)
{
    for (cruiser& member : list_members<cruiser>(holder.members)) {
        const bool taken = all || member.selected;
        if (is_container(member))
            collect_members(static_cast<const cruiser_group&>(member), taken, found);
        else if (taken)
            found.push_back(&member);
    }
}

} // namespace

const std::vector<cruiser*>& canvas::CollectSelectedLayers()
{
    selected_layers.clear();
    collect_members(*this, false, selected_layers);
    return selected_layers;
}

canvas* canvas::Duplicate()
{
    document_write_options options;
    options.with_preview = false;
    std::stringstream file;
    if (write_riff_document(file, *this, options) != 0)
        return nullptr;
    file.seekg(0);
    return read_riff_document(file, "", {});
}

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
