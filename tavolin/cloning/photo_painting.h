#pragma once

#include "tavolin/cloning/auto_painting_settings.h"
#include "tavolin/materials/paper_instead.h"

#include <cstdint>

struct canvas;

// Editions with the feature "AutoPaintingPresets" paint from photographs: one that the painter opens becomes the source
// image of an empty painting, and there it is prepared as a style says.

bool paints_from_photographs();

// Asks for a photograph when the current document is empty, or none is open. False: there is none to paint from.
bool find_photograph();

// The document as it is painted automatically, until the end of a block: an empty painting on white paper, which has
// the texture that the style wants.
class PaintingFromPhotograph
{
public:
    PaintingFromPhotograph(canvas& document, const PicturePreparation& wanted);
    ~PaintingFromPhotograph(); // the painter goes on with the cloner
    PaintingFromPhotograph(const PaintingFromPhotograph&) = delete;
    PaintingFromPhotograph& operator=(const PaintingFromPhotograph&) = delete;

private:
    canvas& m_document;
    const uint32_t m_paper_color;
    const PaperInstead m_paper;
};
