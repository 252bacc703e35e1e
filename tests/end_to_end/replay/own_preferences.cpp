#include "tests/end_to_end/replay/own_preferences.h"

#include "tavolin/app/preferences/general_preferences.h"
#include "tavolin/base/binding/preference_values.h"
#include "tavolin/brushes/brush_tracking.h"
#include "tavolin/colour/profile_catalogue.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/canvas_grid.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/selection_edges.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/fills/paint_bucket.h"
#include "tavolin/layers/layer_options.h"
#include "tavolin/selection/magic_wand.h"
#include "tavolin/shapes/shape_attributes.h"
#include "tavolin/shapes/shape_preferences.h"
#include "tavolin/text/text_settings.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/view_rotation.h"
#include "tavolin/views/view_zoom.h"

#include <algorithm>
#include <iterator>

namespace
{

std::wstring any_name(Chance& chance, const ProfileCatalogue& profiles)
{
    return profiles.empty() ? std::wstring() : std::next(profiles.begin(), chance.Below(int(profiles.size())))->second;
}

void choose_colour_management(Chance& chance)
{
    using DataBinding::write_preference;
    write_preference("Dialog-CMSettings-DefaultRGB-Selected", any_name(chance, profile_catalogues().rgb));
    write_preference("Dialog-CMSettings-DefaultCMYK-Selected", any_name(chance, profile_catalogues().cmyk));
    write_preference("Dialog-CMSettings-Intent", int16_t(chance.Below(4)));
    write_preference("Dialog-CMSettings-RGBPolicy", int16_t(chance.Below(2)));
}

void choose_hand(Chance& chance)
{
    BrushTrackingSettings hand = brush_tracking_get();
    hand.velocity_scale = 0x4000 + chance.Below(0x10000);
    hand.velocity_power = 0x4000 + chance.Below(0x18000);
    hand.pressure_power = 0x4000 + chance.Below(0x18000);
    brush_tracking_apply(hand);
}

void choose_tools(Chance& chance)
{
    set_bucket_options({.tolerance = chance.Below(200),
                        .feather = chance.Below(20),
                        .smooth_edges = chance.Below(2) == 1,
                        .between_lines = chance.Below(2) == 1,
                        .line_threshold = chance.Below(0x10000),
                        .kept_colour = 0xFFFFFF});
    WandOptions wand = wand_options();
    wand.tolerance = chance.Below(200);
    set_wand_options(wand);
    set_selection_edges_smooth(chance.Below(2) == 1);
    set_auto_select_layer(chance.Below(2) == 1);

    ShapePreferences shapes = shape_preferences();
    for (bool ShapePreferences::*const choice :
         {&ShapePreferences::fill_open, &ShapePreferences::stroke_open, &ShapePreferences::fill_closed,
          &ShapePreferences::stroke_closed, &ShapePreferences::pick_hidden})
        shapes.*choice = chance.Below(2) == 1;
    set_shape_preferences(shapes);
    ShapeLook look = look_of_shape(default_shape());
    look.stroked = chance.Below(2) == 1;
    look.stroke_width = chance.Below(20 << 16);
    look.fill_opacity = uint16_t(chance.Below(0x10000));
    give_look(default_shape(), look, ~only(ShapeAttribute::Name));

    LetterStyle letters = style_of_new_texts();
    letters.tracking = float(chance.Below(100)) / 50;
    set_style_of_new_texts(letters.font, letters);
}

} // namespace

void choose_own_preferences(Chance& chance, canvas& document)
{
    GeneralPreferences general = general_preferences();
    general.quick_clone = uint8_t(chance.Below(16));
    general.size_increment = int16_t(1 + chance.Below(20));
    apply_general_preferences(general);
    choose_colour_management(chance);
    choose_hand(chance);
    choose_tools(chance);
    default_document_unit() = int16_t(1 + chance.Below(5));
    if (snaps_to_grid() != (chance.Below(2) == 1))
        toggle_snap_to_grid();
    if (DbryEditArea* const area = get_current_edit_area(); area && document.view) {
        set_view_scale(0x4000 + chance.Below(0x40000), *area);
        set_view_rotation(*area, chance.Below(3) == 0 ? chance.Below(60) / 10.0 : 0);
    }
}
