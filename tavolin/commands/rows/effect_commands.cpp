#include "tavolin/cloning/auto_clone.h"
#include "tavolin/commands/rows/rows.h"
#include "tavolin/effects/esoterica/apply_marbling.h"
#include "tavolin/effects/esoterica/auto_veldrin.h"
#include "tavolin/effects/esoterica/blobs.h"
#include "tavolin/effects/esoterica/custom_tile.h"
#include "tavolin/effects/esoterica/grid_paper.h"
#include "tavolin/effects/esoterica/growth.h"
#include "tavolin/effects/esoterica/maze_command.h"
#include "tavolin/effects/esoterica/place_elements.h"
#include "tavolin/effects/esoterica/pop_art_fill.h"
#include "tavolin/effects/focus/camera_motion_blur.h"
#include "tavolin/effects/focus/depth_of_field.h"
#include "tavolin/effects/focus/glass_distortion.h"
#include "tavolin/effects/focus/motion_blur.h"
#include "tavolin/effects/focus/soften_sharpen.h"
#include "tavolin/effects/focus/super_soften.h"
#include "tavolin/effects/focus/zoom_blur.h"
#include "tavolin/effects/surface/apply_lighting.h"
#include "tavolin/effects/surface/apply_screen.h"
#include "tavolin/effects/surface/colour_overlay.h"
#include "tavolin/effects/surface/distress.h"
#include "tavolin/effects/surface/dye_concentration.h"
#include "tavolin/effects/surface/express_texture.h"
#include "tavolin/effects/surface/image_warp.h"
#include "tavolin/effects/surface/quick_warp.h"
#include "tavolin/effects/surface/sketch.h"
#include "tavolin/effects/surface/spot_colour.h"
#include "tavolin/effects/surface/surface_texture.h"
#include "tavolin/effects/surface/woodcut.h"
#include "tavolin/effects/tonal/adjust_colours.h"
#include "tavolin/effects/tonal/adjust_selected_colours.h"
#include "tavolin/effects/tonal/brightness_contrast.h"
#include "tavolin/effects/tonal/correct_colours.h"
#include "tavolin/effects/tonal/equalize.h"
#include "tavolin/effects/tonal/match_palette.h"
#include "tavolin/effects/tonal/negative.h"
#include "tavolin/effects/tonal/posterize.h"
#include "tavolin/effects/tonal/posterize_to_colour_set.h"
#include "tavolin/effects/tonal/printable_colours.h"
#include "tavolin/effects/tonal/video_colours.h"
#include "tavolin/fills/fill_selection.h"
#include "tavolin/upcalls/last_effects.h"

namespace
{

constexpr CommandLook colour_effect = when(kCanPaint, !kSeveralLayers, unless(kChannelIsTarget), unless(kGroupSelected),
                                           unless(kLayerMaskIsTarget), !kTransformTool);
constexpr CommandLook pixel_effect =
    when(kCanPaint, !kSeveralLayers, unless(kGroupSelected), unless(kLayerMaskIsTarget), !kTransformTool);

constexpr CommandTableRow rows[] = {
    {"MenuEffects|2nd_Last_Effect", 2, run<repeat_second_last_effect>, always.adjusted(adjust_second_last_effect)},
    {"MenuEffects|Fill", 134, effect<fill_selection_command>,
     when(kCanPaint, !kSeveralLayers, unless(kGroupSelected), !kTransformTool)},
    {"MenuEffects|Last_Effect", 177, run<repeat_last_effect>, always.adjusted(adjust_last_effect)},

    {"MenuTonalControl|Adj_Sel_Colors", 13, effect<adjust_selected_colors_command>, colour_effect},
    {"MenuTonalControl|Adjust_Colors", 10, effect<adjust_colors_command>, colour_effect},
    {"MenuTonalControl|BrightnessContrast", 32, effect<brightness_contrast_command>, pixel_effect},
    {"MenuTonalControl|Correct_Colors", 84, effect<correct_colors_command>, pixel_effect},
    {"MenuTonalControl|Equalize", 126, effect<equalize_command>, pixel_effect},
    {"MenuTonalControl|Match_Palette", 197, effect<match_palette_command>, colour_effect},
    {"MenuTonalControl|Negative", 213, effect<run_negative>, pixel_effect},
    {"MenuTonalControl|Posterize", 259, effect<posterize_command>, pixel_effect},
    {"MenuTonalControl|Posterize_Color_Set", 260, run<posterize_using_color_set>, colour_effect},
    {"MenuTonalControl|Printable_Colors", 262, effect<enforce_printables_command>, colour_effect},
    {"MenuTonalControl|Video_Legal_Colors", 612, effect<video_legal_colors_command>, colour_effect},

    {"MenuSurfaceControl|Apply_Lighting", 18, effect<apply_lighting_command>, colour_effect},
    {"MenuSurfaceControl|Apply_Screen", 20, effect<apply_screen_command>, colour_effect},
    {"MenuSurfaceControl|Apply_Surface_Tex", 22, effect<surface_texture_command>, colour_effect},
    {"MenuSurfaceControl|Color_Overlay", 68, effect<color_overlay_command>, colour_effect},
    {"MenuSurfaceControl|Distress", 108, effect<distress_command>, colour_effect},
    {"MenuSurfaceControl|Dye_Concentration", 122, effect<dye_concentration_command>, colour_effect},
    {"MenuSurfaceControl|Express_Texture", 130, effect<express_texture_command>, pixel_effect},
    {"MenuSurfaceControl|Image_Warp", 159, effect<image_warp_command>, colour_effect},
    {"MenuSurfaceControl|Quick_Warp", 264, effect<quick_warp_command>, colour_effect},
    {"MenuSurfaceControl|Serigraphy", 510, effect<spot_color_command>, colour_effect},
    {"MenuSurfaceControl|Sketch", 643, effect<sketch_command>, colour_effect},
    {"MenuSurfaceControl|Woodcut", 619, effect<woodcut_command>, colour_effect},

    {"MenuFocus|Camera_Motion_Blur", 39, effect<camera_motion_blur_command>, pixel_effect},
    {"MenuFocus|Depth_Of_Field", 102, effect<depth_of_field_command>, pixel_effect},
    {"MenuFocus|Glass_Distortion", 147, effect<glass_distortion_command>, pixel_effect},
    {"MenuFocus|Motion_Blur", 203, effect<motion_blur_command>, pixel_effect},
    {"MenuFocus|Sharpen", 499, effect<sharpen_command>, pixel_effect},
    {"MenuFocus|Soften", 509, effect<soften_command>, pixel_effect},
    {"MenuFocus|Super_Soften", 515, effect<super_soften_command>, colour_effect},
    {"MenuFocus|Zoom_Blur", 620, effect<zoom_blur_command>, pixel_effect},

    {"MenuEsoterica|Apply_Marbling", 19, effect<apply_marbling_command>, colour_effect},
    {"MenuEsoterica|Auto_Clone", 23, effect<auto_clone, std::nullopt>,
     when(kCanPaint, !kSeveralLayers, unless(kChannelIsTarget), unless(kGroupSelected), kBrushClones, !kDynamicBrush,
          !kTransformTool)},
    {"MenuEsoterica|Auto_Veldrin", 27, effect<auto_veldrin_command>,
     when(kCanPaint, unless(kChannelIsTarget), !kHasCurrentLayer, kBrushClones, !kDynamicBrush, !kTransformTool)},
    {"MenuEsoterica|Blobs", 30, effect<blobs_command>, colour_effect},
    {"MenuEsoterica|Custom_Tile", 87, effect<custom_tile_command>,
     when(kCanPaint, !kSeveralLayers, unless(kChannelIsTarget), unless(kGroupSelected), !kTransformTool)},
    {"MenuEsoterica|Grid_Paper", 150, effect<grid_paper_command>, colour_effect},
    {"MenuEsoterica|Growth", 153, effect<growth_command>, colour_effect},
    {"MenuEsoterica|Highpass", 158, effect<high_pass_command>, pixel_effect},
    {"MenuEsoterica|Maze", 198, effect<maze_command>,
     when(kCanPaint, !kSeveralLayers, unless(kSelectionIsIrregular), unless(kChannelIsTarget), unless(kGroupSelected),
          !kTransformTool)},
    {"MenuEsoterica|Place_Elements", 250, effect<place_elements_command>,
     when(kCanPaint, !kSeveralLayers, unless(kChannelIsTarget), unless(kGroupSelected), !kDynamicBrush,
          !kTransformTool)},
    {"MenuEsoterica|Pop_Art_Fill", 258, effect<pop_art_fill_command>,
     when(kCanPaint, !kSeveralLayers, unless(kChannelIsTarget), unless(kGroupSelected), !kTransformTool)},
};

} // namespace

CommandRows effect_commands()
{
    return rows;
}
