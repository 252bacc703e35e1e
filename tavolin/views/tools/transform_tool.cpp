#include "tavolin/views/tools/transform_tool.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/port_graphics.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/window.h"
#include "tavolin/base/dialogs/mouse_waits.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/press.h"
#include "tavolin/document/compositing/view_rendering.h"
#include "tavolin/document/hidden_layers.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/layers/layer_dropping.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/layers/plugin_layers.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/tools/tool_holder.h"
#include "tavolin/views/tools/transform_marks.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace Tools
{

namespace
{

constexpr uint32_t modifier_keys = cmdKey | shiftKey | optionKey;

enum TransformCursor : int16_t {
    kSizeRising = 116, // along the diagonal
    kSizeFalling = 117,
    kSizeAcross = 118,
    kSizeDown = 119,
    kSkewAcross = 122,
    kSkewDown = 123,
    kDistort = 143,
    kTurn = 217,
    kCentre = 226,
    kMove = 400,
};

// Set while a command takes up the tool for a copy.
bool copies = false;

class Busy
{
public:
    explicit Busy(bool& busy) : m_busy(busy), m_before(busy) { busy = true; }
    ~Busy() { m_busy = m_before; }
    Busy(const Busy&) = delete;

private:
    bool& m_busy;
    const bool m_before;
};

// The painter may refuse that a layer becomes plain pixels; groups and locked layers stay what they are.
bool prepare_target(canvas& document, bool converts)
{
    cruiser* const current = document.current_layer;
    if (current) {
        if (layer_is_locked(*current) || current->type == CruiserType::Group ||
            (!converts && !is_plain_image(*current)) || !confirm_commit_dynamic_layer(current))
            return false;
    }
    picture& target = document.current_layer ? static_cast<picture&>(*document.current_layer) : document;
    if (has_wet_paint(target))
        dry_wet_paint(document, target);
    // What floats on a layer becomes part of it.
    while (&target != &document && !list_is_empty(&target.members))
        if (!drop_layer(&document, static_cast<cruiser*>(target.members.prev), false))
            return false;
    return true;
}

int handle_reach()
{
    return theme::scaled(4);
}

bool is_at(quad_point handle, Point point)
{
    return std::abs(handle.x - point.h) <= handle_reach() && std::abs(handle.y - point.v) <= handle_reach();
}

} // namespace

CTransformTool* current_transform_tool()
{
    return dynamic_cast<CTransformTool*>(&current_tool());
}

// --- From taking it up to letting it go

void CTransformTool::Begin(bool converts)
{
    Begin(converts, !is_script_playing());
}

void CTransformTool::Begin(bool converts, bool of_tile)
{
    const Busy busy(m_busy);
    End();
    DbryEditArea* const area = get_current_edit_area();
    if (area)
        area->RefreshLayerMarks(); // those of the last tool go
    m_refused = nullptr;
    if (!area)
        return;
    if (!prepare_target(*area->GetPicture(), converts)) {
        m_refused = area->GetPicture()->current_layer;
        return;
    }
    canvas& document = *area->GetPicture();
    const bool keeps_source = copies || (current_modifiers() & modifier_keys) == optionKey;
    m_transform = std::make_unique<FreeTransform>(document, keeps_source, of_tile);
    if (is_empty_rect(m_transform->Area())) {
        m_transform = nullptr;
        return;
    }
    m_area = area;
    m_quad = m_untouched = quad_init_from_rect(m_transform->Area());
    show_within_memory([this] { Redraw(MarkedArea()); });
}

bool CTransformTool::TellObstacle() const
{
    canvas* const document = current_document();
    if (!document || m_transform)
        return false;
    const cruiser* const current = document->current_layer;
    if (current && (refuse_group(*current) || refuse_locked_layer(current)))
        return true;
    if (current && !is_plain_image(*current))
        return false;
    message_box_by_key("Nothing To Transform");
    return true;
}

// Without a trace.
void CTransformTool::End()
{
    if (!m_area)
        return;
    PutBack();
    const Rect marked = MarkedArea();
    m_transform = nullptr;
    show_within_memory([&] { Redraw(marked); });
    m_area = nullptr;
    set_ui_state(kReferencePointMoved, 0);
}

void CTransformTool::Activate(ToolKind)
{
    SetObjectsShortValue(objects::transform_mode, int16_t(m_mode), true);
    Begin(!is_script_playing()); // the painter may have refused: what became pixels stands in the script
    if (!m_transform)
        return;
    canvas& document = *m_area->GetPicture();
    remind_of_hidden_layer(document.current_layer ? *document.current_layer : document);
}

void CTransformTool::Deactivate(ToolKind)
{
    const Busy busy(m_busy);
    End();
}

// Looking around is no reason to give up.
bool CTransformTool::KeepsStateFor(ToolKind kind) const
{
    return m_transform && m_changed && changes_only_the_view(kind);
}

void CTransformTool::DocumentSwitched()
{
    const Busy busy(m_busy);
    End();
}

bool CTransformTool::MustCommitBefore(int command) const
{
    // Modes, palettes, the screen mode, and zooming
    constexpr int harmless[] = {107, 141, 279, 295, 572, 580, 621, 622, 623, 840, 841,
                                842, 843, 844, 847, 848, 849, 850, 851, 854, 855};
    return !m_busy && std::ranges::find(harmless, command) == std::end(harmless);
}

bool CTransformTool::Commit()
{
    enum Answer { kYes = 1, kNo = 2 };
    if (!m_transform || !m_changed)
        return true;
    const Busy busy(m_busy);
    const int answer = message_box_by_key("Commit Transformation Box", MessageBoxType::YesNoCancel);
    if (answer == kYes)
        return Apply();
    if (answer != kNo)
        return false;
    PutBack();
    return true;
}

// A command is about to run, and the document will be another one after it.
void CTransformTool::Suspend()
{
    if (m_busy || !m_area)
        return;
    DocumentSwitched();
    new_tool(ToolKind::LayerAdjuster);
}

void CTransformTool::Resume()
{
    const canvas* const document = current_document();
    const bool is_refused = m_refused && document && document->current_layer == m_refused;
    if (!m_busy && !(is_refused && !is_plain_image(*m_refused)))
        Begin(!is_script_playing());
}

// False: no memory, and the painter can go on.
bool CTransformTool::Apply()
{
    const Busy busy(m_busy);
    const transform_quad applied = m_quad;
    const auto change = [&] { return m_transform->Apply(applied); };
    const auto record = [&] { record_transform(applied, *m_transform); };
    if (!reshape_in_pattern(*m_area->GetPicture(), FreeTransform::undo_name, change, record)) {
        show_alert_message(message_out_of_memory);
        ShowQuad(applied);
        return false;
    }
    const Rect marked = MarkedArea();
    m_transform = nullptr;
    SetChanged(false);
    Redraw(marked);
    m_area->Invalidate();
    return true;
}

void CTransformTool::PutBack()
{
    if (!m_transform)
        return;
    const Rect before = MarkedArea(), changed = m_transform->Hide();
    m_quad = m_untouched;
    SetChanged(false);
    show_within_memory([&] {
        Redraw(united_rects(united_rects(before, MarkedArea()), m_area->GetPicture()->PictureToWindowRect(changed)));
    });
}

void CTransformTool::CommitTransform()
{
    if (m_transform && (!m_changed || Apply()))
        new_tool(ToolKind::LayerAdjuster);
}

void CTransformTool::CancelTransform()
{
    if (m_changed)
        PutBack();
}

bool CTransformTool::EnterKey()
{
    CommitTransform();
    return true;
}

bool CTransformTool::EscapeKey()
{
    CancelTransform();
    return true;
}

void CTransformTool::SetChanged(bool changed)
{
    if (changed == m_changed)
        return;
    m_changed = changed;
    canvas* const document = m_area->GetPicture();
    for (const canvas* other : open_documents())
        if (other != document && other->window)
            EnableWindow(other->window->native, !changed);
    if (changed)
        m_marquee_was_shown = document->marquee_shown;
    if (m_marquee_was_shown && document->selection_active)
        set_marquee_visible(m_area, !changed);
    set_ui_state(kTransformPending, changed);
    update_last_effect_items(); // there is something to save, too
    set_ui_state(kReferencePointMoved, m_quad.centre_placed);
}

// --- Showing

Rect CTransformTool::MarkedArea() const
{
    const quad_handles handles = quad_to_window(m_quad, *m_area->GetPicture());
    double left = handles.centre.x, top = handles.centre.y, right = left, bottom = top;
    for (const quad_point corner : handles.corners) {
        left = std::min(left, corner.x);
        right = std::max(right, corner.x);
        top = std::min(top, corner.y);
        bottom = std::max(bottom, corner.y);
    }
    const int margin = theme::scaled(12);
    const auto edge = [](double place) { return int(std::clamp(place, -30000.0, 30000.0)); };
    return {to_short(edge(top) - margin), to_short(edge(left) - margin), to_short(edge(bottom) + margin),
            to_short(edge(right) + margin)};
}

void CTransformTool::Redraw(const Rect& window_area) const
{
    const Rect area = common_rect(window_area, m_area->GetToolRect());
    if (!is_empty_rect(area))
        render_window_rects(m_area, {&area, 1});
}

void CTransformTool::ShowQuad(const transform_quad& quad)
{
    if (!m_transform)
        return;
    Rect redrawn = MarkedArea();
    m_quad = quad;
    redrawn = united_rects(redrawn, MarkedArea());
    const bool is_pulled = quad.corners != m_untouched.corners || (m_changed && m_dragging);
    if (is_pulled || m_changed) {
        const Rect changed = is_pulled ? m_transform->Show(quad) : m_transform->Hide();
        SetChanged(is_pulled);
        if (!is_empty_rect(changed))
            redrawn = united_rects(redrawn, m_area->GetPicture()->PictureToWindowRect(changed));
    }
    set_ui_state(kReferencePointMoved, quad.centre_placed);
    Redraw(redrawn);
}

bool CTransformTool::CanPlayTransform(bool of_tile)
{
    if (!m_transform || m_transform->IsOfTile() != of_tile)
        Begin(true, of_tile);
    return m_transform != nullptr;
}

void CTransformTool::ApplyRecordedTransform(const transform_quad& quad, bool of_copy)
{
    if (!m_transform)
        return;
    PutBack();
    m_transform->KeepSource(of_copy);
    ShowQuad(quad);
    CommitTransform();
}

void CTransformTool::DrawFeedback(DbryEditArea& area)
{
    if (!m_transform || &area != m_area)
        return;
    const ClipScope clip(area.GetToolRect());
    PortGraphics graphics(*area.GetWindow());
    draw_transform_marks(graphics, quad_to_window(m_quad, *area.GetPicture()));
}

// --- Dragging

quad_point CTransformTool::PictureAt(Point window_point) const
{
    return in_pixels(m_area->GetPicture()->WindowToPictureFixed(window_point));
}

TransformDrag CTransformTool::GripAt(Point point) const
{
    using Grip = TransformDrag::Grip;
    TransformDrag drag;
    const quad_handles handles = quad_to_window(m_quad, *m_area->GetPicture());
    const auto grab = [&](Grip grip, int index, quad_point place) {
        drag.grip = grip;
        drag.index = index;
        drag.start = drag.now = place;
        return drag;
    };
    if (is_at(handles.centre, point))
        return grab(Grip::Centre, 0, m_quad.centre);
    for (int i = 0; i < 4; ++i)
        if (is_at(handles.corners[size_t(i)], point))
            return grab(Grip::Corner, i, m_quad.corners[size_t(i)]);
    for (int i = 0; i < 4; ++i)
        if (is_at(handles.sides[size_t(i)], point))
            return grab(Grip::Side, i, quad_side_midpoint(m_quad, i));
    const quad_point place = PictureAt(point);
    return quad_contains_point(m_quad, place) ? grab(Grip::Inside, 0, place) : drag;
}

void CTransformTool::MouseDown(const DocMouseEvent& event)
{
    CTool::MouseDown(event);
    if (m_transform && event.editArea == m_area) {
        AdjustCursor(event); // in the mode of the keys that are held
        Drag(event);
    } else if (!m_transform && !TellObstacle())
        Begin(true); // the painter kept the layer as it was
}

// Until the button is released. In the mode that moves, handles scale.
void CTransformTool::Drag(const DocMouseEvent& event)
{
    TransformDrag drag = GripAt(event.WindowPoint());
    const bool has_handle = drag.grip == TransformDrag::Grip::Corner || drag.grip == TransformDrag::Grip::Side;
    const TransformMode mode = m_mode == TransformMode::Move && has_handle ? TransformMode::Scale : m_mode;
    if (drag.grip == TransformDrag::Grip::Inside && mode != TransformMode::Move)
        return;
    const transform_quad before = m_quad;
    Point pointer = event.WindowPoint();
    const quad_point beside = PictureAt(pointer) - drag.start;
    const CurrentPort port(m_area->GetWindow());
    m_dragging = true;
    Press press = {pointer, drag.grip != TransformDrag::Grip::Inside}; // handles are pulled by single pixels, too
    while (wait_click_or_drag(pointer) == MouseWait::Moved) {
        if (!press.Moves(pointer))
            continue;
        const uint32_t keys = current_modifiers();
        drag.now = PictureAt(pointer) - beside;
        drag.constrained = keys & shiftKey;
        drag.mirrored = keys & optionKey;
        const std::optional<transform_quad> quad = dragged_quad(before, mode, drag);
        if (!quad)
            break;
        ShowQuad(*quad);
    }
    m_dragging = false;
    if (m_quad.corners == m_untouched.corners)
        ShowQuad(m_quad); // back where it was: nothing is left to apply
    if (!(current_modifiers() & modifier_keys))
        ReturnToStashedMode();
}

// --- Modes

void CTransformTool::SetMode(TransformMode mode)
{
    m_stashed_mode.reset();
    UseMode(mode);
}

void CTransformTool::UseMode(TransformMode mode)
{
    m_mode = mode;
    SetObjectsShortValue(objects::transform_mode, int16_t(mode), true);
}

void CTransformTool::ResetReferencePoint()
{
    transform_quad quad = m_quad;
    quad_reset_centre(quad);
    ShowQuad(quad);
}

void CTransformTool::KeyDown(const DocMouseEvent& event)
{
    if (!m_dragging && event.IsValid())
        AdjustCursor(event); // the pointer may rest on a handle already
}

void CTransformTool::KeyUp(const DocMouseEvent& event)
{
    if (!m_dragging && event.IsValid())
        AdjustCursor(event);
}

// Keys go down and come up elsewhere, too: over a palette, or while another program has the keyboard.
void CTransformTool::FollowKeys(uint32_t keys)
{
    if (m_dragging)
        return;
    if (!keys)
        ReturnToStashedMode();
    else if (!m_stashed_mode)
        m_stashed_mode = m_mode;
}

void CTransformTool::ReturnToStashedMode()
{
    if (m_stashed_mode)
        UseMode(*std::exchange(m_stashed_mode, std::nullopt));
}

TransformMode CTransformTool::TemporaryMode(const TransformDrag& drag, uint32_t keys) const
{
    if (keys == cmdKey && drag.grip == TransformDrag::Grip::Corner)
        return TransformMode::Rotate;
    if (keys == cmdKey && drag.grip == TransformDrag::Grip::Side)
        return TransformMode::Skew;
    if (keys == optionKey)
        return TransformMode::Distort;
    return keys != cmdKey && keys & (cmdKey | optionKey) ? TransformMode::Perspective : m_mode;
}

void CTransformTool::AdjustCursor(const DocMouseEvent& event)
{
    using Grip = TransformDrag::Grip;
    constexpr int16_t sizes_at_corners[] = {kSizeFalling, kSizeRising, 121, 120};
    FollowKeys(event.ToolModifiers());
    if (!m_transform || event.editArea != m_area) {
        set_cursor(cursor_arrow);
        return;
    }
    const TransformDrag drag = GripAt(event.WindowPoint());
    if (drag.grip == Grip::Centre) {
        set_cursor(kCentre, true);
        return;
    }
    if (m_stashed_mode && !m_dragging)
        if (const TransformMode wanted = TemporaryMode(drag, event.ToolModifiers()); wanted != m_mode)
            UseMode(wanted);
    const bool is_level = drag.index % 2 == 0; // the upper and lower side
    int16_t cursor = cursor_arrow;
    switch (m_mode) {
    case TransformMode::Perspective:
    case TransformMode::Distort:
        if (drag.grip == Grip::Corner)
            cursor = kDistort;
        break;
    case TransformMode::Skew:
        if (drag.grip == Grip::Side)
            cursor = is_level ? kSkewAcross : kSkewDown;
        break;
    case TransformMode::Rotate:
        if (drag.grip == Grip::Corner)
            cursor = kTurn;
        break;
    case TransformMode::Scale:
    case TransformMode::Move:
        if (drag.grip == Grip::Corner)
            cursor = sizes_at_corners[drag.index];
        else if (drag.grip == Grip::Side)
            cursor = is_level ? kSizeDown : kSizeAcross;
        else if (drag.grip == Grip::Inside && m_mode == TransformMode::Move)
            cursor = kMove;
        break;
    }
    set_cursor(cursor, true);
}

} // namespace Tools

// --- Commands

using Tools::current_transform_tool;

void choose_transform_mode(Tools::TransformMode mode)
{
    new_tool(ToolKind::Transform);
    if (Tools::CTransformTool* const tool = current_transform_tool())
        tool->SetMode(mode);
}

void transform_copy()
{
    Tools::copies = true;
    new_tool(ToolKind::Transform);
    Tools::copies = false;
}

void commit_transform()
{
    Tools::current_tool().CommitTransform();
}

void cancel_transform()
{
    Tools::current_tool().CancelTransform();
}

void reset_transform_centre()
{
    if (Tools::CTransformTool* const tool = current_transform_tool())
        tool->ResetReferencePoint();
}
