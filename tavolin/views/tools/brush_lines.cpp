#include "tavolin/views/tools/brush_lines.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/fixed.h"
#include "platform/toolbox/windows.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/guide_snapping.h"
#include "tavolin/document/inverting_pen.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/undo/undo_changes.h"
#include "tavolin/upcalls/begun_lines.h"
#include "tavolin/upcalls/brush_feedback.h"
#include "tavolin/upcalls/scripted_work.h"
#include "tavolin/views/edit_area.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace Tools
{

namespace
{

// Draws over the window of the current document, if that is where the lines are.
void invert_marks(const BrushLines& lines)
{
    if (const DbryEditArea* const area = get_current_edit_area())
        lines.Draw(*area);
}

bool line_mode = false;
bool follows_outlines = false;

} // namespace

BrushLines& BrushLines::Instance()
{
    static BrushLines lines;
    return lines;
}

void BrushLines::SetAnchor(const DocMouseEvent& event)
{
    Forget();
    m_anchor = m_end = snap_point_to_grid_or_guides(*event.picture, event.WindowPoint());
    m_document = event.picture;
    invert_marks(*this);
}

void BrushLines::Press(const DocMouseEvent& event)
{
    invert_marks(*this);
    m_is_drawn = true;
    m_end = m_anchor;
    invert_marks(*this);
    Follow(event);
}

void BrushLines::Follow(const DocMouseEvent& event)
{
    if (!m_is_drawn || event.picture != m_document)
        return;
    canvas& document = *event.picture;
    TNxPoint end = snap_point_to_grid_or_guides(document, event.WindowPoint());
    if ((event.modifiers & (cmdKey | shiftKey | optionKey)) == shiftKey) {
        const Point anchor = document.PictureFixedToWindowPoint(m_anchor);
        end = document.WindowToPictureFixed(snap_to_eight_directions(anchor, document.PictureFixedToWindowPoint(end)));
        const TNxPoint rounded = document.WindowToPictureFixed(anchor); // it may lie between pixels of the window
        end = {end.x + m_anchor.x - rounded.x, end.y + m_anchor.y - rounded.y};
    }
    invert_marks(*this);
    m_end = end;
    invert_marks(*this);
}

std::optional<BrushLines::Line> BrushLines::Release()
{
    invert_marks(*this);
    m_is_drawn = false;
    const Line line = {std::exchange(m_anchor, m_end), m_end};
    invert_marks(*this);
    return line.from == line.to ? std::nullopt : std::optional(line);
}

class BrushLines::AnchorChange : public UndoChange
{
public:
    explicit AnchorChange(TNxPoint before) : m_document(Instance().m_document), m_other(before) {}

    void Swap(bool, Rect&) override
    {
        BrushLines& lines = Instance();
        if (!m_document || lines.m_document != m_document || lines.m_is_drawn)
            return;
        invert_marks(lines);
        lines.m_anchor = lines.m_end = std::exchange(m_other, lines.m_anchor);
        invert_marks(lines);
    }

private:
    const canvas* const m_document;
    TNxPoint m_other;
};

void BrushLines::GoesWithStep(Line line)
{
    undo_entry_add_change(std::make_unique<AnchorChange>(line.from));
}

void BrushLines::TakeBack()
{
    if (!m_is_drawn)
        return;
    invert_marks(*this);
    m_is_drawn = false;
    invert_marks(*this);
}

void BrushLines::Forget()
{
    if (!m_document)
        return;
    invert_marks(*this);
    m_document = nullptr;
    m_is_drawn = false;
}

void BrushLines::Draw(const DbryEditArea& area) const
{
    if (!m_document || area.GetPicture() != m_document)
        return;
    const InvertingPen pen(*m_document, area.GetToolRect());
    if (m_is_drawn) {
        pen.Line(m_anchor, m_end);
    } else {
        const Point anchor = m_document->PictureFixedToWindowPoint(m_anchor);
        const auto half = int16_t(theme::scaled(3)), arm = int16_t(theme::scaled(6));
        const Rect ring = {int16_t(anchor.v - half), int16_t(anchor.h - half), int16_t(anchor.v + half + 1),
                           int16_t(anchor.h + half + 1)};
        pen.WindowOval(ring);
        pen.WindowLine({anchor.v, int16_t(anchor.h - arm)}, {anchor.v, int16_t(anchor.h + arm)});
        pen.WindowLine({int16_t(anchor.v - arm), anchor.h}, {int16_t(anchor.v + arm), anchor.h});
    }
}

Point snap_to_eight_directions(Point anchor, Point point)
{
    const int dx = point.h - anchor.h, dy = point.v - anchor.v;
    const double steep = std::abs(dy) / std::max(std::abs(double(dx)), 0.001);
    constexpr double tan_of_half_step = 0.41421356; // 22.5 degrees
    if (steep < tan_of_half_step)
        return {anchor.v, point.h};
    if (steep > 1 / tan_of_half_step)
        return {point.v, anchor.h};
    const bool falls = (dx > 0) == (dy > 0);
    const int along = falls ? (dx + dy) / 2 : (dx - dy) / 2;
    return {int16_t(anchor.v + (falls ? along : -along)), int16_t(anchor.h + along)};
}

} // namespace Tools

bool is_brush_line_mode()
{
    return Tools::line_mode;
}

void forget_begun_line(const canvas& document)
{
    if (Tools::BrushLines& lines = Tools::BrushLines::Instance(); lines.IsPending(document))
        lines.Forget();
}

bool brushes_follow_outlines()
{
    return Tools::follows_outlines;
}

void set_brushes_follow_outlines(bool on)
{
    Tools::follows_outlines = on;
    check_followed_outlines();
}

void check_followed_outlines()
{
    bool possible = false;
    if (canvas* const document = Tools::line_mode ? nullptr : current_document())
        for_each_layer_in(*document, [&](const cruiser& item) { possible |= item.type == CruiserType::Shape; });
    Tools::follows_outlines &= possible;
    SetObjectsState(objects::align_to_path, Tools::follows_outlines, false);
    EnableObjects(possible, objects::align_to_path, false);
}

void set_brush_line_mode(bool on)
{
    Tools::BrushLines::Instance().Forget();
    if (std::exchange(Tools::line_mode, on) != on)
        record_stroke_options();
    check_followed_outlines();
    SetObjectsShortValue(objects::freehand, !on, true);
}
