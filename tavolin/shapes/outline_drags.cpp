#include "tavolin/shapes/outline_drags.h"

#include "platform/toolbox/events.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/scripts/number_commands.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/string_commands.h"
#include "tavolin/shapes/click_reach.h"
#include "tavolin/shapes/curve_bending.h"
#include "tavolin/shapes/point_paths.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/shapes/shape_edit.h"
#include "tavolin/shapes/shape_hits.h"
#include "tavolin/undo/chosen_layers.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/drawn_layers.h"
#include "tavolin/upcalls/position_readouts.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr uint16_t wing_opcode = 191, curve_opcode = 193, corner_opcode = 194, move_opcode = 196;

constexpr ScriptNumberField curve_fields[] = {{"fromx", ScriptNumber::Fixed},
                                              {"fromy", ScriptNumber::Fixed},
                                              {"tox", ScriptNumber::Fixed},
                                              {"toy", ScriptNumber::Fixed}};
constexpr ScriptNumberField corner_fields[] = {{"start_x", ScriptNumber::Fixed},
                                               {"start_y", ScriptNumber::Fixed},
                                               {"end_x", ScriptNumber::Fixed},
                                               {"end_y", ScriptNumber::Fixed}};
constexpr NumberScriptCommand curve_record = {"curve_move", curve_opcode, ScriptNeeds::Picture, curve_fields};
constexpr NumberScriptCommand corner_record = {"corner_click", corner_opcode, ScriptNeeds::Picture, corner_fields};

// One control point of an anchor, and the one on its other side. Numbers count the points of the outline.
struct Handle {
    shape* outline;
    int anchor;
    int segment;  // that the control point belongs to
    bool leaving; // it is the first one of its segment

    static Handle Of(const PointHit& hit)
    {
        const bool leaving = hit.part == PointPart::FirstControl;
        return {hit.outline, leaving ? hit.index : following_point(*hit.outline, hit.index), hit.index, leaving};
    }

    ShapePoint& Anchor() const { return outline->points[size_t(anchor)]; }
    bool IsCorner() const { return Anchor().flags & point_flag::corner; }
    TNxPoint& Place() const
    {
        ShapePoint& from = outline->points[size_t(segment)];
        return leaving ? from.c1 : from.c2;
    }
    // Null at the end of an open path; behind its last point, no segment uses the control point.
    TNxPoint* Opposite() const
    {
        if (!leaving)
            return &Anchor().c1;
        const int before = preceding_point(*outline, anchor);
        return before < 0 ? nullptr : &outline->points[size_t(before)].c2;
    }
};

// Shows the control points on both sides of an anchor.
void select_with_segments(shape& outline, int anchor)
{
    outline.points[size_t(anchor)].flags |= point_flag::any_selection;
    if (const int before = preceding_point(outline, anchor); before >= 0)
        outline.points[size_t(before)].flags |= point_flag::segment_selected;
}

// At the same distance as before, straight on from the other one.
TNxPoint straight_on(TNxPoint from, TNxPoint anchor, TNxPoint before)
{
    const double x = double(anchor.x) - from.x, y = double(anchor.y) - from.y, length = std::hypot(x, y);
    if (length == 0)
        return before;
    const double kept = std::hypot(double(before.x) - anchor.x, double(before.y) - anchor.y) / length;
    return moved_point(anchor, {Fixed(std::lround(x * kept)), Fixed(std::lround(y * kept))});
}

void move_handle(const Handle& handle, TNxPoint to, bool keeps_length)
{
    const TNxPoint anchor = handle.Anchor().anchor;
    handle.Place() = to;
    TNxPoint* const opposite = handle.IsCorner() ? nullptr : handle.Opposite();
    if (opposite)
        *opposite = keeps_length ? straight_on(to, anchor, *opposite) : reflected_point(to, anchor);
}

// --- "control_point_wing_change": a control point was moved

struct WingChange {
    TNxPoint delta;
    uint8_t corner = 0, preserve = 0;
    std::string place;
};

int32_t wing_length(const WingChange& change)
{
    return int32_t(change.place.size()) + 22;
}

void record_wing_change(const WingChange& change)
{
    const uint8_t flags[2] = {change.corner, change.preserve};
    record_script_header({wing_opcode, 0, wing_length(change)});
    record_script_long(change.delta.x);
    record_script_long(change.delta.y);
    record_script_bytes(flags, sizeof flags, ScriptValueType::Bytes);
    record_script_long(int32_t(change.place.size()));
    record_script_bytes(change.place.data(), int32_t(change.place.size()), ScriptValueType::Bytes);
}

bool parse_wing(const ScriptCall& call)
{
    constexpr int32_t longest = 100000000;
    WingChange change;
    int16_t corner = 0, preserve = 0;
    int32_t size = 0;
    if (!call.text->ReadFixed("delta_x", change.delta.x) || !call.text->ReadFixed("delta_y", change.delta.y) ||
        !call.text->ReadShort("corner", corner, 0, 1) || !call.text->ReadShort("preserve", preserve, 0, 1) ||
        !call.text->ReadLong("size", size, 0, longest) || !parse_script_pieces(*call.text, size, change.place))
        return false;
    if (change.place.size() % 2)
        change.place += '~';
    const uint8_t flags[2] = {uint8_t(corner), uint8_t(preserve)};
    session_put_header(*call.session, {wing_opcode, 0, wing_length(change)});
    session_put_long(*call.session, change.delta.x);
    session_put_long(*call.session, change.delta.y);
    session_put_bytes(*call.session, flags, sizeof flags, ScriptValueType::Bytes);
    session_put_long(*call.session, int32_t(change.place.size()));
    session_put_bytes(*call.session, change.place.data(), int32_t(change.place.size()), ScriptValueType::Bytes);
    return true;
}

bool read_wing(const ScriptCall& call, WingChange& change)
{
    uint8_t flags[2] = {};
    int32_t size = 0;
    if (!session_get_long(*call.session, change.delta.x) || !session_get_long(*call.session, change.delta.y) ||
        !session_get_bytes(*call.session, flags, sizeof flags, ScriptValueType::Bytes) ||
        !session_get_long(*call.session, size) || size < 0 || size > call.header.length - 22)
        return false;
    change.corner = flags[0];
    change.preserve = flags[1];
    change.place.resize(size_t(size));
    return size == 0 || session_get_bytes(*call.session, change.place.data(), size, ScriptValueType::Bytes);
}

void print_wing(const WingChange& change)
{
    char line[160];
    std::snprintf(
        line, sizeof line, "control_point_wing_change delta_x %8.5f delta_y %8.5f corner %d preserve %d size %d",
        change.delta.x / 65536.0, change.delta.y / 65536.0, change.corner, change.preserve, int(change.place.size()));
    script_print_line(line);
    print_script_pieces(change.place);
}

// --- The drags. Undo leaves selected what they took hold of, as in scripts, which tell that first.

class AnchorDrag : public OutlineDrag
{
public:
    AnchorDrag(canvas& document, TNxPoint start, const PointHit& hit)
        : OutlineDrag(document, start, move_opcode), m_layer(*hit.layer)
    {
        deselect_all_points(document);
        select_with_segments(*hit.outline, hit.index);
        Keep(*hit.layer);
        m_from = hit.outline->points[size_t(hit.index)].anchor;
        Begin();
    }

private:
    void Change(TNxPoint to) override { shape_move_selected_points(m_layer, delta_between(m_from, to)); }
    void Record() const override
    {
        record_full_selection_path(m_document);
        record_point_move(delta_between(m_from, m_last));
    }

    shape& m_layer;
    TNxPoint m_from;
};

class HandleDrag : public OutlineDrag
{
public:
    HandleDrag(canvas& document, TNxPoint start, const PointHit& hit, bool changes_corner, bool keeps_length)
        : OutlineDrag(document, start, wing_opcode),
          m_hit(hit),
          m_handle(Handle::Of(hit)),
          m_changes_corner(changes_corner),
          m_keeps_length(keeps_length)
    {
        deselect_all_points(document);
        select_with_segments(*m_handle.outline, m_handle.anchor);
        Keep(*hit.layer);
        if (changes_corner)
            m_handle.Anchor().flags ^= point_flag::corner;
        m_from = m_handle.Place();
        Begin();
        if (changes_corner)
            Move(m_from); // a click alone counts
    }

    void MoveBy(TNxPoint delta) { Move(moved_point(m_from, delta)); }

private:
    void Change(TNxPoint to) override
    {
        move_handle(m_handle, to, m_keeps_length);
        if (!m_handle.leaving)
            align_end(*m_handle.outline, m_handle.anchor);
    }
    void Record() const override
    {
        if (is_script_recording())
            record_wing_change(
                {delta_between(m_from, m_last), m_changes_corner, m_keeps_length,
                 control_point_path_text(m_document, {m_hit.layer, m_hit.outline, m_hit.index, int(m_hit.part)})});
    }

    const PointHit m_hit;
    const Handle m_handle;
    const bool m_changes_corner, m_keeps_length;
    TNxPoint m_from;
};

class SegmentDrag : public OutlineDrag
{
public:
    SegmentDrag(canvas& document, TNxPoint start, const SegmentHit& hit)
        : OutlineDrag(document, start, curve_opcode), m_hit(hit)
    {
        deselect_all_points(document);
        hit.outline->points[size_t(hit.index)].flags |= point_flag::segment_selected;
        Keep(*hit.layer);
        Begin();
    }

private:
    void Change(TNxPoint to) override
    {
        const TNxPoint delta = delta_between(m_start, to);
        const CurveSegment segment = outline_segment(*m_hit.outline, m_hit.index);
        if (segment.IsStraight()) {
            MoveLine(delta);
            return;
        }
        if (const std::optional<CurveSegment> bent = bend_segment(segment, m_hit.t / 65536.0, delta)) {
            m_last_bent = *bent;
            m_bent_to = to;
        }
        ShapePoint& from = m_hit.outline->points[size_t(m_hit.index)];
        from.c1 = m_last_bent ? m_last_bent->c1 : from.c1;
        from.c2 = m_last_bent ? m_last_bent->c2 : from.c2;
    }

    // With the other control points of both its ends.
    void MoveLine(TNxPoint delta)
    {
        std::vector<ShapePoint>& points = m_hit.outline->points;
        ShapePoint& from = points[size_t(m_hit.index)];
        ShapePoint& to = points[size_t(following_point(*m_hit.outline, m_hit.index))];
        const int before = preceding_point(*m_hit.outline, m_hit.index);
        for (TNxPoint* const place : {&from.anchor, &from.c1, &from.c2, &to.anchor, &to.c1})
            *place = moved_point(*place, delta);
        if (before >= 0)
            points[size_t(before)].c2 = moved_point(points[size_t(before)].c2, delta);
    }

    // Curves cannot follow everywhere.
    void Record() const override
    {
        const TNxPoint to = m_bent_to.value_or(m_last);
        tell_click_reach(m_document);
        record_script_numbers(curve_record, {m_start.x, m_start.y, to.x, to.y});
    }

    const SegmentHit m_hit;
    std::optional<CurveSegment> m_last_bent;
    std::optional<TNxPoint> m_bent_to;
};

class SelectionDrag : public OutlineDrag
{
public:
    SelectionDrag(canvas& document, TNxPoint start) : OutlineDrag(document, start, move_opcode)
    {
        for_each_shape_in(document, [this](shape& layer) {
            if (!shape_has_selected_point(layer))
                return;
            m_moved.push_back(&layer);
            Keep(layer);
        });
        Begin();
    }

private:
    void Change(TNxPoint to) override
    {
        for (shape* const layer : m_moved)
            shape_move_selected_points(*layer, delta_between(m_start, to));
    }
    void Record() const override { record_point_move(delta_between(m_start, m_last)); }

    std::vector<shape*> m_moved;
};

class CornerDrag : public OutlineDrag
{
public:
    CornerDrag(canvas& document, TNxPoint start, const PointHit& hit)
        : OutlineDrag(document, start, corner_opcode), m_hit(hit)
    {
        Keep(*hit.layer);
        deselect_all_points(document);
        const bool is_anchor = hit.part == PointPart::Anchor;
        const int anchor = is_anchor ? hit.index : Handle::Of(hit).anchor;
        select_with_segments(*hit.outline, anchor);
        if (!is_anchor)
            hit.outline->points[size_t(anchor)].flags ^= point_flag::corner;
        Begin();
        Move(start); // a click alone counts
    }

    // Scripts hear of the shape with the drag.
    void Cancel() override
    {
        OutlineDrag::Cancel();
        m_chosen_before.Choose(m_document);
        tell_document_changed(m_document);
    }

private:
    void Change(TNxPoint to) override
    {
        if (m_hit.part == PointPart::Anchor) {
            PullOut(to);
            return;
        }
        const Handle handle = Handle::Of(m_hit);
        move_handle(handle, to, false);
        if (!handle.leaving)
            align_end(*handle.outline, handle.anchor);
    }

    void PullOut(TNxPoint to)
    {
        constexpr int snap_distance = 3; // pixels of the screen
        ShapePoint& point = m_hit.outline->points[size_t(m_hit.index)];
        if (point_near_point(m_document, to, point.anchor, snap_distance))
            to = point.anchor;
        point.c1 = to;
        if (const int before = preceding_point(*m_hit.outline, m_hit.index); before >= 0)
            m_hit.outline->points[size_t(before)].c2 = reflected_point(to, point.anchor);
    }

    void Record() const override
    {
        tell_click_reach(m_document);
        record_script_numbers(corner_record, {m_start.x, m_start.y, m_last.x, m_last.y});
    }

    const PointHit m_hit;
    const ChosenLayers m_chosen_before{m_document};
};

// --- Playback

template <std::unique_ptr<OutlineDrag> (*begin)(canvas&, TNxPoint)>
void play_drag(ScriptNumbers values)
{
    if (const std::unique_ptr<OutlineDrag> drag = begin(*current_document(), {values[0], values[1]})) {
        drag->Move({values[2], values[3]});
        drag->End();
    }
}

void play_wing(const WingChange& change)
{
    canvas& document = *current_document();
    const std::optional<PointPlace> place = find_control_point_by_path(document, change.place);
    const bool is_control =
        place && (place->part == 2 || place->part == 3) && following_point(*place->outline, place->index) >= 0;
    if (!is_control)
        return;
    HandleDrag drag(document, {}, {place->layer, place->outline, place->index, PointPart(place->part)},
                    change.corner != 0, change.preserve != 0);
    drag.MoveBy(change.delta);
    drag.End();
}

bool script_control_point_wing_change(const ScriptCall& call)
{
    WingChange change;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("control_point_wing_change", script_control_point_wing_change);
        register_script_opcode(wing_opcode, script_control_point_wing_change, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        return parse_wing(call);
    case ScriptMode::PrintText:
        if (!read_wing(call, change))
            return false;
        print_wing(change);
        return true;
    case ScriptMode::PlayBack:
        if (!read_wing(call, change))
            return false;
        play_wing(change);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

bool script_curve_move(const ScriptCall& call)
{
    return run_number_script_command(call, curve_record, script_curve_move, play_drag<begin_segment_drag>);
}

bool script_corner_click(const ScriptCall& call)
{
    return run_number_script_command(call, corner_record, script_corner_click, play_drag<begin_corner_drag>);
}

const ScriptCommands commands = {script_control_point_wing_change, script_curve_move, script_corner_click};

} // namespace

void OutlineDrag::Begin()
{
    for (const OutlineState& before : m_before) {
        m_pressed.emplace_back(before.Layer());
        note_layer_changed(&m_document, &before.Layer());
    }
}

void OutlineDrag::Move(TNxPoint to)
{
    m_last = to;
    m_changed = true;
    for (const OutlineState& pressed : m_pressed) {
        note_layer_changed(&m_document, &pressed.Layer());
        pressed.Restore();
    }
    Change(to);
    for (const OutlineState& pressed : m_pressed) {
        refresh_shape(pressed.Layer());
        note_layer_changed(&m_document, &pressed.Layer());
    }
    update_layer_position_readout(true);
}

void OutlineDrag::End()
{
    if (!m_changed)
        return;
    {
        ShapeEdit edit(m_document, m_undo_name);
        for (OutlineState& before : m_before)
            edit.Changed(before.Layer(), std::move(before));
        AddToStep();
        if (EndsSelection())
            end_selection(m_document);
    }
    Record();
}

void OutlineDrag::Cancel()
{
    for (const OutlineState& before : m_before) {
        note_layer_changed(&m_document, &before.Layer());
        before.Restore();
        note_layer_changed(&m_document, &before.Layer());
    }
}

std::unique_ptr<OutlineDrag> begin_point_drag(canvas& document, TNxPoint start, uint32_t modifiers)
{
    const std::optional<PointHit> hit = find_point_hit(document, start);
    if (!hit)
        return nullptr;
    if (hit->part != PointPart::Anchor)
        return std::make_unique<HandleDrag>(document, start, *hit, modifiers & controlKey, !(modifiers & shiftKey));
    if (modifiers & shiftKey || hit->outline->points[size_t(hit->index)].flags & point_flag::selected)
        return nullptr;
    return std::make_unique<AnchorDrag>(document, start, *hit);
}

std::unique_ptr<OutlineDrag> begin_segment_drag(canvas& document, TNxPoint start)
{
    const std::optional<SegmentHit> hit = find_segment_hit(document, start);
    if (!hit || hit->t <= 0 || hit->t >= 0x10000)
        return nullptr;
    return std::make_unique<SegmentDrag>(document, start, *hit);
}

std::unique_ptr<OutlineDrag> begin_selection_drag(canvas& document, TNxPoint start)
{
    return std::make_unique<SelectionDrag>(document, start);
}

std::unique_ptr<OutlineDrag> begin_corner_drag(canvas& document, TNxPoint start)
{
    const std::optional<PointHit> hit = find_point_hit(document, start);
    if (!hit)
        return nullptr;
    auto drag = std::make_unique<CornerDrag>(document, start, *hit);
    select_layers_by_points(document);
    return drag;
}
