#pragma once

#include "tavolin/shapes/reshaped_masks.h"
#include "tavolin/text/text_object.h"

// The mask of a text that is scaled, turned or slanted: it goes along with the letters. Until it is kept, the end of
// this object gives back what was there.
class ReshapedTextMask
{
public:
    explicit ReshapedTextMask(const text_cruiser& layer);

    void Follow();                 // to where the letters are now
    void Keep() { m_mask.Keep(); } // within the newest undo step

private:
    PlanePoint PlaceNow(PlanePoint before) const;

    const text_block& m_text;
    const DrawingTransform m_matrix; // and the rest as it was
    const PlanePoint m_origin;
    const double m_curve_angle;
    const TextRect m_area;
    ReshapedMasks m_mask;
};
