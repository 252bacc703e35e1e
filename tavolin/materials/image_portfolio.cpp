#include "tavolin/materials/image_portfolio.h"

#include "tavolin/materials/library_items.h"
#include "tavolin/materials/material_libraries.h"

bool image_portfolio_has(const std::string& name)
{
    const std::shared_ptr<AttrLibrary> library = portfolio_library();
    return library && library_item_exists(*library, name);
}

bool store_in_image_portfolio(const cruiser& original, const std::string& name)
{
    const std::shared_ptr<AttrLibrary> library = portfolio_library();
    return library && save_library_item(*library, original, name);
}
