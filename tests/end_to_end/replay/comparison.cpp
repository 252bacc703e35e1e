#include "tests/end_to_end/replay/comparison.h"

#include "platform/toolbox/text.h"
#include "riplib/picture_database.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/brushes/brush_folders.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/brush_values.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/engine/paper_grain.h"
#include "tavolin/fills/paint_bucket.h"
#include "tavolin/materials/current_gradation.h"
#include "tavolin/materials/current_pattern.h"
#include "tavolin/materials/fill_source.h"
#include "tavolin/materials/gradient_library.h"
#include "tavolin/materials/image_portfolio.h"
#include "tavolin/materials/material_libraries.h"
#include "tavolin/materials/nozzle.h"
#include "tavolin/materials/path_library_script.h"
#include "tavolin/materials/resource_library.h"
#include "tavolin/materials/weave_library.h"
#include "tavolin/selection/magic_wand.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/shapes/shape_attributes.h"
#include "tavolin/shapes/shape_preferences.h"
#include "tavolin/undo/undo_stack_entry.h"
#include "tavolin/upcalls/current_tool.h"

#include <algorithm>
#include <ranges>
#include <sstream>
#include <vector>

namespace
{

std::string to_narrow(const std::wstring& text)
{
    return std::string(text.begin(), text.end());
}

} // namespace

std::string picture_of(canvas& document)
{
    std::string pixels;
    pixels.reserve(size_t(document.width) * size_t(document.height) * 4);
    std::vector<uint32_t> row(size_t(document.width));
    reset_impasto_row_cache();
    const Fixed painters_fringe = wet_fringe();
    set_wet_fringe(0x8000); // wet washes show that of the brush in hand
    for (int v = 0; v < document.height; ++v) {
        composite_row(&document, v, 0, document.width, row.data());
        for (uint32_t& pixel : row)
            pixel &= 0xFFFFFF; // the rest is the selection's, also after its end
        pixels.append(reinterpret_cast<const char*>(row.data()), row.size() * 4);
    }
    set_wet_fringe(painters_fringe);
    return pixels;
}

std::string stack_of(canvas& document)
{
    std::ostringstream told;
    const auto tell = [&told](const Rect& r) {
        told << ' ' << r.left << ' ' << r.top << ' ' << r.right << ' ' << r.bottom;
    };
    // The oldest step goes for a new one, also if that is taken back at once: a tool does, scripts don't.
    constexpr size_t lasting_steps = 24;
    const UndoQueue& undo = document.history.undo;
    told << "undo " << std::min(undo.size(), lasting_steps) << " selection " << document.selection_active;
    told << " protects " << document.path_mode << document.path_mode_alt;
    if (document.selection_active) {
        tell(document.mask_bounds);
        if (document.selection_is_rect)
            tell(document.op_rect);
        std::vector<uint32_t> row(size_t(document.width));
        uint64_t sum = 0;
        for (int v = 0; v < document.height; ++v) {
            document.pixels->pb_get(v, 0, document.width, row.data());
            for (const uint32_t pixel : row)
                sum = sum * 31 + (pixel >> 24);
        }
        told << " mask " << sum << (document.selection_is_mask ? " alone" : "") << " paths";
        for (const frisket& path : list_members<frisket>(document.friskets))
            told << ' ' << (path.flags & ~frisket_flag::picked) << ':' << path.points.size() << ':'
                 << path.control_points.size();
    }
    for_each_layer_and_group_in(document, [&](cruiser& object) {
        told << "\nkind " << int(object.type) << ' ' << object.name.GetUTF8() << (object.selected ? "*" : "")
             << (&object == document.current_layer ? " current" : "") << (object.IsHidden() ? " hidden" : "")
             << (object.layer_mask ? " masked" : "");
        if (const auto* const image = dynamic_cast<const layer*>(&object)) {
            int painted = 0;
            std::vector<uint32_t> row(size_t(image->width));
            for (int v = 0; v < image->height; ++v) {
                image->pixels->pb_get(v, 0, image->width, row.data());
                painted += int(std::ranges::count_if(row, [](uint32_t pixel) { return pixel >> 24 != 255; }));
            }
            told << " pixels " << painted << " drawn by " << image->composite_method << ' ' << image->depth_method
                 << ' ' << image->opacity << ' ' << image->masking_on << image->masking_inverted << image->path_mode
                 << image->path_mode_alt;
        }
        tell(painted_bounds(document, object)); // some dialogs narrow those of layers
    });
    for_each_shape_in(document, [&](shape& drawn) {
        told << "\npoints";
        for (const ShapePoint& point : drawn.points)
            for (const TNxPoint place : {point.anchor, point.c1, point.c2})
                told << ' ' << place.x << ',' << place.y;
    });
    told << "\nsteps";
    for (const auto& step : undo | std::views::take(lasting_steps))
        told << ", " << step_name(*step);
    return told.str();
}

std::string step_name(const base_undo_stack_entry& step)
{
    const std::wstring key = std::to_wstring(step.name_id);
    if (!step.display_name.empty())
        return wide_to_utf8(step.display_name);
    const StringTable& texts = StringTable::Instance();
    return texts.Contains(L"ScriptExtName", key) ? wide_to_utf8(texts.Lookup(L"ScriptExtName", key))
                                                 : "!! step without a name " + std::to_string(step.name_id);
}

std::string steps_since(const canvas& document, uint64_t newest)
{
    std::string names;
    for (const auto& step : document.history.undo)
        if (step->serial > newest)
            names = '[' + step_name(*step) + ']' + names;
    return names;
}

std::string painters_state(const std::string& library)
{
    std::ostringstream told;
    const PaperRecord& grain = get_current_paper();
    told << "brush " << current_brush().library << '/' << current_brush().category << '/' << current_brush().variant
         << ' ' << brush_radius() << ' ' << current_variant().opacity << " damping " << current_variant().damping
         << "\ncolours " << current_colors().main.rgb << ' ' << current_colors().additional.rgb << "\npaper "
         << grain.name << ' ' << grain.scale << ' ' << grain.contrast << ' ' << grain.brightness << ' '
         << grain.inverted << "\ngradient " << current_gradation_name() << " weave " << current_weave() << "\npattern "
         << get_current_pattern_name() << ' ' << get_pattern_scale() << ' ' << get_pattern_offset_fraction()
         << " source " << (clone_points().clone_source != nullptr) << ' '
         << (clone_points().clone_source == get_current_pattern()) << "\nnozzle " << get_current_nozzle_name() << ' '
         << get_nozzle_scale() << "\nwand " << wand_options().tolerance << ' ' << wand_options().feather << ' '
         << wand_options().smooth_edges << wand_options().contiguous << " bucket " << bucket_options().tolerance << ' '
         << bucket_options().feather << ' ' << bucket_options().smooth_edges << bucket_options().between_lines
         << " shapes " << look_of_shape(default_shape()).stroke_colour << ' '
         << look_of_shape(default_shape()).fill_colour << ' ' << look_of_shape(default_shape()).stroke_width << ' '
         << look_of_shape(default_shape()).filled << look_of_shape(default_shape()).stroked
         << shape_preferences().fill_closed << shape_preferences().stroke_open << " selects "
         << int(usual_selection_mode()) << int(usual_wand_selection_mode()) << "\nfill " << int(fill_source())
         << " tool " << int(current_tool_kind()) << "\nportfolio " << to_narrow(portfolio_library()->GetPath())
         << " selections " << path_library_name() << " gradients "
         << ResourceLibrary::Find(LibraryKind::Gradients)->Name() << " weaves "
         << ResourceLibrary::Find(LibraryKind::Weaves)->Name() << " categories";
    for (const std::string& category : list_brush_categories(library))
        told << ' ' << read_category_data(library, category);
    return told.str();
}
