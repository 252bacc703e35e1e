#include "tavolin/colour/mixer_panel.h"

#include "platform/drawing/theme.h"
#include "platform/screen/region.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/quickdraw.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/colour/mixer_files.h"
#include "tavolin/colour/mixer_pad.h"
#include "tavolin/colour/mixer_pickup.h"
#include "tavolin/colour/mixer_pixels.h"
#include "tavolin/interface/pen_drag.h"
#include "tavolin/upcalls/current_tool.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace
{

enum MixerCursor : int16_t {
    kPickCursor = 204,
    kPanCursor = 205,
    kOilCursor = 206,
    kZoomInCursor = 208,
    kZoomOutCursor = 209,
    kSmearCursor = 215,
    kPickManyCursor = 255,
};

CColorMixerPad& mixer()
{
    return CColorMixerPad::Instance();
}

bool panning = false; // the pad is drawn coarsely then

int16_t mixer_cursor_for_tool()
{
    switch (mixer().Tool()) {
    case MixerTool::Oil:
        return kOilCursor;
    case MixerTool::Smear:
        return kSmearCursor;
    case MixerTool::PickColour:
        return kPickCursor;
    case MixerTool::PickMany:
        return kPickManyCursor;
    case MixerTool::Zoom:
        return current_modifiers() & cmdKey ? kZoomOutCursor : kZoomInCursor;
    case MixerTool::Pan:
        return kPanCursor;
    case MixerTool::None:
        break;
    }
    return cursor_arrow;
}

// Alt picks colours, Ctrl exchanges the two brushes, the space bar moves the pad. The tool that was current before is
// back when the keys are let go.
int16_t mixer_adjust_cursor()
{
    static MixerTool before = MixerTool::None; // none: no key chose the tool
    static MixerTool by_keys = MixerTool::None;
    if (mixer().Tool() != by_keys)
        before = MixerTool::None; // a button chose another one meanwhile
    const uint16_t keys = current_modifiers();
    MixerTool wanted = before;
    if (keys & optionKey)
        wanted = MixerTool::PickColour;
    if (keys & cmdKey) {
        const MixerTool own = before != MixerTool::None ? before : mixer().Tool();
        if (own == MixerTool::Oil)
            wanted = MixerTool::Smear;
        else if (own == MixerTool::Smear)
            wanted = MixerTool::Oil;
    }
    const bool space = space_bar_is_down();
    if (space)
        wanted = keys & cmdKey ? MixerTool::Zoom : MixerTool::Pan;
    if (wanted != MixerTool::None && wanted != mixer().Tool()) {
        if (before == MixerTool::None)
            before = mixer().Tool();
        mixer().SetTool(by_keys = wanted);
        if (wanted == before)
            before = MixerTool::None;
    }
    if (space && keys & cmdKey)
        return keys & optionKey ? kZoomOutCursor : kZoomInCursor;
    return mixer_cursor_for_tool();
}

PenPoint in_window(const BrushSavePnt& sample)
{
    return {{float(sample.x) / 65536, float(sample.y) / 65536}, float(sample.pressure) / 65536};
}

} // namespace

bool is_on_pad(FloatPoint place)
{
    return place.x >= 0 && place.y >= 0 && place.x < mixer_side && place.y < mixer_side;
}

MixerPadView::MixerPadView(const RECT& place) : m_place(place), m_scale(mixer().View().scale * float(theme::scale())) {}

FloatPoint MixerPadView::Range() const
{
    return {mixer_side - float(m_place.right - m_place.left) / m_scale,
            mixer_side - float(m_place.bottom - m_place.top) / m_scale};
}

FloatPoint MixerPadView::ToPad(FloatPoint in_window) const
{
    const FloatPoint range = Range();
    const MixerView& view = mixer().View();
    return {(in_window.x - float(m_place.left)) / m_scale + range.x * view.pan_x,
            (in_window.y - float(m_place.top)) / m_scale + range.y * view.pan_y};
}

uint32_t MixerPadView::ColourAt(FloatPoint on_pad, bool fast) const
{
    const int x = int(on_pad.x), y = int(on_pad.y);
    const uint32_t background = mixer().View().background;
    if (m_scale >= 1 || fast)
        return blend_over_background(mixer().PixelAt(x, y), background) & 0xFFFFFF;
    const int box = std::max(int(1 / m_scale), 1);
    const size_t width = size_t(std::min(box, mixer_side - x));
    PaintAverage mean;
    for (int row = y; row < std::min(y + box, mixer_side); ++row)
        mean.Add(mixer().Pixels().subspan(size_t(row) * mixer_side + size_t(x), width));
    return blend_over_background(mean.Colour(), background) & 0xFFFFFF;
}

namespace
{

void show_from(FloatPoint corner, const RECT& place)
{
    const FloatPoint range = MixerPadView(place).Range();
    MixerView view = mixer().View();
    if (range.x > 0)
        view.pan_x = corner.x / range.x;
    if (range.y > 0)
        view.pan_y = corner.y / range.y;
    mixer().SetView(view);
}

// The upper left corner of what is painted in an area of the pad.
std::optional<POINT> corner_of_paint(const RECT& area)
{
    std::optional<POINT> corner;
    const int right = std::min(int(area.right), mixer_side), bottom = std::min(int(area.bottom), mixer_side);
    for (int y = std::max(int(area.top), 0); y < bottom; ++y)
        for (int x = std::max(int(area.left), 0); x < (corner ? corner->x : right); ++x)
            if (alpha_of(mixer().PixelAt(x, y)) > 0)
                corner = POINT{x, corner ? corner->y : y};
    return corner;
}

} // namespace

// Where the pad is seen first, some of its paint is in sight. Later the hand alone moves it: in a view of another size
// it stays where it was.
void CColorMixerBuddy::KeepPaintInPlace(const RECT& place)
{
    const RECT before = std::exchange(m_drawn, place);
    const int width = place.right - place.left, height = place.bottom - place.top;
    if (!is_empty(before)) {
        if (width != before.right - before.left || height != before.bottom - before.top)
            show_from(MixerPadView(before).ToPad({float(before.left), float(before.top)}), place);
        return;
    }
    const MixerPadView view(place);
    const auto from = view.ToPad({float(place.left), float(place.top)});
    const int seen_down = int(float(height) / view.Scale());
    const RECT seen = {int(from.x), int(from.y), int(from.x + float(width) / view.Scale()), int(from.y) + seen_down};
    const std::optional<POINT> uppermost = corner_of_paint({0, 0, mixer_side, mixer_side});
    if (!uppermost || corner_of_paint(seen))
        return;
    const POINT corner = *corner_of_paint({0, uppermost->y, mixer_side, uppermost->y + std::max(seen_down, 1)});
    show_from({float(corner.x), float(corner.y)}, place);
}

void CColorMixerBuddy::Draw(Graphics& graphics, const RECT& place)
{
    constexpr uint32_t frame = 0xFF666666, beyond_pad = 0xFF606060;
    if (!mixer().Create())
        return;
    mixer_load_saved();
    if (!is_empty(place) && !mixer_is_loading())
        KeepPaintInPlace(place);
    const MixerPadView view(place);
    const RECT seen = intersection(place, graphics.ClipBox());
    const int width = seen.right - seen.left;
    std::vector<uint32_t> row(size_t(std::max(width, 0)));
    for (int y = seen.top; y < seen.bottom; ++y) {
        for (int x = seen.left; x < seen.right; ++x) {
            const FloatPoint on_pad = view.ToPad({float(x), float(y)});
            row[size_t(x - seen.left)] = is_on_pad(on_pad) ? 0xFF000000 | view.ColourAt(on_pad, panning) : beyond_pad;
        }
        graphics.CopyPixels(seen.left, y, width, 1, row.data(), width);
    }
    graphics.FrameRect(place, frame);
}

int16_t CColorMixerBuddy::Cursor() const
{
    return mixer_adjust_cursor();
}

void CColorMixerBuddy::Click(const EventRecord& event, const RECT& place, const std::function<void()>& /*redraw*/)
{
    if (!mixer().Create())
        return;
    mixer_adjust_cursor();
    note_mixer_change();
    switch (mixer().Tool()) {
    case MixerTool::Oil:
    case MixerTool::Smear:
        return Paint(event, place);
    case MixerTool::PickColour:
    case MixerTool::PickMany:
        return PickColours(event, place);
    case MixerTool::Zoom:
        // With the space bar Ctrl is what chose the tool.
        return event.modifiers & (space_bar_is_down() ? optionKey : cmdKey) ? mixer().ZoomOut() : mixer().ZoomIn();
    case MixerTool::Pan:
        return Pan(event, place);
    case MixerTool::None:
        break;
    }
}

void CColorMixerBuddy::Paint(const EventRecord& event, const RECT& place)
{
    CColorMixToolBase& brush = *mixer().PaintingTool();
    const MixerPadView view(place);
    const auto on_pad = [&view](const BrushSavePnt& sample) {
        const PenPoint point = in_window(sample);
        return PenPoint{view.ToPad(point.place), point.pressure};
    };
    PenDrag drag(event.where);
    PenPoint last = on_pad(drag.Where());
    if (!is_on_pad(last.place))
        return;
    if (brush.StrokeDown(mixer().Pixels(), last))
        mixer().Changed();
    bool changed = false;
    while (drag.Follow([&](const BrushSavePnt& sample) {
        const PenPoint next = on_pad(sample);
        if (!is_on_pad(next.place))
            return;
        last = next;
        changed |= brush.StrokeMove(mixer().Pixels(), last);
    }))
        if (std::exchange(changed, false))
            mixer().Changed();
    if (brush.StrokeUp(mixer().Pixels(), last))
        mixer().Changed();
}

void CColorMixerBuddy::PickColours(const EventRecord& event, const RECT& place)
{
    const MixerPadView view(place);
    const auto pick = [&view](const BrushSavePnt& sample) {
        const FloatPoint on_pad = view.ToPad(in_window(sample).place);
        if (!is_on_pad(on_pad))
            return;
        if (mixer().Tool() == MixerTool::PickColour)
            set_selected_color_rgb(view.ColourAt(on_pad));
        else
            sample_pad_grid(on_pad, mixer().BrushSize() / 2);
    };
    PenDrag drag(event.where);
    pick(drag.Where());
    while (drag.Follow(pick))
        ;
}

void CColorMixerBuddy::Pan(const EventRecord& event, const RECT& place)
{
    panning = true;
    Point mouse = event.where, before = mouse;
    while (follow_mouse(mouse)) {
        const MixerPadView seen(place);
        const FloatPoint range = seen.Range();
        MixerView view = mixer().View();
        // Where the whole pad is seen there is nowhere to go.
        if (range.x > 0)
            view.pan_x += float(before.h - mouse.h) / seen.Scale() / range.x;
        if (range.y > 0)
            view.pan_y += float(before.v - mouse.v) / seen.Scale() / range.y;
        before = mouse;
        mixer().SetView(view);
    }
    panning = false;
    mixer().SetView(mixer().View());
}
