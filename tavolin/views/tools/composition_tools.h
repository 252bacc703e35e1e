#pragma once

#include "tavolin/base/toolbox/press.h"
#include "tavolin/views/tools/tool.h"

namespace Tools
{

// Drags a composition guide over its picture, while it is shown.
class CGuideTool : public CTool
{
public:
    using CTool::CTool;

    void MouseDown(const DocMouseEvent& event) override;
    void MouseMove(const DocMouseEvent& event) override;
    void MouseUp(const DocMouseEvent& event) override;
    void AdjustCursor(const DocMouseEvent& event) override;

protected:
    virtual bool IsShown(const canvas& document) const = 0;
    virtual void Move(canvas& document, double across, double down) const = 0;

private:
    TNxPoint m_last; // of the pointer, in pixels of the picture
    Press m_press;
};

class CGoldenTool : public CGuideTool
{
public:
    using CGuideTool::CGuideTool;
    void ResetTool() override;

protected:
    bool IsShown(const canvas& document) const override;
    void Move(canvas& document, double across, double down) const override;
};

class CProportionalGridTool : public CGuideTool
{
public:
    using CGuideTool::CGuideTool;
    void ResetTool() override;

protected:
    bool IsShown(const canvas& document) const override;
    void Move(canvas& document, double across, double down) const override;
};

} // namespace Tools
