#pragma once

#include "tavolin/colour/document_colours.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/pixels/resampling.h"

#include <span>

struct canvas;

// Printers, and programs that read EPS files, know nothing of a document's profile: they take all colours as sRGB.
class PrintedColours
{
public:
    explicit PrintedColours(canvas& document);

    void Translate(std::span<uint32_t> pixels) const; // 0xTTRRGGBB

private:
    CMTransform m_transform; // none where the document has the same colours, or isn't managed
};

// How a document looks in print, from the top down, scaled to a size. `white_where_clear`: clear pixels become white,
// whatever colour they hide. False: `write` has stopped it, or there was no memory.
struct CompositedLook {
    bool white_where_clear = false;
    RowOptions rows = {};
};
bool resample_document(canvas& document, int height, int width, const CompositedLook& look, const RowWriter& write);
