#pragma once

#include "tavolin/interface/palette_window.h"

#include <string>
#include <vector>

// What an empty list says instead.
void draw_list_hint(Graphics& graphics, const RECT& place, const std::wstring& hint);

// A palette that is a list with a scroll bar, perhaps with a row of buttons below it.
class ListPalette : public PaletteWindow
{
public:
    int HeightFor(int width) const override;
    int LeastHeight() const override;
    MenuHandle Menu() const override;

protected:
    struct Form { // sizes at scale 1
        int height, least_height;
        int button_size; // 0: it has none
        int16_t menu;    // its kind (get_palette_menu)
    };
    explicit ListPalette(const Form& form) : m_form(form) {}

    void Layout(int width, int height) override;

    PaletteItem* m_list = nullptr;
    PaletteItem* m_scroll_bar = nullptr;
    std::vector<PaletteItem*> m_buttons;

private:
    const Form m_form;
};
