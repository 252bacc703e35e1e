#include "tavolin/views/tools/brush_tool.h"
#include "tavolin/views/tools/navigation_tools.h"

namespace Tools
{

namespace
{

template <class Tool>
std::unique_ptr<CTool> make(ToolKind kind)
{
    return std::make_unique<Tool>(kind);
}

struct ToolClass {
    ToolKind kind;
    std::unique_ptr<CTool> (*make)(ToolKind kind);
};
constexpr ToolClass tool_classes[] = {
    {ToolKind::Brush, make<CBrushTool>},
    {ToolKind::Magnifier, make<CMagnifierTool>},
    {ToolKind::Hand, make<CHandTool>},
    {ToolKind::RotatePage, make<CRotateTool>},
};

} // namespace

std::unique_ptr<CTool> CreateTool(ToolKind kind)
{
    for (const ToolClass& row : tool_classes)
        if (row.kind == kind)
            return row.make(kind);
    return nullptr;
}

} // namespace Tools
