#include "tavolin/shapes/pen_path.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/scripts/number_commands.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/shapes/click_reach.h"
#include "tavolin/shapes/new_shape_script.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/shapes/shape_creation.h"
#include "tavolin/shapes/shape_edit.h"
#include "tavolin/shapes/shape_hits.h"
#include "tavolin/shapes/shape_preferences.h"
#include "tavolin/undo/chosen_layers.h"
#include "tavolin/undo/document_change.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr uint16_t pen_opcode = 189, continue_name = 190;
constexpr ScriptNumberField pen_fields[] = {{"p1x", ScriptNumber::Fixed},
                                            {"p1y", ScriptNumber::Fixed},
                                            {"p2x", ScriptNumber::Fixed},
                                            {"p2y", ScriptNumber::Fixed}};
constexpr NumberScriptCommand pen_record = {"pen_point", pen_opcode, ScriptNeeds::Picture, pen_fields};
constexpr BareScriptCommand back_record = {"delete_back", 192, ScriptNeeds::Picture};

// In the direction of `towards`, as far from the anchor as `before` was.
TNxPoint turned_towards(TNxPoint towards, TNxPoint anchor, TNxPoint before)
{
    const double x = double(towards.x) - anchor.x, y = double(towards.y) - anchor.y, length = std::hypot(x, y);
    if (length == 0)
        return before;
    const double kept = std::hypot(double(before.x) - anchor.x, double(before.y) - anchor.y) / length;
    return moved_point(anchor, {Fixed(std::lround(x * kept)), Fixed(std::lround(y * kept))});
}

// The path that a press goes on with; null: a new one begins. The end that grows is its last point.
shape* path_to_continue(canvas& document, TNxPoint start)
{
    shape* path = nullptr;
    if (const std::optional<PathEnd> end = continuable_end(document)) {
        path = end->path;
        if (end->is_first)
            reverse_shape(*path);
    }
    const std::optional<PointHit> hit = find_point_hit(document, start);
    if (!hit || hit->part != PointPart::Anchor || hit->outline != hit->layer || !hit->layer->IsOpen() ||
        hit->layer == path)
        return path;
    const bool is_last = hit->index + 1 == int(hit->outline->points.size());
    if (hit->index != 0 && !is_last)
        return path;
    if (!is_last)
        reverse_shape(*hit->outline);
    return hit->outline;
}

class PenDrag : public OutlineDrag
{
public:
    PenDrag(canvas& document, TNxPoint start, shape& path, bool is_new, OutlineState before, ChosenLayers left = {})
        : OutlineDrag(document, start, is_new ? pen_opcode : continue_name),
          m_path(path),
          m_is_new(is_new),
          m_left(std::move(left))
    {
        Keep(std::move(before));
        deselect_all_points(document);
        std::vector<ShapePoint>& points = path.points;
        if (points.size() > 1 && point_near_point(document, start, points.front().anchor))
            Close();
        else if (!points.empty() && point_near_point(document, start, points.back().anchor))
            TurnEnd();
        else
            AddPoint();
        Begin();
        m_changed = true;
    }

    void End() override
    {
        if (m_step == Step::Close) {
            record_new_shapes();
            take_path_attributes(m_path);
            shape_set_winding(m_path, true);
        }
        if (m_is_new) {
            take_layer_out(m_path);
            refresh_shape(m_path);
            {
                ShapeEdit edit(m_document, pen_opcode);
                edit.Add(m_path, top_of(m_document));
                end_selection(m_document);
            }
            let_undo_return_to(m_document, m_left);
        } else {
            OutlineDrag::End();
        }
        if (m_is_new) {
            select_layer(&m_document, &m_path);
            Record();
        } else {
            select_layers_by_points(m_document); // the path may lie in a closed group
        }
    }

    void Cancel() override
    {
        OutlineDrag::Cancel();
        if (!m_is_new)
            return;
        take_layer_out(m_path);
        m_path.Release();
        m_left.Choose(m_document);
        tell_document_changed(m_document);
    }

private:
    bool EndsSelection() const override { return true; }

    enum class Step { Add, Turn, Close };

    void Close()
    {
        m_step = Step::Close;
        ShapePoint &first = m_path.points.front(), &last = m_path.points.back();
        first.flags |= point_flag::any_selection;
        last.flags |= point_flag::segment_selected;
        last.c2 = reflected_point(first.c1, first.anchor);
        m_path.flags &= ~shape_flag::open_path;
    }

    // A press on the end makes it a corner, which the next segment leaves in another direction.
    void TurnEnd()
    {
        m_step = Step::Turn;
        ShapePoint& last = m_path.points.back();
        last.flags |= point_flag::any_selection;
        if (m_path.points.size() == 1)
            return;
        last.flags |= point_flag::corner;
        last.c1 = last.anchor;
    }

    void AddPoint()
    {
        if (!m_path.points.empty()) {
            ShapePoint& before = m_path.points.back();
            before.flags |= point_flag::segment_selected;
            before.c2 = m_start;
        }
        m_path.points.push_back({point_flag::any_selection, m_start, m_start, m_start});
    }

    void Change(TNxPoint to) override
    {
        std::vector<ShapePoint>& points = m_path.points;
        ShapePoint &first = points.front(), &last = points.back();
        switch (m_step) {
        case Step::Close:
            if (first.flags & point_flag::corner)
                return;
            last.c2 = reflected_point(to, first.anchor);
            first.c1 = turned_towards(to, first.anchor, first.c1);
            return;
        case Step::Turn:
            if (points.size() > 1)
                last.c1 = to;
            return;
        case Step::Add:
            last.c1 = last.c2 = to;
            if (points.size() > 1)
                points[points.size() - 2].c2 = reflected_point(to, last.anchor);
            return;
        }
    }

    void Record() const override
    {
        tell_click_reach(m_document);
        record_script_numbers(pen_record, {m_start.x, m_start.y, m_last.x, m_last.y});
    }

    shape& m_path;
    const bool m_is_new;
    const ChosenLayers m_left; // before a new path
    Step m_step = Step::Add;
};

bool script_pen_point(const ScriptCall& call)
{
    return run_number_script_command(call, pen_record, script_pen_point, [](ScriptNumbers values) {
        const TNxPoint start = {values[0], values[1]}, end = {values[2], values[3]};
        const std::unique_ptr<OutlineDrag> drag = begin_pen_drag(*current_document(), start);
        if (!drag)
            return;
        if (end != start)
            drag->Move(end);
        drag->End();
    });
}

bool script_delete_back(const ScriptCall& call)
{
    return run_bare_script_command(call, back_record, script_delete_back,
                                   [] { delete_back_point(*current_document()); });
}

const ScriptCommands commands = {script_pen_point, script_delete_back};

} // namespace

std::unique_ptr<OutlineDrag> begin_pen_drag(canvas& document, TNxPoint start)
{
    if (continuable_end(document))
        tell_selected_points(document);
    // As the paths were before any of them was turned round.
    std::vector<OutlineState> before;
    for_each_shape_in(document, [&](shape& layer) {
        if (layer.IsOpen())
            before.emplace_back(layer);
    });
    shape* path = path_to_continue(document, start);
    if (path && path->points.size() >= shape::most_points)
        return nullptr;
    if (path) {
        const auto own = std::ranges::find(before, path, [](const OutlineState& state) { return &state.Layer(); });
        return std::make_unique<PenDrag>(document, start, *path, false, *own);
    }
    record_new_shapes();
    path = new_shape_layer(document);
    open_path(*path);
    take_path_attributes(*path);
    ChosenLayers left = leave_current_layer(document);
    put_layer(*path, top_of(document));
    return std::make_unique<PenDrag>(document, start, *path, true, OutlineState(*path), std::move(left));
}

std::optional<PathEnd> continuable_end(canvas& document)
{
    const std::vector<SelectedPoint> selected = selected_points(document);
    if (selected.size() != 1 || selected.front().outline != selected.front().layer)
        return {}; // older documents may hold open paths inside of others
    const SelectedPoint& only = selected.front();
    if (!only.layer->IsOpen())
        return {};
    const bool is_last = only.index + 1 == int(only.outline->points.size());
    if (!is_last && only.index != 0)
        return {};
    return PathEnd{only.outline, !is_last};
}

bool delete_back_point(canvas& document)
{
    const std::optional<PathEnd> end = continuable_end(document);
    if (!end)
        return false;
    tell_selected_points(document);
    shape& path = *end->path;
    {
        ShapeEdit edit(document, back_record.opcode);
        if (path.points.size() == 1) {
            edit.RemoveWithEmptyGroups(path);
        } else {
            edit.Change(path);
            path.points.erase(end->is_first ? path.points.begin() : path.points.end() - 1);
            (end->is_first ? path.points.front() : path.points.back()).flags |= point_flag::selected;
        }
    }
    select_layers_by_points(document);
    record_script_opcode(back_record.opcode);
    return true;
}
