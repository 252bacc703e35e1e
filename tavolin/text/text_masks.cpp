#include "tavolin/text/text_masks.h"

namespace
{

PlanePoint in_letters(const DrawingTransform& matrix, PlanePoint place)
{
    const double area = matrix.a * matrix.d - matrix.b * matrix.c;
    return {(matrix.d * place.x - matrix.c * place.y) / area, (matrix.a * place.y - matrix.b * place.x) / area};
}

} // namespace

ReshapedTextMask::ReshapedTextMask(const text_cruiser& layer)
    : m_text(*layer.text),
      m_matrix(text_matrix(m_text)),
      m_origin(m_text.curve.Origin()),
      m_curve_angle(m_text.curve.Angle()),
      m_area(layer_rect(layer)),
      m_mask(*m_text.document, {m_text.layer})
{
}

void ReshapedTextMask::Follow()
{
    m_mask.Follow([this](TNxPoint point) { return fixed_point(PlaceNow(in_pixels(point))); });
}

// A curve turns with its letters. It isn't mirrored with them: the mask then fills the same part of the text's frame.
PlanePoint ReshapedTextMask::PlaceNow(PlanePoint before) const
{
    const PlanePoint origin = m_text.curve.Origin();
    if (!m_text.curve.IsCurved())
        return origin + transformed(text_matrix(m_text), in_letters(m_matrix, before - m_origin));
    if (const double turned = m_text.curve.Angle() - m_curve_angle; turned != 0)
        return origin + (before - m_origin).Turned(turned);
    const TextRect now = layer_rect(*m_text.layer);
    const DrawingTransform matrix = text_matrix(m_text);
    const auto moved = [](double place, double from, double to, double now_from, double now_to, bool mirrored) {
        const double part = (place - from) / (to - from);
        return now_from + (mirrored ? 1 - part : part) * (now_to - now_from);
    };
    return {moved(before.x, m_area.left, m_area.right, now.left, now.right, matrix.a * m_matrix.a < 0),
            moved(before.y, m_area.top, m_area.bottom, now.top, now.bottom, matrix.d * m_matrix.d < 0)};
}
