#include "tavolin/views/tools/tool_table.h"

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

#include <algorithm>

namespace Tools
{

namespace
{

template <class Tool>
std::unique_ptr<CTool> make(ToolKind kind)
{
    return std::make_unique<Tool>(kind);
}

using enum ToolKind;
using enum ToolRow::Button;

constexpr ToolRow rows[] = {
    {Brush, make<CBrushTool>, Own, "Brush", 4, true},
    {Eraser, make<CEraserTool>, Own, "Eraser", 22},
    {Dropper, make<CDropperTool>, Own, "Dropper", 5},
    {PaintBucket, make<CFillTool>, Own, "PaintBucket", 8},
    {Cloner, make<CClonerTool>, Own, "Cloner", 21},
    {RubberStamp, make<CRubberStampTool>, OfRowAbove, "RubberStamp", 20},
    {Dodge, make<CSubstitutedBrushTool>, Own, "Dodge", 23},
    {Burn, make<CSubstitutedBrushTool>, OfRowAbove, "Burn", 24},

    {LayerAdjuster, make<CFloaterAdjusterTool>, OwnInNewSection, "LayerAdjuster", 7, false, LayerAdjuster},
    {Transform, make<CTransformTool>, OfRowAbove, "Transform", 27},
    {RectangularSelection, make<CSelectionTool>, Own, "RectangularSelection", 6, true, RectangularSelection, 3},
    {OvalSelection, make<CSelectionTool>, OfRowAbove, "OvalSelection", 6, true, RectangularSelection, 3},
    {Lasso, make<CLassoTool>, OfRowAbove, "Lasso", 6, true, RectangularSelection, 3},
    {PolygonSelection, make<CPolygonSelectionTool>, OfRowAbove, "PolygonSelection", 6, true},
    {PathAdjuster, make<CPathAdjusterTool>, OfRowAbove, "PathAdjuster", 18, false, LayerAdjuster},
    {MagicWand, make<CMagicWandTool>, Own, "MagicWand", 16},
    {Crop, make<CCropTool>, Own, "Crop", 17},

    {ShapePen, make<CShapePenTool>, OwnInNewSection, "Pen", 9, false, ShapePen},
    {QuickCurve, make<CQuickCurveTool>, OfRowAbove, "QuickCurve", 9, false, ShapePen},
    {ShapeRectangle, make<CNewShapeTool>, Own, "RectangularShape", 9, false, ShapeRectangle},
    {ShapeOval, make<CNewShapeTool>, OfRowAbove, "OvalShape", 9, false, ShapeRectangle},
    {ShapeSelection, make<CDirectSelectionTool>, Own, "ShapeSelection", 14, false, ShapeSelection, 5},
    {Scissors, make<CPointTool>, OfRowAbove, "Scissors", 14, false, ShapeSelection, 5},
    {AddPoint, make<CPointTool>, OfRowAbove, "AddPoint", 14, false, ShapeSelection, 5},
    {RemovePoint, make<CPointTool>, OfRowAbove, "RemovePoint", 14, false, ShapeSelection, 5},
    {ConvertPoint, make<CPointTool>, OfRowAbove, "ConvertPoint", 14, false, ShapeSelection, 5},
    {ShapePicking, make<CDirectSelectionTool>, Hidden, "ShapeSelection", 14, false, ShapeSelection, 5},
    {Text, make<CTextTool>, Own, "Text", 12},

    {DivineProportion, make<CGoldenTool>, OwnInNewSection, "DivineProportion", 25, false, None, 3},
    {LayoutGrid, make<CProportionalGridTool>, OfRowAbove, "LayoutGrid", 26, false, None, 3},
    {PerspectiveGrid, make<CPerspectiveGridTool>, OfRowAbove, "PerspectiveGrid", 19, false, Hand, 3},
    {Magnifier, make<CMagnifierTool>, Own, "Magnifier", 1, true},
    {Hand, make<CHandTool>, Own, "Hand", 2, true, Hand},
    {RotatePage, make<CRotateTool>, OfRowAbove, "RotatePage", 3, false, Hand},
};

} // namespace

std::span<const ToolRow> tool_rows()
{
    return rows;
}

const ToolRow* find_tool_row(ToolKind kind)
{
    const auto* const found = std::ranges::find(rows, kind, &ToolRow::kind);
    return found == std::end(rows) ? nullptr : found;
}

std::unique_ptr<CTool> CreateTool(ToolKind kind)
{
    const ToolRow* const row = find_tool_row(kind);
    return row ? row->make(kind) : nullptr;
}

} // namespace Tools
