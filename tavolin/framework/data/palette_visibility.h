#pragma once

#include <cstdint>

// Whether each panel of the simplified interface is shown, as sources that its layouts bind to.
class PaletteVisibilityTable
{
public:
    bool AnyVisible() const;
    bool IsVisible(int16_t palette) const; // false for numbers that are none of these panels
    void SetVisible(int16_t palette, bool visible);
    void Toggle(int16_t palette) { SetVisible(palette, !IsVisible(palette)); }

    // All at once. Showing brings back those that were shown; when the painter had hidden every one, all come.
    void HideAll();
    void ShowAll();

    // At the end: the next start shows what was shown before all were hidden. Nobody is told.
    void RestoreSavedStates();
};

PaletteVisibilityTable& palette_visibility_table();
void create_palette_visibility_sources(); // start-up step
