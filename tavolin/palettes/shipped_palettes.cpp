#include "tavolin/palettes/shipped_palettes.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/texts/menu_texts.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/brushes/controls_palette.h"
#include "tavolin/brushes/tracker_palette.h"
#include "tavolin/cloning/auto_painting_palette.h"
#include "tavolin/cloning/underpainting_palette.h"
#include "tavolin/colour/colour_set_palette.h"
#include "tavolin/colour/colours_palette.h"
#include "tavolin/colour/mixer_palette.h"
#include "tavolin/io/movies/movie_window.h"
#include "tavolin/materials/gradients_palette.h"
#include "tavolin/materials/papers_palette.h"
#include "tavolin/materials/patterns_palette.h"
#include "tavolin/materials/portfolio_palette.h"
#include "tavolin/materials/selections_palette.h"
#include "tavolin/materials/weaves_palette.h"
#include "tavolin/palettes/brush_selector_bar.h"
#include "tavolin/palettes/channels_palette.h"
#include "tavolin/palettes/guide_palettes.h"
#include "tavolin/palettes/info_palette.h"
#include "tavolin/palettes/layers_palette.h"
#include "tavolin/palettes/property_bar.h"
#include "tavolin/palettes/restoration_palette.h"
#include "tavolin/palettes/scripts_palette.h"
#include "tavolin/palettes/toolbox.h"
#include "tavolin/sketchbook/sketch_pad_palette.h"
#include "tavolin/text/text_palette.h"
#include "tavolin/upcalls/ui_conditions.h"

#include <cstring>

namespace
{

template <class Window>
std::unique_ptr<PaletteContent> make()
{
    return std::make_unique<Window>();
}

struct Row {
    PaletteId id;
    const char* title; // that of a command, or the key of its own text
    const char* stored_name;
    bool shown_at_first;
    int16_t ui_state;
    std::unique_ptr<PaletteContent> (*make)();
    const wchar_t* texts = nullptr; // where the help of its menu is
    PaletteShape shape = PaletteShape::Panel;
};

std::wstring title_of(const Row& row)
{
    return std::strchr(row.title, '|') ? lookup_menu_label(row.title)
                                       : StringTable::Instance().Lookup(L"Palette Titles", utf8_to_w(row.title));
}

constexpr int16_t no_state = PaletteDescription::no_state;
constexpr int16_t restoration_shown = 163, divine_proportion_shown = 166, layout_grid_shown = 167; // for the menu
constexpr Row rows[] = {
    {PaletteId::Toolbox, "MenuWindow|ShowHide_Toolbox", "toolbox-shown", true, kToolboxShown, make<ToolboxPalette>,
     nullptr, PaletteShape::Toolbox},
    {PaletteId::BrushSelector, "MenuWindow|ShowHide_Brush_Selector", "brush-selector-bar-shown", true,
     kBrushSelectorShown, make<BrushSelectorBar>, nullptr, PaletteShape::Bar},
    {PaletteId::PropertyBar, "MenuWindow|ShowHide_Property_Bar", "property-bar-shown", true, kPropertyBarShown,
     make<PropertyBar>, nullptr, PaletteShape::Bar},
    {PaletteId::Colors, "MenuWindow|ShowHide_Colors", "colors-palette-shown", true, kColoursPaletteShown,
     make<ColoursPalette>, L"Colors Palette"},
    {PaletteId::Layers, "MenuWindow|ShowHide_Layers", "layers-palette-shown", true, kLayersPaletteShown,
     make<LayersPalette>, L"Layers Palette"},
    {PaletteId::Papers, "MenuWindow|ShowHide_Papers", "papers-palette-shown", false, kPapersPaletteShown,
     make<PapersPalette>, L"Papers Palette"},
    {PaletteId::Tracker, "MenuWindow|ShowHide_Tracker", "tracker-palette-shown", false, kTrackerPaletteShown,
     make<TrackerPalette>, L"Tracker Palette"},
    {PaletteId::BrushControls, "Brush Controls", "brush-controls-shown", false, no_state, make<BrushControlsPalette>},
    {PaletteId::Info, "MenuWindow|ShowHide_Info", "info-palette-shown", false, kInfoPaletteShown, make<InfoPalette>,
     L"Info Palette"},
    {PaletteId::Weaves, "MenuWindow|ShowHide_Weaves", "weaves-palette-shown", false, kWeavesPaletteShown,
     make<WeavesPalette>, L"Weaves Palette"},
    {PaletteId::Text, "MenuWindow|ShowHide_Text", "text-palette-shown", false, kTextPaletteShown, make<TextPalette>},
    {PaletteId::Selections, "MenuWindow|S_H_Selection_Portfolio", "selections-palette-shown", false,
     kSelectionsPaletteShown, make<SelectionsPalette>, L"Selections Palette"},
    {PaletteId::Channels, "MenuWindow|ShowHide_Channels", "channels-palette-shown", false, kChannelsPaletteShown,
     make<ChannelsPalette>, L"Channels Palette"},
    {PaletteId::Mixer, "MenuWindow|ShowHide_Mixer", "mixer-palette-shown", false, kMixerPaletteShown,
     make<MixerPalette>, L"Mixer Palette"},
    {PaletteId::ColourSet, "MenuWindow|ShowHide_Swatches", "color-set-palette-shown", false, kColourSetPaletteShown,
     make<ColourSetPalette>, L"Color Set Palette"},
    {PaletteId::Gradients, "MenuWindow|ShowHide_Gradients", "gradients-palette-shown", false, kGradientsPaletteShown,
     make<GradientsPalette>, L"Gradients Palette"},
    {PaletteId::Patterns, "MenuWindow|ShowHide_Patterns", "patterns-palette-shown", false, kPatternsPaletteShown,
     make<PatternsPalette>, L"Patterns Palette"},
    {PaletteId::Scripts, "MenuWindow|ShowHide_Scripts", "scripts-palette-shown", false, kScriptsPaletteShown,
     make<ScriptsPalette>, L"Scripts Palette"},
    {PaletteId::Underpainting, "MenuWindow|ShowHide_Underpainting", "underpainting-palette-shown", false,
     kUnderpaintingShown, make<UnderpaintingPalette>},
    {PaletteId::AutoPainting, "MenuWindow|ShowHide_Auto-Painting", "auto-painting-palette-shown", false,
     kAutoPaintingShown, make<AutoPaintingPalette>},
    {PaletteId::Images, "MenuWindow|ShowHide_Image_Portfolio", "images-palette-shown", false, kImagesPaletteShown,
     make<PortfolioPalette>, L"Portfolio Palette"},
    {PaletteId::DivineProportion, "MenuWindow|SHDivProp", "divine-proportion-palette-shown", false,
     divine_proportion_shown, make<DivineProportionPalette>},
    {PaletteId::LayoutGrid, "MenuWindow|SHLayout_Grid", "layout-grid-palette-shown", false, layout_grid_shown,
     make<LayoutGridPalette>},
    {PaletteId::Restoration, "MenuWindow|ShowHide_Restoration", "restoration-palette-shown", false, restoration_shown,
     make<RestorationPalette>},
    {PaletteId::SketchPad, "Sketch Pad", "sketch-pad-shown", false, kSketchPadShown, make<SketchPadPalette>},
    {PaletteId::Movie, "Movie", "", false, no_state, make<MovieWindow>, nullptr,
     PaletteShape::Bar}, // shown with every movie
};

// Layouts that take the places of palettes change some values through the objects of these, which stay hidden.
bool has_values_of_layouts(PaletteId id)
{
    return id == PaletteId::Underpainting || id == PaletteId::AutoPainting;
}

} // namespace

std::vector<PaletteDescription> shipped_palettes()
{
    std::vector<PaletteDescription> palettes;
    const bool layouts_instead = feature_enabled("HideLegacyPalettes");
    for (const Row& row : rows)
        if (!layouts_instead || has_values_of_layouts(row.id))
            palettes.push_back({row.id, title_of(row), layouts_instead ? "" : row.stored_name, row.shown_at_first,
                                row.ui_state, row.shape, row.make,
                                row.texts ? StringTable::Instance().Lookup(row.texts, L"Menu") : std::wstring()});
    return palettes;
}
