#pragma once

#include "platform/drawing/graphics.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/views/tools/tool.h"

#include <vector>

namespace Tools
{

// Shift adds to the selection, Option takes away, Command moves layers; a press inside the selection drags the selected
// pixels.
class CSelectingTool : public CTool
{
public:
    using CTool::CTool;
    void AdjustCursor(const DocMouseEvent& event) override;

protected:
    bool TakeOtherPress(const DocMouseEvent& event); // one that selects nothing
};

// Selects what is connected and of like colour.
class CMagicWandTool : public CSelectingTool
{
public:
    using CSelectingTool::CSelectingTool;
    void MouseDown(const DocMouseEvent& event) override;
};

// Draw an outline, in pixels of the document, and select what lies inside.
class COutlineTool : public CSelectingTool
{
public:
    using CSelectingTool::CSelectingTool;

    void MouseDown(const DocMouseEvent& event) override;
    void MouseMove(const DocMouseEvent& event) override;
    void MouseUp(const DocMouseEvent& event) override;
    void AdjustCursor(const DocMouseEvent& event) override;
    void Deactivate(ToolKind next) override;
    void DocumentSwitched() override;
    bool EnterKey() override;
    bool EscapeKey() override;
    void DrawFeedback(DbryEditArea& area) override;

protected:
    struct Place {
        float x, y;
    };

    bool IsDrawing() const { return m_area != nullptr; }
    virtual void Begin(Place place) = 0;
    virtual void Drag(Place place, uint32_t modifiers) = 0;
    virtual bool EndsWithRelease() const { return true; }
    virtual bool EndsWithPress(Place, uint32_t /*when*/) { return false; }
    virtual Path Outline() const = 0;
    virtual std::vector<Place> Drawn() const = 0; // as lines that show it meanwhile

private:
    void InvertOutline() const;
    void Finish(bool select);

    DbryEditArea* m_area = nullptr; // while an outline is being drawn
    SelectionMode m_mode = SelectionMode::Replace;
};

// Rectangle and oval; Shift during the drag keeps both sides equal.
class CSelectionTool : public COutlineTool
{
public:
    using COutlineTool::COutlineTool;

protected:
    void Begin(Place place) override;
    void Drag(Place place, uint32_t modifiers) override;
    Path Outline() const override;
    std::vector<Place> Drawn() const override;

private:
    FRect Box() const;

    Place m_first = {};
    Place m_last = {};
};

class CLassoTool : public COutlineTool
{
public:
    using COutlineTool::COutlineTool;

protected:
    void Begin(Place place) override;
    void Drag(Place place, uint32_t modifiers) override;
    Path Outline() const override;
    std::vector<Place> Drawn() const override { return m_points; }

    std::vector<Place> m_points;
};

// A click for every corner; one on the first corner, or a double click, closes it.
class CPolygonSelectionTool : public CLassoTool
{
public:
    using CLassoTool::CLassoTool;

protected:
    void Begin(Place place) override;
    void Drag(Place place, uint32_t modifiers) override;
    bool EndsWithRelease() const override { return false; }
    bool EndsWithPress(Place place, uint32_t when) override;

private:
    uint32_t m_last_press = 0;
};

} // namespace Tools
