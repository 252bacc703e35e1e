#pragma once

#include "tavolin/document/guide_snapping.h"
#include "tavolin/views/rect_handles.h"
#include "tavolin/views/tools/tool.h"

// What the property bar sets for every new crop rectangle.
struct CropRatio {
    bool locked = false;
    double width = 1, height = 1;

    double Aspect() const { return height != 0 ? width / height : 1; }
};
CropRatio& crop_ratio();

// Cuts the document down to its rectangle.
void crop_to_rect(canvas& document);
void clear_crop_rect(canvas& document);
void keep_crop_rect_inside(canvas& document); // of a document that has another size now, before it is drawn

namespace Tools
{

// Draws a rectangle on the document, which stays until it is used; a click inside it or Enter crops the document.
class CCropTool : public CTool
{
public:
    using CTool::CTool;

    void MouseDown(const DocMouseEvent& event) override;
    void MouseMove(const DocMouseEvent& event) override;
    void MouseUp(const DocMouseEvent& event) override;
    void AdjustCursor(const DocMouseEvent& event) override;
    void CancelStroke() override;
    bool EnterKey() override;  // crops
    bool EscapeKey() override; // takes the rectangle away
    bool DeleteKey() override; // also while it is being drawn

    void PrepareForUse() override;
    void BeginInDocument(canvas& document) override;
    void Activate(ToolKind previous) override;
    void Deactivate(ToolKind next) override;
    void DrawFeedback(DbryEditArea& area) override;
    bool Animate(DbryEditArea& area) override;

private:
    void BeginDrag(const DocMouseEvent& event, RectPart part);
    void Drag(const DocMouseEvent& event);
    Rect Dragged(canvas& document, AreaCorner moved, bool square) const;

    canvas* m_dragged = nullptr; // while its rectangle is being drawn
    AreaCorner m_anchor = {};    // that stays
    int m_locked_width = 0;      // of a rectangle whose upper or lower edge is dragged
    int m_locked_height = 0;
    bool m_moved = false; // a click draws nothing
};

} // namespace Tools
