#pragma once

#include "tavolin/base/toolbox/press.h"
#include "tavolin/views/tools/shape_tools.h"

#include <cstddef>

struct text_cruiser;

namespace Tools
{

// Types text layers. A click puts the caret, or starts a new text; dragging selects. With Command it takes points of
// shapes, while no text is current.
class CTextTool : public CTool
{
public:
    using CTool::CTool;
    void MouseDown(const DocMouseEvent& event) override;
    void MouseMove(const DocMouseEvent& event) override;
    void MouseUp(const DocMouseEvent& event) override;
    void CancelStroke() override;
    void DrawFeedback(DbryEditArea& area) override { m_points.DrawFeedback(area); }
    bool EscapeKey() override;
    void AdjustCursor(const DocMouseEvent& event) override;
    bool Animate(DbryEditArea& area) override;
    void PrepareForUse() override;
    void Activate(ToolKind previous) override;
    void Deactivate(ToolKind next) override;
    void ResetTool() override;

private:
    void BeginSelection(text_cruiser& layer, const DocMouseEvent& event);

    CDirectSelectionTool m_points{ToolKind::Text};
    text_cruiser* m_selecting = nullptr; // while the button is down
    size_t m_first = 0, m_last = 0;      // what was hit: a place, or a word
    bool m_by_words = false;
    Press m_press; // a drag also when it lasts longer than a click
    uint32_t m_pressed_when = 0;
    TNxPoint m_click_place; // of the last click; 16.16
    uint32_t m_click_time = 0;
};

} // namespace Tools
