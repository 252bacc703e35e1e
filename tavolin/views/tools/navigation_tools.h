#pragma once

#include "tavolin/views/tools/tool.h"
#include "tavolin/views/tools/view_drags.h"

namespace Tools
{

// Tools that change only the view of a document.
class CViewTool : public CTool
{
public:
    using CTool::CTool;

    void MouseDown(const DocMouseEvent& event) override;
    void MouseMove(const DocMouseEvent& event) override;
    void MouseUp(const DocMouseEvent& event) override;
    void CancelStroke() override;
    void Deactivate(ToolKind) override { CancelStroke(); }
    void DrawFeedback(DbryEditArea& area) override;

protected:
    // Null: the press means nothing more.
    virtual std::unique_ptr<ViewDrag> BeginDrag(const DocMouseEvent& event) = 0;

private:
    std::unique_ptr<ViewDrag> m_drag;
};

// Also the temporary tool while the space bar is held; Option then turns the view.
class CHandTool : public CViewTool
{
public:
    using CViewTool::CViewTool;
    void AdjustCursor(const DocMouseEvent& event) override;
    void TrackModal(const DocMouseEvent& event) override;

protected:
    std::unique_ptr<ViewDrag> BeginDrag(const DocMouseEvent& event) override;
};

class CMagnifierTool : public CViewTool
{
public:
    using CViewTool::CViewTool;
    void AdjustCursor(const DocMouseEvent& event) override;

protected:
    std::unique_ptr<ViewDrag> BeginDrag(const DocMouseEvent& event) override;

private:
    static bool SelectsLayers(const DocMouseEvent& event);
};

class CRotateTool : public CViewTool
{
public:
    using CViewTool::CViewTool;
    void AdjustCursor(const DocMouseEvent& event) override;

protected:
    std::unique_ptr<ViewDrag> BeginDrag(const DocMouseEvent& event) override;
};

} // namespace Tools
