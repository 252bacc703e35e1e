#pragma once

#include "tavolin/effects/effect_dialog.h"
#include "tavolin/upcalls/dialog_overlay.h"
#include "tavolin/upcalls/view_beside_dialog.h"

struct canvas;

// A dialog beside a document, in which the painter works meanwhile. The space bar moves the view there, or with the
// command key zooms it.
class PictureDialog : public EffectDialog
{
protected:
    PictureDialog(int16_t dialog, canvas& document);

    virtual void Press(Point press) = 0;      // in the document's window; follows the pen by itself
    virtual void DrawOverPicture() const = 0; // in the port of the window

    canvas& m_document;

private:
    void SecondaryMouseOver(const EventRecord& event, Point place) override;

    const DialogOverlay m_overlay;
};
