#include "tavolin/framework/core/layout_loader.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/content/resource_folders.h"
#include "tavolin/base/texts/xml_tree.h"
#include "tavolin/framework/core/item_factory.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <map>

namespace Framework
{
void report_layout_problem(const std::string& problem)
{
    std::fprintf(stderr, "%s\n", problem.c_str());
}

LoadedLayout load_layout(const std::wstring&, Object*)
{
    return {};
}

ExternObject::~ExternObject() = default;
void ExternObject::LoadAttributes(AttributeMap& attributes)
{
    Object::LoadAttributes(attributes);
}
void ExternObject::BindDataSource()
{
    Object::BindDataSource();
}
void ExternObject::SetSource(const std::string&) {}
void ExternObject::LoadContent(bool) {}
void ExternObject::UnloadContent() {}

ExternObject* find_extern_by_id(const std::string&)
{
    return nullptr;
}

} // namespace Framework
