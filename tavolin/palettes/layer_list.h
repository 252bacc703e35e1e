#pragma once

#include "tavolin/interface/panel.h"

#include <unordered_map>
#include <vector>

struct canvas;
struct cruiser;
struct LayerRow;
struct LayerRowCells;

// The layers of the current document, topmost first, and the document itself below them. It keeps nothing of its own:
// every drawing and every press looks at the document again.
class CFloThumbList : public CPalettedBuddy
{
public:
    void Draw(Graphics& graphics, const RECT& place) override;
    void Click(const EventRecord& event, const RECT& place, const std::function<void()>& redraw) override;
    void Scroll(int rows, const RECT& place) override;
    bool OpenMenu(Point point, const RECT& place, const std::function<void()>& redraw) override;
    std::wstring HelpTextAt(Point point, const RECT& place) const override; // a name that has no room
    int16_t CursorAt(Point point, const RECT& place) const override;

    static int RowsIn(const RECT& place);

private:
    void KeepInRange(canvas& document, int rows, const RECT& place);
    void DrawDropLine(Graphics& graphics, const canvas& document, const RECT& list) const;
    void DragEyes(canvas& document, const std::vector<LayerRow>& rows, const EventRecord& event, const RECT& place);
    void DragLayer(canvas& document, const LayerRow& dragged, Point pressed, const RECT& place,
                   const std::function<void()>& redraw);

    // True when a folder or a lock was pressed.
    bool PressCell(canvas& document, const LayerRow& row, const EventRecord& event, const LayerRowCells& cells);
    void SelectRow(canvas& document, cruiser& item, bool extends);

    bool IsSecondClick(const EventRecord& event, const cruiser& item);

    EventRecord m_last_click{};
    const cruiser* m_last_item = nullptr; // that was clicked; only compared
    int m_drop_row = -1;                  // above which the dragged layer would come
    bool m_is_pressed = false;            // what a press chooses is in sight
    bool m_acted = false;                 // the last press was on a folder or a lock

    // Of each document, when it was drawn last; only compared. Another one is scrolled into view.
    std::unordered_map<const canvas*, const cruiser*> m_last_current;
};
