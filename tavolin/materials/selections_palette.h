#pragma once

#include "tavolin/interface/palette_window.h"

// The library of selections: a list to bring them into the picture, and a button that keeps what is selected now.
// Selection paths that are dropped on it are kept, too.
class SelectionsPalette : public PaletteWindow
{
public:
    SelectionsPalette();

    ~SelectionsPalette() override;

    int HeightFor(int width) const override;
    MenuHandle Menu() const override;

    const RECT& ListPlace() const { return m_selector->Place(); }

protected:
    void Layout(int width, int height) override;

private:
    PaletteItem* m_selector;
    PaletteItem* m_save_button;
};

void show_paths_as_thumbnails(bool thumbnails); // else with their names
bool paths_are_thumbnails();
bool selections_palette_contains(Point screen_point);
void draw_list_drop_frame(); // while paths are held over it; drawing it twice restores
