#pragma once

#include "tavolin/interface/panel.h"

struct canvas;
struct channel_item;

// The channels of the current document and layer: which are shown, and which one is painted on. The scroll position
// stands in the document.
class CMaskThumbList : public CPalettedBuddy
{
public:
    void Draw(Graphics& graphics, const RECT& place) override;
    void Click(const EventRecord& event, const RECT& place, const std::function<void()>& redraw) override;
    void Scroll(int rows, const RECT& place) override;
    bool OpenMenu(Point point, const RECT& place, const std::function<void()>& redraw) override;
    std::wstring HelpTextAt(Point point, const RECT& place) const override; // a name that has no room

    static int RowsIn(const RECT& place);

private:
    bool IsSecondClick(const EventRecord& event, int row);

    EventRecord m_last_click{};
    int m_last_row = -1;
};
