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

// Whoever takes up the cloner there clones from the photograph of the painting.
void clone_from_photograph();

// Where nothing is left to clone from, as after Undo, the cloner gives way to the brush.
void put_idle_cloner_away();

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
