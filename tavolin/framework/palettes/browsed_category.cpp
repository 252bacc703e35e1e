#include "tavolin/framework/palettes/browsed_category.h"

#include "tavolin/base/binding/source_registry.h"
#include "tavolin/brushes/brush_selection.h"

#include <algorithm>

namespace
{

DataBinding::TypedDataSource<int16_t>* category_source()
{
    return DataBinding::find_source<int16_t>("category");
}

void go_to_current_category()
{
    static std::string library, category;
    const BrushName& brush = current_brush();
    if (library == brush.library && category == brush.category)
        return;
    library = brush.library;
    category = brush.category;
    const std::vector<BrushListItem> categories = current_brush_categories();
    const auto found = std::ranges::find(categories, category, &BrushListItem::name);
    if (found != categories.end())
        browse_brush_category(int16_t(found - categories.begin()));
}

} // namespace

std::string browsed_brush_category()
{
    const auto* const source = category_source();
    const std::vector<BrushListItem> categories = current_brush_categories();
    const int index = source ? source->GetValue() : -1;
    return index >= 0 && index < int(categories.size()) ? categories[size_t(index)].name : current_brush().category;
}

void browse_brush_category(int16_t index)
{
    if (auto* const source = category_source())
        source->SetValue(index);
}

void follow_brush_category()
{
    static const int listener = listen_to_brush_selection(go_to_current_category);
    (void)listener;
    go_to_current_category();
}
