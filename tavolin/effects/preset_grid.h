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
        NativeBitmap picture; // as it is drawn; there is room for picture_width by picture_height, scaled
    };
    static constexpr int picture_width = 62, picture_height = 54;

    PresetGrid(DialogPtr dialog, int16_t item);
    ~PresetGrid();
    PresetGrid(const PresetGrid&) = delete;
    PresetGrid& operator=(const PresetGrid&) = delete;

    void Fill(std::vector<Preset> presets, const std::string& chosen);
    const Preset* Chosen() const; // null: none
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
    int m_columns = 1;
    ListHandle m_list = nullptr;
};
