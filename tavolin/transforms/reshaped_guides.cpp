#include "tavolin/transforms/reshaped_guides.h"

#include "bristlon/shared/fixed_math.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/pixels/quad_mapping.h"
#include "tavolin/document/rects.h"
#include "tavolin/undo/undo_changes.h"

#include <cmath>
#include <vector>

namespace
{

// Each guide keeps its distance from the middle, so that it also finds back after any angle.
class GuideReshaping : public UndoChange
{
public:
    GuideReshaping(canvas& document, const transform_quad& quad, const Rect& area) : m_guides(document.guides)
    {
        const auto& [top_left, top_right, bottom_right, bottom_left] = quad.corners;
        const quad_point across = top_right - top_left, down = bottom_left - top_left;
        m_is_turned = std::abs(across.y) > std::abs(across.x);
        m_upright_side = (m_is_turned ? across.y : across.x) < 0 ? -1 : 1;
        m_level_side = (m_is_turned ? down.x : down.y) < 0 ? -1 : 1;
        m_before = {(quad.start.left + quad.start.right) / 2.0, (quad.start.top + quad.start.bottom) / 2.0};
        m_after = 0.5 * (top_left + bottom_right) - quad_point{double(area.left), double(area.top)};
        Move(false);
    }

    void Swap(bool undo, Rect&) override { Move(undo); }

private:
    void Move(bool back)
    {
        const quad_point from = back ? m_after : m_before, to = back ? m_before : m_after;
        const GuideSettings old = m_guides;
        m_guides.vertical.clear();
        m_guides.horizontal.clear();
        for (const bool upright : {true, false})
            for (RulerGuide guide : old.Along(upright)) {
                const bool becomes_upright = upright != m_is_turned;
                const int side = (back ? becomes_upright : upright) ? m_upright_side : m_level_side;
                const double distance = guide.position / 65536.0 - (upright ? from.x : from.y);
                guide.position = nearest_fixed((becomes_upright ? to.x : to.y) + side * distance);
                insert_guide(m_guides.Along(becomes_upright), guide);
            }
    }

    GuideSettings& m_guides;
    bool m_is_turned; // upright guides become level ones
    int m_upright_side, m_level_side;
    quad_point m_before, m_after;
};

// Painters remove notes without a step of Undo: those that are left go back by their order.
class NotesMoved : public UndoChange
{
public:
    explicit NotesMoved(canvas& document) : m_document(document)
    {
        for (const annotation& note : list_members<annotation>(document.annotations))
            m_areas.push_back(note.area);
    }

    void Swap(bool, Rect&) override
    {
        for (size_t i = 0; annotation & note : list_members<annotation>(m_document.annotations))
            if (i < m_areas.size())
                std::swap(note.area, m_areas[i++]);
    }

private:
    canvas& m_document;
    std::vector<Rect> m_areas;
};

// A note leads from one corner of its area to the other one.
Rect reshaped_area(const Rect& area, const QuadMapping& mapping, Point from_origin, Point to_origin)
{
    const auto mapped = [&](int v, int h) {
        const quad_point place = mapping.Map({double(h + from_origin.h), double(v + from_origin.v)});
        return Point{to_short(int(std::lround(place.y)) - to_origin.v),
                     to_short(int(std::lround(place.x)) - to_origin.h)};
    };
    const Point source = mapped(area.top, area.left), label = mapped(area.bottom, area.right);
    return {source.v, source.h, label.v, label.h};
}

} // namespace

void reshape_guides(canvas& document, const transform_quad& quad, const Rect& area)
{
    undo_entry_add_change(std::make_unique<GuideReshaping>(document, quad, area));
    undo_entry_add_change(std::make_unique<NotesMoved>(document));
    const QuadMapping mapping(quad);
    for (annotation& note : list_members<annotation>(document.annotations))
        note.area = reshaped_area(note.area, mapping, {}, {area.top, area.left});
}

void remember_composition_guides(canvas& document)
{
    undo_entry_remember(document.divine_proportion, [] { update_divine_proportion_controls(false); });
    undo_entry_remember(document.layout_grid, [] { update_layout_grid_controls(false); });
}

void reshape_notes(const layer& source, const transform_quad& quad, layer& copy)
{
    const QuadMapping mapping(quad);
    auto copied = list_members<annotation>(copy.annotations).begin();
    for (const annotation& note : list_members<annotation>(source.annotations)) {
        (*copied).area =
            reshaped_area(note.area, mapping, {source.origin_v, source.origin_h}, {copy.origin_v, copy.origin_h});
        ++copied;
    }
}
