#pragma once

#include "tavolin/materials/gradation.h"

#include <optional>

// A gradient while its points are edited. One of them or one of the segments between them may be selected.
class GradientEdit
{
public:
    // Colours without places of their own become points.
    explicit GradientEdit(const Gradation& gradation);

    const Gradation& Result() const { return m_gradation; }
    int PointCount() const { return int(m_gradation.points.size()); }

    std::optional<int> SelectedPoint() const { return m_point; }
    std::optional<int> SelectedSegment() const { return m_segment; }
    void SelectPoint(int index);
    void SelectSegment(int index);
    void SelectNextPoint(); // behind the last the first

    // Selects the new one. False: there is a point at every end already, or there are too many.
    bool AddPoint(Fixed position, std::optional<uint32_t> colour = {}); // else that of the gradient there

    // Of the selected point; the first and the last stay where they are. It passes its neighbours, and segments stay.
    void MovePoint(Fixed position);
    void DeletePoint();
    void SetColour(uint32_t colour);
    void SetSlope(Fixed slope);

    void SetBlend(GradationBlend blend); // of the selected segment

    bool IsLinear() const { return m_gradation.segments.front().linear; }
    void SetLinear(bool linear); // all segments

private:
    bool InnerPointSelected() const { return m_point && *m_point > 0 && *m_point + 1 < PointCount(); }

    Gradation m_gradation;
    std::optional<int> m_point, m_segment;
};
