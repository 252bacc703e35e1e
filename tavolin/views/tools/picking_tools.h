#pragma once

#include "tavolin/views/tools/tool.h"

namespace Tools
{

// Takes a colour from the picture.
class CDropperTool : public CTool
{
public:
    using CTool::CTool;
    void MouseDown(const DocMouseEvent& event) override;
    void AdjustCursor(const DocMouseEvent& event) override;
};

// Chooses layers and moves them.
class CFloaterAdjusterTool : public CTool
{
public:
    using CTool::CTool;
    void MouseDown(const DocMouseEvent& event) override;
    void AdjustCursor(const DocMouseEvent& event) override;
};

// Fills what is connected and of like colour with the current colour, or all of the selection.
class CFillTool : public CTool
{
public:
    using CTool::CTool;
    void MouseDown(const DocMouseEvent& event) override;
    void AdjustCursor(const DocMouseEvent& event) override;
};

} // namespace Tools
