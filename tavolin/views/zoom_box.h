#pragma once

#include "tavolin/views/document_buttons.h"

// The zoom in the corner of a document window: a slider with the percentage behind it, which can also be typed.
class DbryDocScaleSlider : public DbryDocCustomControl
{
public:
    explicit DbryDocScaleSlider(const TNxRect& rect) : DbryDocCustomControl(rect) { SetHelpId(9); }

    void Paint(Graphics& graphics, const RECT& place) override;
    void Press(POINT point) override;
    void Drag(POINT point) override;
    void Release(POINT) override { m_dragging = false; }

    // Takes the typed percentage over, or forgets it.
    void EndTyping(bool apply);

private:
    Fixed ZoomAt(int x) const;
    void BeginTyping();

    HWND m_field = nullptr;
    bool m_dragging = false;
};
