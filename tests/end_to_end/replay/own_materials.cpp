#include "tests/end_to_end/replay/own_materials.h"

#include "riplib/picture_database.h"
#include "tavolin/brushes/brush_images.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/variant_files.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/engine/paper_grain.h"
#include "tavolin/materials/current_gradation.h"
#include "tavolin/materials/current_pattern.h"
#include "tavolin/materials/image_portfolio.h"
#include "tavolin/materials/library_items.h"
#include "tavolin/materials/material_libraries.h"
#include "tavolin/materials/nozzle.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/materials/path_library.h"
#include "tavolin/materials/path_library_script.h"
#include "tavolin/materials/resource_library.h"
#include "tavolin/materials/weave.h"

#include <cstdio>
#include <filesystem>

namespace
{

void make_paper(Chance& chance)
{
    const int side = 8 + chance.Below(30);
    PaperTexture made = {side, side, false, {}};
    for (int i = 0; i < side * side; ++i)
        made.pixels.push_back(uint8_t(chance.Below(256)));
    add_paper_to_library(made, own::paper, true);
    if (get_current_paper().name == own::paper)
        select_paper(own::paper); // as Make Paper does
}

void make_gradient(Chance& chance)
{
    Gradation made;
    for (int i = 0; i < 20; ++i)
        made.colours.push_back(uint32_t(chance.Below(0x1000000)));
    ResourceLibrary::Find(LibraryKind::Gradients)->Write(own::gradient, write_gradation(made));
}

OwnedCruiser<layer> make_tile(Chance& chance, int height, int width)
{
    OwnedCruiser<layer> tile(new_layer(height, width, 0));
    tile->bounds = tile->Whole();
    tile->masking_on = true;
    std::vector<uint32_t> row(size_t(width), 0);
    for (int v = 0; v < height; ++v) {
        for (uint32_t& pixel : row)
            pixel = uint32_t(chance.Below(0x1000000)) & 0xF0F0F0;
        tile->pixels->pb_put(v, 0, width, row.data());
    }
    return tile;
}

void make_pattern(Chance& chance)
{
    const OwnedCruiser<layer> tile = make_tile(chance, 20 + chance.Below(50), 20 + chance.Below(50));
    set_wrap_shift(*tile, WrapKind::ShiftedRows, 0x5000);
    save_library_item(*material_libraries(MaterialKind::Patterns).user, *tile, own::pattern);
    if (get_current_pattern_name() == own::pattern)
        select_pattern_entry(own_material_item(MaterialKind::Patterns, own::pattern)); // as Capture Pattern does
}

void make_nozzle(Chance& chance)
{
    const StructuredCloneParams cells = {.width = 20, .height = 20, .rank_counts = {6, 1, 1}, .rank_dimensions = 1};
    save_library_item(*material_libraries(MaterialKind::Nozzles).user, *make_tile(chance, 40, 60), own::nozzle, &cells);
    if (get_current_nozzle_name() == own::nozzle)
        select_nozzle_entry(own_material_item(MaterialKind::Nozzles, own::nozzle));
}

void make_image(Chance& chance)
{
    store_in_image_portfolio(*make_tile(chance, 30 + chance.Below(50), 40), own::image);
}

void make_weave(Chance& chance)
{
    WeavingDraft draft;
    draft.warp = {1 + chance.Below(5), 1, "12", "R"};
    draft.weft = {1 + chance.Below(5), 0, "12", "B"};
    draft.lifted[0][0] = draft.lifted[1][1] = true;
    draft.color_symbols = "RB";
    draft.colors = {uint32_t(chance.Below(0x1000000)), uint32_t(chance.Below(0x1000000))};
    ResourceLibrary::Find(LibraryKind::Weaves)->Write(own::weave, write_weaving_draft(draft));
}

void make_selection(Chance& chance)
{
    std::vector<uint32_t> points;
    for (int i = 0; i < 5; ++i)
        for (int j = 0; j < 2; ++j)
            points.push_back(uint32_t(chance.Below(250) << 16));
    add_library_path(own::selection, points);
}

void make_brush(Chance& chance, const BrushName& name)
{
    BrushVariant made = current_variant();
    const std::vector<std::string> categories = list_brush_categories(current_brush().library);
    if (categories.empty()) // the home was removed meanwhile
        std::fprintf(stderr, "!! the brush library in hand is gone\n");
    for (int attempt = 0; attempt < 20 && !categories.empty(); ++attempt) {
        const std::string category = categories[size_t(chance.Below(int(categories.size())))];
        const std::vector<std::string> all = list_brush_variants(current_brush().library, category);
        if (!all.empty() &&
            read_default_variant_definition(
                {current_brush().library, category, all[size_t(chance.Below(int(all.size())))]}, made) &&
            !made.clone_sample && made.identifier.empty() &&
            made.dab_type != DabType::Captured) // which needs a picture beside it
            break;
    }
    std::fprintf(stderr, "  own brush is like %s, method %d, dab %d\n", made.variant_name.c_str(), int(made.pen_type),
                 int(made.dab_type));
    made.radius = 3 + float(chance.Below(200)) / 7;
    made.opacity = 0.3f + float(chance.Below(70)) / 100;
    made.velocity_bias = float(chance.Below(10)) / 10;
    made.variant_name = name.variant;
    std::error_code error;
    std::filesystem::create_directories(category_folder(name.library, name.category, BrushRoot::User), error);
    write_variant_definition(made, variant_file(name, VariantFile::Definition, BrushRoot::User));
    forget_variant_changes(name);
    constexpr int side = 30;
    write_jpeg_file(category_icon_file(name.library, name.category, BrushRoot::User),
                    {side, side, std::vector<uint32_t>(side * side)});
}

} // namespace

void make_own_materials(Chance& chance)
{
    make_paper(chance);
    make_gradient(chance);
    make_pattern(chance);
    make_nozzle(chance);
    make_image(chance);
    make_weave(chance);
    make_selection(chance);
    make_brush(chance, own::brush);
}
