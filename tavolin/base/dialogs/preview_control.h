#pragma once

#include "platform/toolbox/dialogs.h"

#include <cstdint>

// A picture in a user item of a dialog, pixel for pixel. One that is larger than the item is dragged with the mouse,
// others stand in its middle. Plug-ins have these controls in their own dialogs, too.
class IPreviewCtrl
{
public:
    virtual ~IPreviewCtrl() = default;
    virtual void DisableScrolling() = 0;
    virtual void EnableScrolling() = 0;
    virtual bool IsScrollable() const = 0;
    virtual void Draw() = 0;
    virtual void ReleaseImage() = 0;                            // what was computed to be shown
    virtual bool HandleMouseDown(const EventRecord& press) = 0; // false: it was not for the picture
    virtual void ReleasePicture() = 0;                          // nothing is shown from then on
};

// Subclasses have the pixels.
class CPreviewCtrl : public virtual IPreviewCtrl
{
public:
    CPreviewCtrl(const CPreviewCtrl&) = delete;
    CPreviewCtrl& operator=(const CPreviewCtrl&) = delete;

    void DisableScrolling() override { m_scrolls = false; }
    void EnableScrolling() override { m_scrolls = true; }
    bool IsScrollable() const override { return m_scrolls; }
    void Draw() override;
    void ReleaseImage() override {}
    bool HandleMouseDown(const EventRecord& press) override;
    void ReleasePicture() override { m_height = m_width = 0; }

protected:
    CPreviewCtrl(DialogPtr dialog, int16_t item, int height, int width);

    // Both have the same size; `to` lies in the dialog, which is the current port.
    virtual void DrawImage(const Rect& from, const Rect& to) = 0;

    // Copies rows of 0x..RRGGBB into the current port.
    static void DrawPixels(const uint32_t* pixels, int row_pixels, const Rect& to);

private:
    const DialogPtr m_dialog;
    Rect m_place = {};
    int m_height, m_width;     // of the picture
    int m_top = 0, m_left = 0; // of the part that is shown
    bool m_scrolls = false;
};
