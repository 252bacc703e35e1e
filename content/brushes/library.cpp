// The shipped brushes, written by the program's own writer, with the pictures that lists of brushes show.

#include "content/brushes/preview_ground.h"
#include "content/brushes/shipped_brushes.h"
#include "content/materials/nozzle_pictures.h"
#include "tavolin/brushes/brush_folders.h"
#include "tavolin/brushes/brush_images.h"
#include "tavolin/brushes/variant_files.h"
#include "tavolin/materials/nozzle.h"

#include <filesystem>

namespace fs = std::filesystem;

namespace
{

// For the image hose, as small as its pictures.
void fill_nozzle()
{
    NozzlePictures leaves = std::end(shipped_nozzles)[-1];
    leaves.side = 18;
    use_nozzle(leaves.Paint(), leaves.Cells());
}

bool write_brush(const fs::path& category, const ShippedBrush& shipped)
{
    BrushVariant brush = made_from(shipped);
    brush.variant_name = shipped.name;
    engine_state().captured_dab = shipped.dab ? shipped.dab() : CapturedDab();
    const BrushImage dab = render_dab_preview(brush);
    const BrushImage stroke = render_stroke_preview(brush);
    const fs::path icon = category.string() + ".jpg";
    const std::string file = (category / shipped.name).string();
    fs::create_directories(category);
    return write_variant_definition(brush, file + ".xml") && write_jpeg_file(file + ".nib", dab) &&
           write_jpeg_file(file + ".stk", stroke) &&
           (fs::exists(icon) || write_jpeg_file(icon, render_category_icon(brush))) &&
           (!shipped.dab || write_jpeg_file(file + ".jpg", captured_dab_image()));
}

} // namespace

int main(int, char** arguments)
{
    const fs::path folder = arguments[1];
    const fs::path library = folder / "files" / "Brushes" / "Daubery Brushes";
    fs::remove_all(library);
    fs::create_directories(library);
    if (!prepare_small_pictures(folder, "library.tmp"))
        return 1;
    fill_nozzle();
    for (const ShippedCategory& category : shipped_categories) {
        for (const ShippedBrush& brush : category.brushes) {
            if (!write_brush(library / category.name, brush))
                return 1;
        }
        if (!write_category_data(library / category.name, category.brushes.front().name))
            return 1;
    }
    return 0;
}
