#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <vector>

struct canvas;

// What a document asks of the view that shows it. Rectangles are in window coordinates.
struct DocumentView {
    virtual ~DocumentView() = default;

    virtual canvas* GetPicture() const = 0;

    // Asks for a later redraw, of everything or of a part.
    virtual bool Invalidate() = 0;
    virtual void InvalidateWindowRect(const Rect& area) = 0;

    // Copies finished pixels to the window at once; rows are as wide as the rectangle.
    virtual void ShowPixels(const Rect& area, const uint32_t* pixels) = 0;

    // Reduced views of large pictures first show some of the pixels only, where mixing the layers of all would keep a
    // hand waiting that moves a slider or a layer. Views in windows draw such parts of the picture once more when
    // nothing changes any longer; others show everything at once.
    virtual bool RefinesAtRest() const { return false; }
    virtual void RefineAtRest(const std::vector<Rect>& /*parts*/) {}

    // Guides, and the marks of the current tool.
    virtual void DrawMarks() = 0;
    virtual void UpdateTitle() = 0;

    // The document has another size: fits its zoom and scroll range.
    virtual void PictureResized() = 0;

    Point layer_drag_offset = {}; // shows the selected layers that far from their place
};

// What surrounds the pictures in their views, 0x00RRGGBB.
uint32_t& view_background_color();
