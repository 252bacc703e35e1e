#include "tavolin/io/movies/movie_window.h"

#include "bristlon/shared/fixed_math.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/port_graphics.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/windows/window.h"
#include "tavolin/base/texts/filled_text.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/interface/button_item.h"
#include "tavolin/interface/slider_item.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/io/movies/movie_commands.h"
#include "tavolin/io/movies/movie_navigation.h"
#include "tavolin/upcalls/command_scope.h"
#include "tavolin/upcalls/event_loop.h"
#include "tavolin/upcalls/palettes.h"

#include <algorithm>

namespace
{

constexpr int margin = 8, button_size = 28, text_height = 16, slider_height = 34, gap = 12;
constexpr int frame_width = 89, frame_height = 67, most_frames = 5;

enum Button { kFirst, kStepBack, kStop, kPlay, kStepForward, kLast };

std::wstring movie_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Movie Window", key);
}

void draw_text(Graphics& graphics, const std::wstring& text, const RECT& place, Align align, uint32_t colour)
{
    graphics.SetFont({{}, float(theme::scaled(theme::text_size))});
    graphics.DrawString(
        text, {float(place.left), float(place.top), float(place.right - place.left), float(place.bottom - place.top)},
        colour, {align, Align::Centre, false, true, false});
}

// Where the current frame stands among all.
class PositionItem : public PaletteItem
{
public:
    void Draw(Graphics& graphics) override
    {
        const movie* const shown = current_movie();
        if (!shown)
            return;
        const std::wstring number = std::to_wstring(shown->current_frame + 1);
        const std::wstring all = std::to_wstring(shown->CountWithNewFrame());
        const std::wstring text = filled_text(movie_text(L"Position"), {number, all});
        draw_text(graphics, text, Place(), Align::Centre, theme::text);
    }
};

// One press is one step. Held longer, it steps on until it is let go.
class StepItem : public PaletteItem
{
public:
    StepItem(const char* icon, const wchar_t* help, void (*step)()) : m_icon(icon), m_help(help), m_step(step) {}

    void Draw(Graphics& graphics) override
    {
        draw_icon_button(graphics, m_icon, Place(), m_pressed ? IconButtonLook::Pressed : IconButtonLook::Plain);
    }
    std::wstring HelpText() const override { return movie_text(m_help); }

    void Click(const EventRecord& event) override
    {
        constexpr uint32_t ticks_before_repeating = 13;
        const uint32_t repeats_at = TickCount() + ticks_before_repeating; // a press that had to wait may be over
        Point mouse = event.where;
        bool stepped = false;
        ShowPressed(true);
        while (follow_mouse(mouse, repeats_at)) {
            ShowPressed(Holds(mouse));
            if (m_pressed && TickCount() >= repeats_at) {
                Step();
                stepped = true;
            }
        }
        const bool inside = m_pressed;
        ShowPressed(false);
        if (inside && !stepped && event.message != kTipBounced)
            Step();
    }

private:
    void ShowPressed(bool now)
    {
        if (std::exchange(m_pressed, now) != now)
            Redraw(true);
    }
    void Step() const
    {
        if (!CommandScope::Settle())
            return;
        m_step();
        update_all_windows();
    }

    const char* const m_icon;
    const wchar_t* const m_help;
    void (*const m_step)();
    bool m_pressed = false;
};

class SpeedSlider : public SliderItem
{
public:
    SpeedSlider() : SliderItem(movie_text(L"Speed"), kNoObjectId) {}

protected:
    NumberScale Scale() const override { return {1, 40, NumberForm::Whole}; }
    float Number() const override { return float(movie_playback_speed()) / 65536; }
    std::wstring ValueText() const override
    {
        return filled_text(movie_text(L"Frames per second"),
                           {std::to_wstring((movie_playback_speed() + 0x8000) >> 16)});
    }
    void Change(float number) override { movie_playback_speed() = nearest_fixed(number); }
    void Finish() override {}
};

// A small picture of one frame with its number; the current one's is marked. A click makes it the current one, dragging
// it to another one gives it that place in the movie.
class FrameItem : public PaletteItem
{
public:
    explicit FrameItem(int slot) : m_slot(slot) {}

    std::wstring HelpText() const override { return HasFrame() ? movie_text(L"Frame") : L""; }

    void Draw(Graphics& graphics) override
    {
        const movie* const shown = current_movie();
        if (!shown || m_slot >= int(shown->slots.size()))
            return;
        const int frame = shown->FrameOfSlot(m_slot);
        const bool is_current = m_slot == shown->current_slot;
        if (!shown->HasFrame(frame) && !is_current)
            return;
        const ThumbnailSize size = movie_thumbnail_size(shown->frames->Format());
        const RECT& place = Place();
        const RECT number = {place.left, place.bottom - theme::scaled(text_height), place.right, place.bottom};
        const int left = (place.left + place.right - size.width) / 2;
        const int top = (place.top + number.top - size.height) / 2;
        graphics.FillRect({left + 1, top + 1, left + size.width + 2, top + size.height + 2}, theme::shadow);
        std::vector<uint32_t> pixels = shown->slots[size_t(m_slot)].thumbnail;
        translate_for_screen(*shown->document, pixels);
        graphics.CopyPixels(left, top, size.width, size.height, pixels.data(), size.width);
        const int line = theme::scaled(is_current ? 2 : 1);
        graphics.FrameRect({left - line, top - line, left + size.width + line, top + size.height + line},
                           is_current ? theme::accent : theme::border, line);
        draw_text(graphics, std::to_wstring(frame + 1), number, Align::Centre,
                  is_current ? theme::accent : theme::text);
        if (movie_window()->DropSlot() == m_slot)
            graphics.FrameRect(place, theme::accent, theme::scaled(2));
    }

    void Click(const EventRecord& event) override
    {
        if (!HasFrame())
            return;
        const movie* const shown = current_movie();
        Point mouse = event.where;
        const auto stays = [&] {
            return Holds(mouse) || still_clicks(mouse.h - event.where.h, mouse.v - event.where.v);
        };
        while (follow_mouse(mouse))
            movie_window()->FollowDrag(stays() ? Point{-1, -1} : mouse);
        const int target = movie_window()->EndDrag();
        if (stays())
            GoThere();
        else if (target >= 0 && CommandScope::Settle())
            move_movie_frame(shown->FrameOfSlot(m_slot), shown->FrameOfSlot(target));
    }

private:
    bool HasFrame() const
    {
        const movie* const shown = current_movie();
        return shown && m_slot < int(shown->slots.size()) && shown->HasFrame(shown->FrameOfSlot(m_slot));
    }

    void GoThere() const
    {
        movie* const shown = current_movie();
        if (m_slot == shown->current_slot)
            return;
        const int frame = shown->FrameOfSlot(m_slot), before = shown->current_slot;
        if (!shown->HasFrame(frame) || !CommandScope::Settle())
            return;
        movie_attach_slots(*shown, m_slot); // the frames keep their places, the mark moves
        if (!movie_go_to_frame_and_follow(frame)) {
            movie_attach_slots(*shown, before);
            movie_refresh_current_frame();
        }
    }

    const int m_slot;
};

MovieWindow* made = nullptr;

template <void (*go)()>
void go_settled(const EventRecord&)
{
    if (CommandScope::Settle())
        go();
}

} // namespace

MovieWindow::MovieWindow()
    : m_position(Add(std::make_unique<PositionItem>())),
      m_buttons{Add(std::make_unique<ButtonItem>("MovieFirst", movie_text(L"First"), go_settled<movie_first_frame>)),
                Add(std::make_unique<StepItem>("MovieStepBack", L"Back", movie_previous_frame)),
                Add(std::make_unique<ButtonItem>("MovieStop", movie_text(L"Stop"),
                                                 [this](const EventRecord&) { m_stop_clicked = true; })),
                Add(std::make_unique<ButtonItem>("MoviePlay", movie_text(L"Play"), go_settled<movie_play>)),
                Add(std::make_unique<StepItem>("MovieStepForward", L"Forward", [] { movie_next_frame(true); })),
                Add(std::make_unique<ButtonItem>("MovieLast", movie_text(L"Last"), go_settled<movie_last_frame>))},
      m_speed(Add(std::make_unique<SpeedSlider>())),
      m_frames([this] {
          std::vector<PaletteItem*> made;
          for (int slot = 0; slot < most_frames; ++slot)
              made.push_back(Add(std::make_unique<FrameItem>(slot)));
          return made;
      }())
{
    RestDuringDialogs();
    made = this;
}

MovieWindow::~MovieWindow()
{
    made = nullptr;
}

int MovieWindow::HeightFor(int) const
{
    return theme::scaled(margin + frame_height + 4 + text_height + margin / 2);
}

void MovieWindow::Layout(int, int height)
{
    const int edge = theme::scaled(margin), button = theme::scaled(button_size);
    const int controls_right = edge + int(m_buttons.size()) * button;
    int top = edge / 2;
    m_position->SetPlace({edge, top, controls_right, top + theme::scaled(text_height)});
    top = m_position->Place().bottom + edge / 2;
    for (int i = 0; i < int(m_buttons.size()); ++i)
        m_buttons[size_t(i)]->SetPlace({edge + i * button, top, edge + (i + 1) * button, top + button});
    const int bottom = height - edge / 2;
    m_speed->SetPlace({edge, bottom - theme::scaled(slider_height), controls_right, bottom});

    const int cell = theme::scaled(frame_width + gap);
    int left = controls_right + theme::scaled(gap);
    for (PaletteItem* const frame : m_frames) {
        frame->SetPlace({left, edge / 2, left + cell, bottom});
        left += cell;
    }
}

void MovieWindow::Refresh()
{
    for (PaletteItem* const frame : m_frames)
        frame->Redraw(false);
    m_position->Redraw(false);
}

void MovieWindow::ShowCurrentNumber()
{
    m_position->Redraw(true);
}

void MovieWindow::ShowPlaying(bool playing)
{
    m_buttons[kPlay]->SetState(playing);
    m_buttons[kPlay]->Redraw(true);
}

void MovieWindow::FollowDrag(Point mouse)
{
    int target = -1;
    const movie* const shown = current_movie();
    for (int slot = 0; slot < int(shown->slots.size()); ++slot) {
        const RECT& place = m_frames[size_t(slot)]->Place();
        const bool inside =
            mouse.h >= place.left && mouse.h < place.right && mouse.v >= place.top && mouse.v < place.bottom;
        if (inside && shown->HasFrame(shown->FrameOfSlot(slot)))
            target = slot;
    }
    const int before = std::exchange(m_drop_slot, target);
    for (const int changed : {before, target})
        if (before != target && changed >= 0)
            m_frames[size_t(changed)]->Redraw(true);
}

int MovieWindow::EndDrag()
{
    const int target = m_drop_slot;
    FollowDrag({-1, -1});
    return target;
}

bool MovieWindow::TrackStop(const EventRecord& press)
{
    if (!IsShown())
        return false;
    const CurrentPort port(Window());
    EventRecord inside = press;
    GlobalToLocal(&inside.where);
    const RECT& place = m_buttons[kStop]->Place();
    if (inside.where.h < place.left || inside.where.h >= place.right || inside.where.v < place.top ||
        inside.where.v >= place.bottom)
        return false;
    m_stop_clicked = false;
    m_buttons[kStop]->Click(inside);
    return m_stop_clicked;
}

MovieWindow* movie_window()
{
    return made;
}

void movie_window_refresh()
{
    MovieWindow* const window = movie_window();
    if (!window)
        return;
    show_palette(PaletteId::Movie, current_movie());
    window->Refresh();
}

void movie_window_show_current_number()
{
    if (MovieWindow* const window = movie_window())
        window->ShowCurrentNumber();
}

void movie_window_refresh_painting()
{
    movie* const shown = current_movie();
    MovieWindow* const window = movie_window();
    if (!shown || !window || !window->IsShown())
        return;
    movie_update_current_thumbnail(*shown);
    window->Refresh();
}
