#include "tavolin/framework/core/element_table.h"

#include "mvxtheme/theme.h"
#include "tavolin/framework/core/item_factory.h"
#include "tavolin/framework/core/layout_loader.h"
#include "tavolin/framework/palettes/brush_favourites.h"
#include "tavolin/framework/palettes/brush_list.h"
#include "tavolin/framework/palettes/brush_tabs.h"
#include "tavolin/framework/palettes/color_mixer.h"
#include "tavolin/framework/palettes/color_set.h"
#include "tavolin/framework/palettes/color_wheel.h"
#include "tavolin/framework/palettes/curved_slider.h"
#include "tavolin/framework/palettes/custom_window.h"
#include "tavolin/framework/palettes/drawer.h"
#include "tavolin/framework/palettes/standard_palette.h"
#include "tavolin/framework/palettes/temporal_palette.h"
#include "tavolin/framework/services/dialog.h"
#include "tavolin/framework/widgets/badge.h"
#include "tavolin/framework/widgets/check_box.h"
#include "tavolin/framework/widgets/combo_box.h"
#include "tavolin/framework/widgets/container.h"
#include "tavolin/framework/widgets/divider.h"
#include "tavolin/framework/widgets/file_browser.h"
#include "tavolin/framework/widgets/flyout.h"
#include "tavolin/framework/widgets/group.h"
#include "tavolin/framework/widgets/group_box.h"
#include "tavolin/framework/widgets/html_view.h"
#include "tavolin/framework/widgets/image_list.h"
#include "tavolin/framework/widgets/label.h"
#include "tavolin/framework/widgets/list_box.h"
#include "tavolin/framework/widgets/masked_edit.h"
#include "tavolin/framework/widgets/option_elements.h"
#include "tavolin/framework/widgets/palette.h"
#include "tavolin/framework/widgets/popup.h"
#include "tavolin/framework/widgets/preset_control.h"
#include "tavolin/framework/widgets/radio_button.h"
#include "tavolin/framework/widgets/simple_image_list.h"
#include "tavolin/framework/widgets/slider.h"

namespace Framework
{

namespace
{

template <class T>
void add(const char* element)
{
    static ObjectCreator<T> creator;
    RegisterObjectCreator(element, &creator);
}

template <class T>
void add_type(const char* type)
{
    static TypeCreator<T> creator;
    RegisterTypeCreator(type, &creator);
}

// By whether themes are on.
class ButtonCreator : public IObjectCreator
{
public:
    Object* Create(Object* parent) override
    {
        return MvxIsThemeActive() ? new Button(parent) : new Win::W2K::Button(parent);
    }
};

} // namespace

void register_elements()
{
    add<ExternObject>("extern");
    add<PaletteBackground>("palette-background");

    // Windows, and what groups elements
    add<Palette>("palette");
    add<Dialog>("dialog");
    add<Popup>("popup");
    add<Drawer>("drawer");
    add<CustomWindow>("custom");
    add_type<StandardPalette>("StandardPalette");
    add_type<TemporalPalette>("TemporalPalette");
    add<Container>("container");
    add<Group>("group");

    // Controls
    static ButtonCreator buttons;
    RegisterObjectCreator("button", &buttons);
    add<Badge>("badge");
    add<CheckBox>("checkbox");
    add<ComboBox>("combo");
    add<Divider>("divider");
    add<Flyout>("flyout");
    add<GroupBox>("groupbox");
    add<ImageListControl>("imagelist");
    add<Label>("label");
    add<ListBox>("list");
    add<MaskedEdit>("masked-edit");
    add<PresetControl>("preset-control");
    add<RadioButton>("radio");
    add<SimpleImageListControl>("simpleimagelist");
    add<Slider>("slider");

    // Colours and brushes
    add<ColorWheel>("colorwheel");
    add<ColorSet>("colorset");
    add<ColorMixerControl>("colormixer");
    add<Tabs>("tabs");
    add<BrushList>("brushlist");
    add<Brush_MRU>("brush-mru");

    // Others
    add<CurvedSlider>("curved-slider");
    add<HtmlView>("html-view");
    add<FileBrowser>("file-browser");

    // How the program behaves
    add<WindowDebugLines>("window-debug-lines");
    add<ButtonDebugLines>("button-debug-lines");
    add<GhostDebug>("ghost-debug");
    add<ThumbnailDebug>("thumbnail-debug");
    add<DontSaveDirtyDocuments>("dont-save-dirty-documents");
    add<ReopenDocuments>("reopen-documents");
    add<ClipboardWithAlphaTransparency>("clipboard-alpha-transparency");
}

} // namespace Framework
