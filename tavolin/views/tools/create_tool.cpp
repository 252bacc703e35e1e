#include "tavolin/views/tools/brush_tool.h"
#include "tavolin/views/tools/composition_tools.h"
#include "tavolin/views/tools/crop_tool.h"
#include "tavolin/views/tools/navigation_tools.h"
#include "tavolin/views/tools/own_brush_tools.h"
#include "tavolin/views/tools/path_adjuster_tool.h"
#include "tavolin/views/tools/perspective_grid_tool.h"
#include "tavolin/views/tools/picking_tools.h"
#include "tavolin/views/tools/selection_tools.h"
#include "tavolin/views/tools/shape_tools.h"
#include "tavolin/views/tools/text_tool.h"
#include "tavolin/views/tools/transform_tool.h"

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
    {ToolKind::LayerAdjuster, make<CFloaterAdjusterTool>},
    {ToolKind::Transform, make<CTransformTool>},
    {ToolKind::RectangularSelection, make<CSelectionTool>},
    {ToolKind::OvalSelection, make<CSelectionTool>},
    {ToolKind::Lasso, make<CLassoTool>},
    {ToolKind::PolygonSelection, make<CPolygonSelectionTool>},
    {ToolKind::MagicWand, make<CMagicWandTool>},
    {ToolKind::Crop, make<CCropTool>},
    {ToolKind::ShapeRectangle, make<CNewShapeTool>},
    {ToolKind::ShapeOval, make<CNewShapeTool>},
    {ToolKind::PathAdjuster, make<CPathAdjusterTool>},
    {ToolKind::Text, make<CTextTool>},
    {ToolKind::ShapePen, make<CShapePenTool>},
    {ToolKind::QuickCurve, make<CQuickCurveTool>},
    {ToolKind::ShapeSelection, make<CDirectSelectionTool>},
    {ToolKind::ShapePicking, make<CDirectSelectionTool>},
    {ToolKind::Scissors, make<CPointTool>},
    {ToolKind::AddPoint, make<CPointTool>},
    {ToolKind::RemovePoint, make<CPointTool>},
    {ToolKind::ConvertPoint, make<CPointTool>},
    {ToolKind::Dodge, make<CSubstitutedBrushTool>},
    {ToolKind::Burn, make<CSubstitutedBrushTool>},
    {ToolKind::DivineProportion, make<CGoldenTool>},
    {ToolKind::LayoutGrid, make<CProportionalGridTool>},
    {ToolKind::PerspectiveGrid, make<CPerspectiveGridTool>},
    {ToolKind::Cloner, make<CClonerTool>},
    {ToolKind::RubberStamp, make<CRubberStampTool>},
    {ToolKind::Eraser, make<CEraserTool>},
    {ToolKind::Dropper, make<CDropperTool>},
    {ToolKind::PaintBucket, make<CFillTool>},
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
