#include "tavolin/palettes/guide_palettes.h"

#include "tavolin/interface/object_ids.h"
#include "tavolin/palettes/composition_items.h"

#include <algorithm>

namespace
{

constexpr int choice = 26, slider = 36, box = 22;

} // namespace

GuidePalette::GuidePalette(std::initializer_list<Row> wanted)
{
    RestDuringDialogs(); // guides belong to the document
    std::vector<PropertyItem> made = make_composition_items();
    for (const Row& row : wanted) {
        PaletteRow& added = m_rows.emplace_back(PaletteRow{{}, row.height});
        for (const int16_t object : row.objects) {
            const auto found =
                std::ranges::find_if(made, [=](const PropertyItem& one) { return one.item->ObjectId() == object; });
            added.cells.push_back({Add(std::move(found->item))});
            made.erase(found);
        }
    }
}

int GuidePalette::HeightFor(int) const
{
    return height_of_rows(m_rows);
}

void GuidePalette::Layout(int width, int)
{
    place_rows(m_rows, width);
}

DivineProportionPalette::DivineProportionPalette()
    : GuidePalette({{{objects::enable_golden_section_update}, box},
                    {{objects::golden_presets_popup}, choice},
                    {{objects::golden_size, objects::golden_angle}, slider},
                    {{objects::golden_orientation_update, objects::golden_levels}, slider},
                    {{objects::golden_grid_update}, box},
                    {{objects::golden_spiral_update}, box},
                    {{objects::golden_axis_update}, box},
                    {{objects::golden_opacity}, slider}})
{
}

LayoutGridPalette::LayoutGridPalette()
    : GuidePalette({{{objects::enable_layout_grid_update}, box},
                    {{objects::layout_grid_presets_popup}, choice},
                    {{objects::layout_grid_vertical, objects::layout_grid_horizontal}, slider},
                    {{objects::layout_grid_sync_update}, box},
                    {{objects::layout_grid_size_horizontal, objects::layout_grid_size_vertical}, slider},
                    {{objects::layout_grid_size_sync_update}, box},
                    {{objects::layout_grid_angle, objects::layout_grid_opacity}, slider},
                    {{objects::layout_grid_vertical_color_update}, box},
                    {{objects::layout_grid_horizontal_color_update}, box}})
{
}
