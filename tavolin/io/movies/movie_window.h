#pragma once

#include "tavolin/interface/palette_window.h"

#include <vector>

// The strip below the documents while a movie is worked on: the frames around the current one, and buttons to go from
// one to the next.
class MovieWindow : public PaletteWindow
{
public:
    MovieWindow();
    ~MovieWindow() override;

    int HeightFor(int width) const override;
    void Refresh();
    void ShowCurrentNumber(); // at once

    void ShowPlaying(bool playing);

    // While a frame is dragged: the slot whose place it would take, or -1.
    int DropSlot() const { return m_drop_slot; }
    void FollowDrag(Point mouse);
    int EndDrag();

    bool TrackStop(const EventRecord& press); // whether the press, on the screen, was a click of the stop button

protected:
    void Layout(int width, int height) override;

private:
    bool m_stop_clicked = false;
    int m_drop_slot = -1;
    PaletteItem* const m_position;
    const std::vector<PaletteItem*> m_buttons;
    PaletteItem* const m_speed;
    const std::vector<PaletteItem*> m_frames;
};

// Null before the palettes are made.
MovieWindow* movie_window();

// After another frame or another movie became current, or none. The strip stands only where there is a movie.
void movie_window_refresh();
void movie_window_show_current_number(); // at once, while frames run

// After painting, in a quiet moment.
void movie_window_refresh_painting();
