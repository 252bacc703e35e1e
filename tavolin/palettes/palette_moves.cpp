#include "tavolin/palettes/palette_moves.h"

#include "platform/drawing/theme.h"
#include "platform/screen/screen.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/windows/window.h"
#include "tavolin/base/toolbox/user_abort.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/interface/palette_item.h"
#include "tavolin/palettes/palette_places.h"

#include <algorithm>
#include <memory>

namespace
{

// In the main window.
POINT local_point(Point on_screen)
{
    POINT point = {on_screen.h, on_screen.v};
    ScreenToClient(program_windows().main, &point);
    return point;
}

// The next place of the mouse there; false at the release.
bool follow_mouse_there(POINT& mouse)
{
    Point place;
    GetMouse(&place);
    if (!follow_mouse(place))
        return false;
    LocalToGlobal(&place);
    mouse = local_point(place);
    return true;
}

const PalettePlace* place_of(const PalettePlaces& places, PaletteId id)
{
    const auto found = std::ranges::find(places.palettes, id, &PalettePlace::id);
    return found == places.palettes.end() ? nullptr : &*found;
}

std::vector<PaletteId> held_with(PaletteId palette)
{
    const PaletteStack* const stack = palette_arrangement().StackOf(palette);
    const PalettePlace* const place = place_of(palette_places(), palette);
    std::vector<PaletteId> shown;
    if (stack && place && !place->edge)
        for (const PlacedPalette& one : stack->palettes)
            if (palette_sizes().IsShown(one.id))
                shown.push_back(one.id);
    return !shown.empty() && shown.front() == palette ? shown : std::vector{palette};
}

// Shows through itself where the palettes would stand.
class LandingMark
{
public:
    void Show(const RECT& place)
    {
        constexpr uint8_t opacity = 110;
        POINT corner = {place.left, place.top};
        ClientToScreen(program_windows().main, &corner);
        const RECT all = {0, 0, place.right - place.left, place.bottom - place.top};
        m_window.Place({corner.x, corner.y, corner.x + all.right, corner.y + all.bottom});
        m_window.SetOpacity(opacity);
        m_window.SetClickThrough(true);
        m_window.MoveBelow(nullptr);
        Graphics(m_window.Pixels()).FillRect(all, theme::accent);
        m_window.Changed(all);
        m_window.Show(true);
    }
    void Hide() { m_window.Show(false); }

private:
    ScreenWindow m_window;
};

// The palettes while they hang on the mouse, in the form that they have when they float.
class HeldPalettes
{
public:
    HeldPalettes(std::vector<PaletteId> held, POINT mouse) : m_ids(std::move(held))
    {
        const RECT before = place_of(palette_places(), m_ids.front())->title;
        PaletteArrangement floating = palette_arrangement();
        apply_drop(floating, m_ids, {PaletteLanding::Floating, {}, {}, {0, 0}});
        const PalettePlaces places = place_palettes(floating, room_for_palettes(), palette_sizes());
        for (const PaletteId id : m_ids)
            m_parts.push_back(*place_of(places, id));
        const RECT& title = m_parts.front().title;
        m_grip = {std::clamp(int(mouse.x - before.left), 0, int(title.right - title.left)),
                  std::clamp(int(mouse.y - before.top), 0, int(title.bottom - title.top))};
        m_corner = {title.left, title.top};
        MoveTo(mouse);
        for (const PaletteId id : m_ids)
            bring_palette_forward(id);
    }

    void MoveTo(POINT mouse)
    {
        const int h = mouse.x - m_grip.x - m_corner.x, v = mouse.y - m_grip.y - m_corner.y;
        m_corner = {m_corner.x + h, m_corner.y + v};
        for (PalettePlace& part : m_parts) {
            for (RECT* const place : {&part.title, &part.content})
                *place = {place->left + h, place->top + v, place->right + h, place->bottom + v};
            stand_palette(part);
        }
    }

    const std::vector<PaletteId>& Ids() const { return m_ids; }
    RECT Place() const
    {
        RECT all = whole_place(m_parts.front());
        all.bottom = std::max(all.bottom, whole_place(m_parts.back()).bottom);
        return all;
    }

private:
    const std::vector<PaletteId> m_ids;
    std::vector<PalettePlace> m_parts;
    POINT m_grip = {0, 0};
    POINT m_corner = {0, 0};
};

void show_landing(LandingMark& mark, const std::vector<PaletteId>& ids, const PaletteDrop& drop)
{
    if (drop.landing == PaletteLanding::Floating || drop.landing == PaletteLanding::Nowhere) {
        mark.Hide();
        return;
    }
    PaletteArrangement changed = palette_arrangement();
    apply_drop(changed, ids, drop);
    const PalettePlaces places = place_palettes(changed, room_for_palettes(), palette_sizes());
    RECT whole = whole_place(*place_of(places, ids.front()));
    whole.bottom = std::max(whole.bottom, whole_place(*place_of(places, ids.back())).bottom);
    mark.Show(whole);
}

} // namespace

void drag_palette(PaletteId palette, Point press_on_screen)
{
    constexpr int still = 3; // a press may tremble
    const POINT press = local_point(press_on_screen);
    POINT mouse = press;
    const auto far = [&] {
        return std::max(std::abs(mouse.x - press.x), std::abs(mouse.y - press.y)) > theme::scaled(still);
    };
    while (!far())
        if (!follow_mouse_there(mouse))
            return;
    clear_user_abort();
    HeldPalettes held(held_with(palette), press);
    LandingMark mark;
    PaletteDrop drop;
    do {
        held.MoveTo(mouse);
        const PaletteDrop now = drop_at(palette_places(), held.Ids(), palette_sizes(), mouse, held.Place());
        if (now.landing != drop.landing || now.neighbour != drop.neighbour || now.edge != drop.edge)
            show_landing(mark, held.Ids(), now);
        drop = now;
        if (user_abort_pressed())
            drop = {};
    } while (!user_abort_pressed() && follow_mouse_there(mouse));
    mark.Hide();
    apply_drop(palette_arrangement(), held.Ids(), drop);
    follow_arrangement();
    keep_arrangement();
}

PaletteBorder palette_border_at(PaletteId palette, Point on_screen)
{
    constexpr int reach = 4;
    const PalettePlace* const place = place_of(palette_places(), palette);
    if (!place || palette_sizes().Shape(palette) != PaletteShape::Panel)
        return PaletteBorder::None;
    const POINT at = local_point(on_screen);
    const RECT& title = place->title;
    const bool may_be_higher =
        !is_empty(place->content) && !place->fills_column && palette_sizes().LeastHeight(palette);
    if (may_be_higher && at.y >= place->content.bottom - theme::scaled(reach))
        return PaletteBorder::Bottom;
    if (place->edge == PaletteEdge::Right && at.x < title.left + theme::scaled(reach))
        return PaletteBorder::Left;
    if (place->edge != PaletteEdge::Right && at.x >= title.right - theme::scaled(reach))
        return PaletteBorder::Right;
    return PaletteBorder::None;
}

void drag_palette_border(PaletteId palette, PaletteBorder border, Point press_on_screen)
{
    constexpr int least_width = 180, greatest_width = 600;
    const POINT press = local_point(press_on_screen);
    const RECT before = whole_place(*place_of(palette_places(), palette));
    const int title_height = place_of(palette_places(), palette)->title.bottom - before.top;
    const PaletteArrangement unchanged = palette_arrangement();
    POINT mouse = press;
    clear_user_abort();
    while (!user_abort_pressed() && follow_mouse_there(mouse)) {
        if (border == PaletteBorder::Bottom) {
            const int height = std::max(palette_sizes().LeastHeight(palette),
                                        int(before.bottom - before.top - title_height + mouse.y - press.y));
            palette_arrangement().Find(palette)->height = int(height / theme::scale());
        } else {
            const int wider = border == PaletteBorder::Left ? press.x - mouse.x : mouse.x - press.x;
            const int width = int((before.right - before.left + wider) / theme::scale());
            palette_arrangement().StackOf(palette)->width = std::clamp(width, least_width, greatest_width);
        }
        follow_arrangement();
    }
    if (user_abort_pressed()) {
        palette_arrangement() = unchanged;
        follow_arrangement();
    }
    keep_arrangement();
}
