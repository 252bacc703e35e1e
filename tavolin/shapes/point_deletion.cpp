#include "tavolin/shapes/point_deletion.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/scripts/number_commands.h"
#include "tavolin/shapes/pen_path.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/shapes/shape_edit.h"
#include "tavolin/upcalls/current_tool.h"

#include <algorithm>

namespace
{

constexpr ScriptNumberField delete_fields[] = {{"sever", ScriptNumber::Short, 0, 1}};
constexpr NumberScriptCommand delete_record = {"delete_control_points", 197, ScriptNeeds::Picture, delete_fields};

using Points = std::vector<ShapePoint>;

bool is_selected(const ShapePoint& point)
{
    return point.flags & point_flag::selected;
}

// The runs of points that stay, in the order of the path.
std::vector<Points> remaining_pieces(const shape& outline)
{
    const Points& points = outline.points;
    const size_t count = points.size();
    size_t start = 0; // of a closed path: behind a gap
    if (!outline.IsOpen())
        while (start < count && (is_selected(points[start]) || !is_selected(points[(start + count - 1) % count])))
            ++start;
    std::vector<Points> pieces;
    bool in_gap = true;
    for (size_t i = 0; i < count; ++i) {
        const ShapePoint& point = points[(start + i) % count];
        if (!is_selected(point)) {
            if (in_gap)
                pieces.emplace_back();
            pieces.back().push_back(point);
        }
        in_gap = is_selected(point);
    }
    return pieces;
}

// The last point before a gap leads on to the first one behind it, where the path arrives as before.
Points bridged(const shape& outline)
{
    Points kept;
    const int count = int(outline.points.size());
    for (int i = 0; i < count; ++i) {
        const ShapePoint& point = outline.points[size_t(i)];
        if (is_selected(point))
            continue;
        kept.push_back(point);
        int next = following_point(outline, i);
        const ShapePoint* last_removed = nullptr;
        while (next >= 0 && is_selected(outline.points[size_t(next)])) {
            last_removed = &outline.points[size_t(next)];
            next = following_point(outline, next);
        }
        if (last_removed && next >= 0)
            kept.back().c2 = last_removed->c2;
    }
    return kept;
}

class PointRemover
{
public:
    PointRemover(canvas& document, uint16_t undo_name, bool sever) : m_edit(document, undo_name), m_sever(sever) {}

    void RemoveIn(cruiser_group& holder)
    {
        for (cruiser& member : list_members<cruiser>(holder.members)) {
            if (member.type == CruiserType::Shape) {
                if (shape_has_selected_point(static_cast<shape&>(member)))
                    RemoveFrom(static_cast<shape&>(member));
            } else if (is_container(member)) {
                auto& group = static_cast<cruiser_group&>(member);
                const bool was_empty = list_is_empty(&group.members);
                RemoveIn(group);
                if (member.type == CruiserType::Group && !was_empty && list_is_empty(&group.members))
                    m_edit.Remove(group);
            }
        }
    }

private:
    void RemoveFrom(shape& layer)
    {
        if (std::ranges::all_of(layer.points, is_selected)) {
            m_edit.Remove(layer);
            return;
        }
        m_edit.Change(layer);
        for (shape& hole : list_members<shape>(layer.children))
            RemoveFromHole(layer, hole);
        Shorten(layer, layer);
    }

    void RemoveFromHole(shape& layer, shape& hole)
    {
        for (shape& island : list_members<shape>(hole.children))
            RemoveFromHole(layer, island);
        if (std::ranges::all_of(hole.points, is_selected))
            m_edit.Remove(hole);
        else
            Shorten(layer, hole);
    }

    void Shorten(shape& layer, shape& outline)
    {
        if (std::ranges::none_of(outline.points, is_selected))
            return;
        if (!m_sever) {
            outline.points = bridged(outline);
            return;
        }
        std::vector<Points> pieces = remaining_pieces(outline);
        // An open path has no holes, and is none.
        for (shape& hole : list_members<shape>(outline.children))
            m_edit.Remove(hole);
        shape* below = &layer;
        if (&outline != &layer) {
            m_edit.Move(outline, right_above(layer));
            outline.flags &= ~shape_flag::filled;
        }
        for (size_t i = 0; i + 1 < pieces.size(); ++i) {
            shape* const piece = shape_clone(outline);
            open_path(*piece);
            piece->points = std::move(pieces[i]);
            m_edit.Add(*piece, right_above(*below));
            below = piece;
        }
        open_path(outline);
        outline.points = std::move(pieces.back());
    }

    ShapeEdit m_edit;
    const bool m_sever;
};

bool script_delete_control_points(const ScriptCall& call)
{
    return run_number_script_command(call, delete_record, script_delete_control_points, [](ScriptNumbers values) {
        delete_selected_points(*current_document(), values[0] != 0);
    });
}

const ScriptCommands commands = {script_delete_control_points};

} // namespace

void delete_selected_points(canvas& document, bool sever)
{
    if (selected_points(document).empty())
        return;
    tell_selected_points(document);
    PointRemover(document, delete_record.opcode, sever).RemoveIn(document);
    select_layers_by_points(document);
    record_script_numbers(delete_record, {sever});
}

bool delete_points_of_tool(canvas& document)
{
    if (!keys_reach_points(document))
        return false;
    const ToolKind tool = current_tool_kind();
    const bool draws_paths = tool == ToolKind::ShapePen || tool == ToolKind::QuickCurve;
    if (!draws_paths || !delete_back_point(document))
        delete_selected_points(document, true);
    return true;
}

void remove_selected_points(canvas& document, uint16_t undo_name)
{
    PointRemover(document, undo_name, false).RemoveIn(document);
}
