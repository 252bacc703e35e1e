#include "tavolin/framework/core/element_table.h"

#include "tavolin/framework/core/item_factory.h"
#include "tavolin/framework/core/layout_loader.h"
#include "tavolin/framework/palettes/drawer.h"
#include "tavolin/framework/widgets/container.h"
#include "tavolin/framework/widgets/group.h"
#include "tavolin/framework/widgets/html_view.h"
#include "tavolin/framework/widgets/option_elements.h"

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

} // namespace

void register_elements()
{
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
