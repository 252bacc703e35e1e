#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/user_abort.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/thumbnails.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/io/movies/frame_layers.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/io/movies/movie_navigation.h"
#include "tavolin/io/movies/movie_window.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/upcalls/brush_feedback.h"
#include "tavolin/upcalls/event_loop.h"
#include "tavolin/upcalls/interface_state.h"

#include "platform/toolbox/events.h"
#include "platform/windows/input.h"
#include "platform/windows/modal.h"
#include "platform/windows/window.h"

#include <new>

namespace
{

bool playing = false;

enum class Answer { GoOn, StayHere, GoBack };

// Nothing but these keys and the stop button works while frames run. The program closes once they have ended.
Answer ask_painter()
{
    constexpr int was_pressed = 1, is_down = 0x8000;
    if (user_abort_pressed() || closing_waits() || IsIconic(program_windows().main))
        return Answer::GoBack;
    if (GetAsyncKeyState(VK_OEM_COMMA) & was_pressed && GetAsyncKeyState(VK_CONTROL) & (was_pressed | is_down))
        return Answer::StayHere;

    EventRecord event = {};
    while (GetNextEvent(mDownMask | mUpMask, &event))
        if (event.what == mouseDown && movie_window()->TrackStop(event))
            return event.modifiers & optionKey ? Answer::StayHere : Answer::GoBack;
    return Answer::GoOn;
}

// Frames keep to the time from the start of a pass, so that a late one does not delay those behind it.
class Clock
{
public:
    explicit Clock(int frames_per_second) : m_rate(frames_per_second) {}

    void StartPass() { m_start = TickCount(); }
    void WaitFor(int frame) const
    {
        constexpr int ticks_per_second = 60;
        const uint32_t due = m_start + uint32_t((m_rate / 2 + ticks_per_second * frame) / m_rate);
        while (TickCount() < due)
            Delay(1, nullptr);
    }

private:
    const int m_rate;
    uint32_t m_start = 0;
};

// Lends its place in the document to frames that are only looked at. Its own pixels, relief and wet paint come back.
class PassingFrames
{
public:
    explicit PassingFrames(movie& played)
        : m_movie(played),
          m_document(*played.document),
          m_frame(new_layer(m_document.height, m_document.width, m_document.paper_color))
    {
        Exchange();
    }
    ~PassingFrames() { Exchange(); }
    PassingFrames(const PassingFrames&) = delete;
    PassingFrames& operator=(const PassingFrames&) = delete;

    explicit operator bool() const { return m_frame != nullptr; }
    bool Show(int frame)
    {
        const ExchangedPaint own(m_document, *m_frame);
        return movie_read_frame(&m_movie, frame, m_frame.get());
    }

private:
    void Exchange()
    {
        if (m_frame)
            exchange_paint(m_document, *m_frame);
    }

    movie& m_movie;
    canvas& m_document;
    const OwnedCruiser<layer> m_frame;
    const LayersLeftOut m_layers_left_out{m_document, [](const cruiser&) { return true; }}; // the frames have them
};

// The frame to stay at; -1: the one before.
int run_frames(movie& shown)
try {
    PassingFrames frames(shown);
    if (!frames)
        throw std::bad_alloc();
    Clock clock((movie_playback_speed() + 0x8000) >> 16);
    for (int frame = 0;; frame = (frame + 1) % shown.FrameCount()) {
        if (frame == 0)
            clock.StartPass();
        if (!frames.Show(frame))
            return -1;
        shown.current_frame = frame;
        clock.WaitFor(frame);
        movie_window_show_current_number();
        canvas_render_rect(shown.document, nullptr);
        update_all_windows();
        const Answer answer = ask_painter();
        if (answer != Answer::GoOn)
            return answer == Answer::StayHere ? frame : -1;
    }
} catch (const std::bad_alloc&) {
    show_alert_message(message_out_of_memory);
    return -1;
}

} // namespace

Fixed& movie_playback_speed()
{
    static Fixed speed = 25 * 0x10000;
    return speed;
}

bool movie_is_playing()
{
    return playing;
}

void movie_play()
{
    movie* const shown = current_movie();
    if (!shown || playing || !movie_store_current_frame(shown) || shown->FrameCount() == 0)
        return;
    const ModalMenuBar menus;
    const int before = shown->current_frame;
    const bool traced = std::exchange(tracing_paper_on(), false);
    invalidate_brush_ghost(); // frames are drawn over it
    playing = true;
    movie_window()->ShowPlaying(true);
    clear_user_abort();

    const int stayed_at = run_frames(*shown);

    FlushEvents(mDownMask | mUpMask | keyDownMask | autoKeyMask, 0);
    clear_user_abort();
    tracing_paper_on() = traced;
    playing = false;
    movie_window()->ShowPlaying(false);
    shown->current_frame = before;
    if (stayed_at >= 0 && stayed_at != before) {
        movie_show_frame(shown, stayed_at);
    } else {
        remake_thumbnails(*shown->document); // they may show a frame that has passed
        shown->document->UpdateView();
    }
    movie_window_refresh();
    update_last_effect_items();
}
