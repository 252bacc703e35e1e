#pragma once

#include "platform/toolbox/dialogs.h"

#include <cstdint>

// A picture in a user item of a dialog, pixel for pixel. One that is larger than the item is dragged with the mouse,
// others stand in its middle. Subclasses have the pixels.
class CPreviewCtrl
{
public:
    virtual ~CPreviewCtrl() = default;
    CPreviewCtrl(const CPreviewCtrl&) = delete;
    CPreviewCtrl& operator=(const CPreviewCtrl&) = delete;

    void Draw();
    bool IsScrollable() const;
    bool HandleMouseDown(const EventRecord& press); // false: it was not for the picture

protected:
    CPreviewCtrl(DialogPtr dialog, int16_t item, int height, int width);

    // Both have the same size; `to` lies in the dialog, which is the current port.
    virtual void DrawImage(const Rect& from, const Rect& to) = 0;

    // Copies rows of 0x..RRGGBB into the current port.
    static void DrawPixels(const uint32_t* pixels, int row_pixels, const Rect& to);

private:
    const DialogPtr m_dialog;
    Rect m_place = {};
    const int m_height, m_width; // of the picture
    int m_top = 0, m_left = 0;   // of the part that is shown
};
