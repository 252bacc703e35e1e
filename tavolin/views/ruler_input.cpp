#include "tavolin/views/ruler_input.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/quickdraw.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/press.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/inverting_pen.h"
#include "tavolin/interface/palette_item.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/document_mouse_event.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/guides.h"
#include "tavolin/views/ruler_scale.h"
#include "tavolin/views/rulers.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>
#include <utility>

using theme::scaled;

namespace
{

enum RulerCursor : int16_t { kAcross = 149, kDown = 150, kZero = 216 };

// What the pointer drags from its press to its release.
struct RulerDrag {
    explicit RulerDrag(DbryEditArea& in) : area(in), document(*in.GetPicture()) {}
    virtual ~RulerDrag() = default;
    virtual void Move(const DocMouseEvent& event) = 0;
    virtual void End() = 0;
    virtual void Draw() const {}

    DbryEditArea& area;
    canvas& document;
    Press press;
};

std::unique_ptr<RulerDrag>& current_drag()
{
    static std::unique_ptr<RulerDrag> drag;
    return drag;
}

// The rulers' zero. A short press leaves it where it is.
struct ZeroDrag : RulerDrag {
    explicit ZeroDrag(DbryEditArea& in) : RulerDrag(in) { set_cursor(kZero, true); }

    void Move(const DocMouseEvent& event) override
    {
        constexpr uint32_t least_time = 30; // ticks
        if (TickCount() - pressed <= least_time)
            return;
        document.ruler.origin = document.WindowToPictureFixed(event.WindowPoint());
        moved = true;
        area.Invalidate();
    }
    void End() override
    {
        if (!moved)
            return;
        moved = false;
        tell_document_changed(document);
        area.Invalidate();
    }

    void Draw() const override
    {
        if (!moved)
            return;
        const InvertingPen pen(document, area.GetToolRect());
        const Point zero = document.PictureFixedToWindowPoint(document.ruler.origin);
        const Rect& picture = document.view_state.visible_rect;
        pen.WindowLine({picture.top, zero.h}, {picture.bottom, zero.h});
        pen.WindowLine({zero.v, picture.left}, {zero.v, picture.right});
    }

    const uint32_t pressed = TickCount();
    bool moved = false;
};

struct GuideDrag : RulerDrag {
    GuideDrag(DbryEditArea& in, size_t at, bool upright) : RulerDrag(in), index(at), vertical(upright)
    {
        set_cursor(is_on_upright_ruler(document, vertical) ? kDown : kAcross, true);
    }

    void Move(const DocMouseEvent& event) override
    {
        RulerGuides& guides = document.guides.Along(vertical);
        if (index >= guides.size()) // a key has reverted the document
            return;
        Fixed& position = guides[index].position;
        invalidate_guide(area, position, vertical);
        position = PositionAt(document, event, vertical);
        invalidate_guide(area, position, vertical);
    }

    void End() override
    {
        RulerGuides& guides = document.guides.Along(vertical);
        if (index >= guides.size())
            return;
        const RulerGuide guide = guides[index];
        guides.erase(guides.begin() + ptrdiff_t(index));
        const int32_t last = (vertical ? document.width : document.height) * 65536;
        if (guide.position >= 0 && guide.position <= last)
            insert_guide(guides, guide);
        else
            invalidate_guide(area, guide.position, vertical);
        tell_document_changed(document);
    }

    static Fixed PositionAt(const canvas& document, const DocMouseEvent& event, bool vertical)
    {
        const TNxPoint snapped = snap_point_to_ruler_ticks(document, PlaceUnder(event.WindowPoint(), document));
        return vertical ? snapped.x : snapped.y;
    }

    static TNxPoint PlaceUnder(Point pointer, const canvas& document)
    {
        if (document.view_state.rotation != 0)
            return document.WindowToPictureFixed(pointer);
        const auto along = [&](bool upright, int place) { // to the very tick
            return Fixed(std::clamp(coordinate_on_ruler(document, upright, place), -2147483648.0, 2147483647.0));
        };
        return {along(false, pointer.h), along(true, pointer.v)};
    }

    const size_t index;
    const bool vertical;
};

std::optional<size_t> guide_under(const DbryEditArea& area, Point pointer, bool vertical)
{
    const canvas& document = *area.GetPicture();
    const bool upright_ruler = is_on_upright_ruler(document, vertical);
    const Rect ruler = ruler_rect(area, upright_ruler);
    const int depth = upright_ruler ? pointer.h - ruler.left : pointer.v - ruler.top;
    if (!document.guides.shown || depth < scaled(1) || depth > scaled(12))
        return {};
    const RulerGuides& guides = document.guides.Along(vertical);
    const auto found = std::ranges::find_if(guides, [&](const RulerGuide& guide) {
        const double place = guide_on_ruler(document, guide.position, vertical);
        return std::abs(place - (upright_ruler ? pointer.v : pointer.h)) <= scaled(6);
    });
    if (found == guides.end())
        return {};
    return size_t(found - guides.begin());
}

void press_on_corner(DbryEditArea& area, bool twice)
{
    if (!twice) {
        current_drag() = std::make_unique<ZeroDrag>(area);
        return;
    }
    area.GetPicture()->ruler.origin = {};
    tell_document_changed(*area.GetPicture());
    area.Invalidate();
}

void press_on_ruler(DbryEditArea& area, const DocMouseEvent& event, bool vertical, bool twice)
{
    canvas& document = *area.GetPicture();
    GuideSettings& guides = document.guides;
    if (event.modifiers & optionKey) {
        ruler_units_dialog();
        return;
    }
    std::optional<size_t> index = guide_under(area, event.WindowPoint(), vertical);
    if (index && twice) {
        guide_dialog(document, *index, vertical);
        area.Invalidate();
        return;
    }
    if (index && guides.Along(vertical)[*index].locked)
        return;
    if (!index) {
        guides.shown = guides.shown || guides.IsEmpty();
        if (!guides.shown)
            return;
        const Fixed position = GuideDrag::PositionAt(document, event, vertical);
        index = insert_guide(guides.Along(vertical), {.position = position, .colour = colour_of_new_guide(document)});
        invalidate_guide(area, position, vertical);
    }
    current_drag() = std::make_unique<GuideDrag>(area, *index, vertical);
}

} // namespace

bool ruler_mouse_down(const DocMouseEvent& event)
{
    DbryEditArea& area = *event.editArea;
    const Point pointer = event.WindowPoint();
    const Rect corner = ruler_corner(area), top = ruler_rect(area, false), left = ruler_rect(area, true);
    const bool on_corner = MacPtInRect(pointer, &corner), on_top = MacPtInRect(pointer, &top);
    if (!event.picture->ruler.shown || !(on_corner || on_top || MacPtInRect(pointer, &left)))
        return false;
    static EventRecord last_press{};
    const EventRecord press = event.ToEventRecord(false);
    const bool twice = is_double_click(std::exchange(last_press, press), press);
    if (on_corner)
        press_on_corner(area, twice);
    else
        press_on_ruler(area, event, is_on_upright_ruler(*event.picture, true) != on_top, twice);
    if (current_drag())
        current_drag()->press = {pointer};
    return true;
}

bool ruler_is_dragged()
{
    std::unique_ptr<RulerDrag>& drag = current_drag();
    if (drag && &drag->area != get_current_edit_area())
        drag.reset(); // its document has gone or gives way to another
    return drag != nullptr;
}

void draw_dragged_zero(DbryEditArea& area)
{
    if (const RulerDrag* const drag = current_drag().get(); drag && &drag->area == &area)
        drag->Draw();
}

bool ruler_mouse_move(const DocMouseEvent& event)
{
    if (!ruler_is_dragged())
        return false;
    RulerDrag& drag = *current_drag();
    if (drag.press.Moves(event.WindowPoint()))
        drag.Move(event);
    return true;
}

bool ruler_mouse_up(const DocMouseEvent&)
{
    if (!ruler_is_dragged())
        return false;
    const std::unique_ptr<RulerDrag> drag = std::move(current_drag());
    drag->End();
    set_cursor(cursor_arrow);
    return true;
}
