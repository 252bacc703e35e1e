#include "tavolin/transforms/reshaped_guides.h"

#include "bristlon/shared/fixed_math.h"
#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/pixels/quad_mapping.h"
#include "tavolin/document/pixels/quad_resampling.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/reshaped_parts.h"
#include "tavolin/document/selection.h"
#include "tavolin/effects/mosaic/mosaic.h"
#include "tavolin/undo/undo_changes.h"

#include <cmath>
#include <map>
#include <memory>
#include <optional>
#include <utility>

namespace
{

// --- The selection that Reselect would bring back. What leaves the canvas is gone until the step goes back.

class RemovedSelectionChange : public UndoChange
{
public:
    explicit RemovedSelectionChange(canvas& document)
        : m_document(document), m_other(std::move(document.removed_selection))
    {
    }

    void Swap(bool, Rect&) override { m_document.removed_selection.swap(m_other); }

private:
    canvas& m_document;
    std::unique_ptr<saved_selection> m_other;
};

void reshape_removed_selection(canvas& document, const transform_quad& quad)
{
    const saved_selection* const old = document.removed_selection.get();
    if (!old || !database_ref_is_valid(old->mask))
        return;
    const transform_quad pulled = quad_of_rect(quad, old->area);
    const Rect covered = common_rect(quad_bounds(pulled), document.Whole());
    auto made = std::make_unique<saved_selection>();
    const uint32_t unselected = 0xFF000000;
    if (!is_empty_rect(covered) &&
        new_database_ref(made->mask, &document, rect_width(covered), rect_height(covered), unselected)) {
        resample_quad(pulled, {PlaneKind::Document, old->mask, {}, made->mask, {covered.top, covered.left}, unselected},
                      covered);
        made->document = &document;
        made->from_paths = old->from_paths;
        made->is_mask = old->is_mask;
        made->is_rect = old->is_rect && has_upright_sides(quad);
        made->area = made->mask_bounds = covered;
        frisket_list_copy(made->friskets, old->friskets);
        reshape_outlines(made->friskets, quad);
    }
    undo_entry_add_change(std::make_unique<RemovedSelectionChange>(document));
    if (database_ref_is_valid(made->mask))
        document.removed_selection = std::move(made);
}

// --- Guides and notes

// Of a quad with parallel sides; it starts from a rectangle where that one leads to.
transform_quad way_back(const transform_quad& quad, const Rect& from)
{
    const quad_point across = 1.0 / rect_width(quad.start) * (quad.corners[1] - quad.corners[0]);
    const quad_point down = 1.0 / rect_height(quad.start) * (quad.corners[3] - quad.corners[0]);
    const double area = cross(across, down);
    transform_quad back = quad_init_from_rect(from);
    for (quad_point& place : back.corners) {
        const quad_point way = place - quad.corners[0];
        place = {quad.start.left + cross(way, down) / area, quad.start.top + cross(across, way) / area};
    }
    return back;
}

// A note leads from one corner of its area to the other one.
Rect reshaped_area(const Rect& area, const QuadMapping& mapping, Point from_origin = {}, Point to_origin = {})
{
    const auto mapped = [&](int v, int h) {
        const quad_point place = mapping.Map({double(h + from_origin.h), double(v + from_origin.v)});
        return Point{to_short(int(std::floor(place.y + 0.5)) - to_origin.v),
                     to_short(int(std::floor(place.x + 0.5)) - to_origin.h)};
    };
    const Point source = mapped(area.top, area.left), label = mapped(area.bottom, area.right);
    return {source.v, source.h, label.v, label.h};
}

// Painters change both without a step of Undo. What still lies where this one has put it returns to exactly where it
// was, and all else by the same way.
class GuidesAndNotesMoved : public UndoChange
{
public:
    GuidesAndNotesMoved(canvas& document, const transform_quad& quad)
        : m_document(document), m_there(quad), m_back(way_back(quad, document.Whole()))
    {
        Move(m_there);
    }

    void Swap(bool undo, Rect&) override { Move(undo ? m_back : m_there); }

private:
    struct GuidePlace {
        bool upright;
        Fixed position;
        auto operator<=>(const GuidePlace&) const = default;
    };
    struct NotePlaces {
        std::optional<Rect> now; // none: it is new here
        Rect before;
    };

    void Move(const transform_quad& quad)
    {
        MoveGuides(quad);
        const QuadMapping mapping(quad);
        for (annotation& note : list_members<annotation>(m_document.annotations)) {
            NotePlaces& known = m_notes[&note];
            const Rect place = known.now == note.area ? known.before : reshaped_area(note.area, mapping);
            known = {place, std::exchange(note.area, place)};
        }
    }

    // Each keeps its distance from the middle.
    void MoveGuides(const transform_quad& quad)
    {
        const quad_point across = quad.corners[1] - quad.corners[0], down = quad.corners[3] - quad.corners[0];
        const quad_point from = quad_init_from_rect(quad.start).centre,
                         to = middle_of(quad.corners[0], quad.corners[2]);
        const double scale = across.Length() / rect_width(quad.start);
        const bool is_turned = std::abs(across.y) > std::abs(across.x); // upright ones become level
        const auto moved = [&](const GuidePlace& guide) {
            const double distance = guide.position / 65536.0 - (guide.upright ? from.x : from.y);
            const bool upright = guide.upright != is_turned;
            const quad_point side = guide.upright ? across : down;
            const double by = std::copysign(scale, upright ? side.x : side.y) * distance;
            return GuidePlace{upright, nearest_fixed((upright ? to.x : to.y) + by)};
        };
        const auto known = std::exchange(m_guides, {});
        const GuideSettings old = m_document.guides;
        delete_all_guides(m_document);
        for (const bool upright : {true, false})
            for (RulerGuide guide : old.Along(upright)) {
                const GuidePlace before = {upright, guide.position};
                const auto found = known.find(before);
                const GuidePlace place = found == known.end() ? moved(before) : found->second;
                m_guides[place] = before;
                guide.position = place.position;
                insert_guide(m_document.guides.Along(place.upright), guide);
            }
    }

    canvas& m_document;
    const transform_quad m_there, m_back;
    std::map<GuidePlace, GuidePlace> m_guides; // where they lie, and where they lay
    std::map<const annotation*, NotePlaces> m_notes;
};

// --- The view

class ViewKept : public UndoChange
{
public:
    ViewKept(canvas& document, double scale, quad_point by) : m_document(document), m_scale(scale), m_by(by)
    {
        Show(scale, by);
    }

    void Swap(bool undo, Rect&) override { undo ? Show(1 / m_scale, -1 / m_scale * m_by) : Show(m_scale, m_by); }

private:
    void Show(double scale, quad_point by) const
    {
        TNxPoint& centre = m_document.view_state.view_centre;
        const quad_point shown = scale * in_pixels(centre) + by;
        centre = {nearest_fixed(shown.x), nearest_fixed(shown.y)};
        if (m_document.view)
            m_document.view->PictureResized();
    }

    canvas& m_document;
    const double m_scale;
    const quad_point m_by;
};

} // namespace

void reshape_what_lies_on(canvas& document, const transform_quad& quad, double scale)
{
    reshape_removed_selection(document, quad);
    const transform_quad places = scale == 1 ? quad : quad_of_places(scale, {});
    reshape_outlines(document.friskets, places);
    undo_entry_add_change(std::make_unique<GuidesAndNotesMoved>(document, places));
    const auto moved = [mapping = QuadMapping(places)](TNxPoint place) {
        const quad_point to = mapping.Map(in_pixels(place));
        return TNxPoint{nearest_fixed(to.x), nearest_fixed(to.y)};
    };
    reshape_mosaic(document, moved, scale);
}

void keep_view_on_picture(canvas& document, double scale, quad_point by)
{
    undo_entry_add_change(std::make_unique<ViewKept>(document, scale, by));
}

void remember_composition_guides(canvas& document)
{
    undo_entry_remember(document.divine_proportion, [] { update_divine_proportion_controls(false); });
    undo_entry_remember(document.layout_grid, [] { update_layout_grid_controls(false); });
}

void reshape_notes(ListLink& notes, const transform_quad& quad, Point from_origin, Point to_origin)
{
    const QuadMapping mapping(quad);
    for (annotation& note : list_members<annotation>(notes))
        note.area = reshaped_area(note.area, mapping, from_origin, to_origin);
}
