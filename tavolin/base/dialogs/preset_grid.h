#pragma once

#include "platform/drawing/bitmap.h"
#include "platform/toolbox/dialogs.h"
#include "platform/toolbox/lists.h"

#include <string>
#include <vector>

// Presets to choose from: small pictures with their names, in the place of a user item.
class PresetGrid
{
public:
    struct Preset {
        std::string name;
        NativeBitmap picture;      // as it is drawn; there is room for picture_width by picture_height, scaled
        std::wstring details = {}; // a line below the name, in large cells
    };
    static constexpr int picture_width = 62, picture_height = 54;
    struct CellSize {
        int width, height, picture_height;
    };
    static constexpr CellSize small_cells = {72, 80, picture_height};
    static constexpr CellSize large_cells = {127, 161, 122}; // for pictures of 120 by 120

    PresetGrid(DialogPtr dialog, int16_t item, const CellSize& cells = small_cells);
    ~PresetGrid();
    PresetGrid(const PresetGrid&) = delete;
    PresetGrid& operator=(const PresetGrid&) = delete;

    void Fill(std::vector<Preset> presets, const std::string& chosen);
    void Change(size_t index, Preset preset);
    const Preset* Chosen() const; // null: none
    const Preset& At(size_t index) const { return m_presets[index]; }
    size_t IndexOf(const Preset& preset) const { return size_t(&preset - m_presets.data()); }
    size_t FirstOnView() const;
    size_t EndOfView() const;
    void Draw();
    void ChooseNone();
    bool Click(Point press, uint16_t modifiers); // true for a double click
    bool Contains(Point place) const;
    bool Drag(Point press, Point& end) const; // of the cell below; true when it was let go elsewhere
    bool Key(uint8_t character);              // false: not used

private:
    static void DrawCell(int16_t message, bool selected, const Rect* cell, const void* data, int16_t size,
                         ListHandle list);

    std::vector<Preset> m_presets;
    const DialogPtr m_dialog;
    const CellSize m_cells;
    int m_columns = 1;
    ListHandle m_list = nullptr;
};
