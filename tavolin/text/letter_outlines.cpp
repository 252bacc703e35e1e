#include "tavolin/text/letter_outlines.h"

#include "nxcore/fonts/font.h"

#include <map>
#include <memory>

namespace
{

// Fonts let y grow upwards.
class OutlineTracer
{
public:
    explicit OutlineTracer(const TNxFont& font) : m_scale(units_per_em / font.GetSize()) {}

    LetterOutline Trace(const TNxFont& font, uint32_t number)
    {
        TNxCharacterMetrics metrics;
        m_outline.is_missing =
            !font.BuildGlyphWith({MoveTo, LineTo, QuadraticTo, CubicTo, Close}, number, metrics, this);
        for (const LetterContour& contour : m_outline.contours) {
            m_outline.bounds.Add(contour.start);
            for (const OutlinePiece& piece : contour.pieces)
                for (const PlanePoint point : {piece.c1, piece.c2, piece.end})
                    m_outline.bounds.Add(point);
        }
        return std::move(m_outline);
    }

private:
    PlanePoint Placed(const TOutlinePoint& point) const { return {point.x * m_scale, -point.y * m_scale}; }
    void Add(PlanePoint c1, PlanePoint c2, PlanePoint end)
    {
        m_current.pieces.push_back({c1, c2, end});
        m_last = end;
    }

    static OutlineTracer& Self(void* user) { return *static_cast<OutlineTracer*>(user); }
    static int32_t MoveTo(const TOutlinePoint& point, bool, void* user)
    {
        OutlineTracer& self = Self(user);
        self.m_last = self.Placed(point);
        self.m_current = {self.m_last, {}};
        return 0;
    }
    static int32_t LineTo(const TOutlinePoint& point, void* user)
    {
        OutlineTracer& self = Self(user);
        const PlanePoint from = self.m_last, to = self.Placed(point);
        self.Add(from * (2.0 / 3) + to * (1.0 / 3), from * (1.0 / 3) + to * (2.0 / 3), to);
        return 0;
    }
    static int32_t QuadraticTo(const TOutlinePoint& control, const TOutlinePoint& point, void* user)
    {
        OutlineTracer& self = Self(user);
        const PlanePoint middle = self.Placed(control) * (2.0 / 3), end = self.Placed(point);
        self.Add(middle + self.m_last * (1.0 / 3), middle + end * (1.0 / 3), end);
        return 0;
    }
    static int32_t CubicTo(const TOutlinePoint& c1, const TOutlinePoint& c2, const TOutlinePoint& point, void* user)
    {
        OutlineTracer& self = Self(user);
        self.Add(self.Placed(c1), self.Placed(c2), self.Placed(point));
        return 0;
    }
    static int32_t Close(void* user)
    {
        OutlineTracer& self = Self(user);
        if (!self.m_current.pieces.empty())
            self.m_outline.contours.push_back(std::move(self.m_current));
        self.m_current = {};
        return 0;
    }

    const double m_scale;
    LetterOutline m_outline;
    LetterContour m_current;
    PlanePoint m_last;
};

} // namespace

const LetterOutline& outline_of_glyph(const TNxFont& font, uint32_t number)
{
    static std::map<std::pair<const TNxFont*, uint32_t>, std::unique_ptr<LetterOutline>> traced;
    std::unique_ptr<LetterOutline>& known = traced[{&font, number}];
    if (!known)
        known = std::make_unique<LetterOutline>(OutlineTracer(font).Trace(font, number));
    return *known;
}
