#include "tavolin/framework/core/element_table.h"

#include "mvxtheme/theme.h"
#include "tavolin/framework/core/item_factory.h"
#include "tavolin/framework/core/layout_loader.h"
#include "tavolin/framework/palettes/drawer.h"
#include "tavolin/framework/widgets/badge.h"
#include "tavolin/framework/widgets/check_box.h"
#include "tavolin/framework/widgets/combo_box.h"
#include "tavolin/framework/widgets/container.h"
#include "tavolin/framework/widgets/divider.h"
#include "tavolin/framework/widgets/flyout.h"
#include "tavolin/framework/widgets/group.h"
#include "tavolin/framework/widgets/group_box.h"
#include "tavolin/framework/widgets/html_view.h"
#include "tavolin/framework/widgets/image_list.h"
#include "tavolin/framework/widgets/label.h"
#include "tavolin/framework/widgets/list_box.h"
#include "tavolin/framework/widgets/masked_edit.h"
#include "tavolin/framework/widgets/option_elements.h"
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
    add<RadioButton>("radio");
    add<SimpleImageListControl>("simpleimagelist");
    add<Slider>("slider");
    add<ExternObject>("extern");
    add<PaletteBackground>("palette-background");
    add<Container>("container");
    add<Group>("group");
    add<HtmlView>("html-view");
    add<Drawer>("drawer");

    add<WindowDebugLines>("window-debug-lines");
    add<ButtonDebugLines>("button-debug-lines");
    add<GhostDebug>("ghost-debug");
    add<ThumbnailDebug>("thumbnail-debug");
    add<DontSaveDirtyDocuments>("dont-save-dirty-documents");
    add<ReopenDocuments>("reopen-documents");
    add<ClipboardWithAlphaTransparency>("clipboard-alpha-transparency");
}

} // namespace Framework
