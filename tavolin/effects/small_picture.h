#pragma once

#include "nxcore/geometry/plane_point.h"

#include "platform/toolbox/types.h"

#include <cstdint>
#include <functional>
#include <vector>

class EffectTarget;
class Graphics;
struct canvas;

// All that an effect changes, made to fit an item of its dialog, for effects that are to be seen as a whole.
class SmallPicture
{
public:
    enum class Shape { Kept, Stretched }; // over the whole item

    SmallPicture(const EffectTarget& target, const Rect& item, Shape shape = Shape::Kept);

    const Rect& Place() const { return m_place; } // in the dialog

    // Places go from 0 to 1, rightwards and downwards. `source_of` tells where a place takes its colour from; beyond
    // the picture there is white. What is not selected stays as it is.
    void Draw(Graphics& graphics, const std::function<PlanePoint(PlanePoint place)>& source_of = nullptr) const;

private:
    size_t IndexOf(PlanePoint place) const; // from 0 to below 1
    uint32_t ColourAt(PlanePoint place) const;

    canvas& m_document;
    Rect m_place;
    int m_width, m_height;
    std::vector<uint32_t> m_pixels;    // the mean of those that they stand for, as they look on white
    std::vector<uint8_t> m_unselected; // 255: stays
};
