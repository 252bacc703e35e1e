#include "tavolin/views/tools/text_tool.h"

#include "platform/windows/window.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/guide_snapping.h"
#include "tavolin/text/text_drags.h"
#include "tavolin/text/text_editing.h"
#include "tavolin/text/text_layers.h"
#include "tavolin/text/text_marks.h"
#include "tavolin/text/text_object.h"
#include "tavolin/text/text_settings.h"
#include "tavolin/text/text_typing.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/shape_tool_cursor.h"

#include <algorithm>
#include <cstdlib>

namespace Tools
{

namespace
{

constexpr int16_t pick_cursor = 204;
constexpr uint32_t double_click_ticks = 32;

} // namespace

void CTextTool::MouseDown(const DocMouseEvent& event)
{
    CTool::MouseDown(event);
    if (ShapeClick(event))
        return;
    canvas& document = *event.picture;
    text_cruiser* layer = current_text_layer(&document);
    if (layer && layer->IsHidden())
        layer = nullptr;
    if (!layer && event.modifiers & cmdKey) {
        m_points.MouseDown(event);
        painted = m_points.HasPainted();
        return;
    }
    const bool may_change = layer && !text_is_locked(*layer);
    if ((may_change && drag_text_curve(*layer, event.ToEventRecord(false))) || event.modifiers & cmdKey)
        return;
    const TNxPoint pressed = document.WindowToPictureFixed(event.WindowPoint());
    if (layer && text_contains_point(*layer->text, in_pixels(pressed)))
        BeginSelection(*layer, event);
    else if (!layer || layer->text->message_due == 0 || !tell_missing_letters(*layer)) // which another font will show
        add_text_layer(document, snap_point_to_grid_or_guides(document, event.WindowPoint()));
}

void CTextTool::BeginSelection(text_cruiser& layer, const DocMouseEvent& event)
{
    text_block& text = *layer.text;
    if (!text.takes_keys) {
        const TextRedraw with_caret(text);
        text.takes_keys = true;
        restart_caret_blink(text);
    }
    const TNxPoint place = event.picture->WindowToPictureFixed(event.WindowPoint());
    const size_t hit = letter_at_point(text, in_pixels(place));
    if (event.modifiers & shiftKey) { // the nearer end follows
        const CTextPlacement::Selection before = text.placement.Selected();
        const auto distance = [hit](size_t end) { return std::abs(ptrdiff_t(end) - ptrdiff_t(hit)); };
        const bool moves_start = distance(before.First()) <= distance(before.Last());
        m_first = m_last = moves_start ? before.Last() : before.First();
        m_by_words = false;
    } else {
        const Fixed reach = GetSystemMetrics(SM_CXDOUBLECLK) * event.picture->InverseZoom();
        m_by_words = event.when - m_click_time < double_click_ticks && std::abs(place.x - m_click_place.x) <= reach &&
                     std::abs(place.y - m_click_place.y) <= reach;
        m_click_place = place;
        m_click_time = m_by_words ? 0 : event.when;
        m_first = m_last = hit;
        if (m_by_words) {
            const CTextPlacement::Selection word = text.placement.WordAround(hit);
            m_first = word.start;
            m_last = word.end;
        }
    }
    m_selecting = &layer;
    m_press = {event.WindowPoint()};
    m_pressed_when = event.when;
    painted = true; // the release counts wherever it is
    MouseMove(event);
}

void CTextTool::MouseMove(const DocMouseEvent& event)
{
    m_points.MouseMove(event);
    if (!m_selecting || event.picture != m_selecting->text->document)
        return;
    const CTextPlacement& placement = m_selecting->text->placement;
    const Point now = event.WindowPoint();
    m_press.is_drag |= event.when - m_pressed_when >= double_click_ticks;
    const TNxPoint place = event.picture->WindowToPictureFixed(m_press.Moves(now) ? now : m_press.at);
    const size_t hit = letter_at_point(*m_selecting->text, in_pixels(place));
    const CTextPlacement::Selection under =
        m_by_words ? placement.WordAround(hit) : CTextPlacement::Selection{hit, hit};
    const bool to_the_left = under.start < m_first;
    const size_t stays = to_the_left ? m_last : m_first,
                 moves = to_the_left ? under.start : std::max(m_last, under.end);
    if (placement.Selected() != CTextPlacement::Selection{std::min(stays, moves), std::max(stays, moves)})
        extend_selection_in_text(*m_selecting, stays, moves);
}

void CTextTool::MouseUp(const DocMouseEvent& event)
{
    MouseMove(event);
    m_points.MouseUp(event);
    m_selecting = nullptr;
    painted = false;
    CTool::MouseUp(event);
}

void CTextTool::CancelStroke()
{
    m_points.CancelStroke();
    m_selecting = nullptr;
    painted = false;
}

bool CTextTool::EscapeKey()
{
    return leave_edited_text();
}

void CTextTool::AdjustCursor(const DocMouseEvent& event)
{
    if (event.ToolModifiers() == optionKey)
        set_cursor(pick_cursor, true);
    else
        adjust_shape_tool_cursor(event.ToEventRecord(false));
}

bool CTextTool::Animate(DbryEditArea& area)
{
    text_cruiser* const layer = current_text_layer(area.GetPicture());
    if (!layer || !shows_text_marks(*layer->text))
        return false;
    if (typing_has_paused(*layer))
        tell_missing_letters(*layer);
    if (layer->text->takes_keys)
        blink_caret(*layer->text);
    return true;
}

void CTextTool::PrepareForUse()
{
    if (text_cruiser* const layer = current_text_layer(current_document()))
        layer->text->takes_keys = true; // also if Escape had left it
}

// Its marks come and go with the tool.
void CTextTool::Activate(ToolKind)
{
    if (DbryEditArea* const area = get_current_edit_area())
        area->Invalidate();
}

void CTextTool::Deactivate(ToolKind)
{
    m_selecting = nullptr;
    if (DbryEditArea* const area = get_current_edit_area())
        area->Invalidate();
}

void CTextTool::ResetTool()
{
    reset_text_tool();
}

} // namespace Tools
