#pragma once

#include "tavolin/base/toolbox/press.h"
#include "tavolin/views/tools/tool.h"

namespace Tools
{

// Drags the vanishing point, the near corner and the lines through them, while the perspective grid is shown.
class CPerspectiveGridTool : public CTool
{
public:
    using CTool::CTool;

    void MouseDown(const DocMouseEvent& event) override;
    void MouseMove(const DocMouseEvent& event) override;
    void MouseUp(const DocMouseEvent& event) override;
    void CancelStroke() override;
    void AdjustCursor(const DocMouseEvent& event) override;
    void PrepareForUse() override;

private:
    enum class Part { None, Corner, VanishingPoint, BaseLine, WallLine, Horizon };
    static Part PartAt(const DocMouseEvent& event);

    Part m_dragged = Part::None;
    Press m_press;        // maybe some pixels beside the part
    Point m_pointer = {}; // where it was last
};

} // namespace Tools
