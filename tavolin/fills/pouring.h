#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/materials/fill_source.h"

#include <cstdint>
#include <vector>

class FillTarget;
struct canvas;

enum class FilledPart { Everything, Selected, NotSelected };

// Paint over a rectangle of a document, or over what is selected of it.
class Pouring
{
public:
    // Opacity 0 to 1.
    Pouring(canvas& document, const FillTarget& target, const Rect& area, FilledPart part, double opacity);

    const Rect& Area() const { return m_area; } // as much of it as the target has; perhaps nothing

    // False: there is nothing to pour. Gradients turn around the point, else around the middle of the area.
    bool Prepare(FillSource source, const std::optional<Point>& centre = {});

    // Changes pixels that were read from the target at a place of it; they may lie anywhere, also in a preview.
    void Cover(int row, int column, int count, uint32_t* pixels);

    // All of them, as an undo step of that name.
    void CoverAll(FillTarget& target, int16_t name_id);

private:
    void ReadWeights(int row, int column, int count); // places of the document
    void TellExtent();

    canvas& m_document;
    const FillTarget& m_target;
    const Rect m_place, m_area;
    const FilledPart m_part;
    const int m_opacity; // of 65536
    std::optional<FillPaint> m_paint;
    std::vector<uint32_t> m_colours, m_selection;
    std::vector<uint8_t> m_weights; // of each pixel: 0 to 255
};
