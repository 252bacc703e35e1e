#include "tavolin/framework/core/element_table.h"

#include "tavolin/framework/core/item_factory.h"
#include "tavolin/framework/core/layout_loader.h"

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
}

} // namespace Framework
