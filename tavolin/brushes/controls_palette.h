#pragma once

#include "tavolin/interface/palette_window.h"

#include <cstdint>
#include <vector>

// Everything that makes a brush what it is, in sections that the painter opens and closes. A section goes by its
// number in ui_conditions.h, from 130 (General) on.

bool is_brush_section_shown(int16_t section);
void switch_brush_section(int16_t section);

// One bit for each, also while the palette is hidden.
int32_t shown_brush_sections();
void show_brush_sections(int32_t sections);

class BrushControlsPalette : public PaletteWindow
{
public:
    BrushControlsPalette();
    ~BrushControlsPalette() override;

    int HeightFor(int width) const override;
    int LeastHeight() const override;

    void ScrollTo(int step);
    struct Steps {
        int all, seen, first;
    };
    Steps GetSteps() const;

protected:
    void Layout(int width, int height) override;
    bool Scroll(int notches) override;

private:
    struct Row {
        PaletteItem* item;
        int height;
        int16_t section;
        uint16_t expression; // a row that only has a meaning while this one is the stroke's direction; 0: always
        bool is_title;       // of its section
    };

    bool IsWanted(const Row& row) const;
    std::vector<const Row*> WantedRows() const;

    std::vector<Row> m_rows;
    PaletteItem* m_scroll_bar;
    int m_first_step = 0;
    int m_listener;
};
