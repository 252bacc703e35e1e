#pragma once

#include "platform/toolbox/menus.h"
#include "platform/toolbox/windows.h"
#include "tavolin/interface/palette_item.h"

#include <memory>
#include <vector>

// A palette of the classic interface: a window without a frame that stands beside the documents and holds interface
// objects. Where it stands is docking's to say (palettes.h).
class PaletteWindow
{
public:
    PaletteWindow();
    virtual ~PaletteWindow();
    PaletteWindow(const PaletteWindow&) = delete;
    PaletteWindow& operator=(const PaletteWindow&) = delete;

    WindowPtr Window() const { return window; }
    void SetBounds(const RECT& on_screen);
    void Show(bool show);
    bool IsShown() const;
    virtual MenuHandle Menu() const { return nullptr; } // see palette_menu.h

    void RedrawItem(const PaletteItem& item, bool now);
    void UpdateHelpText(const PaletteItem& item, const std::wstring& text);

    // What lies under the mouse gets its wheel and the keys. False: no palette lies there, or it has no use for them.
    static bool ScrollAt(Point screen_point, int rows);
    static bool KeyAt(Point screen_point, const EventRecord& event);

protected:
    template <class Item>
    Item* Add(std::unique_ptr<Item> item)
    {
        Item* const added = item.get();
        Adopt(std::move(item));
        return added;
    }

    void RestDuringDialogs(); // for one that changes the document, which the dialog works on

    virtual bool Scroll(int /*rows*/) { return false; } // false: what lies under the mouse scrolls
    void Rearrange();                                   // after what Layout goes by has changed

    // Gives every item its place.
    virtual void Layout(int width, int height) = 0;
    virtual void DrawGround(Graphics& graphics, int width, int height);

private:
    struct Record;

    void Adopt(std::unique_ptr<PaletteItem> item);
    void Draw(const RECT& part);
    PaletteItem* ItemAt(Point point) const;
    static PaletteWindow* PaletteAt(Point screen_point);
    PaletteItem* ItemAtScreenPoint(Point screen_point) const;
    void MakeHelp();

    std::unique_ptr<Record> record;
    WindowPtr window = nullptr;
    HWND help = nullptr; // tells the items' texts while the mouse rests
    std::vector<std::unique_ptr<PaletteItem>> items;
};
